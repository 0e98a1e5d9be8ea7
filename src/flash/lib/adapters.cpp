// Which adapters an image file is for, and how a port of an adapter boots.
#include <array>
#include <cstdlib>
#include <memory>
#include <set>

#include "base/converged.h"
#include "base/maker.h"
#include "base/text.h"
#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/variant.h"

static_assert(sizeof(CVFU_BOOTINFO_T) == 136);

namespace flash {

namespace {

using Adapters = std::vector<CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY>;

// Each adapter once, from the lists with a card type; from the default list when there is no other.
Adapters adapters_of(const LayoutTable& table) {
    constexpr char kName[] = "cvfuGetFirmwareImageSupportedAdapters";
    Adapters adapters;
    std::set<std::array<u16, 4>> known;  // files may name very many
    cvfuLogMessage(kDebug, "%s: numberOfCardType=%zx", kName, table.card_lists.size());
    for (std::size_t i = 0; i < table.card_lists.size(); ++i) {
        const CardList& list = table.card_lists[i];
        if (list.card_type == 0 && table.card_lists.size() > 1) continue;
        cvfuLogMessage(kDebug, "%s: list i=%zx list->noEntriesInList=%zx", kName, i, list.cards.size());
        for (const ILT_CardTypeList_Entry_t& card : list.cards) {
            if (!known.insert({card.deviceID, card.vendorID, card.subSystemDID, card.subSystemVID}).second)
                continue;
            adapters.push_back({card.deviceID, card.vendorID, card.subSystemDID, card.subSystemVID});
            cvfuLogMessage(kDebug, "%s: added entry sid=%4.4x vid=%4.4x ssid=%4.4x svid=%4.4x", kName,
                           card.deviceID, card.vendorID, card.subSystemDID, card.subSystemVID);
        }
    }
    return adapters;
}

// Chip revisions in the order in which the file names them; some region codes stand for one.
std::string chips_of(const LayoutTable& table, const Adapters& adapters) {
    auto has = [&adapters](Family family) {
        return std::any_of(adapters.begin(), adapters.end(), [family](const auto& entry) {
            return converged_function(entry.deviceID).family == family;
        });
    };
    bool kallor = has(Family::Kallor), r7v = has(Family::R7V);
    u16 chips[8];
    u32 count = 0;
    for (const ILT_Region_t& region : table.regions) {
        cvfuAddChipIDToList(region.chipRevision, chips, &count);
        if (kallor && region.regionType == kRegionFcFirmware) {
            cvfuAddChipIDToList(1, chips, &count);
            cvfuAddChipIDToList(2, chips, &count);
        }
        if (r7v && region.regionType == kRegionOldNicFirmware) cvfuAddChipIDToList(kR7vB0, chips, &count);
        if (r7v && region.regionType == kRegionNicFirmware) cvfuAddChipIDToList(kR7vC0, chips, &count);
    }
    if (count == 0) return "UNKNOWN";

    const char* second = kallor && !variant::kShowsOnlyB0 ? "A1, B0" : "B0";
    const struct {
        u16 chip;
        const char* name;
    } names[] = {{kR7vB0, "B0"}, {kR7vB1, "B1"}, {kR7vC0, "C0"}, {kR7vD0, "D0"}, {1, "A0"}, {2, second}};
    std::string text;
    for (u32 i = 0; i < count; ++i) {
        if (chips[i] == 0) continue;  // any
        std::string name = base::format("0x%2.2X", chips[i]);
        for (const auto& row : names)
            if (row.chip == chips[i]) name = row.name;
        text += (text.empty() ? "" : ", ") + name;
    }
    return text;
}

// Lists go to callers who free them.
CVFU_STATUS hand_over(const Adapters& adapters, CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** list, u32* count) {
    if (adapters.empty()) return CVFU_SUCCESS;
    auto copy = static_cast<CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY*>(std::calloc(adapters.size(), sizeof **list));
    if (!copy) return CVFU_NO_MEMORY;
    std::copy(adapters.begin(), adapters.end(), copy);
    *list = copy;
    *count = static_cast<u32>(adapters.size());
    return CVFU_SUCCESS;
}

CVFU_STATUS read_table(base::Bytes file, std::optional<LayoutTable>& table) {
    table = read_layout_table(file);
    if (table && has_layout_signature(file)) return CVFU_SUCCESS;
    cvfuLogMessage(kError, "cvfuGetFirmwareImageSupportedAdapters: %s",
                   table ? "Invalid ILTHeader signature" : "Invalid ILTHeader");
    return CVFU_INVALID_LAYOUT;
}

}  // namespace

}  // namespace flash

using namespace flash;

CVFU_STATUS cvfuGetFirmwareImageSupportedAdapters(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** cardList,
                                                  uint32_t* cardCount, const uint8_t* imageBuffer,
                                                  uint32_t imageBufferSize) {
    if (!cardList || !cardCount) return CVFU_FAILED;
    *cardList = nullptr;
    *cardCount = 0;
    // Called before any adapter is looked at: any host's log will do.
    if (!g_cvfuLogMsg && gDeviceUpdateFunctionCount > 0)
        g_cvfuLogMsg = gDeviceUpdateFunctions[gDeviceUpdateFunctionCount - 1].cvfuLogMsg;
    return status(CVFU_INVALID_LAYOUT, [&] {
        std::optional<LayoutTable> table;
        CVFU_STATUS result = read_table(given(imageBuffer, imageBufferSize), table);
        if (!result) result = hand_over(adapters_of(*table), cardList, cardCount);
        cvfuLogMessage(kDebug, "cvfuGetFirmwareImageSupportedAdapters: returns %u entries", *cardCount);
        return result;
    });
}

CVFU_STATUS cvfuGetFirmwareImageSupportedAdaptersV2(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** cardList,
                                                    uint32_t* cardCount, char** chipIDs,
                                                    const uint8_t* imageBuffer, uint32_t imageBufferSize) {
    if (!chipIDs) return CVFU_FAILED;
    constexpr std::size_t kLongest = 192;
    *chipIDs = static_cast<char*>(cvfuZMalloc(kLongest));
    if (!*chipIDs) return CVFU_NO_MEMORY;
    CVFU_STATUS listed =
        cvfuGetFirmwareImageSupportedAdapters(cardList, cardCount, imageBuffer, imageBufferSize);
    if (listed) {
        cvfuLogMessage(kError, "cvfuGetFirmwareImageSupportedAdaptersV2: Failure retrieving cardList");
        return listed;
    }
    return status(CVFU_INVALID_LAYOUT, [&]() -> CVFU_STATUS {
        LayoutTable table = read_layout_table(given(imageBuffer, imageBufferSize)).value();
        std::string chips = chips_of(table, Adapters(*cardList, *cardList + *cardCount));
        std::strncpy(*chipIDs, chips.c_str(), kLongest - 1);
        cvfuLogMessage(kDebug, "cvfuGetFirmwareImageSupportedAdaptersV2 reporting chipID's [%s]", *chipIDs);
        return CVFU_SUCCESS;
    });
}

CVFU_STATUS cvfuGetFirmwareImageSupportedAdaptersV3(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** cardList,
                                                    uint32_t* cardCount, char** chipIDs,
                                                    const uint8_t* imageBuffer, uint32_t imageBufferSize) {
    if (!cardList || !cardCount || !chipIDs) return CVFU_FAILED;
    *cardList = nullptr;
    *cardCount = 0;
    auto any_board = [](u32 device) {
        return CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY{device, MakerPciVendorId, 0xFFFF, 0xFFFF};
    };
    return status(CVFU_FAILED, [&]() -> CVFU_STATUS {
        Adapters adapters;
        if (cvfuValidateFCFirmwareImage(imageBuffer, imageBufferSize, "65", 2))
            adapters = {any_board(0x6540), any_board(0x6520)};
        else if (cvfuValidateFCFirmwareImage(imageBuffer, imageBufferSize, "66", 2))
            adapters = {any_board(0x6620)};
        else
            return cvfuGetFirmwareImageSupportedAdaptersV2(cardList, cardCount, chipIDs, imageBuffer,
                                                           imageBufferSize);
        std::unique_ptr<char, decltype(&std::free)> chips(strdup("NA"), &std::free);
        CVFU_STATUS result = chips ? hand_over(adapters, cardList, cardCount) : int{CVFU_NO_MEMORY};
        if (!result) *chipIDs = chips.release();
        return result;
    });
}

void cvfuAddChipIDToList(uint16_t chipID, uint16_t* chipIDList, uint32_t* chipIDCount) {
    constexpr u32 kMost = 8;
    uint16_t* end = chipIDList + std::min(*chipIDCount, kMost);
    if (*chipIDCount >= kMost || std::find(chipIDList, end, chipID) != end) return;
    *end = chipID;
    ++*chipIDCount;
}

// The mark of the file is "KXP65xx", any byte, "Firmware".
int cvfuValidateFCFirmwareImage(const uint8_t* imageBuffer, uint32_t imageBufferSize, const char* familyCode,
                                uint32_t familyCodeLength) {
    if (familyCodeLength != 2)
        cvfuLogMessage(kDebug, "cvfuValidateFCFirmwareImage: familyCodeLength=%u", familyCodeLength);
    return answer(0, [&] {
        base::Bytes file = given(imageBuffer, imageBufferSize);
        std::string mark = std::string("KXP").append(familyCode, 2) + "xx";
        for (auto at = base::find(file, mark); at; at = base::find(file, mark, *at + 1))
            if (base::holds(file, *at, 16) && std::memcmp(file.data() + *at + 8, "Firmware", 8) == 0)
                return 1;
        return 0;
    });
}

static CVFU_STATUS read_boot_region(const Port& port, u32 region, const char* name,
                                    std::vector<u8>& content) {
    if (CVFU_STATUS failed = port.make_room(region, content, "cvfuGetPortBootInfo", name)) return failed;
    CVFU_STATUS failed = port.read(region, content);
    if (failed)
        cvfuLogMessage(kError, "cvfuGetPortBootInfo() - cvfuReadFlashRegion(%s) failed with error %u", name,
                       failed);
    return failed;
}

// The adapter's iSCSI settings have a block for each port.
static CVFU_STATUS read_iscsi_boot(const Port& port, u32 physical_port, CVFU_BOOTINFO_T& info) {
    constexpr u32 kBlock = 0x400, kBootOptions = 0x3B0;
    constexpr u8 kHighestMode = 4;
    std::vector<u8> settings;
    CVFU_STATUS result = read_boot_region(port, kRegionIscsiParameters, "ISCSI_PARAMETERS", settings);
    if (result) return result;
    if (physical_port > 3) {
        info.ISCSIFlags = 0xFF00;
        cvfuLogMessage(kError, "cvfuGetPortBootInfo() -  physicalPort value out of range 0..3");
    } else if (base::holds(settings, kBlock * physical_port + kBootOptions, 2)) {
        info.ISCSIFlags = base::load_le16(settings, kBlock * physical_port + kBootOptions);
    }
    info.ISCSIMode = static_cast<u8>(info.ISCSIFlags >> 8);
    if (info.ISCSIMode > kHighestMode) {
        cvfuLogMessage(kError, "cvfuGetPortBootInfo() - invalid mode - pBootInfo->ISCSIFlags = 0x%4.4x",
                       info.ISCSIFlags);
        info.ISCSIMode = kHighestMode;
    }
    return CVFU_SUCCESS;
}

static CVFU_STATUS read_fcoe_boot(const Port& port, u32 physical_port, CVFU_BOOTINFO_T& info) {
    constexpr u32 kHostParameters = 0x100, kBootFromSan = 8;
    std::string name = base::format("SDM_OPT_ROM_REGION_R7V_FCOE_NVRAM_%u", physical_port);
    std::vector<u8> nvram;
    CVFU_STATUS result =
        read_boot_region(port, physical_port == 0 ? kRegionNvram0 : kRegionNvram1, name.c_str(), nvram);
    if (result || !base::holds(nvram, kHostParameters, 2)) return result;
    u16 parameters = base::load_le16(nvram, kHostParameters);
    cvfuLogMessage(kDebug, "cvfuGetPortBootInfo: Port%u, hostParamBlock=%4.4X", physical_port, parameters);
    info.FCBFSEnabled = parameters & kBootFromSan ? 1 : 0;
    return CVFU_SUCCESS;
}

CVFU_STATUS cvfuGetPortBootInfo(void* portID, uint32_t deviceID, uint32_t physicalPort,
                                CVFU_BOOTINFO_T* pBootInfo) {
    cvfuLogMessage(kDebug, "cvfuGetPortBootInfo");
    if (!pBootInfo) return CVFU_INVALID_PARAMETER;
    *pBootInfo = {};
    const DEVICE_UPDATE_FUNCTIONS* host = find_host(deviceID);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    cvfuLogMessage(kDebug, "cvfuGetPortBootInfo: DeviceID protocol supported");
    Family family = converged_function(deviceID).family;
    if (family != Family::R7V && family != Family::Orvell && family != Family::Breska) {
        cvfuLogMessage(kDebug, "cvfuGetPortBootInfo: DeviceID HW not supported");
        return CVFU_UNKNOWN_DEVICE;
    }
    return status(CVFU_FAILED, [&] {
        Port port(portID, *host);
        CVFU_STATUS iscsi = read_iscsi_boot(port, physicalPort, *pBootInfo);
        if (iscsi == CVFU_NO_REGION || family != Family::R7V) return iscsi;
        CVFU_STATUS fcoe = read_fcoe_boot(port, physicalPort, *pBootInfo);
        return iscsi ? iscsi : fcoe;
    });
}
