#!/usr/bin/env bash
# headers.sh FOLDER: each header of include/ is valid C by itself, a library's main header brings all its others, and
# the libraries in FOLDER export exactly what their headers declare.
set -euo pipefail
libraries=$1
top=$(readlink -f "$(dirname "$0")/../..")
cd "$top/include"
shopt -s nullglob
failed=0
fail() { echo "$*"; failed=1; }

for header in *.h */*.h; do
    printf '#include <%s>\n#include <%s>\nint main(void) { return 0; }\n' "$header" "$header" |
        gcc -x c -std=c11 -pedantic-errors -Wall -Wextra -Wstrict-prototypes -Werror -I. -fsyntax-only - ||
        fail "$header is not valid C by itself"
    [[ $header =~ ^(hbacli|nicmgr|iscsimgr|flash_update\.h) ]] || fail "$header belongs to no library"
done
printf '#include <%s>\n' *.h | g++ -x c++ -Wall -Wextra -Werror -I. -fsyntax-only - ||
    fail "one program cannot use all three libraries"

for library in hbacli nicmgr iscsimgr; do
    if [ -e "$library.h" ]; then
        brought=$(gcc -I. -MM "$library.h")
        for header in "$library"/*.h; do
            [[ $brought == *"$header"* ]] || fail "$library.h does not include $header"
        done
    fi
    diff <("$top/tools/exports.sh" $library) \
        <(nm -D --defined-only --format=just-symbols "$libraries/lib$library.so" | LC_ALL=C sort) ||
        fail "lib$library: < is declared but hidden (visibility?), > is exported but not declared"
done
exit $failed
