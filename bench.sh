#!/usr/bin/env bash
# ./bench.sh [NAME...]
# Builds and runs the measurements bench/NAME.cpp; without a word, all of them. The one named whole_book has to be asked
# for, since it installs libvips and ImageMagick.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

source packages.sh
install_packages "${library_packages[@]}" "${demo_packages[@]}" "${test_packages[@]}" "${bench_packages[@]}"

names=("$@")
[[ " $* " != *" whole_book "* ]] || install_packages "${whole_book_packages[@]}"
(($#)) || mapfile -t names < <(basename -s .cpp bench/*.cpp)
cmake --preset normal >/dev/null
cmake --build build/normal --target fixtures "${names[@]/#/bench_}" >&2

printf '%-58s %-22s %10s %10s %-3s %7s %6s\n' work peer ours peer '' ratio limit
for name in "${names[@]}"; do
    echo "--- $name"
    "build/normal/bench/bench_$name"
done | awk '{ print; fflush() } / ok$/ { within++ } / over$/ { over++ }
            END { printf "%d within their limits, %d over\n", within, over }'
