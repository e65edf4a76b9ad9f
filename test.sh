#!/usr/bin/env bash
# ./test.sh [PRESET...]
# Installs what is missing, then builds and tests the whole project for the build machine (normal), under the
# sanitizers (sanitize), what has many threads under theirs (threads), and for 32-bit ARM (arm). Then it builds the
# libraries with the other compiler (clang). Without a word: all.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

presets=("$@")
(($#)) || presets=(normal sanitize threads arm clang)

source packages.sh
needed=("${library_packages[@]}" "${demo_packages[@]}" clang-format)
for preset in "${presets[@]}"; do
    [[ $preset == clang ]] || needed+=("${test_packages[@]}")
    case $preset in
        normal) needed+=("${bench_packages[@]}") ;;
        arm) needed+=("${arm_packages[@]}") ;;
        clang) needed+=("${clang_packages[@]}") ;;
    esac
done
install_packages "${needed[@]}"

# The image tools make other files of the same commands where "i" has another capital letter.
export LC_ALL=C.UTF-8

# Each version of the tool sees some lines in another way than the one that formatted the sources.
if [[ $(clang-format --version) == *" version 14."* ]]; then
    # The build folder of an IDE has CMake's own files.
    find . \( -path ./build -o -name CMakeFiles -o -name '.?*' \) -prune -o \( -name '*.cpp' -o -name '*.h' \) -print0 |
        xargs -0 -n 100 -P "$(nproc)" clang-format --dry-run -Werror
fi

# Some tests end a process on purpose, and the emulator chokes on its core file.
ulimit -c 0

for preset in "${presets[@]}"; do
    cmake --workflow --preset "$preset" </dev/null
done

if ((!$#)); then
    # Pictures must not depend on the processor: C++ loops on one, generated code on the other.
    diff build/normal/conversions.txt build/arm/conversions.txt
    diff build/normal/effects.txt build/arm/effects.txt
    diff build/normal/analyses.txt build/arm/analyses.txt
    ./demo.sh
fi
