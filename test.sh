#!/usr/bin/env bash
# Installs what is missing, then builds and tests the whole project for the build machine, under the sanitizers, and
# for 32-bit ARM.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

packages=(
    # compilers, build, test framework
    g++ cmake ninja-build libgtest-dev libbenchmark-dev locales openjdk-17-jdk-headless
    # linked by the product
    libpng-dev zlib1g-dev
    # oracles of tests and measurements
    libjpeg62-turbo-dev libjpeg-turbo-progs libimage-exiftool-perl libxml2-utils
    libyuv-dev libexif-dev libxml2-dev libdeflate-dev libisal-dev
    libpixman-1-dev libcairo2-dev
    # the ARM build and its emulator
    g++-arm-linux-gnueabihf qemu-user libstdc++6:armhf libpng-dev:armhf zlib1g-dev:armhf
)

missing=()
for package in "${packages[@]}"; do
    dpkg-query -W -f '${db:Status-Status}\n' "$package" 2>/dev/null | grep -qx installed || missing+=("$package")
done
if ((${#missing[@]})); then
    root=()
    ((EUID == 0)) || root=(sudo)
    "${root[@]}" dpkg --add-architecture armhf
    "${root[@]}" apt-get update -q
    # All of them in one call, since a library of two architectures must have one version on both.
    DEBIAN_FRONTEND=noninteractive "${root[@]}" apt-get install -qy --no-install-recommends "${packages[@]}"
fi

for preset in normal sanitize arm; do
    cmake --workflow --preset "$preset" </dev/null
done

# Pictures must not depend on the processor: C++ loops on one, generated code on the other.
diff build/normal/conversions.txt build/arm/conversions.txt
