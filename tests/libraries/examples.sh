#!/usr/bin/env bash
# examples.sh FOLDER DOCUMENT COMPILER-OPTION...: builds the C programs of a document from its very text, by the line that
# the README gives, against the libraries in FOLDER, and runs each on a default machine of its own.
#
# A program is a block between ```c and ``` that has a main(). It must end with 0. When an ```output block is the next
# block, the program must print exactly that.
set -euo pipefail
libraries=$1 document=$(readlink -f "$2") options=("${@:3}")
top=$(readlink -f "$(dirname "$0")/../..")
scratch=$(mktemp -d)
trap 'rm -r "$scratch"' EXIT
cd "$scratch"

awk -v document="$document" '
    /^```/ && inside { inside = 0; file = ""; next }
    /^```/ {
        inside = 1
        if ($0 == "```c") { program = NR; file = program ".c"; printf "#line %d \"%s\"\n", NR + 1, document >file }
        else { if ($0 == "```output" && program) { file = program ".expected"; printf "" >file }; program = 0 }
        next
    }
    file { print >file }' "$document"

export TESSAROC=$scratch
ln -s "$top/include" include
ln -s "$libraries" lib
link_line=$(grep -E '^    cc .*example\.c .*-lsimhost' "$top/README.md")
cc() { gcc -std=c11 -Wall -Wextra -Werror "${options[@]}" "$@"; }

programs=$(grep -l '\bmain(' -- *.c)  # the test is made only for a document that has one
for source in $programs; do
    name=${source%.c}
    # The README's line names one library; a program gets those whose headers it includes.
    used=$(sed -nE 's,^#include [<"](hbacli|iscsimgr|nicmgr).*,-l\1,p' "$source" | sort -u | xargs)
    ln -sf "$source" example.c
    eval "${link_line/-lnicmgr/$used}"
    mv example "$name"
    mkdir "$name.machine"
    sed 's/^scale = 1$/scale = 1000/' "$top/sim/machine.txt" >"$name.machine/machine.txt"  # waits are short
    # A sanitizer hides the run path from a library that loads another by name.
    LD_LIBRARY_PATH=$libraries CVSIM_DIR=$scratch/$name.machine "./$name" </dev/null | tee "$name.printed" ||
        { echo "$document:$name: the example has failed"; exit 1; }
    [ ! -e "$name.expected" ] || diff -u "$name.expected" "$name.printed"
done
