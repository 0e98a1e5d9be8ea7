#include "flash/regions/switches/personality.h"

#include "base/soundness.h"
#include "base/text.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "flash/regions/areas/builders.h"
#include "port/regions/board_addresses.h"
#include "port/regions/load.h"
#include "port/regions/replace.h"
#include "report/xml.h"

namespace {

constexpr u32 kFeatureMask = 12, kPersonalitiesShift = 22;  // in the feature mask region
constexpr u8 kBothPersonalities = 2;
constexpr u32 kControl = 4, kChecksum = 252;  // in the feature configuration area
constexpr u32 kConverged = 0x01, kSenseKey = 0x10;
constexpr u32 kExclusivity = 64, kUserMayChange = 0x10;  // in the board configuration

constexpr auto is_orvell = of_family<kFactoryOrvell>;

int read(const SDMDevice& port, u32 region, u32 least, std::vector<u8>& image) {
    if (!is_orvell(port)) return kHbaFeatureUnsupported;
    const Obstacle obstacle = read_region(port, region, least, image);
    return obstacle ? obstacle->status() : kSuccess;
}

u32 with_request(u32 control, u8 request) {
    switch (request) {
        case kFcPersonality:
            return control & ~kConverged;
        case kCnaPersonality:
            return control | kConverged;
        case kSenseKeyFc:
            return control | kSenseKey;
        case kSenseKeyCna:
            return control | kSenseKey | kConverged;
    }
    return control;
}

const char* name_of(u8 personality) {
    if (personality == kFcPersonality) return "FC";
    if (personality == kCnaPersonality) return "CNA";
    return personality == kSenseKeyFc || personality == kSenseKeyCna ? "Sense Key" : nullptr;
}

Obstacle refuse_user(const SDMDevice& port) {
    if (!isAdapterSupported(&port)) return refused_board(port);
    if (!is_orvell(port)) return Told{kHbaFeatureUnsupported, refused_board(port).text};
    if (CheckOrvellPersonalityChangeOption(port)) return {};
    return Told{kPersonalityLocked,
                about(port, "Personality change of HBA instance %d (%s) is not available to end-user!")};
}

std::string xml_personality(const char* type) {
    const std::string line = base::format("\t\t<Personality Type=\"%s\"/>", type);
    dkmoPrint(line);
    return line;
}

// Under -x it has written its element.
Told personality_of(const SDMDevice& port) {
    if (auto obstacle = refuse_user(port)) return *obstacle;
    u8 personality = 0;
    const int status = GetAdapterFeatureConfigArea(port, personality);
    if (status == kPersonalityUnsupported)
        return {
            status,
            command.xml()
                ? xml_personality("Current adapter is not capable to support dual personality type!")
                : about(port, "Current adapter %d (%s) is not capable to support dual personality type!")};
    const char* name = status == kSuccess ? name_of(personality) : nullptr;
    if (!name) return {status};
    if (command.xml()) xml_personality(name);
    return {kSuccess, about(port, "Current personality of adapter %d (%s) is ") + name + " type."};
}

Told change(const SDMDevice& port, u8 request) {
    if (auto obstacle = refuse_user(port)) return *obstacle;
    u8 current = 0;
    const int status = GetAdapterFeatureConfigArea(port, current);
    if (status == kPersonalityUnsupported)
        return {status, about(port, "HBA instance %d (%s) is not capable to support dual personality type!")};
    if (status != kSuccess) return {status};
    if (current == request)
        return {passed_over(kPersonalityUnchanged),
                base::format("Current adapter personality is %s. Change not needed for HBA instance %d (%s)!",
                             current == kFcPersonality ? "FC" : "CNA", port.DeviceNumber,
                             model_text(port).c_str())};
    if (const int failure = SetAdapterFeatureConfigArea(port, request))
        return {kPersonalityChangeFailed,
                failure == kImageDataInvalid
                    ? damaged_region(port, kRegionFeatureConfig).text
                    : about(port, "Failed to change adapter personality of HBA instance %u (%s)!")};

    const bool fixed = request == kFcPersonality || request == kCnaPersonality;
    const bool needs_power_cycle = !fixed || GetAdapterChipRevision(&port) == 1;
    return {kSuccess,
            base::format(
                "Update adapter personality of HBA instance %u (%s) complete. Please %s machine. Make "
                "sure to change the SFP module to a compatible one%s before reboot.",
                port.DeviceNumber, model_text(port).c_str(), needs_power_cycle ? "power cycle" : "reboot",
                fixed ? base::format(" (%s)", name_of(request)).c_str() : ""),
            true};
}

// The element holds the port's names alone; what is told follows it.
void name_port(const SDMDevice& port) { const XmlPort element(&port); }

}  // namespace

int GetAdapterFeatureMask(const SDMDevice& port, u8& mask) {
    std::vector<u8> image;
    if (int status = read(port, kRegionFeatureMask, kFeatureMask + sizeof(u32), image)) return status;
    mask = base::load_le32(image, kFeatureMask) >> kPersonalitiesShift & 3;
    VTCXLogMessage(kDebug, "GetAdapterFeatureMask: changeable=%d", mask);
    return kSuccess;
}

int GetAdapterFeatureConfigArea(const SDMDevice& port, u8& personality) {
    u8 mask = 0;
    std::vector<u8> area;
    if (int status = GetAdapterFeatureMask(port, mask)) return status;
    if (int status = read(port, kRegionFeatureConfig, kFeatureAreaSize, area)) return status;
    VTCXLogMessage(kDebug, "GetAdapterFeatureConfigArea: Signature=0x%x FeatureCfgCtrl=0x%x",
                   base::load_le32(area, 0), base::load_le32(area, kControl));
    personality = area[kControl];
    return mask == kBothPersonalities ? kSuccess : kPersonalityUnsupported;
}

int SetAdapterFeatureConfigArea(const SDMDevice& port, u8 request) {
    const WritingAdapter writing;
    u8 mask = 0;
    std::vector<u8> area;
    if (int status = GetAdapterFeatureMask(port, mask)) return status;
    if (mask != kBothPersonalities) return kPersonalityUnsupported;
    if (int status = read(port, kRegionFeatureConfig, kFeatureAreaSize, area)) return status;
    if (!base::is_sound(kRegionFeatureConfig, area)) return kImageDataInvalid;
    const std::vector<u8> before = area;
    base::store_le32(area, kControl, with_request(base::load_le32(area, kControl), request));
    store_sum32(area, kChecksum, 0, kFeatureAreaSize);
    return static_cast<int>(write_flash_region(port, kRegionFeatureConfig, before, area, false));
}

int GetOrvellAdapterFeatureExclusivityMask(const SDMDevice& port, bool& option) {
    std::vector<u8> image;
    if (int status = read(port, kRegionBoardConfig, kOrvellBoardConfig.size, image)) return status;
    option = image[kExclusivity] & kUserMayChange;
    return kSuccess;
}

bool CheckOrvellPersonalityChangeOption(const SDMDevice& port) {
    bool option = false;
    if (int status = GetOrvellAdapterFeatureExclusivityMask(port, option))
        VTCXLogMessage(kDebug,
                       "CheckOrvellPersonalityChangeOption: Unable to query adapter personality user change "
                       "option (error = %d)!",
                       status);
    return option;
}

int DisplayAdapterActiveFeatureConfig(const SDMDevice& port) {
    const XmlDocument document;
    name_port(port);
    return report(personality_of(port));
}

int DisplayAllAdapterActiveFeatureConfig() {
    const XmlDocument document;
    int status = kSuccess;
    for (const auto& port : GetMyDeviceList()) {
        if (!is_orvell(*port)) continue;
        name_port(*port);
        if (isVirtualPortHBA(*port)) continue;
        const Told told = personality_of(*port);
        if (!command.xml()) report(told);
        if (told.status() != kSuccess) status = told.status();
    }
    return command.xml() ? report(status, "") : status;
}

int ChangeAdapterActiveFeatureConfig(const SDMDevice& port, u8 request) {
    const WritingAdapter writing;
    const XmlDocument document;
    name_port(port);
    return report(change(port, request));
}

int ChangeAllAdaptersActiveFeatureConfig(u8 request) {
    const XmlDocument document;
    const SDMDevice* changed = nullptr;  // the ports of a board follow each other
    int last_status = kSuccess;
    const Tally tally = change_all_flash([&](const SDMDevice& port) {
        if (!is_orvell(port)) return passed_over(last_status);
        name_port(port);
        if (isVirtualPortHBA(port) || (changed && same_board(*changed, port)))
            return passed_over(last_status);
        const Told told = change(port, request);
        if (!command.xml()) report(told);
        last_status = told.status();
        if (last_status == kSuccess) changed = &port;
        return told.outcome;
    });
    return command.xml() ? report(tally.result(), "", tally.result() == kSuccess) : tally.result();
}
