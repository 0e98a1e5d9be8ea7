// Virtual functions: as many as the flash grants the port, each with one virtual port.
#include "base/flash_regions.h"
#include "sim/machine/nic/interface.h"

namespace sim {

namespace {
constexpr u32 kMostFunctions = 64;

// Kept for each interface, unlike the partition settings, which belong to the card. Both arrays go
// by the number of the virtual function, from 0.
struct Settings {
    cna_bw_t bandwidth[kMostFunctions];
    u32 checks_mac[kMostFunctions];
};

u32 active_functions(const Interface& interface) {
    constexpr u32 kCount = 64;  // in the port's block of partition settings
    Chip& chip = chip_of(interface.session, interface.nic).chip;
    // Two blocks lie one after the other, and the port's parity picks one: ports 0 and 2 read the
    // first, 1 and 3 the second. The count is a single byte, cut to kMostFunctions so that it can
    // bound the arrays of Settings.
    const u64 block = region_of(chip.facts, kRegionActivePartitions)->offset +
                      interface.number("port") % 2 * sizeof(cv_npar_rom_settings_s);
    return std::min<u32>(chip.read({block + kCount, 1})[0], kMostFunctions);
}

void tell_vport(const Interface& interface, const Settings& settings, SriovVirtualPorts& ports) {
    constexpr u8 kLocalAddress = 0x02;
    cna_vport_info_t vport = {};
    vport.version = kSriovVersion;
    vport.vport_id = ports.vf + 1;
    vport.enabled = vport.num_tx_queues = vport.num_rx_queues = 1;
    vport.bw = settings.bandwidth[ports.vf];
    vport.num_mac_filter = settings.checks_mac[ports.vf];
    vport.mtu = interface.number("mtu");
    // The address is the port's, marked as local and with the virtual port in its fifth byte:
    // 00:11:22:33:44:55 with vf 2 becomes 02:11:22:33:03:55.
    interface.nic.named<base::Mac>("mac").store(vport.mac_addr.addr);
    vport.mac_addr.addr[0] |= kLocalAddress;
    vport.mac_addr.addr[4] = static_cast<u8>(vport.vport_id);
    std::memcpy(ports.vport, &vport, sizeof ports.vport);
    ports.count = 1;
}
}  // namespace

u32 run_sriov_request(const Interface& interface, SriovRequest& request) {
    // Each payload begins with the version, which is compared before the command is looked at.
    if (!request.payload || std::memcmp(request.payload, &kSriovVersion, sizeof kSriovVersion) != 0)
        return kBadValue;
    const u32 active = active_functions(interface);
    // Answered before a function number is read, because it concerns the whole port. With 8 active
    // functions the two sums are 65 and 9.
    if (request.cmd == SriovFunction::kCommand) {
        *static_cast<SriovFunction*>(request.payload) = {kSriovVersion,      kMostFunctions, active, 0,
                                                         kMostFunctions + 1, active + 1,     1,      active};
        return 0;
    }
    const u32 vf = static_cast<const SriovAccess*>(request.payload)->vf;  // all others begin with it
    // Numbers run from 0 to active - 1, which also keeps `vf` inside the arrays.
    if (vf >= active) return kBadValue;
    const std::string name = interface.nic.name() + ".sriov";
    // With nothing stored, all bandwidths and checks are zero.
    Settings settings = interface.load<Settings>(name).value_or(Settings());
    // Queries and refusals return from inside the switch; only the two commands that change a
    // setting break out of it and reach the store.
    switch (request.cmd) {
        case SriovVirtualFunction::kCommand: {
            auto& function = *static_cast<SriovVirtualFunction*>(request.payload);
            base::set_field(function.driver_version, interface.nic.text("driver_version"));
            function.active_vports = 1;
            return 0;
        }
        case SriovVirtualPorts::kCommand:
            tell_vport(interface, settings, *static_cast<SriovVirtualPorts*>(request.payload));
            return 0;
        case SriovBandwidth::kCommand: {
            const auto& wanted = *static_cast<const SriovBandwidth*>(request.payload);
            if (wanted.min_bw > wanted.max_bw) return kBadValue;
            settings.bandwidth[vf] = {wanted.min_bw, wanted.max_bw};
            break;
        }
        case SriovAccess::kCommand:
            settings.checks_mac[vf] =
                static_cast<const SriovAccess*>(request.payload)->check == SriovAccess::kCheckMac;
            break;
        default:
            return kUnknownCommand;
    }
    interface.store(name, settings);
    return 0;
}

}  // namespace sim
