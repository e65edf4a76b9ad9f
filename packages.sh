# The packages of Debian 12 and 13 that the scripts install, and the function that does it. To be sourced.

# All that somebody needs who only wants the libraries.
library_packages=(
    g++ cmake ninja-build ccache pkgconf default-jdk-headless
    libpng-dev zlib1g-dev libfreetype-dev libharfbuzz-dev libicu-dev libfontconfig-dev libgles-dev
)

# A screen without a window, the theme's typeface with its fallbacks, and the sample photos.
demo_packages=(
    libegl-dev libegl-mesa0 libgl1-mesa-dri
    fonts-ebgaramond fonts-dejavu-core fonts-droid-fallback lomiri-wallpapers-16.04 palapeli-data
)

test_packages=(
    lld clang clang-format libgtest-dev locales
    # oracles
    libjpeg62-turbo-dev libjpeg-turbo-progs libimage-exiftool-perl libxml2-utils libyuv-dev jq unicode-data
    libcairo2-dev libpango1.0-dev libgif-dev gifsicle imagemagick
    # portraits in the public domain
    python-matplotlib-data python3-skimage
    # the ARM build and its emulator
    g++-arm-linux-gnueabihf qemu-user pkgconf:armhf libstdc++6:armhf libpng-dev:armhf zlib1g-dev:armhf
    libfreetype-dev:armhf libharfbuzz-dev:armhf libicu-dev:armhf libfontconfig-dev:armhf libgles2:armhf
)

# The standard library that Android's tools bring. What Debian 12 calls libc++-dev is too old for the sources.
if [[ $(. /etc/os-release && echo "${VERSION_ID-}") == 12 ]]; then
    test_packages+=(libc++-16-dev libc++abi-16-dev)
else
    test_packages+=(libc++-dev)
fi

# Peers that only measurements are compared with.
bench_packages=(
    libexif-dev libxml2-dev libdeflate-dev libisal-dev libpixman-1-dev libinih-dev libfribidi-dev libimagequant-dev
    libjpeg62-turbo-dev:armhf libpixman-1-dev:armhf
)

# Large ones, for measurements that have to be asked for.
large_bench_packages=(libvips-dev)
arm_bench_packages=(mate-backgrounds)

# install_packages NAME...
install_packages() {
    if ! command -v dpkg-query >/dev/null || ! command -v apt-get >/dev/null; then
        echo "This is not Debian. Going on in the hope that the likes of these are installed: $*" >&2
        return
    fi
    local package missing=() root=()
    for package in "$@"; do
        [[ $(dpkg-query -W -f '${db:Status-Status} ' "$package" 2>/dev/null) =~ (^| )installed ]] || missing+=("$package")
    done
    ((${#missing[@]})) || return 0
    echo "Installing what is missing: ${missing[*]}"
    ((EUID == 0)) || root=(sudo)
    [[ "$*" != *:armhf* ]] || "${root[@]}" dpkg --add-architecture armhf
    "${root[@]}" apt-get update -q
    # All of them in one call, since a library of two architectures must have one version on both.
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends "$@"
}
