# Sourced by ./tsxadm and ./check: brings the machine and one build folder up to date, and is quiet when they are.

# Debian packages by the command or file that shows that they are there.
need() {
    local missing=()
    while [ $# -gt 0 ]; do
        [ -e "$1" ] || missing+=("$2")
        shift 2
    done
    [ ${#missing[@]} -gt 0 ] || return 0
    echo "Installing ${missing[*]} ..." >&2
    # Others may be installing something at the same time, and a mirror may stumble.
    local patient=(-o DPkg::Lock::Timeout=300 -o Acquire::Retries=3)
    { apt-get "${patient[@]}" update &&
        DEBIAN_FRONTEND=noninteractive apt-get "${patient[@]}" install -y --no-install-recommends "${missing[@]}"; } \
        >"$top/build/packages.log" 2>&1 || { tail -n 20 "$top/build/packages.log" >&2; exit 1; }
}

need_compiler() {
    need /usr/bin/cmake cmake /usr/bin/ninja ninja-build /usr/bin/g++ g++ /usr/include/zlib.h zlib1g-dev \
        /usr/include/nettle/blowfish.h nettle-dev /usr/bin/ccache ccache
}
need_clang() {  # for fuzzing
    need /usr/bin/clang++ clang /usr/share/doc/libclang-rt-14-dev libclang-rt-14-dev
}

# build FOLDER TARGET [cmake option...]: compiles when a source is newer than the last good build.
build() {
    local folder=$top/build/$1 target=$2
    local stamp=$folder/up-to-date
    shift 2
    [ -e "$stamp" ] && [ -z "$(cd "$top" && find CMakeLists.txt src include sim host share tools tests bench \
        -newer "$stamp" -print -quit)" ] && return
    mkdir -p "$folder"
    exec 8>"$folder/lock"
    flock 8  # two commands at once: the second waits for the first one's build
    need_compiler
    touch "$stamp.new"
    echo "Building ..." >&2
    { cmake -S "$top" -B "$folder" -G Ninja "$@" && ninja -C "$folder" $target; } >"$folder/build.log" 2>&1 ||
        { grep -E 'error|warning|FAILED' "$folder/build.log" | head -n 40 >&2; echo "see $folder/build.log" >&2; exit 1; }
    mv "$stamp.new" "$stamp"
    exec 8>&-
}
