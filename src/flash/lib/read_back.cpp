// Comparing an adapter with the file that it was updated from. Not in the engine's build.
#if !FLASH_ENGINE_VARIANT
#include "flash/lib/layout_table.h"
#include "flash/lib/make.h"
#include "flash/lib/plan.h"
#include "flash/lib/rom_chain.h"

namespace flash {

namespace {
constexpr char kName[] = "cvfuPostValidateFlash";
constexpr Planner kReadBack = {.name = kName, .says_fail = true, .names_vpd = false};

CVFU_STATUS compare(const Port& port, const Write& write, const Plan& plan) {
    u32 code = write.rule->code;
    std::vector<u8> content(write.size), expected;
    if (CVFU_STATUS failed = port.read(code, content)) {
        cvfuLogMessage(kDebug, "%s: Region 0x%x read failed with error %u", kName, code, failed);
        return CVFU_FLASH_READ;
    }
    plan.make_content(write, expected);
    // Each update puts its own time into the layout table behind boot code.
    if (write.rule->writing & kTable) {
        std::size_t table = plan.component_size(write);
        cvfuLogMessage(kDebug, "%s: ***** regionLen+iltLen=0x%zx", kName, table + plan.table.size());
        base::store_bytes(expected, table, base::Bytes(content).subspan(table, plan.table.size()));
    }
    bool same = content == expected;
    // The settings of a BIOS are the adapter's: the update kept them, or its user has changed them since.
    if (!same && write.rule->maker->work != Maker::Copies) {
        if (preserve_defaults(content, expected))
            same = content == expected;
        else
            cvfuLogMessage(kDebug, "%s: Region No=0x%02x cvfuPreserveKXPDefaults() failed", kName, code);
    }
    cvfuLogMessage(kDebug, "%s: Region 0x%x validation %s.", kName, code, same ? "success" : "failed");
    return same ? CVFU_SUCCESS : CVFU_FLASH_DIFFERS;
}

CVFU_STATUS read_back(const Port& port, const cvfuHbaIdentifiers& adapter, base::Bytes file) {
    cvfuLogMessage(kDebug, "%s: Enter...", kName);
    const FamilyRules* family = rules_of(adapter.deviceKXP);
    if (!family || family->family == Family::Kallor) return CVFU_UNKNOWN_DEVICE;
    std::vector<FlashRegion> flash;
    if (!read_layout(port, kReadBack, flash)) return CVFU_FAILED;
    if (flash.empty()) {
        cvfuLogMessage(kError, "%s: No valid region", kName);
        return CVFU_FAILED;
    }
    std::optional<Plan> plan;
    if (CVFU_STATUS status = make_plan(*family, adapter, file, flash, kReadBack, plan)) return status;
    for (auto write = plan->writes.begin(); write != plan->writes.end(); ++write) {
        // Of several writes to one region, the last one stays in flash.
        bool overwritten = std::any_of(write + 1, plan->writes.end(),
                                       [write](const Write& later) { return later.rule == write->rule; });
        if (overwritten || is_refused(*write, port, adapter, kName)) continue;
        if (CVFU_STATUS status = compare(port, *write, *plan)) return status;
    }
    return CVFU_SUCCESS;
}

}  // namespace

}  // namespace flash

using namespace flash;

CVFU_STATUS cvfuPostValidateFlash(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,
                                  uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,
                                  uint32_t imageBufSize, const uint8_t* imageBuf) {
    const DEVICE_UPDATE_FUNCTIONS* host = host_at(dufIndex);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    CVFU_STATUS result = status(CVFU_INVALID_IMAGE, [&] {
        return read_back(Port(portID, *host),
                         adapter(deviceID, ssDeviceID, ssVendorID, chipVersion, acAdapterModel),
                         given(imageBuf, imageBufSize));
    });
    cvfuLogMessage(kDebug, "%s: exit response=%d", kName, result);
    return result;
}

CVFU_STATUS cvfuPostValidateFirmwareImage(void* portID, uint32_t deviceID, uint32_t ssDeviceID,
                                          uint32_t ssVendorID, uint32_t chipVersion,
                                          const char* acAdapterModel, int imageBufSize,
                                          const uint8_t* imageBuf) {
    if (!imageBuf) return CVFU_FAILED;
    const DEVICE_UPDATE_FUNCTIONS* host = find_host(deviceID);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    return cvfuPostValidateFlash(portID, static_cast<u32>(host - gDeviceUpdateFunctions), deviceID,
                                 ssDeviceID, ssVendorID, static_cast<u16>(chipVersion), acAdapterModel,
                                 static_cast<u32>(std::max(imageBufSize, 0)), imageBuf);
}

CVFU_STATUS cvfuCompareILTWithFLT(uint32_t, uint16_t, uint32_t, const uint8_t*,
                                  const CVFU_FLASH_LAYOUT_TABLE*) {
    return CVFU_SUCCESS;
}
#endif
