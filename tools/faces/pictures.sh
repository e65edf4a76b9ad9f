#!/usr/bin/env bash
# pictures.sh FOLDER
# Gathers the pictures without faces that the trainer learns from: 69 JPEG files of five Debian packages, and ten sheets
# of what a sixth has cut out of photos. Needs ImageMagick.
set -euo pipefail

mkdir -p "$1"
cd "$1"
pictures=$PWD
unpacked=$(mktemp -d)
trap 'rm -rf "$unpacked"' EXIT
apt-get download lomiri-wallpapers-16.04 mate-backgrounds palapeli-data plasma-workspace-wallpapers tuxpaint-data \
    tuxpaint-stamps-default
for package in *.deb; do
    dpkg-deb -x "$package" "$unpacked"
    rm "$package"
done

cd "$unpacked/usr/share"
cp -t "$pictures" backgrounds/*.jpg backgrounds/mate/nature/*.jpg palapeli/collection/*.jpg tuxpaint/templates/*.jpg
shopt -s nullglob
for images in wallpapers/*/contents/images; do
    sizes=("$images"/*.jpg)
    ((!${#sizes[@]})) || cp "${sizes[-1]}" "$pictures/$(basename "${images%/contents/images}").jpg"
done

# Animals, meals and things of a household lie on landscapes, thirty at a time and in an order that is always the same.
cd tuxpaint/stamps
mapfile -t things < <(find animals food hobbies household medical plants sports vehicles -name '*.png' |
    grep -vE 'cartoon|apes|toys' | LC_ALL=C sort | shuf --random-source=<(yes))
landscapes=(../../backgrounds/mate/nature/*.jpg)
for ((sheet = 0; 30 * sheet < ${#things[@]}; ++sheet)); do
    montage "${things[@]:30 * sheet:30}" -background none -texture "${landscapes[sheet]}" -tile 6x \
        -geometry 200x200+8+8 "$pictures/things_$sheet.jpg"
done
cd "$pictures"
ls | wc -l
