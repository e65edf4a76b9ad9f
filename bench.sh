#!/usr/bin/env bash
# ./bench.sh [NAME...]
# Builds and runs the measurements bench/NAME.cpp; without a word, all of them. Those in bench/beside_vips/ and the one
# named whole_book have to be asked for, since they install libvips.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

source packages.sh
install_packages "${library_packages[@]}" "${demo_packages[@]}" "${test_packages[@]}" "${bench_packages[@]}"

names=("$@")
for name in "${names[@]}"; do
    [[ $name != whole_book && ! -e bench/beside_vips/$name.cpp ]] || install_packages "${large_bench_packages[@]}"
done
(($#)) || mapfile -t names < <(basename -s .cpp bench/*.cpp)
cmake --preset normal >/dev/null
cmake --build build/normal --target fixtures "${names[@]/#/bench_}" >&2

printf '%-58s %-22s %10s %10s %-3s %7s %6s\n' work peer ours peer '' ratio limit
for name in "${names[@]}"; do
    echo "--- $name"
    "build/normal/bench/bench_$name"
done | awk '{ print; fflush() } / ok$/ { within++ } / over$/ { over++ }
            END { printf "%d within their limits, %d over\n", within, over }'
