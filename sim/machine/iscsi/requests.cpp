// The driver's requests. A further one is a row here and a function in the file of its subject.
#include "sim/machine/iscsi/diagnostics.h"
#include "sim/machine/iscsi/entries.h"
#include "sim/machine/iscsi/firmware.h"
#include "sim/machine/iscsi/identity.h"
#include "sim/machine/iscsi/isns.h"
#include "sim/machine/iscsi/reports.h"
#include "sim/machine/iscsi/sessions.h"

namespace sim::iscsi {

namespace {
// For a request that is answered with one record.
template <auto make>
u32 tell(Port& port, Exchange& exchange) {
    // `make` is fixed at compile time, so each use in the table becomes a plain function of the
    // type that a row holds. A record larger than the caller's buffer is refused by give_record.
    return exchange.give_record(make(port));
}

// A reference as a template argument needs an object with static storage; each form gets a
// function of its own.
template <const Ipv6TableForm& form>
u32 tell_table(Port& port, Exchange& exchange) {
    return tell_ipv6_table(port, form, exchange);
}

// The record goes both ways: read_item fills the data of a local copy, and the whole record goes
// back with the other fields that the caller sent. When the read fails, `out` is left alone.
u32 get_item(Port& port, Exchange& exchange) {
    constexpr u32 kSystemArea = 3, kSecondArea = 2;
    auto record = base::load_record<DataPassthruRecord>(exchange.in);
    // dataLen comes from the caller and becomes the length of a view of record.data, so it is
    // checked before that view is made.
    if (record.dataLen > kLargestItem) return EXT_STATUS_INVALID_PARAM;
    if (u32 status = read_item(port, record.TypeOffset, record.options, {record.data, record.dataLen}))
        return status;
    // Area type 3 is answered as 2; others come back as they were sent. The read itself does not
    // depend on it.
    if (record.areaType == kSystemArea) record.areaType = kSecondArea;
    return exchange.give_record(record);
}

u32 set_item(Port& port, Exchange& exchange) {
    const auto record = base::load_record<DataPassthruRecord>(exchange.in);
    if (record.dataLen > kLargestItem) return EXT_STATUS_INVALID_PARAM;
    return write_item(port, record.TypeOffset, record.options, {record.data, record.dataLen});
}

// The firmware completes any control block, and sends its data back.
u32 pass_control_block(Port&, Exchange& exchange) {
    auto record = base::load_record<IocbPassthruRecord>(exchange.in);
    // A length beyond the command array is refused, since it is reported back as the length of the
    // response data.
    if (record.command_length > sizeof record.command) return EXT_STATUS_INVALID_PARAM;
    record.response[0] = 0x3C;
    record.response[12] = 1;
    record.response_length = record.command_length;
    // The whole command array is copied, whatever its length says: for a length of 16,
    // response_length is 16, but the bytes after the 16th are copied too.
    base::store_bytes(record.response_data, 0, record.command);
    return exchange.give_record(record);
}

// A row answers exactly one pair of code and sub-code; a 0 is no wildcard. The search takes the
// first match, so a second row for the same pair would never be reached.
constexpr struct {
    u32 code;
    u16 sub_code;
    u32 (*serve)(Port&, Exchange&);
} kRequests[] = {
    {EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_NODE, tell<node_record>},
    {EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_PORTAL, tell<portal_record>},
    {EXT_CC_QUERY, EXT_SC_QUERY_DISC_ISCSI_NODE, tell_discovered_node},
    {EXT_CC_QUERY, EXT_SC_QUERY_DISC_ISCSI_PORTAL, tell_discovered_portal},
    {EXT_CC_QUERY, EXT_SC_QUERY_DRIVER, tell<driver_record>},
    {EXT_CC_QUERY, EXT_SC_QUERY_CHIP, tell<chip_record>},
    {EXT_CC_QUERY, EXT_SC_QUERY_IP_STATE, tell_ip_state},
    {EXT_CC_QUERY, EXT_SC_QUERY_DEVICE_CURRENT_IP, tell_session_address},
    {EXT_CC_REG_AEN, 0, switch_events},
    {EXT_CC_GET_AEN, 0, tell_events},
    {EXT_CC_GET_DATA, EXT_SC_GET_INIT_FW_DEFAULTS, tell<default_settings>},
    {EXT_CC_GET_DATA, EXT_SC_GET_ACB, get_address_block},
    {EXT_CC_GET_DATA, EXT_SC_STATISTICS_GEN, tell<driver_counters>},
    {EXT_CC_GET_DATA, EXT_SC_STATISTICS_ISCSI, tell_counter_block},
    {EXT_CC_GET_DATA, EXT_SC_GET_STATISTICS_BLOCK, tell_counter_block},
    {EXT_CC_GET_DATA, EXT_SC_GET_DEVICE_ENTRY, tell_entry_state},
    {EXT_CC_GET_DATA, EXT_SC_GET_ISNS_SERVER, tell<isns_server>},
    {EXT_CC_GET_DATA, EXT_SC_GET_ISNS_TARGETS, tell_isns_targets},
    {EXT_CC_GET_DATA, EXT_SC_GET_ISNS_ANSWER, tell_isns_answer},
    {EXT_CC_GET_DATA, EXT_SC_GET_NEIGHBOR_CACHE, tell_table<kNeighborCacheForm>},
    {EXT_CC_GET_DATA, EXT_SC_GET_DESTINATION_CACHE, tell_table<kDestinationCacheForm>},
    {EXT_CC_GET_DATA, EXT_SC_GET_DEFAULT_ROUTERS, tell_table<kDefaultRoutersForm>},
    {EXT_CC_GET_DATA, EXT_SC_GET_LOCAL_PREFIXES, tell_table<kLocalPrefixesForm>},
    {EXT_CC_SET_DATA, EXT_SC_STATISTICS_GEN, clear_driver_counters},
    {EXT_CC_SET_DATA, EXT_SC_STATISTICS_ISCSI, clear_counters},
    {EXT_CC_SET_DATA, EXT_SC_SET_ISNS_SERVER, set_isns_server},
    {EXT_CC_SET_DATA, EXT_SC_SET_ACB, set_address_block},
    {EXT_CC_SEND_SCSI_PASSTHRU, 0, pass_scsi},
    {EXT_CC_DISABLE_ACB, 0, disable_address_block},
    {EXT_CC_SEND_ROUTER_SOL, 0, solicit_router},
    {INT_CC_GET_DATA, INT_SC_FLASH, get_item},
    {INT_CC_GET_DATA, INT_SC_GET_CORE_DUMP, tell_dump},
    {INT_CC_GET_DATA, INT_SC_GET_MINI_DUMP_CONFIG, get_dump_configuration},
    {INT_CC_SET_DATA, INT_SC_FLASH, set_item},
    {INT_CC_DIAG_PING, 0, ping},
    {INT_CC_HBA_RESET, 0, reset},
    {INT_CC_COPY_FW_FLASH, 0, copy_firmware},
    {INT_CC_LOGOUT_ISCSI, 0, log_out},
    {INT_CC_IOCB_PASSTHRU, 0, pass_control_block},
    {INT_CC_RESTORE_DEFAULTS, 0, restore_defaults},
    {INT_CC_DIAG_TEST, 0, run_test},
    {INT_CC_GET_RAM_DDB, 0, tell_ram_entry},
    {INT_CC_GET_FW_DETAIL_INFO, 0, tell<firmware_details>},
    {INT_CC_DCBX_TLV, 0, tell_dcbx},
    {INT_CC_SET_MINI_DUMP_CONFIG, 0, set_dump_configuration},
    {EXT_CC_GET_OS_DEVICE_NAME, 0, tell_device_name},
    {EXT_CC_GET_HBA_COUNT, 0, tell<ports_of_driver>},
};
}  // namespace

// A handler may load its input without checking the size: a read beyond the buffer throws, and the
// try around the whole function turns that into a status. State that a handler has already changed
// stays changed, so input is best taken in before anything is altered.
u32 serve_request(Port& port, u32 code, u16 sub_code, Exchange& exchange) try {
    for (const auto& row : kRequests)
        if (row.code == code && row.sub_code == sub_code) return row.serve(port, exchange);
    return EXT_STATUS_UNSUPPORTED;
} catch (const base::OutOfView&) {
    return EXT_STATUS_INVALID_PARAM;
}

}  // namespace sim::iscsi
