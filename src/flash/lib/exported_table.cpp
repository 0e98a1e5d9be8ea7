// Steps that hosts may call: the layout table of an image file with its card types, sums and words.
#include "base/checksum.h"
#include "base/converged.h"
#include "base/maker.h"
#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"

using namespace flash;

static_assert(sizeof(ILT_Header_t) == 32 && sizeof(ILT_Region_t) == 32 && sizeof(ILT_Timestamp_t) == 32);
static_assert(sizeof(ILT_CardType_Header_t) == 8 && sizeof(ILT_CardTypeList_t) == 8);
static_assert(sizeof(ILT_CardTypeList_Entry_t) == 8 && sizeof(MBI_Version_t) == 66);

// ---- Layout table ----

static ILT_Header_t header_of(const uint8_t* buffer) { return record_at<ILT_Header_t>(buffer); }
// The callers' buffers, which they may write to.
template <typename Record>
static Record* place_at(const uint8_t* buffer, std::size_t offset) {
    return reinterpret_cast<Record*>(const_cast<uint8_t*>(buffer) + offset);
}

int cvfuILT_ValidateILTHeader(const uint8_t* buffer, uint32_t buflen) {
    return answer(0, [&] { return int{buffer && read_layout_table({buffer, buflen})}; });
}
uint32_t cvfuILT_Header_GetImageHeaderSize(const uint8_t*) { return sizeof(ILT_Header_t); }
int cvfuILT_Header_CompareSignature(const uint8_t* buffer) { return has_layout_signature({buffer, 4}); }
uint16_t cvfuILT_Header_GetTableVersion(const uint8_t* buffer) { return header_of(buffer).tableVersion; }
uint16_t cvfuILT_Header_GetTableLength(const uint8_t* buffer) { return header_of(buffer).tableLength; }
uint16_t cvfuILT_Header_GetTableCheckSum(const uint8_t* buffer) { return header_of(buffer).tableChecksum; }
uint16_t cvfuILT_Header_GetNumOfRegionEntries(const uint8_t* buffer) {
    return header_of(buffer).numOfEntries;
}
char* cvfuILT_Header_GetImageVersion(const uint8_t* buffer, char* pImageVer) {
    return answer(pImageVer,
                  [&] { return std::strcpy(pImageVer, package_version(header_of(buffer)).c_str()); });
}
int cvfuILT_Header_GetImageVersionNoSeparator(const uint8_t* buffer, char* pImageVer) {
    return answer(0, [&] {
        std::strcpy(pImageVer, package_version(header_of(buffer), "%02d%02d%02d").c_str());
        return 0;
    });
}
ILT_Timestamp_t* cvfuILT_Region_GetTimeStampEntry(const uint8_t* buffer) {
    return place_at<ILT_Timestamp_t>(buffer, sizeof(ILT_Region_t) * header_of(buffer).numOfEntries);
}
ILT_Region_t* cvfuILT_Region_GetRegionByIndex(const uint8_t* buffer, uint16_t index) {
    if (index <= header_of(buffer).numOfEntries - 2)
        return place_at<ILT_Region_t>(buffer, sizeof(ILT_Header_t) + sizeof(ILT_Region_t) * index);
    cvfuLogMessage(kDebug, "cvfuILT_Region_GetRegionByIndex: invalid index %d", index);
    return nullptr;
}

CVFU_STATUS cvfuValidateILTImageHeader(uint32_t deviceID, uint32_t subsysDeviceId, uint32_t subsysVendorId,
                                       const uint8_t* buffer, uint32_t bufsize) {
    return status(CVFU_INVALID_LAYOUT, [&] {
        std::optional<LayoutTable> table;
        return check_layout_table(given(buffer, bufsize), adapter(deviceID, subsysDeviceId, subsysVendorId),
                                  table);
    });
}
CVFU_STATUS cvfuValidateILTChipVersion(uint32_t chipVersion, const uint8_t* buffer, uint32_t bufsize) {
    return status(CVFU_INVALID_LAYOUT,
                  [&] { return check_chip_revision(given(buffer, bufsize), static_cast<u16>(chipVersion)); });
}
int cvfuGetSpecificImageComponentInBuffer(uint8_t* outBuffer, const uint8_t* inBuffer,
                                          const ILT_Region_t* region) {
    if (!region || size_of(*region) > kLargestRegion) return -1;
    log_component(*region);
    std::memcpy(outBuffer, inBuffer + offset_of(*region), size_of(*region));
    return 0;
}
int cvfuUdpateTimeStamp(uint8_t* updatedbuffer, const uint8_t* buffer) {
    return answer(1, [&] {
        if (auto table = read_vouched_table(buffer))
            stamp_layout_table(*table, {updatedbuffer, kLongestTable});
        return 1;
    });
}

// ---- Card types ----

static std::size_t card_section(const uint8_t* buffer) {
    return sizeof(ILT_Region_t) * header_of(buffer).numOfEntries + sizeof(ILT_Timestamp_t);
}
ILT_CardType_Header_t* cvfuILT_CardType_Header_GetCardListHeader(const uint8_t* buffer) {
    return place_at<ILT_CardType_Header_t>(buffer, card_section(buffer));
}
uint16_t cvfuILT_CardType_Header_GetNumOfCardTypeList(const uint8_t* buffer) {
    return cvfuILT_CardType_Header_GetCardListHeader(buffer)->noCardTypeList;
}
ILT_CardTypeList_t* cvfuILT_CardTypeList_GetCardTypeListByIndex(const uint8_t* buffer, uint16_t index) {
    if (index && index >= cvfuILT_CardType_Header_GetNumOfCardTypeList(buffer)) return nullptr;
    std::size_t offset = card_section(buffer) + sizeof(ILT_CardType_Header_t);
    for (u16 i = 0; i < index; ++i) {
        if (offset > kLongestTable) return nullptr;
        offset +=
            sizeof(ILT_CardTypeList_t) +
            sizeof(ILT_CardTypeList_Entry_t) * place_at<ILT_CardTypeList_t>(buffer, offset)->noEntriesInList;
    }
    return place_at<ILT_CardTypeList_t>(buffer, offset);
}

int cvfuILT_CardTypeList_CompareSignature(const ILT_CardTypeList_Entry_t* entry, uint32_t deviceID,
                                          uint32_t subsysDeviceId, uint32_t subsysVendorId) {
    constexpr char kName[] = "ILT_CardTypeList_CompareSignature";
    constexpr u16 kAny = 0xFFFF;
    constexpr const char* kFamilies[] = {"", "Kallor", "R7V", "Orvell", "Breska"};
    cvfuLogMessage(kDebug, "%s: Enter...", kName);
    cvfuLogMessage(kDebug, "%s: Adapter did=0x%04x ssdid=0x%04x ssvid=0x%04x", kName, deviceID,
                   subsysDeviceId, subsysVendorId);
    bool matches = false;
    if (entry) {
        cvfuLogMessage(kDebug, "%s: Image KXP deviceID=0x%x vendorID=0x%x", kName, entry->deviceID,
                       entry->vendorID);
        cvfuLogMessage(kDebug, "%s: Image ssdid=0x%x ssvid=0x%x", kName, entry->subSystemDID,
                       entry->subSystemVID);
        auto agree = [](u16 listed, u32 own) {
            return listed == kAny || static_cast<u16>(own) == kAny || listed == static_cast<u16>(own);
        };
        Family family = converged_function(deviceID).family;
        matches = family != Family::None && family == converged_function(entry->deviceID).family &&
                  entry->vendorID == MakerPciVendorId && agree(entry->subSystemDID, subsysDeviceId) &&
                  agree(entry->subSystemVID, subsysVendorId);
        if (matches)
            cvfuLogMessage(kDebug, "%s: Matched %s card type", kName, kFamilies[static_cast<int>(family)]);
    }
    cvfuLogMessage(kDebug, "%s: return %d", kName, matches);
    return matches;
}
int cvfuILT_CardTypeList_SearchSignatureInDefaultCardList(const uint8_t* buffer, uint32_t deviceID,
                                                          uint32_t subsysDeviceId, uint32_t subsysVendorId) {
    return answer(0, [&] {
        auto table = read_vouched_table(buffer);
        return int{table && is_in_default_list(*table, adapter(deviceID, subsysDeviceId, subsysVendorId))};
    });
}
static int card_type_for_host(const uint8_t* buffer, const cvfuHbaIdentifiers& ids, bool all_lists) {
    return answer(-1, [&] {
        auto table = read_vouched_table(buffer);
        return table ? card_type_of(*table, ids, all_lists) : -1;
    });
}
int cvfuILT_CardTypeList_GetMyCardTypeFromCardList(const uint8_t* buffer, uint32_t deviceID,
                                                   uint32_t subsysDeviceId, uint32_t subsysVendorId) {
    return card_type_for_host(buffer, adapter(deviceID, subsysDeviceId, subsysVendorId), false);
}
int cvfuILT_R7VCardTypeList_GetMyCardTypeFromCardList(const uint8_t* buffer, uint32_t deviceID,
                                                      uint32_t subsysDeviceId, uint32_t subsysVendorId) {
    return card_type_for_host(buffer, adapter(deviceID, subsysDeviceId, subsysVendorId), true);
}

void cvfuResetSwapBit(uint16_t* cardType) { *cardType &= 0x7FFF; }
int cvfuCardTypeCompare(uint16_t cardType_1, uint16_t cardType_2) {
    cvfuResetSwapBit(&cardType_1);
    cvfuResetSwapBit(&cardType_2);
    if (cardType_1 == 0) return 1;
    bool common = cardType_1 & cardType_2;
    cvfuLogMessage(kDebug, "CardTypeCompare: %d vs %d %s", cardType_1, cardType_2,
                   common ? "passed" : "failed");
    return common;
}

// ---- Sums and words ----

static base::Bytes words(const void* start, u64 count, std::size_t width) {
    return {static_cast<const u8*>(start), count * width};
}
uint16_t cvfuHLPR_Sum16(const void* buf, uint32_t size) {
    u16 sum = base::sum16(words(buf, size, 2)), result = static_cast<u16>(-sum);
    cvfuLogMessage(kDebug, "HLPR_Sum16: size=%u (short) words", size);
    cvfuLogMessage(kDebug, "HLPR_Sum16: raw sum=%x", sum);
    cvfuLogMessage(kDebug, "HLPR_Sum16: result = two's complement of sum=%x", result);
    return result;
}
uint16_t cvfuCalculateChksum(const void* buf, uint32_t bytes) {
    return static_cast<u16>(-cvfuHLPR_Sum16(buf, bytes));
}
uint32_t cvfuHLPR_Sum32(const void* buf, uint32_t size) {
    u32 sum = base::sum32(words(buf, size, 4));
    cvfuLogMessage(kDebug, "cvfuHLPR_Sum32: size=%u (4byte) words", size);
    cvfuLogMessage(kDebug, "cvfuHLPR_Sum32: raw sum=%x", sum);
    cvfuLogMessage(kDebug, "cvfuHLPR_Sum32: result = two's complement of sum=%x", 0 - sum);
    return 0 - sum;
}
uint32_t cvfuHLPR_GetDoubleWord(uint16_t lo, uint16_t hi) { return hi * 0x10000u + lo; }
uint8_t cvfuHLPR_GetByte0(uint32_t input) { return static_cast<u8>(input); }
uint8_t cvfuHLPR_GetByte1(uint32_t input) { return static_cast<u8>(input >> 8); }
uint8_t cvfuHLPR_GetByte2(uint32_t input) { return static_cast<u8>(input >> 16); }
uint8_t cvfuHLPR_GetByte3(uint32_t input) { return static_cast<u8>(input >> 24); }
uint32_t cvfuHLPR_BEndian4(const uint8_t* p) { return base::load_be32({p, 4}, 0); }

static int judge_locator(const char* name, const uint8_t* buffer, bool is_marked, bool is_misplaced) {
    const char* fault = !is_marked ? "Signature Match Failed!"
                        : cvfuCalculateChksum(buffer, sizeof(FLT_Locator) / 2) != 0 ? "Checksum Failed!"
                        : is_misplaced                                              ? "Invalid FLT offset!"
                                                                                    : nullptr;
    cvfuLogMessage(kDebug, "%s: %s", name, fault ? fault : "FLTDS OK!");
    return !fault;
}
int cvfuValidateFLTLocator(const uint8_t* buffer) {
    cvfuLogMessage(kDebug, "ValidateFLTLocator: Enter..");
    cvfuLogMessage(kDebug, "ValidateFLTLocator: fltds->signature=%.4s",
                   reinterpret_cast<const char*>(buffer));
    return judge_locator("ValidateFLTLocator", buffer, cvfuCompareSignature(buffer, "VFLT"), false);
}
int cvfuValidateR7VFLTLocator(const uint8_t* buffer) {
    constexpr u32 kOtherTable = 0x3F1000;
    const auto locator = record_at<FLT_Locator>(buffer);
    cvfuLogMessage(kDebug, "ValidateR7VFLTLocator: Enter..");
    cvfuLogMessage(kDebug, "ValidateR7VFLTLocator: fltds->signature=%x",
                   static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(buffer)));
    // Compared as a text that ends behind the signature.
    const std::string signature = base::text_at({buffer, sizeof locator}, 0, 5);
    return judge_locator("ValidateR7VFLTLocator", buffer, cvfustriscmp(signature.c_str(), "VFLT") == 0,
                         cvfuHLPR_GetDoubleWord(locator.addr_l, locator.addr_h) == kOtherTable);
}
