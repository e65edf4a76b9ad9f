#!/usr/bin/env bash
# ./bench.sh [NAME...]
# Builds and runs the measurements bench/NAME.cpp; without a word, all of them. Those in bench/beside_vips/ and the one
# named whole_book have to be asked for, since they install libvips; so have those under the emulator: `arm_memory`, and
# `arm` and `arm_effects`, which count instructions: ./bench.sh arm [PART OF A ROW'S NAME [profile]]
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

source packages.sh
needed=("${library_packages[@]}" "${demo_packages[@]}" "${test_packages[@]}")
case ${1-} in
    arm | arm_effects) needed+=("${arm_packages[@]}" "${arm_bench_packages[@]}") ;;
    arm_memory) needed+=("${arm_packages[@]}") ;;
    *) needed+=("${bench_packages[@]}") ;;
esac
install_packages "${needed[@]}"

print_head() { printf '%-58s %-22s %10s %10s %-3s %7s %6s\n' work peer ours peer '' ratio limit; }

if [[ ${1-} == arm || ${1-} == arm_effects ]]; then
    cmake --preset arm >/dev/null
    cmake --build build/arm --target "bench_$1" >&2
    print_head
    counters=build/arm/bench/counters
    qemu-arm -plugin "build/arm/bench/counter.so,counter=$counters,profile=$([[ ${3-} ]] && echo on || echo off)" \
        "build/arm/bench/bench_$1" "$counters" /usr/share/backgrounds/mate/nature/Dune.jpg "${@:2}" |& c++filt
    exit
fi

if [[ ${1-} == arm_memory ]]; then
    cmake --preset arm >/dev/null
    cmake --build build/arm --target bench_memory >&2
    print_head
    exec qemu-arm build/arm/bench/bench_memory
fi

names=("$@")
for name in "${names[@]}"; do
    [[ $name != whole_book && ! -e bench/beside_vips/$name.cpp ]] || install_packages "${large_bench_packages[@]}"
done
(($#)) || mapfile -t names < <(basename -s .cpp bench/*.cpp)
cmake --preset normal >/dev/null
cmake --build build/normal --target fixtures "${names[@]/#/bench_}" >&2

print_head
for name in "${names[@]}"; do
    echo "--- $name"
    "build/normal/bench/bench_$name"
done | awk '{ print; fflush() } / ok$/ { within++ } / over$/ { over++ }
            END { printf "%d within their limits, %d over\n", within, over }'
