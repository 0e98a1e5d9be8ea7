// -a: the LED of a port.
#include "fc/info/beacon.h"

#include "cli/commands.h"

namespace {

Parsed parse_beacon() {
    if (word_count() < 2) return refuse(kOptionUnrecognized, kUnrecognized);
    if (auto bad = parse_one_hba(word(2))) return *bad;
    if (word_count() > 3) return refuse(kOptionUnrecognized, kUnrecognized);
    if (word_count() == 2) return choose({.port = SetAdapterBeacon, .refuses = kVirtualPorts});
    if (!is_one_of(word(3), {"info", "view"})) return refuse_word(kOptionUnrecognized, word(3));
    return inspect({.port = DisplayBeaconStatusOfSingleHBA, .refuses = kVirtualPorts, .only_shows = true});
}

constexpr char HBABeaconUsage[] = R"(   -a <hba instance>|<hba wwpn> view|info
                     - Displays the state of the HBA beacon.
   -a <hba instance>|<hba wwpn>
                     - Switches the HBA beacon on or off.
                       The LED beacon is not supported on VKA63xx series HBAs.
)";

void DisplayFlashAdapterLEDUsage() {
    print_page(R"(HBA Beacon
      tsxadm -a <hba instance>|<hba wwpn> [view|info]

      Without view or info the beacon is switched on or, when it is on, off.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-a"},
     .gate = {"ENABLE_BEACON", kStrict},
     .parse = parse_beacon,
     .page = {Topic::Beacon, DisplayFlashAdapterLEDUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::Beacon, HBABeaconUsage, "ENABLE_BEACON"}};

}  // namespace

const Subject kBeaconCommands = {kCommands, kUsage};
