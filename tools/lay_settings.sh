#!/usr/bin/env bash
# lay_settings.sh SHIPPED DIRECTORY [ETC]: brings an installation directory up to the shipped files, without undoing
# anybody's changes. The file .shipped there has the sums of what was laid out last; a file that differs from its sum
# stays, and a newer shipped one is put beside it as NAME.new. ETC gets the host's own files that it lacks.
set -euo pipefail
shipped=$1 directory=$2 etc=${3:-}
secrets=secrets_cna_provider.properties

declare -A before now laid
begun=$directory/.shipped.begun  # by runs that were cut: the sums of what they may have laid out
read_sums() {  # ARRAY, from lines of sha256sum
    local -n sums=$1
    while read -r sum name; do sums[$name]=$sum; done
}
sums_in() { (cd "$1" && printf '%s\n' "$names" | xargs -d '\n' sha256sum 2>/dev/null || true); }

# Whole, or as it was: the next run would take half a file for the user's own.
put() {  # MODE SOURCE TARGET
    install -D -m "$1" "$2" "$3.part" && mv -fT "$3.part" "$3" || { rm -f "$3.part"; exit 1; }
}
lay() { put "$([ "$1" = $secrets ] && echo 0600 || echo 0644)" "$shipped/$1" "$directory/$1${2:-}"; }

names=$(cd "$shipped" && find . -type f -printf '%P\n' | sort)
new_sums=$(sums_in "$shipped")
install -d "$directory"
[ ! -e "$directory/.shipped" ] || read_sums before <"$directory/.shipped"
read_sums now < <(sums_in "$directory")
[ ! -e "$begun" ] || while read -r line; do laid[$line]=1; done <"$begun"
put 0644 <(cat "$begun" 2>/dev/null || true; printf '%s\n' "$new_sums") "$begun"

while read -r sum name; do
    if [ "${now[$name]:-}" = "$sum" ]; then
        continue
    elif [ ! -e "$directory/$name" ] || [ "${now[$name]:-unreadable}" = "${before[$name]:-}" ] ||
        [ "${laid["${now[$name]:-}  $name"]:-}" ]; then
        lay "$name"
    elif [ "${before[$name]:-}" != "$sum" ]; then
        lay "$name" .new
        echo "Kept your $directory/$name; the shipped one is $name.new"
    fi
done < <(printf '%s\n' "$new_sums")
chmod 0600 "$directory/$secrets"
put 0644 <(printf '%s\n' "$new_sums") "$directory/.shipped"
rm -f "$begun"

[ -n "$etc" ] || exit 0
for file in "$shipped"/etc/*; do
    name=${file##*/}
    # The installation has a copy of the host's aliases: an empty file in their place would replace it.
    [ ! -e "$directory/$name" ] || file=$directory/$name
    [ -e "$etc/$name" ] || put 0644 "$file" "$etc/$name"
done
