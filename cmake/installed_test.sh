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

# The lines with which the README teaches are compiled, linked and run as they stand there.
lines_of() {
    sed -n "/^\`\`\`$1\$/,/^\`\`\`\$/p" "$readme" | sed '/^```/d' >"$2"
    [[ -s $2 ]]
}

mkdir program
lines_of cmake program/targets.cmake
cat >program/CMakeLists.txt <<'END'
cmake_minimum_required(VERSION 3.25)
project(program CXX)
add_executable(app program.cpp lines.cpp)
include(targets.cmake)
END
lines_of cpp all.cpp
{ grep '^#' all.cpp; echo 'void lines() {'; grep -v '^#' all.cpp; echo '}'; } >program/lines.cpp
cat >program/program.cpp <<'END'
// Makes a photo smaller.
#include <cstdio>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"

void lines();

int main(int count, char** paths) {
    if (count != 3) return 2;
    lines();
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
program/build/app "$build/theme/demo.jpg" small.jpg

lines_of java PhotoBook.java
cat >Start.java <<'END'
import java.io.File;

class Start {
    public static void main(String[] paths) {
        PhotoBook.make(new File(paths[0]), new String[] {paths[1], paths[1], paths[1]}, new File(paths[2]),
                (what, first, second, text) -> { });
    }
}
END
javac -Xlint:all -Werror -cp moved/share/java/vornaly.jar -d classes PhotoBook.java Start.java
make_book() {
    java -Djava.library.path=moved/lib -cp moved/share/java/vornaly.jar:classes \
        Start "$1" "$build/theme/demo.jpg" "$2" 2>&1
}
make_book "$build/theme" book
[[ -s book/book.prj && -s book/share.jpg && -s book/pages/ScrapBook_000.jpg ]]
make_book "$folder" none | grep 'No book was made'
