#include "iscsimgr/network/ip_state.h"

#include <utility>

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/address_block.h"

namespace iscsi {

namespace {
constexpr u32 kAllAddresses = UINT32_MAX;  // as a request's option

Status check_model(const Slot& port, const char* caller) {
    if (has_ipv6(port.hbaModel)) return ISCSI_OK;
    return FAIL(ISCSI_INCOMPATIBLE, kChecks, "Exit: %s, incorrect model = %#x\n", caller,
                port.hbaModel.get());
}

Status read_used_rows(const Slot& port, const Ipv6Table& table, std::vector<u8>& used) {
    const Ipv6TableForm& form = table.form;
    std::vector<u8> reply(form.size());
    u32 wanted[2] = {form.size() - form.kHead, 0};
    const Request request = {EXT_CC_GET_DATA, form.sub_code, room_of(wanted), reply, 0, kAllAddresses};
    if (Status status = ask(port, request, table.entry, 0u, form.size(), reply.data())) return status;
    for (u32 i = 0; i < form.rows; ++i) {
        const base::Bytes row = std::span(reply).subspan(form.kHead + i * form.row_size, form.row_size);
        if (std::ranges::any_of(row.subspan(form.in_use_at, form.in_use_width), std::identity()))
            used.insert(used.end(), row.begin(), row.end());
    }
    return ISCSI_OK;
}
}  // namespace

Status get_ip_state(const Slot& port, u32 index, IpStateRecord& state) {
    state = {};
    if (!has_address_block(port.hbaModel)) return ISCSI_INCOMPATIBLE;
    return ask(port, {EXT_CC_QUERY, EXT_SC_QUERY_IP_STATE, {}, state.bytes, 0, index}, tdr::GetIPState, index,
               &state);
}

Status get_session_address(Slot& port, u32 id, DeviceIpRecord& address) {
    if (Status status = learn_address_block(port)) return status;
    if (port.acbNotSupported != ISCSI_OK)
        return FAIL(ISCSI_INCOMPATIBLE, kChecks, "SDQueryDeviceCurrentIP: Unsupported board type\n");
    return ask(port, {EXT_CC_QUERY, EXT_SC_QUERY_DEVICE_CURRENT_IP, {}, address.bytes, static_cast<u16>(id)},
               tdr::GetCurrentDDBIP, id, &address);
}

Status solicit_routers(const Slot& port, const RouterSolicitRequest& request) {
    if (!has_ipv6(port.hbaModel))
        return FAIL(ISCSI_INCOMPATIBLE, kChecks, "SDSendIPv6RouterSolic: 7610 model not allowed.\n");
    return OSD_ioctl(port, {EXT_CC_SEND_ROUTER_SOL, 0, request.bytes, {}, 0, kAllAddresses}).status;
}

Status count_rows(const Slot& port, const Ipv6Table& table, u32& count, const char* caller) {
    count = 0;
    if (Status status = check_model(port, caller)) return status;
    std::vector<u8> used;
    const Status status = read_used_rows(port, table, used);
    count = static_cast<u32>(used.size() / table.form.row_size);
    return status;
}

Status list_rows(const Slot& port, const Ipv6Table& table, void* rows, u32& count, const char* caller) {
    const u32 room = std::exchange(count, 0);
    if (Status status = check_model(port, caller)) return status;
    if (room && !rows) return ISCSI_INVALID_PARAMETER;
    std::vector<u8> used;
    if (Status status = read_used_rows(port, table, used)) return status;

    const u32 found = static_cast<u32>(used.size() / table.form.row_size);
    std::copy_n(used.begin(), std::min(found, room) * table.form.row_size, static_cast<u8*>(rows));
    if (found > room)
        return FAIL(ISCSI_BUFFER_TOO_SMALL, kChecks,
                    "%s: buffer too small, validCount = %d, bufferSize = %d\n", caller, room, room);
    count = found;
    return ISCSI_OK;
}

}  // namespace iscsi
