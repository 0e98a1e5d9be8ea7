#include "flash/lib/layout_table.h"

#include "base/checksum.h"
#include "base/converged.h"
#include "base/flash_regions.h"
#include "base/host.h"
#include "base/maker.h"
#include "base/text.h"
#include "flash/lib/host.h"
#include "flash/lib/variant.h"

namespace flash {

bool has_layout_signature(base::Bytes file) {
    return base::holds(file, 0, 4) &&
           (std::memcmp(file.data(), "VFIM", 4) == 0 || std::memcmp(file.data(), "VILT", 4) == 0);
}

std::optional<LayoutTable> read_layout_table(base::Bytes file) {
    constexpr u16 kMostEntries = 256, kMostCards = 1024;
    auto refuse = [](const char* reason) {
        cvfuLogMessage(kInfo, "cvfuILT_ValidateILTHeader %s", reason);
        return std::nullopt;
    };
    if (!base::holds(file, 0, sizeof(ILT_Header_t))) return refuse("buffer is too small - no ILT_Header_t");
    LayoutTable table = {file, base::load_record<ILT_Header_t>(file), {}, {}};
    u64 entries = table.header.numOfEntries;
    if (entries > kMostEntries) return refuse("invalid ILT Region count");
    if (!base::holds(file, 0, entries * 32)) return refuse("buffer is too small - missing ILT_Region_t");
    if (!base::holds(file, 0, entries * 32 + 32)) return refuse("buffer is too small - no ILT_Timestamp_t");
    u64 end = entries * 32 + 32 + sizeof(ILT_CardType_Header_t);
    if (!base::holds(file, 0, end)) return refuse("buffer is too small - no ILT_CardTypeHeader_t");

    // The last entry is the time stamp.
    for (u64 i = 1; i < entries; ++i) table.regions.push_back(base::load_record<ILT_Region_t>(file, i * 32));

    u16 lists =
        base::load_record<ILT_CardType_Header_t>(file, end - sizeof(ILT_CardType_Header_t)).noCardTypeList;
    for (u16 i = 0; i < lists; ++i) {
        if (!base::holds(file, end, sizeof(ILT_CardTypeList_t)))
            return refuse("buffer is too small - no ILT_CardTypeList_t header");
        auto list = base::load_record<ILT_CardTypeList_t>(file, end);
        end += sizeof list;
        if (list.noEntriesInList > kMostCards) return refuse("invalid ILT Region count");
        if (!base::holds(file, end, list.noEntriesInList * sizeof(ILT_CardTypeList_Entry_t)))
            return refuse("buffer is too small - missing ILT_CardTypeList_Entry_t");
        CardList cards = {list.listForCardType, {}};
        for (u16 card = 0; card < list.noEntriesInList; ++card, end += sizeof(ILT_CardTypeList_Entry_t))
            cards.cards.push_back(base::load_record<ILT_CardTypeList_Entry_t>(file, end));
        table.card_lists.push_back(std::move(cards));
    }
    if (table.header.tableLength > file.size()) return refuse("buffer is too small - tableLength");
    return table;
}

std::optional<LayoutTable> read_vouched_table(const u8* file) {
    auto table = read_layout_table({file, kLongestTable});
    if (!table) return table;
    for (const ILT_Region_t& region : table->regions)
        if (base::Bytes longer = file_up_to(file, region); longer.size() > table->file.size())
            table->file = longer;
    return table;
}
base::Bytes file_up_to(const u8* file, const ILT_Region_t& region) {
    return {file, offset_of(region) + std::min<std::size_t>(size_of(region), kLargestRegion)};
}

base::Bytes bytes_of(base::Bytes file, const ILT_Region_t& region) {
    auto bytes = base::part(file, offset_of(region), size_of(region));
    if (!bytes) throw base::OutOfView();
    return *bytes;
}

void log_component(const ILT_Region_t& region) {
    constexpr char kName[] = "cvfuGetSpecificImageComponentInBuffer";
    cvfuLogMessage(kDebug, "%s: region 0x%x", kName, region.regionType);
    cvfuLogMessage(kDebug, "%s: iOffset=0x%x", kName, offset_of(region));
    cvfuLogMessage(kDebug, "%s: regionLen=0x%x", kName, size_of(region));
}

bool is_for_chip(const ILT_Region_t& region, u16 chip_revision) {
    return region.chipRevision == 0 || region.chipRevision == chip_revision;
}
bool is_for(const ILT_Region_t& region, u16 card_type, u16 chip_revision) {
    return is_for_chip(region, chip_revision) && cvfuCardTypeCompare(region.swapModeCardType, card_type);
}

cvfuHbaIdentifiers adapter(u32 device, u32 subsystem_device, u32 subsystem_vendor, u32 chip_revision,
                           const char* model) {
    cvfuHbaIdentifiers ids = {};
    ids.vendorId = static_cast<u16>(subsystem_vendor);
    ids.deviceId = static_cast<u16>(subsystem_device);
    ids.region = kRegionWholeFlash;
    ids.deviceKXP = static_cast<u16>(device);
    ids.chipRev = static_cast<u16>(chip_revision);
    if (model) base::set_field(ids.acHBAModel, {model, strnlen(model, sizeof ids.acHBAModel)});
    return ids;
}

static NamesAdapter by_library_rule(const cvfuHbaIdentifiers& adapter) {
    return [&adapter](const ILT_CardTypeList_Entry_t& card) {
        return cvfuILT_CardTypeList_CompareSignature(&card, adapter.deviceKXP, adapter.deviceId,
                                                     adapter.vendorId) != 0;
    };
}

bool is_in_default_list(const LayoutTable& table, const cvfuHbaIdentifiers& adapter) {
    return is_in_default_list(table, by_library_rule(adapter));
}
bool is_in_default_list(const LayoutTable& table, const NamesAdapter& names_adapter) {
    cvfuLogMessage(kDebug, "SearchSignatureInDefaultCardList: NumberOfCardTypeList=%zu",
                   table.card_lists.size());
    bool found = false;
    for (const CardList& list : table.card_lists) {
        cvfuLogMessage(kDebug, "SearchSignatureInDefaultCardList: ListForCardType=0x%x", list.card_type);
        if (list.card_type != 0 || found) continue;
        for (std::size_t i = 0; i < list.cards.size() && !found; ++i) {
            cvfuLogMessage(kDebug, "Searching List for CardType : CardType=0x%x Entry=0x%zx", list.card_type,
                           i);
            found = names_adapter(list.cards[i]);
        }
    }
    cvfuLogMessage(kDebug, "SearchSignatureInDefaultCardList: return %d", found);
    return found;
}

int card_type_of(const LayoutTable& table, const cvfuHbaIdentifiers& adapter, bool all_lists) {
    const char* name = all_lists ? "ILT_R7VCardTypeList_GetMyCardTypeFromCardList"
                                 : "ILT_CardTypeList_GetMyCardTypeFromCardList";
    return card_type_of(table, name, all_lists, by_library_rule(adapter));
}
int card_type_of(const LayoutTable& table, const char* name, bool all_lists,
                 const NamesAdapter& names_adapter) {
    auto found = [name](int card_type) {
        cvfuLogMessage(kDebug, "%s: returns with card type=%x", name, static_cast<unsigned>(card_type));
        return card_type;
    };
    cvfuLogMessage(kDebug, "%s: numberOfCardType=%zx", name, table.card_lists.size());
    for (std::size_t i = 0; i < table.card_lists.size(); ++i) {
        const CardList& list = table.card_lists[i];
        if (list.card_type == 0 && !all_lists && table.card_lists.size() > 1) continue;
        cvfuLogMessage(kDebug, "%s: i=%zx list->noEntriesInList=%zx", name, i, list.cards.size());
        for (std::size_t card = 0; card < list.cards.size(); ++card) {
            cvfuLogMessage(kDebug, "%s: CardType=%x Entry=%zx", name, list.card_type, card);
            if (names_adapter(list.cards[card])) return found(static_cast<i16>(list.card_type));
        }
    }
    return found(-1);
}

// The first checks of every file.
static CVFU_STATUS check_start(base::Bytes file, const char* caller) {
    if (file.size() < sizeof(ILT_Header_t)) {
        cvfuLogMessage(kDebug, "%s: Image buffer too small", caller);
        return CVFU_WRONG_IMAGE;
    }
    if (!has_layout_signature(file)) {
        cvfuLogMessage(kDebug, "%s: ILT signature not match!", caller);
        return CVFU_NO_LAYOUT_SIGNATURE;
    }
    cvfuLogMessage(kDebug, "%s: ILT signature OK", caller);
    return CVFU_SUCCESS;
}

static u16 sum_of(const LayoutTable& table) {
    return cvfuHLPR_Sum16(table.file.data(), table.header.tableLength / 2);
}

bool is_damaged(const LayoutTable& table) {
    if (sum_of(table) == 0) return false;
    std::vector<ILT_Region_t> regions = table.regions;
    std::ranges::sort(regions, {}, offset_of);
    u64 end = table.header.tableLength;
    u32 last = kRegionNone;
    for (const ILT_Region_t& region : regions) {
        if (size_of(region) == 0) continue;
        if (offset_of(region) < end && region.regionType != last) return true;
        end = u64{offset_of(region)} + size_of(region);
        last = region.regionType;
    }
    return false;
}

CVFU_STATUS check_layout_table(base::Bytes file, const cvfuHbaIdentifiers& adapter,
                               std::optional<LayoutTable>& table) {
    constexpr char kName[] = "cvfuValidateILTImageHeader";
    cvfuLogMessage(kDebug, "%s: Enter...", kName);
    if (CVFU_STATUS status = check_start(file, kName)) return status;
    cvfuLogMessage(kDebug, "%s: ILT header size=0x%zx", kName, sizeof(ILT_Header_t));
    table = read_layout_table(file);
    if (!table) return CVFU_INVALID_LAYOUT;
    const ILT_Header_t& header = table->header;
    if (header.tableVersion != 1 && header.tableVersion != 2) {
        cvfuLogMessage(kDebug, "%s: Unsupported ILT tableVersion=0x%x", kName, header.tableVersion);
        return CVFU_INVALID_LAYOUT;
    }
    cvfuLogMessage(kDebug, "%s: ILT tableVersion=0x%x", kName, header.tableVersion);
    cvfuLogMessage(kDebug, "%s: ILT tableLength=0x%x", kName, header.tableLength);
    cvfuLogMessage(kDebug, "%s: ILT tableCheckSum=0x%x", kName, header.tableChecksum);
    for (const ILT_Region_t& region : table->regions)
        cvfuLogMessage(kDebug, "%s: RegionType=0x%02x", kName, region.regionType);
    if (u16 sum = sum_of(*table))
        cvfuLogMessage(kDebug, "%s: ILT Buffer Checksum is %u, instead of zero", kName, sum);
    for (const CardList& list : table->card_lists)
        cvfuLogMessage(kDebug, "%s: NoEntriesInList=%zu", kName, list.cards.size());

    CVFU_STATUS status = CVFU_WRONG_IMAGE;
    if (!is_in_default_list(*table, adapter)) {
        cvfuLogMessage(kDebug, "%s: No matching card type (Signature not OK)", kName);
    } else {
        cvfuLogMessage(kDebug, "%s: Signature OK", kName);
        int card_type = card_type_of(*table, adapter, false);
        if (card_type == -1) {
            cvfuLogMessage(kDebug, "%s: No matching card type!", kName);
        } else {
            cvfuLogMessage(kDebug, "%s: Current card type=0x%x", kName, static_cast<unsigned>(card_type));
            status = CVFU_SUCCESS;
        }
    }
    cvfuLogMessage(kDebug, "Image version=%s", package_version(header).c_str());
    cvfuLogMessage(kDebug, "%s: return %d", kName, status);
    return status;
}

CVFU_STATUS check_chip_revision(base::Bytes file, u16 chip_revision) {
    constexpr char kName[] = "cvfuValidateILTChipVersion";
    cvfuLogMessage(kDebug, "%s: Enter...", kName);
    if (CVFU_STATUS status = check_start(file, kName)) return status;
    auto table = read_layout_table(file);
    if (!table) return CVFU_INVALID_LAYOUT;

    // The first R7V chips have a firmware of their own.
    u32 firmware = chip_revision == 0        ? kRegionNone
                   : chip_revision == kR7vB0 ? kRegionOldNicFirmware
                                             : kRegionNicFirmware;
    bool any_specific = false, any_for_chip = false, any_firmware = false;
    for (std::size_t i = 0; i < table->regions.size(); ++i) {
        const ILT_Region_t& region = table->regions[i];
        cvfuLogMessage(kDebug, "%s: Region Index=%zu, RegionType=0x%02x, ILT Chip Revision=0x%02x", kName, i,
                       region.regionType, region.chipRevision);
        any_specific |= region.chipRevision != 0;
        any_for_chip |= region.chipRevision == chip_revision;
        any_firmware |= firmware && region.regionType == firmware;
    }
    CVFU_STATUS status = any_firmware && (!any_specific || any_for_chip) ? CVFU_SUCCESS : CVFU_OTHER_CHIP;
    if (status) cvfuLogMessage(kDebug, "%s: chipRevision 0x%02x not found in image", kName, chip_revision);
    cvfuLogMessage(kDebug, "%s: return %d", kName, status);
    return status;
}

std::string package_version(const ILT_Header_t& header, const char* pattern) {
    return base::format(pattern, header.imageVersion[0], header.imageVersion[1], header.imageVersion[2]);
}

static void log_time_stamp(const char* name, const ILT_Timestamp_t& stamp) {
    cvfuLogMessage(kDebug, "%s: %02d/%02d/%04d %02d:%02d", name, stamp.dateMonth, stamp.dateDay,
                   stamp.dateYear, stamp.timeHour, stamp.timeMin);
}

void stamp_layout_table(const LayoutTable& table, base::MutableBytes copy, std::optional<u8> originator) {
    std::size_t length = table.header.tableLength;
    base::store_bytes(copy, 0, table.file.first(length));
    std::time_t now = base::host::wall_clock();
    std::tm local = {};
    auto stamp = base::load_record<ILT_Timestamp_t>(copy, table.time_stamp());
    if (localtime_r(&now, &local)) {
        stamp.dateYear = static_cast<u16>(local.tm_year + 1900);
        stamp.dateMonth = static_cast<u8>(local.tm_mon + 1);
        stamp.dateDay = static_cast<u8>(local.tm_mday);
        stamp.timeHour = static_cast<u8>(local.tm_hour);
        stamp.timeMin = static_cast<u8>(local.tm_min);
    }
    stamp.funSource = 0;
    stamp.originatorID = originator.value_or(variant::kOriginator);
    base::store_bytes(copy, table.time_stamp(), base::bytes_of_record(stamp));
    constexpr std::size_t kChecksum = offsetof(ILT_Header_t, tableChecksum);
    base::store_le16(copy, kChecksum, 0);
    base::store_le16(copy, kChecksum, cvfuHLPR_Sum16(copy.data(), static_cast<u32>(length / 2)));
    log_time_stamp("UdpateTimeStamp", stamp);
}

void GetImageTimeStamp(const LayoutTable& table) {
    log_time_stamp("GetImageTimeStamp", base::load_record<ILT_Timestamp_t>(table.file, table.time_stamp()));
}

}  // namespace flash
