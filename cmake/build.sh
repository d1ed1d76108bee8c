# Sourced by ./run and ./test: installs what is missing from Debian's packages and builds a preset.

run_packages=(g++ cmake ninja-build ccache mold pkg-config
    libqpdf-dev zlib1g-dev libicu-dev libpng-dev libtiff-dev libexpat1-dev libssl-dev
    libfontconfig-dev libfreetype-dev libharfbuzz-dev libjavascriptcoregtk-4.1-dev libxslt1-dev
    libcurl4-openssl-dev libzint-dev libhyphen-dev hyphen-en-us hyphen-de libhunspell-dev hunspell-en-us
    libcairo2-dev libpoppler-glib-dev libturbojpeg0-dev
    fonts-urw-base35 fonts-liberation2 fonts-dejavu-core fonts-noto-core fonts-noto-cjk)
test_packages=(libgtest-dev libgmock-dev qpdf poppler-utils poppler-data fontconfig unzip
    libxml2-utils xmlsec1 openssl unicode-data python3-fonttools fonts-dejavu-extra locales
    pdftk-java python3-pyphen zint zxing-cpp-tools zbar-tools dmtx-utils hunspell unrtf mupdf-tools
    lighttpd lighttpd-mod-webdav rclone python3-lxml)

install_missing()
{
    local missing=()
    local installed
    # dpkg-query fails when it doesn't know one of them.
    installed=$({ dpkg-query -W -f='${db:Status-Status} ${Package}\n' "$@" 2>/dev/null || true; } |
        sed -n 's/^installed //p')
    for package in "$@"; do
        grep -qx -- "$package" <<<"$installed" || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    local as_root=()
    [ "$(id -u)" -eq 0 ] || as_root=(sudo)
    echo "Installing ${missing[*]}" >&2
    "${as_root[@]}" apt-get update -q >&2
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -q -y --no-install-recommends \
        "${missing[@]}" >&2
}

# build_preset NAME [TARGET...]: quiet when all is up to date.
build_preset()
{
    local preset=$1 log="build/$1.log"
    shift
    local build=(cmake --build --preset "$preset" --target "${@:-all}")
    mkdir -p build
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"$log" 2>&1 ||
        { cat "$log" >&2; return 1; }
    if [ -t 2 ]; then
        "${build[@]}" >&2
    else
        "${build[@]}" >"$log" 2>&1 || { grep -v '^\[[0-9]*/[0-9]*\] ' "$log" >&2; return 1; }
    fi
}
