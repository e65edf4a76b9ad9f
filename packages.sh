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

# Every preset but clang has tests.
test_packages=(
    lld libgtest-dev locales
    # oracles
    libjpeg62-turbo-dev libjpeg-turbo-progs libimage-exiftool-perl libxml2-utils libyuv-dev jq unicode-data
    libcairo2-dev libpango1.0-dev libgif-dev gifsicle imagemagick binutils-arm-linux-gnueabihf
    # portraits in the public domain
    python-matplotlib-data python3-skimage
)

# Peers that only measurements are compared with. The preset normal builds them.
bench_packages=(
    libexif-dev libxml2-dev libdeflate-dev libisal-dev libpixman-1-dev libinih-dev libfribidi-dev libimagequant-dev
)

# Large ones, for measurements that have to be asked for.
large_bench_packages=(libvips-dev)
arm_bench_packages=(mate-backgrounds)

# The preset arm and its emulator.
arm_packages=(
    g++-arm-linux-gnueabihf qemu-user pkgconf:armhf libstdc++6:armhf libpng-dev:armhf zlib1g-dev:armhf
    libfreetype-dev:armhf libharfbuzz-dev:armhf libicu-dev:armhf libfontconfig-dev:armhf libgles2:armhf
    libjpeg62-turbo-dev:armhf libpixman-1-dev:armhf
)

# The preset clang, with the standard library that Android's tools bring. What Debian 12 calls libc++-dev is too old for
# the sources.
clang_packages=(clang)
if [[ $(. /etc/os-release && echo "${VERSION_ID-}") == 12 ]]; then
    clang_packages+=(libc++-16-dev libc++abi-16-dev)
else
    clang_packages+=(libc++-dev)
fi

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
    # One source that is gone takes nothing away from the others. What is missing then shows when it is installed.
    "${root[@]}" apt-get update -q || echo "Going on with the package lists that are here." >&2
    # All of them in one call, since a library of two architectures must have one version on both.
    local install=(install -qy --no-install-recommends "$@") lost
    # What nothing needs any more may go, but no program that somebody uses.
    lost=$(comm -23 <(removed_by "${install[@]}") <(removed_by autoremove))
    if [[ $lost ]]; then
        echo "Nothing was installed, since apt would remove ${lost//$'\n'/ }." >&2
        echo "The presets normal, sanitize and threads need less than arm and clang." >&2
        return 1
    fi
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get "${install[@]}"
}

# Where apt is set to purge, its lines begin with Purg.
removed_by() {
    apt-get --simulate "$@" 2>/dev/null | awk '$1 == "Remv" || $1 == "Purg" { print $2 }' | sort
}
