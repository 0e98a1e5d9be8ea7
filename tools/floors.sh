#!/usr/bin/env bash
# Fails when a source file includes from a floor above its own, or from a room beside it. docs/house.md shows the house.
set -euo pipefail
cd "$(dirname "$0")/.."

core="flash/lib flash/multiboot core/runtime core/board core/driver core/model"
room="$core report port"
nic="nicmgr/driver nicmgr/chip nicmgr/romimage flash/lib flash/multiboot"
iscsi="flash/lib iscsimgr/ground iscsimgr/route iscsimgr/records"

# folder: the folders that it may include from besides itself and base/. The longest folder that fits a file counts.
table="
base:
flash/lib:
flash/multiboot: flash/lib

core/runtime:   flash/lib
core/board:     flash/lib core/runtime
core/driver:    flash/lib core/runtime core/board
core/model:     flash/lib core/runtime core/board core/driver
report:         $core
port:           $core report
fc/info:        $room
fc/monitor:     $room
fc/diag:        $room
fc/nvram:       $room
fc/persist:     $room fc/nvram
fc/fabric:      $room
fc/bridge:      $room
flash/update:   $room
flash/regions:  $room
cna:            $room
survey:         $room fc flash cna
menus:          $room fc flash cna survey
cli:            $room fc flash cna survey menus
exported:       $room fc flash cna survey menus cli

nicmgr/driver:
nicmgr/chip:     nicmgr/driver
nicmgr/romimage: nicmgr/driver nicmgr/chip
nicmgr/ground:   $nic
nicmgr/hostinfo: $nic nicmgr/ground
nicmgr/backend:  $nic nicmgr/ground nicmgr/hostinfo
nicmgr/cache:    $nic nicmgr/ground nicmgr/hostinfo nicmgr/backend
nicmgr/api:      nicmgr flash/lib flash/multiboot

iscsimgr/ground:   flash/lib
iscsimgr/route:    flash/lib iscsimgr/ground
iscsimgr/records:  flash/lib iscsimgr/ground iscsimgr/route
iscsimgr/port:     $iscsi
iscsimgr/firmware: $iscsi iscsimgr/port
iscsimgr/settings: $iscsi iscsimgr/port iscsimgr/firmware
iscsimgr/dumps:    $iscsi iscsimgr/port
iscsimgr/events:   $iscsi iscsimgr/port
iscsimgr/targets:  $iscsi iscsimgr/port
iscsimgr/network:  $iscsi iscsimgr/port iscsimgr/firmware iscsimgr/settings
iscsimgr/diag:     $iscsi iscsimgr/port
iscsimgr/api:      flash/lib iscsimgr
"

(cd src && grep -rnE '^ *# *include' .) |
    awk -v table="$table" -v tops=" $(cd src && echo */) sim/ tests/ " '
        function inside(path, folder) { return index(path, folder "/") == 1 }
        BEGIN {
            rows = split(table, row, "\n")
            for (i = 1; i <= rows; i++)
                if (split(row[i], part, ":") == 2) { folder[++count] = part[1]; allowed[part[1]] = part[2] }
        }
        {
            split($0, at, ":"); file = substr(at[1], 3); split($0, quoted, /["<>]/); wanted = quoted[2]
            home = ""
            for (i = 1; i <= count; i++)
                if (inside(file, folder[i]) && length(folder[i]) > length(home)) home = folder[i]
            if (home == "") { print "src/" file ": no such room in tools/floors.sh"; bad = 1; next }
            if (wanted ~ /\.\.\//) { print "src/" file ":" at[2] ": name " wanted " from the top of src/"; bad = 1; next }
            if (home == "base" && wanted ~ /^(hbacli|nicmgr|iscsimgr)/ && wanted !~ /(_records|\/address)\.h$/) {
                print "src/" file ":" at[2] ": base/ knows no library, only records that drivers take, too"; bad = 1
            }
            if (wanted ~ /^(nicmgr|iscsimgr)\/[^\/]*$/) next  # public headers, from include/
            if (inside(wanted, "hbacli") && home ~ /^(flash\/(lib|multiboot)|nicmgr|iscsimgr)/) {
                print "src/" file ":" at[2] ": " home "/ does without the engine, so without " wanted; bad = 1
            }
            top = substr(wanted, 1, index(wanted, "/"))
            if (top == "" || !index(tops, " " top " ")) next  # public, of the system, or in the same folder
            if (inside(wanted, home) || inside(wanted, "base")) next
            n = split(allowed[home], below, " ")
            for (i = 1; i <= n; i++) if (inside(wanted, below[i])) next
            print "src/" file ":" at[2] ": " home "/ may not include " wanted; bad = 1
        }
        END { exit bad }'
