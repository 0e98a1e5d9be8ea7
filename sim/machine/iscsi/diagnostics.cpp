#include "sim/machine/iscsi/diagnostics.h"

#include "base/file.h"

namespace sim::iscsi {

namespace {
constexpr u32 kComplete = MailboxPassthruBlock::kComplete;

// 0, or the kind of the failure.
u32 loopback_failure(const Port& port, u32 test) {
    constexpr u32 kInternal = 7, kExternal = 8, kNoData = 1;
    return test == kInternal || (test == kExternal && port.has_link()) ? 0 : kNoData;
}

u32 switch_beacon(Port& port, u32 order) {
    if (!port.converged()) return kFirmwareCommandError;
    if (order != DiagTestBlock::kBeaconOn && order != DiagTestBlock::kBeaconOff)
        return kFirmwareParameterError;
    port.record.set("beacon", order == DiagTestBlock::kBeaconOn ? "on" : "off");
    port.session.changed();
    return 0;
}

u32 block_size(const Port& port) {
    return port.is_7610()                           ? 288
           : port.converged()                       ? 1040
           : port.record.number("device") == 0x7620 ? 936
                                                    : 1048;
}

// Enabled and willing, version 0.
std::vector<u8> tlv(u8 type, std::initializer_list<u8> body) {
    std::vector<u8> bytes = {static_cast<u8>(type << 1), static_cast<u8>(body.size() + 4), 0, 0, 0xC0, 0};
    bytes.insert(bytes.end(), body);
    return bytes;
}

// iSCSI has priority 4, with flow control, in group 1; that group's share is 40, 50 or 60 percent by the
// view.
std::vector<u8> stock_tlvs(u32 selector) {
    const u8 share = static_cast<u8>(40 + 10 * (selector & 3)), rest = 100 - share;
    const std::pair<u32, std::vector<u8>> features[] = {
        {DcbxRequestRecord::kGroups,
         tlv(2, {0, 0, 0, 0, 0x01, 0, rest, share, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0})},
        {DcbxRequestRecord::kFlowControl, tlv(3, {0, 0, 0x08, 8, 0, 0})},
        {DcbxRequestRecord::kApplications,
         tlv(4, {0x0C, 0xBC, 1, 0x1B, 0x21, 0x10, 0x89, 0x06, 0, 0x1B, 0x21, 0x08})},
    };
    std::vector<u8> data;
    for (const auto& [kind, bytes] : features)
        if (selector & kind) data.insert(data.end(), bytes.begin(), bytes.end());
    return data;
}
}  // namespace

u32 run_test(Port& port, Exchange& exchange) {
    auto block = base::load_record<DiagTestBlock>(exchange.in);
    if (block.command != INT_MB_LOOPBACK && block.command != INT_MB_BEACON) return EXT_STATUS_INVALID_PARAM;
    block.detail = block.command == INT_MB_BEACON ? switch_beacon(port, block.beacon)
                                                  : loopback_failure(port, block.test);
    block.completion = block.detail ? kFirmwareCommandError : kComplete;
    return exchange.give_record(block);
}

u32 run_loopback(Port& port, Command& command) {
    return loopback_failure(port, command.registers.mailboxIn[1]);
}

std::vector<u8> counter_block(const Port& port) {
    std::vector<u8> block(block_size(port));
    if (port.load("counters-cleared")) return block;
    const std::vector<u64> told = port.record.numbers("counters");
    for (u32 i = 0; i < block.size() / 8; ++i) {
        const u64 value = i < told.size() ? told[i] : (port.record.number("instance") + 1) << 32 | (i + 1);
        base::store_bytes(block, i * 8, base::bytes_of_record(__builtin_bswap64(value)));
    }
    return block;
}

u32 tell_counter_block(Port& port, Exchange& exchange) { return exchange.give(counter_block(port)); }

u32 tell_counters(Port& port, Command& command) {
    command.answer = counter_block(port);
    return 0;
}

u32 clear_counters(Port& port, Exchange& exchange) {
    port.keep("counters-cleared", exchange.in);
    return EXT_STATUS_OK;
}

std::array<u64, 8> driver_counters(Port& port) {
    if (port.load("driver-counters-cleared")) return {};
    return {101, 102, 103, 104, 105, 106, 107, 108};
}

u32 clear_driver_counters(Port& port, Exchange& exchange) {
    port.keep("driver-counters-cleared", exchange.in);
    return EXT_STATUS_OK;
}

u32 tell_dcbx(Port& port, Exchange& exchange) {
    constexpr u32 kPeerIsValid = 1 << 9;
    auto record = base::load_record<DcbxRequestRecord>(exchange.in);
    if (port.record.lacks("dcbx")) {
        record.mbSts[0] = kFirmwareCommandError;
        return exchange.give_record(record);
    }
    record.mbSts[0] = kComplete;
    record.mbSts[1] = port.has_link() ? kPeerIsValid : 0;
    if (record.command == INT_MB_DCBX_TLVS) {
        const std::string file(port.record.text("dcbx"));
        const auto data = file.empty() ? stock_tlvs(record.selector) : base::file::read(file);
        if (!data) give_up(port.record.name() + " names a file that cannot be read: " + file);
        base::store_bytes(record.data, 0, *data);
        record.mbSts[4] = static_cast<u32>(data->size());
    }
    return exchange.give_record(record);
}

}  // namespace sim::iscsi
