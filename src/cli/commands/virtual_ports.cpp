// -vp: the virtual ports of a port.
#include "cli/arguments.h"
#include "cli/commands.h"
#include "core/model/version_gates.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/ports.h"

namespace {

Operation for_physical_port(std::function<int(SDMDevice&)> run) {
    return {.port = std::move(run), .refuses = kVirtualPorts | kIoctlDriver};
}

Parsed choose_change(std::function<int(SDMDevice&)> change) {
    return choose(for_physical_port([=](SDMDevice& port) {
        return IsLinuxVPortSupportsDriver() ? change(port) : report_unsupported_driver();
    }));
}

Parsed refuse_digits() {
    return refuse(kVportNameInvalid,
                  "Unable to generate WWPN for virtual port. Invalid hex digit (" + word(4) + ")!");
}

Parsed parse_create() {
    std::optional<u8> byte;
    const int status = parse_user_byte(word(4), byte);
    if (status == kVportByteReserved)
        return refuse(status, "The supplied hexadecimal value is currently preserved for physical HBA (" +
                                  word(4) + ")!");
    if (status) return refuse_digits();
    return choose_change([=](SDMDevice& port) { return CreateVirtualPortHBA(port, byte); });
}

// Only the menus bind: a binding would end with the command.
Parsed parse_binding() {
    if (!is_one_of(word(3), {"bind", "unbind"})) return refuse(kOptionValueUnrecognized, kUnrecognized);
    std::optional<base::Wwn> name;
    if (parse_vport_name(kBindVport, word(4), name)) return refuse_digits();
    if (!parse_fabric_number(word(5))) return refuse(kFabricValueInvalid, "Invalid Virtual Fabric number!");
    return choose(for_physical_port([](SDMDevice&) { return report_disabled(); }));
}

Parsed parse_virtual_ports() {
    if (word_count() < 3 || parse_one_hba(word(2))) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (word_count() > 5) return refuse(kOptionUnrecognized, kUnrecognized);
    if (word_count() == 5) return parse_binding();
    if (word_count() == 3 || !is_one_of(word(3), {"list", "create", "delete"})) return refuse_missing_input();
    if (is_one_of(word(3), {"create"})) return parse_create();
    const bool lists = is_one_of(word(3), {"list"});
    std::optional<base::Wwn> name;
    if (parse_vport_name(lists ? kListVports : kDeleteVports, word(4), name))
        return refuse(kVportNameInvalid, "Invalid virtual port WWPN!");
    if (lists)
        return inspect(
            for_physical_port([=](SDMDevice& port) { return CmdLineListVirtualPortsHBA(port, name); }));
    return choose_change([=](SDMDevice& port) { return CmdLineDeleteVirtualPortHBA(port, name); });
}

constexpr char VirtualPortUsage[] = R"(   -vp <hba instance>|<hba wwpn> list all
                     - Lists all virtual ports of an HBA port.
   -vp <hba instance>|<hba wwpn> list <vport wwpn>
                     - Displays one virtual port.
                       -vp -h tells how to create and delete them.
)";

void DisplayVirtualPortUsage() {
    print_page(R"(Virtual Port
USAGE:
      tsxadm -vp <hba instance>|<hba wwpn> list all
      tsxadm -vp <hba instance>|<hba wwpn> list <vport wwpn>
      tsxadm -vp <hba instance>|<hba wwpn> create auto
      tsxadm -vp <hba instance>|<hba wwpn> create <vport hex>.
      tsxadm -vp <hba instance>|<hba wwpn> delete all
      tsxadm -vp <hba instance>|<hba wwpn> delete <vport wwpn>

      A new virtual port has the WWPN of its HBA port with <vport hex> (04 to
      FF) as the second byte.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-vp"},
     .gate = {"ENABLE_VIRTUAL", kVirtualPortPolicy},
     .parse = parse_virtual_ports,
     .page = {Topic::VirtualPorts, DisplayVirtualPortUsage}},
};

constexpr UsageLines kUsage[] = {{Listed::VirtualPorts, VirtualPortUsage, "ENABLE_VIRTUAL"}};

}  // namespace

const Subject kVirtualPortCommands = {kCommands, kUsage};
