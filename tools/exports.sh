#!/usr/bin/env bash
# Prints the names that a library exports: every function and variable that its headers in include/ declare.
#     tools/exports.sh LIBRARY [MAP]
# With MAP they go there as a version script, from which the library is linked. A name that is declared and not
# defined fails that link.
set -euo pipefail
library=$1
map=${2:+$(readlink -f "$2")}
cd "$(dirname "$0")/../include"

shopt -s nullglob
headers=("$library"*.h "$library"/*.h)
[ "$library" = nicmgr ] || headers+=(flash_update.h)  # its copy of the flash-update library is its own affair

scratch=$(mktemp -d)
trap 'rm -r "$scratch"' EXIT
for header in "${headers[@]}"; do echo "#include <$header>"; done >"$scratch/all.c"
compile() { gcc -std=c11 -I. "-DEXPORTS_OF_${library^^}" "$@" "$scratch/all.c"; }
compile -fsyntax-only -aux-info "$scratch/functions"
compile -E -o "$scratch/text"

# The compiler lists functions with their place; variables are found in the preprocessed text.
awk -v headers=" ${headers[*]} " '
    function is_own(path) { sub(/^\.\//, "", path); return index(headers, " " path " ") }
    function last_word(text) { sub(/[^A-Za-z0-9_]*$/, "", text); sub(/.*[^A-Za-z0-9_]/, "", text); return text }
    function variables(declaration,    names, i) {
        gsub(/\[[^]]*\]/, "", declaration)
        if (declaration ~ /^[^(]*\( *\*/) sub(/\).*/, "", declaration)  # a pointer to a function
        else if (declaration ~ /\(/) return
        for (i = split(declaration, names, ","); i > 0; i--) print last_word(names[i])
    }
    FILENAME ~ /functions$/ {
        split($2, place, ":")
        if (is_own(place[1]) && $4 == "extern") { sub(/ \([^*].*/, ""); print last_word($0) }
        next
    }
    /^# [0-9]/ { split($0, quoted, "\""); own = is_own(quoted[2]); next }
    own && !/^#/ { text = text " " $0 }
    END { for (n = split(text, said, ";"); n > 0; n--) if (said[n] ~ /^ *extern /) variables(said[n]) }
' "$scratch/functions" "$scratch/text" | LC_ALL=C sort -u >"$scratch/names"

[ -n "$map" ] || { cat "$scratch/names"; exit; }
{ echo '{'; sed '1i global:
s/.*/    &;/' "$scratch/names"; echo 'local: *; };'; } >"$scratch/map"
cmp -s "$scratch/map" "$map" || cp "$scratch/map" "$map"
