// -e: the devices that a port boots from.
#include "cli/commands.h"
#include "core/runtime/log.h"
#include "fc/nvram/parameters/table.h"
#include "fc/persist/boot/change.h"
#include "fc/persist/boot/display.h"

namespace {

std::optional<std::size_t> slot_named(const std::string& word) {
    for (std::size_t i = 0; i < std::size(kBootSlots); ++i)
        if (base::same_word(word, kBootSlots[i].label)) return i;
    return std::nullopt;
}

bool names_fabric_lun() { return word_count() == 4 && is_one_of(word(4), {"FabricAssignBootLun", "FB"}); }

Parsed choose_switch(bool on) {
    UserParameters given(hba_parameters());
    AddUserNVRAMConfig(given, names_fabric_lun() ? "FB" : "ES", on);
    return choose({.port = [=](SDMDevice& port) { return SetSelectableBootOption(port, given); }});
}

Parsed choose_devices(const BootDeviceList& requests) {
    return choose({.port = [=](SDMDevice& port) { return SetAdapterBootDevices(port, requests); }});
}

Parsed parse_clearing() {
    BootDeviceList requests;
    for (std::size_t slot = 0; slot < std::size(kBootSlots); ++slot)
        if (slot_named(word(4)) == slot || base::same_word(word(4), "all"))
            AddBootDeviceToDeviceList(requests, {.Entry = slot});
    return requests.empty() ? refuse_word(kOptionValueUnrecognized, word(4)) : choose_devices(requests);
}

// Node name, port name, LUN and slot. The LUN's number stands for the target id, too.
Parsed ParseBootDeviceParameters() {
    VTCXLogMessage(kDebug, "ParseBootDeviceParameters: enter...");
    if (word(3).empty() || word(4).empty() || word(5).empty())
        return refuse(kTargetNameInvalid, "Invalid World Wide Port Name!");
    base::Wwn node, port;
    u16 lun = 0;
    if (auto bad = ParseTargetWWN(word(3), word(4), node, port)) return *bad;
    if (!base::parse_number(word(5))) return refuse(kTargetIdInvalid, "Invalid number!");
    if (auto bad = ParseLunId(word(5), lun)) return *bad;
    const auto slot = word(6).empty() ? 0 : slot_named(word(6));
    if (!slot)
        return refuse(
            kBootDeviceLimit,
            base::format("Maximum number of boot devices can be configured is %zu!", std::size(kBootSlots)));
    VTCXLogMessage(kDebug, "ParseBootDeviceParameters: Settings boot type=%zu", *slot);
    BootDeviceList requests;
    AddBootDeviceToDeviceList(requests, {node, port, lun, lun, *slot, true});
    return choose_devices(requests);
}

Parsed parse_boot_device() {
    if (word_count() < 2) return refuse_missing_input();
    if (ParseHBAId(word(2))) return refuse_word(kOptionUnrecognized, word(2));
    if (word_count() < 3) return refuse_missing_input();
    if (is_one_of(word(3), {"info", "view"})) {
        if (word_count() > 3) return refuse(kOptionValueUnrecognized, kUnrecognized);
        if (typed.all_adapters) return inspect({.run = ViewAllAdaptersAllBootDevices});
        return inspect({.port = ViewSingleAdapterBootDevices, .only_shows = true});
    }
    if (typed.all_adapters) return refuse_word(kOptionValueUnrecognized, word(3));
    // A script's variable without a value: what is left of the line would change another device.
    if (typed.has_empty_word) return refuse_missing_input();

    if (is_one_of(word(3), {"Enable", "Disable"})) {
        const bool on = base::same_word(word(3), "Enable");
        if (word_count() == 3 || names_fabric_lun()) return choose_switch(on);
        return on || word_count() > 4 ? refuse(kOptionValueUnrecognized, kUnrecognized) : parse_clearing();
    }
    if (word_count() != 5 && word_count() != 6) return refuse_missing_input();
    if (word_count() == 5 && word(3) == "0" && word(4) == "0" && word(5) == "0")
        return choose({.port = SetAutoBootDevices});
    return ParseBootDeviceParameters();
}

constexpr char BootDevUsage[] = R"(   -e <hba instance>|<hba wwpn>|<all> view|info
                     - Displays the boot devices.
   -e <hba instance>|<hba wwpn> <target wwnn> <target wwpn> <lun id> [prim|alt1|
      alt2|alt3]
                     - Sets the primary or an alternate boot device.
   -e <hba instance>|<hba wwpn> 0 0 0
                     - Boots from the first device that the BIOS finds.
   -e <hba instance>|<hba wwpn> enable
                     - Enables selectable boot.
   -e <hba instance>|<hba wwpn> disable
                     - Disables selectable boot.
   -e <hba instance>|<hba wwpn> disable prim|alt1|alt2|alt3
                     - Clears one boot device.
   -e <hba instance>|<hba wwpn> disable all
                     - Clears all boot devices.
)";

void DisplayBootDeviceSelectionUsage() {
    print_page(R"(Boot Device Selection
USAGE:
      tsxadm -e [<hba instance>|<hba wwpn>|<all>] view|info
      tsxadm -e <hba instance>|<hba wwpn> <target wwnn> <target wwpn>
             <lun id> [prim]
      tsxadm -e <hba instance>|<hba wwpn> <target wwnn> <target wwpn>
             <lun id> [alt1|alt2|alt3]
      tsxadm -e <hba instance>|<hba wwpn> 0 0 0
      tsxadm -e <hba instance>|<hba wwpn> disable prim|alt1|alt2|alt3
      tsxadm -e <hba instance>|<hba wwpn> disable all
      tsxadm -e <hba instance>|<hba wwpn> enable
      tsxadm -e <hba instance>|<hba wwpn> disable
      tsxadm -e <hba instance>|<hba wwpn> enable fb|FabricAssignBootLun
      tsxadm -e <hba instance>|<hba wwpn> disable fb|FabricAssignBootLun

      view needs an HBA, or all. 0 0 0 lets the BIOS boot from the first device
      that it finds. enable and disable alone switch selectable boot; with fb,
      the boot LUN that the fabric assigns (16Gb/32Gb HBAs).
)");
}

constexpr char kGate[] = "ENABLE_BOOT_DEVICE_SELECTION";

constexpr Command kCommands[] = {
    {.words = {"-e"},
     .gate = {kGate, kBootDevicePolicy},
     .parse = parse_boot_device,
     .page = {Topic::BootDevice, DisplayBootDeviceSelectionUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::BootDevice, BootDevUsage, kGate}};

}  // namespace

const Subject kBootDeviceCommands = {kCommands, kUsage};
