#include "nicmgr/backend/settings.h"

#include "nicmgr/ground/trace.h"

namespace {
constexpr u32 kKeep = 0;

bool isValidSetting(u32 value, const u32* options, u32 count) {
    return value == kKeep || std::find(options, options + count, value) != options + count;
}
}  // namespace

CNA_STATUS noted(const Port& port, const char* verb, const char* setting, CNA_STATUS status) {
    const char* back_end = port.accessMode == AccessMode::Sd ? "sd" : "fr";
    if (status) LOG_ERROR("%s%s%s() returned error %u:%s", back_end, verb, setting, WITH_TEXT(status));
    return status;
}

CNA_STATUS set_checksum_offload(Port& port, CNA_TOE_CFG config, int need_reset) {
    CNA_TOE_CAPABILITIES caps{};
    if (CNA_STATUS status = setting::ChecksumOffloadCapabilities.get(port, caps)) return status;
    if (!isValidSetting(config.IPv4TCPOffload, caps.IPv4TCPOffloadValues, caps.IPv4TCPOffloadValueCnt) ||
        !isValidSetting(config.IPv4UDPOffload, caps.IPv4UDPOffloadValues, caps.IPv4UDPOffloadValueCnt))
        return CNA_STATUS_OUT_OF_RANGE;

    constexpr u32 CNA_TOE_CFG::*kMayBeKept[] = {&CNA_TOE_CFG::CheckSumOffload, &CNA_TOE_CFG::IPv4Offload,
                                                &CNA_TOE_CFG::IPv4UDPOffload, &CNA_TOE_CFG::IPv4TCPOffload};
    auto is_kept = [&](auto member) { return config.*member == kKeep; };
    if (CNA_TOE_CFG current{};
        std::ranges::any_of(kMayBeKept, is_kept) && !setting::ChecksumOffloadConfig.get(port, current))
        for (auto member : kMayBeKept)
            if (is_kept(member)) config.*member = current.*member;
    return setting::ChecksumOffloadConfig.set(port, config, need_reset);
}
