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
        /usr/include/nettle/blowfish.h nettle-dev /usr/include/crypt.h libcrypt-dev /usr/bin/ccache ccache
}
need_fuzzer() { need /usr/share/doc/libclang-rt-14-dev libclang-rt-14-dev; }

# Passes ninja's lines on, and shows on a terminal how far it is.
with_progress() {
    [ -t 2 ] || { echo "Building ..." >&2; exec cat; }
    local line
    printf 'Building ...' >&2
    while IFS= read -r line; do
        printf '%s\n' "$line"
        [[ ! $line =~ ^\[([0-9]+)/([0-9]+)\] ]] || printf '\rBuilding ... %d of %d\e[K' "${BASH_REMATCH[@]:1}" >&2
    done
    printf '\r\e[K' >&2
}

# build FOLDER TARGETS [cmake option...]
build() {
    local folder=$top/build/$1 targets=$2
    shift 2
    mkdir -p "$folder"
    exec 8>"$folder/lock"
    flock 8  # two commands at once: the second waits for the first one's build
    need_compiler
    # A build folder that was moved with its tree is configured anew; what its user keeps there stays.
    local fresh=()
    grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$top" "$folder/CMakeCache.txt" || fresh=(--fresh)
    # cmake would take a link to the tree, by which the caller has come, for the tree's name.
    { cd "$top" && cmake "${fresh[@]}" -S "$top" -B "$folder" -G Ninja "$@" && NINJA_STATUS='[%f/%t] ' ninja -C "$folder" $targets; } 2>&1 |
        with_progress >"$folder/build.log" ||
        { grep -E ' [Ee]rror[: ]|warning:|FAILED|undefined' "$folder/build.log" | cut -c1-300 | head -n 40 >&2; echo "see $folder/build.log" >&2; exit 1; }
    exec 8>&-
}

# What ./tsxadm runs; asks the build tools only when a source is newer than the last good build.
build_for_use() {
    local stamp=$top/build/release/up-to-date
    [ -e "$stamp" ] && [ -z "$(cd "$top" && find CMakeLists.txt src include sim host share tools tests/support -newer "$stamp" -print -quit)" ] &&
        return
    local began
    began=$(date +%s.%N)
    build release "tsxadm share make_image simflash tdrapi"
    touch -d "@$began" "$stamp"
}
