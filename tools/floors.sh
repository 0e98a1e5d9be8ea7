#!/usr/bin/env bash
# Fails when a source file includes from a floor above its own, or from a room beside it. docs/house.md shows the house.
set -euo pipefail
cd "$(dirname "$0")/.."

# folder: the folders that it may include from besides itself and base/. The longest folder that fits a file counts.
table='
base:
flash/lib:
core:           flash/lib
report:         core flash/lib
port:           core flash/lib report
fc/info:        core flash/lib report port
fc/monitor:     core flash/lib report port
fc/diag:        core flash/lib report port
fc/nvram:       core flash/lib report port
fc/persist:     core flash/lib report port
fc/fabric:      core flash/lib report port
fc/engine:      core flash/lib report port
flash/update:   core flash/lib report port
flash/multiboot: core flash/lib report port
flash/regions:  core flash/lib report port
cna:            core flash/lib report port
hostapi:        core flash/lib report port
menus:          core flash/lib report port fc flash cna
cli:            core flash/lib report port fc flash cna hostapi menus
iscsimgr:       flash/lib
nicmgr:         flash/lib
'

(cd src && grep -rn --include='*.h' --include='*.cpp' '^#include "' .) |
    awk -v table="$table" '
        function inside(path, folder) { return index(path, folder "/") == 1 }
        BEGIN {
            rows = split(table, row, "\n")
            for (i = 1; i <= rows; i++)
                if (split(row[i], part, ":") == 2) { folder[++count] = part[1]; allowed[part[1]] = part[2] }
        }
        {
            split($0, at, ":"); file = substr(at[1], 3); split($0, quoted, "\""); wanted = quoted[2]
            home = ""
            for (i = 1; i <= count; i++)
                if (inside(file, folder[i]) && length(folder[i]) > length(home)) home = folder[i]
            if (home == "") { print "src/" file ": no such room in tools/floors.sh"; bad = 1; next }
            if (index(wanted, "/") == 0 || inside(wanted, home) || inside(wanted, "base")) next
            n = split(allowed[home], below, " ")
            for (i = 1; i <= n; i++) if (inside(wanted, below[i])) next
            print "src/" file ":" at[2] ": " home "/ may not include " wanted; bad = 1
        }
        END { exit bad }'
