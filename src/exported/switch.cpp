#include "hbacli/switch.h"

#include "base/host.h"
#include "base/text.h"
#include "core/runtime/console.h"
#include "fc/fabric/switch/connection.h"
#include "fc/fabric/switch/login.h"
#include "fc/fabric/topology/picture.h"

namespace {

template <typename Change>
int change_configuration(const SwitchLoginInfo& login, const char* purpose, Change change) {
    return connected(login, [&](void* connection) {
        CvswConfig config{};
        if (!succeeded(cvsw_swSwitchGetConfig(connection, 0, &config), "cvsw_swSwitchGetConfig", purpose))
            return kSwitchConfigNotRead;
        change(config);
        return succeeded(cvsw_swSwitchSetConfig(connection, &config), "cvsw_swSwitchSetConfig", purpose)
                   ? kSwitchOk
                   : kSwitchConfigNotWritten;
    });
}

// Waits for a switch that restarts.
bool comes_back_with(void* connection, const std::string& version) {
    constexpr int kLooks = 60;
    CvswAttributes attributes{};
    i32 status = CVSW_CONNECTION_LOST;
    for (int look = 0; look < kLooks && status == CVSW_CONNECTION_LOST; ++look) {
        base::host::wait(std::chrono::seconds(2));
        status = cvsw_swSwitchGetAttributes(connection, &attributes);
    }
    if (status) VTCXLogMessage(kError, "Failed to get f/w image version, (error %x).", status);
    return status == CVSW_OK && base::field_text(attributes.active) == version;
}

// A hot reset keeps the traffic going; the other one is the last resort.
SwitchCallStatus start_new_firmware(void* connection) {
    CvswAttributes attributes{};
    if (const i32 status = cvsw_swSwitchGetAttributes(connection, &attributes)) {
        VTCXLogMessage(kError, "Failed to get pending f/w image version, (error %x), reset aborted.", status);
        base::set_field(attributes.pending, "Pending");  // which no switch runs
    }
    const i32 hot = cvsw_swSwitchForceHotReset(connection);
    if (hot)
        VTCXLogMessage(kError, "Hot reset failed, (error %x), trying Post reset...", hot);
    else if (comes_back_with(connection, base::field_text(attributes.pending)))
        return kSwitchOk;

    const i32 post = cvsw_swSwitchForcePostReset(connection);
    if (post == CVSW_OK) return kSwitchOk;
    VTCXLogMessage(kError,
                   hot ? "Post reset failed, (error %x), manual reset required."
                       : "Post reset failed (error %x). manual reset required.",
                   post);
    return kSwitchNeedsManualReset;
}

void RetrieveSwitchAttributes(const SwitchLoginInfo& login) {
    SwitchAttributeRecord r;
    if (SwitchGetAttributes(login, &r) != kSwitchOk) return;
    auto number = [](u32 value) { return base::format("%d", value); };
    const std::pair<const char*, std::string> lines[] = {
        {"Symbolic Name:", r.symbolic_name},
        {"Switch Model: ", r.model},
        {"Switch WWN: ", base::hex_pairs(r.wwn)},
        {"Serial Number: ", r.serial_number},
        {"MAC Address: ", r.mac_address},
        {"Firmware Version: ", r.firmware_version},
        {"IP Address: ", r.ip_address},
        {"Network Mask: ", r.network_mask},
        {"GatewayAddress: ", r.gateway_address},
        {"Domain ID: ", base::format("0x%X", r.domain_id)},
        {"Port Count: ", number(r.port_count)},
        {"Operational State: ", number(r.operational_state)},
        {"Operational Status: ", number(r.operational_status)},
        {"FirstPortAddress: ", base::hex_pairs(r.first_port_address)},
        {"Principal Switch: ", number(r.principal_switch)},
        {"Firmware Image Code: ", number(r.firmware_image_code)},
        {"Pending Image Version: ", r.pending_image_version},
        {"ASIC Count: ", number(r.asic_count)},
        {"Chassis Count: ", number(r.chassis_count)},
        {"Blade Count: ", number(r.blade_count)},
        {"Switch Last Reset: ", number(r.last_reset)},
        {"Domain ID Locked: ", number(r.domain_id_locked)},
        {"R_A_TOV: ", number(r.r_a_tov)},
        {"R_T_TOV: ", number(r.r_t_tov)},
        {"E_D_TOV: ", number(r.e_d_tov)},
        {"F_S_TOV: ", number(r.f_s_tov)},
        {"D_S_TOV: ", number(r.d_s_tov)},
        {"Pri Priority: ", number(r.principal_priority)},
        {"Broadcast Support: ", number(r.broadcast_support)},
        {"ARP_TOV: ", number(r.arp_tov)},
        {"MFS Hard Enable: ", number(r.mfs_hard_enable)},
        {"FDMI Enable: ", number(r.fdmi_enable)},
        {"Network Discovery: ", number(r.network_discovery)},
        {"Security Mode: ", number(r.security_mode)},
        {"FCSW2 Compliant: ", number(r.fcsw2_compliant)},
    };
    for (const auto& [label, value] : lines) dkmoPrint(label + value);
}

}  // namespace

int SwitchAddNewUser(SwitchLoginInfo login, const void* account48) {
    if (!account48) return kSwitchUserNotAdded;
    return connected(login, [&](void* connection) {
        const i32 status = cvsw_swUserAddNew(connection, static_cast<const CvswAccount*>(account48));
        return succeeded(status, "cvsw_swUserAddNew") ? kSwitchOk : kSwitchUserNotAdded;
    });
}

int SwitchSetSymbolicName(SwitchLoginInfo login, const char* name) {
    if (!name) return kSwitchConfigNotWritten;
    return change_configuration(login, " (for symbolic name update)",
                                [&](CvswConfig& config) { base::set_field(config.symbolic_name, name); });
}

int SwitchSetDomainID(SwitchLoginInfo login, u8 domain) {
    return change_configuration(login, " (for Domain ID update)",
                                [&](CvswConfig& config) { config.domain = domain; });
}

int SwitchVerifyDomainID(SwitchLoginInfo login, u8 domain) {
    return connected(login, [&](void* connection) {
        CvswAttributes own{};
        if (!succeeded(cvsw_swSwitchGetAttributes(connection, &own), "cvsw_swSwitchGetAttributes"))
            return kSwitchNoAttributes;
        u32 count = 0;
        CvswLink* links = nullptr;
        const i32 status = cvsw_rtGetLinkStateDB(connection, &count, &links);
        const std::unique_ptr<CvswLink, void (*)(void*)> release(links, cvsw_libFreeMemory);
        if (!succeeded(status, "cvsw_rtGetLinkStateDB")) return kSwitchLinksNotRead;
        for (const CvswLink& link : std::span(links, links ? count : 0)) {
            if (link.domain != domain || base::Wwn(link.wwn) == base::Wwn(own.wwn)) continue;
            VTCXLogMessage(kError,
                           "Error: duplicate DomainID (%u) found on switch "
                           "\t\t\t\t\t\t(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)",
                           domain, NAME_BYTES(link.wwn));
            return kSwitchDomainInUse;
        }
        return kSwitchOk;
    });
}

int LoadFirmwareImage(SwitchLoginInfo login, const char* image) {
    constexpr u32 kResetAfterwards = 1;
    return connected(login, [&](void* connection) {
        if (const i32 status =
                cvsw_swFirmwareLoadImage(connection, login.image_parameter1, image, login.image_parameter2)) {
            VTCXLogMessage(kError, "Switch firmware load failed: (error %x)", status);
            return kSwitchLoadFailed;
        }
        return login.load_flags & kResetAfterwards ? start_new_firmware(connection) : kSwitchOk;
    });
}

int SwitchSetBeacon(const SwitchLoginInfo* login, u32 state) {
    if (!login) return CVSW_FAILED;
    return base::guarded(CVSW_FAILED, [&] {
        const Connection connection(*login);
        return connection.error() ? connection.error() : cvsw_swSwitchSetBeacon(connection.handle(), state);
    });
}

u32 MapSwitchBeaconState(u32 state) {
    return state == kElementBeaconOn    ? CVSW_BEACON_ON
           : state == kElementBeaconOff ? CVSW_BEACON_OFF
                                        : CVSW_BEACON_UNKNOWN;
}

int DisplaySwitchAttributes(const char* address, const char* account, const char* password) {
    if (address && account && password)
        base::guarded([&] { RetrieveSwitchAttributes(switch_login(address, account, password)); });
    return 0;
}
