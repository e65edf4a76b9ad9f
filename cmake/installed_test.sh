#!/usr/bin/env bash
# installed_test.sh BUILD README: what an integrator gets, moved away from where it was made.
set -euo pipefail
build=$(realpath "$1") readme=$(realpath "$2")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
cmake --install "$build" --prefix first >/dev/null
mv first moved

(cd moved/include && find . -name '*.h' -print0 | xargs -0 -P "$(nproc)" -I{} \
    c++ -std=c++20 -Wall -Wextra -Werror -fsyntax-only -I. -include {} -x c++ /dev/null)

mkdir program
cat >program/CMakeLists.txt <<'END'
cmake_minimum_required(VERSION 3.25)
project(program CXX)
find_package(vornaly REQUIRED)
add_executable(program program.cpp)
target_link_libraries(program vornaly::zeldravimgutilsbase vornaly::zelplatform)
END
cat >program/program.cpp <<'END'
// Makes a photo smaller.
#include <cstdio>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"

int main(int count, char** paths) {
    if (count != 3) return 2;
    MBITMAP bitmap = {};
    bitmap.colorId = kColorRgb24;
    bitmap.width = bitmap.height = 64;
    const ZMCMHandle components = MdUtils_CreateZMCM();
    const Result loaded = MdBitmapLoad2(components, paths[1], kFormatUnknown, &bitmap);
    const Result saved = loaded ? loaded : MdBitmapSave2(components, paths[2], kFormatJpeg, &bitmap);
    std::printf("%d x %d\n", bitmap.width, bitmap.height);
    MdBitmapFree(&bitmap);
    MdUtils_DestroyZMCM();
    return static_cast<int>(saved);
}
END
cmake -G Ninja -S program -B program/build -DCMAKE_PREFIX_PATH="$folder/moved" >/dev/null
cmake --build program/build >/dev/null
program/build/program "$build/theme/demo.jpg" small.jpg

# The lines with which the README teaches.
lines_of() { sed -n "/^\`\`\`$1\$/,/^\`\`\`\$/p" "$readme" | sed '/^```/d'; }
lines_of cpp >all.cpp
[[ -s all.cpp ]]
{ grep '^#' all.cpp; echo 'void lines() {'; grep -v '^#' all.cpp; echo '}'; } >lines.cpp
c++ -std=c++20 -Wall -Wextra -Werror -fsyntax-only -Imoved/include lines.cpp

lines_of java >PhotoBook.java
[[ -s PhotoBook.java ]]
javac -Xlint:all -Werror -cp moved/share/java/vornaly.jar -d classes PhotoBook.java
