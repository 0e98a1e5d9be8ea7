#include "fc/fabric/switch/connection.h"

#include "base/names.h"
#include "core/runtime/log.h"
#include "fc/fabric/topology/picture.h"

namespace {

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

}  // namespace

bool succeeded(i32 status, const char* call, const char* purpose) {
    if (status != CVSW_OK) VTCXLogMessage(kError, "Error (%x), call to %s failed%s.", status, call, purpose);
    return status == CVSW_OK;
}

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

int SwitchChangePassword(SwitchLoginInfo login, const char* account, const char* old_password,
                         const char* new_password) {
    if (!account || !old_password || !new_password) return kSwitchPasswordNotChanged;
    return connected(login, [&](void* connection) {
        const i32 status = cvsw_swUserChangePW(connection, account, old_password, new_password);
        return succeeded(status, "cvsw_swUserChangePW") ? kSwitchOk : kSwitchPasswordNotChanged;
    });
}

int SwitchGetBeacon(const SwitchLoginInfo* login, u32* state) {
    if (!login || !state) return CVSW_FAILED;
    return base::guarded(CVSW_FAILED, [&] {
        const Connection connection(*login);
        return connection.error() ? connection.error() : cvsw_swSwitchGetBeacon(connection.handle(), state);
    });
}

u32 MapBeaconState(u32 state) {
    return state == CVSW_BEACON_ON    ? kElementBeaconOn
           : state == CVSW_BEACON_OFF ? kElementBeaconOff
                                      : kElementBeaconUnsupported;
}
