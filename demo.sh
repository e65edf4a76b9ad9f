#!/usr/bin/env bash
# ./demo.sh [--lay-flat] [--title TEXT] [FOLDER-OF-PHOTOS] [OUT]
# Installs what is missing, builds the libraries, and makes a book of a folder of photos, which are only read.
set -euo pipefail

complain() {
    echo "$2" >&2
    exit "$1"
}
usage() { complain 2 "usage: ./demo.sh [--lay-flat] [--title TEXT] [FOLDER-OF-PHOTOS] [OUT]"; }

product=PRINTED title='' places=()
while (($#)); do
    case $1 in
        --lay-flat) product=FLAT ;;
        --title) (($# > 1)) || usage; title=$2; shift ;;
        -*) usage ;;
        *) places+=("$1") ;;
    esac
    shift
done
((${#places[@]} <= 2)) || usage

here=$(dirname "$(readlink -f "$0")")
photos=${places[0]-} out=${places[1]:-$here/build/book}
[[ -z $photos || -d $photos ]] || complain 1 "There is no folder $photos. Give one with photos in it."
mkdir -p "$here/build" 2>/dev/null && [[ -w $here/build ]] ||
    complain 1 "You may not write to $here/build. Remove it with sudo, if sudo made it, or clone the engine elsewhere."

source "$here/packages.sh"
install_packages "${library_packages[@]}" "${demo_packages[@]}"
# Java's compiler finds a folder with a Chinese name only in such a locale.
export LC_ALL=C.UTF-8
(cd "$here" && cmake --preset demo >/dev/null && cmake --build --preset demo)

# The libraries print too; that goes to a file beside the book.
log=$(mktemp) counts=false result=0
trap 'rm -f "$log"' EXIT
[[ ! -t 1 ]] || counts=true
"$here/build/demo/run-java" -Ddemo.terminal=/dev/fd/3 -Ddemo.counts=$counts demo.Main "$product" "$title" "$photos" \
    "$out" 3>&1 >"$log" 2>&1 | cat || result=$?
# Without memory or OpenGL, Java says why only there.
((result == 0 || result == 3)) ||
    grep -m 1 -A 1 -E '^(Exception in|Error occurred|# [A-Z])' "$log" | grep -v $'^\tat ' >&2 || true
[[ ! -e $out/.photo-book ]] || cat "$log" >"$out/log.txt"
exit $result
