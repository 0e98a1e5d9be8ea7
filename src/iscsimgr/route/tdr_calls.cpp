#include "iscsimgr/route/tdr_calls.h"

#include "base/names.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/tdr_library.h"

namespace iscsi::tdr {

namespace {
void clear(const Arguments& arguments) {
    if (arguments.record) std::memset(arguments.record, 0, arguments.record_size);
}

// A handle that no slot has is the library's to judge.
Status check_model(const Entry& entry, const Arguments& arguments) {
    if (entry.oddity != kFirstGenerationOnly && entry.oddity != kConvergedOnly) return ISCSI_OK;
    const Slot* port = UtilGetISCSIMGRDeviceFromTDRDevice(*arguments.handle);
    if (!port || port->converged() == (entry.oddity == kConvergedOnly)) return ISCSI_OK;
    return FAIL(ISCSI_WRONG_MODEL, kDetails, "Exit: IF%s - %s; Unsupported HBA Model %x, InqStatus=0x%x\n",
                entry.name, port->converged() ? "Only 76xx cards" : "Only Gen2 HBAs", port->hbaModel.get(),
                0);
}

Status switched_off(const Entry& entry, const Arguments& arguments, Status status) {
    clear(arguments);
    return FAIL(status, kDetails, "Exit: IF%s() **DISABLED** rc=0x%x\n", entry.name, status);
}

Status not_supported(const Entry& entry, Status status) {
    return FAIL(status, kDetails, "Exit: IF%s() Not Supported Feature rc=0x%x, DriverSupported1=0x%x\n",
                entry.name, status, supported_groups());
}

Status answer_when_masked(const Entry& entry, const Arguments& arguments) {
    constexpr u16 kOldestIscsiMinor = 20;
    if (entry.oddity == kMaskedIsOldDriver) return switched_off(entry, arguments, ISCSI_WRONG_DRIVER);
    if (entry.oddity == kMaskedIsEmpty) return switched_off(entry, arguments, ISCSI_OK);
    if (entry.oddity != kMaskedIsGuessed) return not_supported(entry, ISCSI_LOW_LEVEL_NOT_SUPPORTED);
    clear(arguments);
    if (auto detail = static_cast<INT_FW_DETAIL_INFO*>(arguments.record))
        detail->iscsi_version[1] = kOldestIscsiMinor;
    return not_supported(entry, ISCSI_OK);
}

void copy_targets(base::Bytes answer, base::MutableBytes targets) {
    for (std::size_t at = 0; at + sizeof(SendTargetEntry) <= answer.size(); at += sizeof(SendTargetEntry)) {
        auto target = base::load_record<SendTargetEntry>(answer, at);
        std::ranges::fill(target.reserved282, 0);
        std::ranges::fill(target.reserved294, 0);
        base::store_bytes(targets, at, base::bytes_of_record(target));

        const base::Bytes address = std::span(target.address).first(6);
        TRACE(kDetails, "IFTDRSetInteractiveSendTarget() %s target %.256s, IP type %d, address %s\n",
              target.address_type <= ISCSI_IPV6 && std::ranges::count(address, 0) < 6 ? "valid" : "invalid",
              target.name, target.address_type, base::hex_pairs(address).c_str());
    }
}
}  // namespace

Status through_gate(Number number, const Arguments& arguments, const std::function<u32(void*)>& call) {
    const Entry& entry = kEntries[number];
    TRACE_ENTER(arguments.handle.value_or(trace::device()), "Enter: IF%s() \n", entry.name);
    if (Status refusal = check_model(entry, arguments)) return refusal;
    if (!feature1(ISCSI_FEATURE1_LOW_LEVEL_EXTRAS)) {
        if (entry.oddity == kExtra) return switched_off(entry, arguments, ISCSI_OK);
        if (entry.oddity == kExtraChange) return not_supported(entry, ISCSI_LOW_LEVEL_NOT_SUPPORTED);
    }
    if (is_masked(entry.group)) return answer_when_masked(entry, arguments);

    Status status = ISCSI_LOW_LEVEL_NOT_SUPPORTED;
    if (void* address = entry_point(number)) {
        TRACE(kDetails, "Calling: %s()\n", entry.name);
        status = call(address);
    }
    TRACE(kDetails, "Exit: IF%s() rc=0x%x\n", entry.name, status);
    return status;
}

Status send_targets(u32 handle, void* portal, u32 size, u32* bytes, u32* state, void* targets) {
    if (!targets || !portal || !bytes || !state)
        return FAIL(ISCSI_LOW_LEVEL_INVALID_PARAMETER, kErrors,
                    "Exit: IFTDRSetInteractiveSendTarget() NULL Input Parameter\n");
    std::memset(targets, 0, size);
    if (const Entry& entry = kEntries[kSetInteractiveSendTarget]; is_masked(entry.group)) {
        *bytes = 0;
        *state = kTargetsAreEntries;
        return not_supported(entry, ISCSI_NOT_SUPPORTED);
    }
    if (!entry_point(kSetInteractiveSendTarget)) return ISCSI_LOW_LEVEL_NOT_SUPPORTED;
    if (*state == kNoTargetsWanted) {
        *bytes = 0;
        return ISCSI_OK;
    }

    std::vector<u8> answer(size);
    *bytes = *state = 0;
    const Status status = SetInteractiveSendTarget(handle, portal, size, bytes, state, answer.data());
    answer.resize(std::min(*bytes, size));
    if (*state != kTargetsAreEntries) {  // the portal's text
        std::ranges::copy(answer, static_cast<u8*>(targets));
        return status;
    }

    const std::size_t found = *bytes / sizeof(SendTargetEntry),
                      room = answer.size() / sizeof(SendTargetEntry);
    TRACE(kDetails, "IFTDRSetInteractiveSendTarget() found %zu targets, room for %zu\n", found, room);
    trace::dump(kDetails, std::span(answer).first(std::min<std::size_t>(answer.size(), 1000) / 32 * 32));
    copy_targets(answer, {static_cast<u8*>(targets), size});
    return found > room ? ISCSI_BUFFER_TOO_SMALL : status;
}

}  // namespace iscsi::tdr
