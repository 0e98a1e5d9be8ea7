// The calls of hbacli/switch.h. Passwords go to the switch-management library and nowhere else.
#include "base/guard.h"
#include "base/host.h"
#include "base/names.h"
#include "base/outside/cvsw.h"
#include "core/runtime/log.h"
#include "fc/fabric/topology/picture.h"
#include "hbacli/switch.h"

namespace {

class Connection {
  public:
    explicit Connection(const SwitchLoginInfo& login)
        : error_(cvsw_IPConnect(base::field_text(login.address).c_str(), base::field_text(login.user).c_str(),
                                base::field_text(login.password).c_str(), &handle_)) {
        if (error_) VTCXLogMessage(kDebug, "Connection error: %x", error_);
    }
    ~Connection() {
        if (!error_) cvsw_Disconnect(handle_);
    }
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    void* handle() const { return handle_; }
    i32 error() const { return error_; }  // the library's

  private:
    void* handle_ = nullptr;
    i32 error_;
};

// What `work` answers, or why there is no connection.
template <typename Work>
int connected(const SwitchLoginInfo& login, Work work) {
    return base::guarded(kSwitchSocketError, [&]() -> int {
        const Connection connection(login);
        const i32 error = connection.error();
        if (!error) return work(connection.handle());
        if (error < CVSW_ADDRESS_UNUSABLE || error > CVSW_CONNECTION_LOST) return kSwitchSocketError;
        return error - CVSW_ADDRESS_UNUSABLE + kSwitchAddressUnusable;
    });
}

bool succeeded(i32 status, const char* call, const char* purpose = "") {
    if (status != CVSW_OK) VTCXLogMessage(kError, "Error (%x), call to %s failed%s.", status, call, purpose);
    return status == CVSW_OK;
}

template <std::size_t N>
void take(char (&field)[N], const char (&text)[N]) {
    base::set_field(field, base::field_text(text));
}

bool read_attributes(void* connection, SwitchAttributeRecord& record) {
    CvswAttributes told{};
    if (!succeeded(cvsw_swSwitchGetAttributes(connection, &told), "cvsw_swSwitchGetAttributes")) return false;
    take(record.model, told.model);
    base::Wwn(told.wwn).store(record.wwn);
    record.operational_state = told.state;
    record.domain_id = static_cast<u8>(told.domain);
    std::copy_n(told.first_port, std::size(record.first_port_address), record.first_port_address);
    take(record.firmware_version, told.active);
    take(record.mac_address, told.mac);
    take(record.serial_number, told.serial);
    record.principal_switch = told.principal;
    record.firmware_image_code = told.image_code;
    take(record.pending_image_version, told.pending);
    record.port_count = told.ports;
    record.asic_count = told.asics;
    record.chassis_count = told.chassis;
    record.blade_count = told.blades;
    record.operational_status = told.status;
    record.last_reset = told.last_reset;
    return true;
}

bool read_configuration(void* connection, SwitchAttributeRecord& record) {
    CvswConfig told{};
    if (!succeeded(cvsw_swSwitchGetConfig(connection, 0, &told), "cvsw_swSwitchGetConfig")) return false;
    take(record.symbolic_name, told.symbolic_name);
    record.domain_id_locked = told.domain_locked;
    record.r_a_tov = told.r_a_tov;
    record.r_t_tov = told.r_t_tov;
    record.e_d_tov = told.e_d_tov;
    record.f_s_tov = told.f_s_tov;
    record.d_s_tov = told.d_s_tov;
    record.principal_priority = told.priority;
    record.broadcast_support = told.broadcast;
    record.mfs_hard_enable = told.mfs;
    record.fdmi_enable = told.fdmi;
    return true;
}

bool read_network(void* connection, SwitchAttributeRecord& record) {
    CvswNetwork told{};
    if (!succeeded(cvsw_swNetworkGetSettings(connection, 0, 0, &told), "cvsw_swNetworkGetSettings"))
        return false;
    take(record.ip_address, told.address);
    take(record.network_mask, told.mask);
    take(record.gateway_address, told.gateway);
    record.network_discovery = told.discovery;
    record.arp_tov = told.arp_tov;
    record.security_mode = told.security;
    return true;
}

bool read_merge_mode(void* connection, SwitchAttributeRecord& record) {
    u32 mode = 0;
    if (!succeeded(cvsw_fzsGetZoneMergeMode(connection, &mode), "cvsw_fzsGetZoneMergeMode")) return false;
    record.fcsw2_compliant = mode;
    return true;
}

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

}  // namespace

int SwitchGetAttributes(SwitchLoginInfo login, SwitchAttributeRecord* attributes) {
    if (!attributes) return kSwitchNoAttributes;
    *attributes = {};
    return connected(login, [&](void* connection) {
        bool answered = false;
        for (auto read : {read_attributes, read_configuration, read_network, read_merge_mode})
            answered |= read(connection, *attributes);
        return answered ? kSwitchOk : kSwitchNoAttributes;
    });
}

int SwitchAddNewUser(SwitchLoginInfo login, const void* account48) {
    if (!account48) return kSwitchUserNotAdded;
    return connected(login, [&](void* connection) {
        const i32 status = cvsw_swUserAddNew(connection, static_cast<const CvswAccount*>(account48));
        return succeeded(status, "cvsw_swUserAddNew") ? kSwitchOk : kSwitchUserNotAdded;
    });
}

int SwitchChangePassword(SwitchLoginInfo login, const char* account, const char* old_password,
                         const char* new_password) {
    if (!account || !old_password || !new_password) return kSwitchPasswordNotChanged;
    return connected(login, [&](void* connection) {
        const i32 status = cvsw_swUserChangePW(connection, account, old_password, new_password);
        return succeeded(status, "cvsw_swUserChangePW") ? kSwitchOk : kSwitchPasswordNotChanged;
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
        SwitchAttributeRecord own{};
        if (!read_attributes(connection, own)) return kSwitchNoAttributes;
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

int SwitchGetBeacon(const SwitchLoginInfo* login, u32* state) {
    if (!login || !state) return CVSW_FAILED;
    return base::guarded(CVSW_FAILED, [&] {
        const Connection connection(*login);
        return connection.error() ? connection.error() : cvsw_swSwitchGetBeacon(connection.handle(), state);
    });
}

int SwitchSetBeacon(const SwitchLoginInfo* login, u32 state) {
    if (!login) return CVSW_FAILED;
    return base::guarded(CVSW_FAILED, [&] {
        const Connection connection(*login);
        return connection.error() ? connection.error() : cvsw_swSwitchSetBeacon(connection.handle(), state);
    });
}

u32 MapBeaconState(u32 state) {
    return state == CVSW_BEACON_ON    ? kElementBeaconOn
           : state == CVSW_BEACON_OFF ? kElementBeaconOff
                                      : kElementBeaconUnsupported;
}

u32 MapSwitchBeaconState(u32 state) {
    return state == kElementBeaconOn    ? CVSW_BEACON_ON
           : state == kElementBeaconOff ? CVSW_BEACON_OFF
                                        : CVSW_BEACON_UNKNOWN;
}
