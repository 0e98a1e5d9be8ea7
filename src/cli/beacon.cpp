#include "cli/beacon.h"

#include "base/text.h"
#include "cli/help.h"
#include "core/runtime/command.h"
#include "fc/info/beacon.h"

const char HBABeaconUsage[] = R"(   -a <hba instance>|<hba wwpn> view|info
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

Parsed parse_beacon() {
    const std::size_t count = command.argumentList.size();
    if (count < 2) return refuse(135, kUnrecognized);
    if (Parsed adapter = parse_one_hba(command.word(2)); adapter.refusal) return adapter;
    if (count > 3) return refuse(135, kUnrecognized);
    command.bSetAdapterLEDState = count == 2;
    command.bGetAdapterLEDState =
        base::same_word(command.word(3), "info") || base::same_word(command.word(3), "view");
    return count == 2 || command.bGetAdapterLEDState ? Parsed{} : refuse_word(135, command.word(3));
}

int port_beacon(SDMDevice& port) {
    return command.bGetAdapterLEDState ? DisplayBeaconStatusOfSingleHBA(port) : SetAdapterBeacon(port);
}
