#include "iscsimgr/network/isns.h"

#include <memory>

#include "base/host.h"
#include "base/outside/iscsi_network.h"
#include "base/patience.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/network/isns_answer.h"
#include "iscsimgr/records/address.h"
#include "iscsimgr/route/route.h"
#include "iscsimgr/route/settle.h"
#include "iscsimgr/route/unsupported.h"
#include "iscsimgr/settings/addresses.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

constexpr const char *kByTarget = "SDGetAlliSNSDiscoveredTargets",
                     *kByPortal = "SDGetAlliSNSDiscoveredTargets_V2";

constexpr u32 kMostAnswers = 4096;  // the lock is held, and a server may go on for ever

void trace_state(const char* address, u8 state) {
    const char* text = cvutil_PortIPAddrString(state);
    TRACE(kDetails, "Exit: SDSet_iSNSDiscoveryConfig: %s State=%d (%s)\n", address, state,
          text ? text : "Unknown");
}

Status check_reach(Slot& port, const IscsiIpAddress& server) {
    constexpr const char* kInactive =
        "Enter: SDSet_iSNSDiscoveryConfig, cannot be completed without active IPv%d Network Interface\n";
    InitFwControlBlock own{};
    if (Status status = get_running_settings(port, own)) return status;
    const auto ipv6_states = std::span(own.ifwBytes546).first(3);
    trace_state("IPv4 Port IP", own.ifwByte86);
    trace_state("IPv6 Port IP LinkLocal", ipv6_states[0]);
    trace_state("IPv6 Port IP Routable #0", ipv6_states[1]);
    trace_state("IPv6 Port IP Routable #1", ipv6_states[2]);

    if (server.addressType == ISCSI_IPV6)
        return std::ranges::count(ipv6_states, kValidAddress)
                   ? ISCSI_OK
                   : FAIL(ISCSI_ISNS_IPV6_NOT_ACTIVE, kDetails, kInactive, 6);
    if (own.ifwByte86 != kValidAddress) return FAIL(ISCSI_ISNS_IPV4_NOT_ACTIVE, kDetails, kInactive, 4);
    const Status invalid = cvutil_IsIPv4AddressValid(own.ipAddress, own.ipAddress96, server,
                                                     !feature2(ISCSI_FEATURE2_NO_SUBNET_CHECK));
    return invalid ? ISCSI_ISNS_INVALID_ADDRESS : ISCSI_OK;
}

// The targets from `start` on; the counts in the block are cut to what it can hold.
Status fetch_block(const Slot& port, u32 start, DriverIsnsBlock& block, const char* caller) {
    block = {};
    block.start = start;
    u32 bytes = 0;
    const Status status = ask(port, both_ways(EXT_CC_GET_DATA, EXT_SC_GET_ISNS_TARGETS, block),
                              tdr::GetISNSDiscoveredTargetsV1, u32{sizeof block}, &bytes, &block);
    if (library_lacks(status, caller)) return status;
    if (status)
        return FAIL(status, kErrors, "SDGetAlliSNSDiscoveredTargets: ioctl failed, ret = %x\n", status);
    block.count = std::min<u32>(block.count, std::size(block.targets));
    for (DriverIsnsTarget& target : block.targets)
        target.portal_count = std::min<u32>(target.portal_count, std::size(target.portals));
    return ISCSI_OK;
}

// With `portals` of its portals, from number `first` on.
IsnsDiscoveredTarget cvutil_copyiSNSTarget(const DriverIsnsTarget& target, u32 first, u32 portals) {
    IsnsDiscoveredTarget record{};
    record.portalCount = portals;
    for (u32 i = 0; i < portals; ++i) {
        copy_field(record.portals[i].ipAddress, target.portals[first + i].address);
        record.portals[i].portNumber = target.portals[first + i].port;
    }
    record.ddId = target.domain;
    base::set_field(record.iscsiName, base::field_text(target.name));
    base::set_field(record.alias, base::field_text(target.alias));
    return record;
}

Status portals_from_blocks(const Slot& port, std::span<IsnsDiscoveredTarget> records, u32& count) {
    constexpr u32 kMostTargets = 512, kMostWithoutPortal = 10;
    const auto block = std::make_unique<DriverIsnsBlock>();
    for (u32 start = 0;;) {
        if (Status status = fetch_block(port, start, *block, kByPortal)) {
            count = 0;
            return status;
        }
        start += block->count;
        for (const DriverIsnsTarget& target : std::span(block->targets).first(block->count))
            for (u32 portal = 0; portal < target.portal_count; ++portal, ++count)
                if (count < records.size()) records[count] = cvutil_copyiSNSTarget(target, portal, 1);
        base::host::wait(10ms);
        if (start > (count ? kMostTargets : kMostWithoutPortal)) return ISCSI_FAILED;
        if (block->count == 0) return count > records.size() ? ISCSI_BUFFER_TOO_SMALL : ISCSI_OK;
    }
}

Status fetch_answer(const Slot& port, DriverIsnsAnswer& answer) {
    answer = {};
    u32 bytes = 0;
    return ask(port, {EXT_CC_GET_DATA, EXT_SC_GET_ISNS_ANSWER, {}, room_of(answer)}, tdr::GetISNSTargetBuffer,
               u32{sizeof answer}, &bytes, &answer);
}

// What a broken-off reading leaves in the driver would pass for the whole list in the next call.
void discard_answers(const Slot& port, DriverIsnsAnswer& answer) {
    for (u32 answers = 0; answers < kMostAnswers; ++answers)
        if (fetch_answer(port, answer) != ISCSI_OK || !answer.filled) return;
}

// `answer` is the first one; each fetch takes the next.
Status portals_from_answers(const Slot& port, DriverIsnsAnswer& answer,
                            std::span<IsnsDiscoveredTarget> records, u32& count) {
    Status result = ISCSI_OK;
    for (u32 answers = 0; answer.filled; ++answers) {
        const Status parsed =
            answers < kMostAnswers ? cvutil_parseiSNSBuffer(answer.pdu, records, count) : ISCSI_FAILED;
        if (parsed == ISCSI_BUFFER_TOO_SMALL)
            result = parsed;
        else if (parsed)
            return FAIL(parsed, kErrors, "SDGetAlliSNSDiscoveredTargets_V2: bad buffer returned, ret = %x\n",
                        parsed);
        if (Status status = fetch_answer(port, answer))
            return FAIL(status, kErrors, "SDGetAlliSNSDiscoveredTargets_V2: ioctl failed, ret = %x\n",
                        status);
    }
    return result;
}

// After a failure the firmware may have taken the server all the same.
bool has_server(const Slot& port, const IsnsServerRecord& wanted) {
    IsnsServerConfig present{};
    present.byte26 = wanted.byte26;
    if (when_ready([&] { return get_isns_server(port, present); }) != ISCSI_OK) return false;
    const std::size_t length = wanted.address.type == ISCSI_IPV6 ? 16 : 4;
    return std::ranges::equal(present.options, wanted.options) &&
           base::field_text(present.text) == base::field_text(wanted.text) &&
           present.address.addressType == wanted.address.type &&
           std::memcmp(present.address.address, wanted.address.bytes, length) == 0 &&
           present.portNumber == wanted.port;
}
}  // namespace

Status get_isns_server(const Slot& port, IsnsServerConfig& config) {
    IsnsServerRecord record{};
    record.byte26 = config.byte26;
    Request request = both_ways(EXT_CC_GET_DATA, EXT_SC_GET_ISNS_SERVER, record);
    request.least = offsetof(IsnsServerRecord, reserved);
    const Status status = ask(port, request, tdr::GetISNSServer, &record);
    if (library_lacks(status, "SDGet_iSNSDiscoveryConfig")) return status;
    if (status) return FAIL(status, kErrors, "SDGet_iSNSDiscoveryConfig: ioctl failed, ret = %x\n", status);

    copy_field(config.options, record.options);
    copy_field(config.state, record.state);
    base::set_field(config.text, base::field_text(record.text));
    const u16 type = config.address.addressType = record.address.type;
    if (type > ISCSI_IPV6)
        TRACE(kErrors, "Invalid IP Type! => %d\n", type);
    else
        std::copy_n(record.address.bytes, type == ISCSI_IPV6 ? 16 : 4, config.address.address);
    config.portNumber = record.port;
    config.byte27 = record.byte27;
    return ISCSI_OK;
}

Status set_isns_server(Slot& port, const IsnsServerConfig& config) {
    constexpr u16 kUsualPort = 3205, kNeverSet = 0xCCCC;
    constexpr u8 kWritten = 0x04;
    if (!feature2(ISCSI_FEATURE2_NO_ADDRESS_CHECK))
        if (Status status = check_reach(port, config.address)) return status;

    IsnsServerRecord record{};
    copy_field(record.options, config.options);
    base::set_field(record.text, base::field_text(config.text));
    copy_field(record.address.bytes, config.address.address);
    record.address.type = config.address.addressType;
    record.port = config.portNumber == 0 || config.portNumber == kNeverSet ? kUsualPort : config.portNumber;
    record.byte26 = config.byte26 | kWritten;
    const base::OneWait together;
    const Status status =
        ask(port, {EXT_CC_SET_DATA, EXT_SC_SET_ISNS_SERVER, room_of(record)}, tdr::SetISNSServer, &record);
    const bool was_sent = !library_lacks(status, "SDSet_iSNSDiscoveryConfig");
    if (!port.isTDRAPIMode) base::host::wait(10500ms);  // for the firmware to register and ask
    return status && was_sent && has_server(port, record) ? ISCSI_OK : status;
}

Status list_isns_targets(const Slot& port, std::span<IsnsDiscoveredTarget> records, u32& count) {
    const auto block = std::make_unique<DriverIsnsBlock>();
    count = 0;
    do {
        if (Status status = fetch_block(port, count, *block, kByTarget)) {
            count = 0;
            return status;
        }
        if (count + block->count > records.size()) return ISCSI_BUFFER_TOO_SMALL;
        for (const DriverIsnsTarget& target : std::span(block->targets).first(block->count))
            records[count++] = cvutil_copyiSNSTarget(target, 0, target.portal_count);
    } while (block->count != 0);
    return ISCSI_OK;
}

// A driver that once could not give the server's own answers is not asked for them again.
Status list_isns_portals(Slot& port, std::span<IsnsDiscoveredTarget> records, u32& count) {
    count = 0;
    if (port.iSNS_V2_Supported == 0) return portals_from_blocks(port, records, count);

    const auto answer = std::make_unique<DriverIsnsAnswer>();
    Status status = fetch_answer(port, *answer);
    if (library_lacks(status, kByPortal)) return status;
    if (status == ISCSI_ISNS_DISABLED) return ISCSI_OK;
    if (status) {
        port.iSNS_V2_Supported = 0;
        return portals_from_blocks(port, records, count);
    }
    status = portals_from_answers(port, *answer, records, count);
    if (status == ISCSI_OK || status == ISCSI_BUFFER_TOO_SMALL) return status;
    count = 0;
    discard_answers(port, *answer);
    return status;
}

}  // namespace iscsi
