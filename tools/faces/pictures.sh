#!/usr/bin/env bash
# pictures.sh FOLDER
# Gathers the pictures without faces that the trainer learns from: 69 JPEG files of five Debian packages.
set -euo pipefail

mkdir -p "$1"
cd "$1"
unpacked=$(mktemp -d)
trap 'rm -rf "$unpacked"' EXIT
apt-get download lomiri-wallpapers-16.04 mate-backgrounds palapeli-data plasma-workspace-wallpapers tuxpaint-data
for package in *.deb; do
    dpkg-deb -x "$package" "$unpacked"
    rm "$package"
done

cd "$unpacked/usr/share"
cp -t "$OLDPWD" backgrounds/*.jpg backgrounds/mate/nature/*.jpg palapeli/collection/*.jpg tuxpaint/templates/*.jpg
shopt -s nullglob
for images in wallpapers/*/contents/images; do
    sizes=("$images"/*.jpg)
    ((!${#sizes[@]})) || cp "${sizes[-1]}" "$OLDPWD/$(basename "${images%/contents/images}").jpg"
done
cd "$OLDPWD"
ls | wc -l
