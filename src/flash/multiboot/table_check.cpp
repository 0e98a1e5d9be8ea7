#include "flash/multiboot/table_check.h"

#include "base/cli_status.h"
#include "base/maker.h"
#include "base/text.h"

namespace flash::multiboot {

namespace {

constexpr u16 kNewestTableVersion = 3, kNoCardType = 0xFFFF, kAnyId = 0xFFFF;

// The entry's own device id tells whether it may stand for several boards; the adapter's takes no part.
bool names_adapter(const ILT_CardTypeList_Entry_t& card, const Adapter& adapter, bool exact) {
    const char* name =
        exact ? "ILT_OrvellCardTypeList_CompareSignature" : "ILT_CardTypeList_CompareSignature";
    constexpr struct {
        bool exact;
        u16 devices[2];
        const char* kind;
    } kKinds[] = {{false, {0x8000, 0x9110}, "Kallor "},
                  {false, {0x9115, 0x9120}, "R7V "},
                  {true, {0x9130, 0x9135}, "Orvell CNA "},
                  {true, {0x6110, 0x6110}, "Orvell FC "},
                  {true, {0x9160, 0x9160}, "Breska CNA "}};
    const char* kind = "";
    for (const auto& row : kKinds)
        if (row.exact == exact && card.vendorID == MakerPciVendorId &&
            (card.deviceID == row.devices[0] || card.deviceID == row.devices[1]))
            kind = row.kind;

    const bool has_wildcards = !exact && *kind;
    auto same = [&](u16 listed, u16 own) { return listed == own || (has_wildcards && listed == kAnyId); };
    const bool named = same(card.subSystemDID, adapter.subsystem_device) &&
                       same(card.subSystemVID, adapter.subsystem_vendor);
    trace("%s: device=0x%x ssdid=0x%x ssvid=0x%x", name, card.deviceID, card.subSystemDID, card.subSystemVID);
    if (named) trace(exact ? "%s: Found matching %scard type" : "%s: Matched %scard type", name, kind);
    trace("%s: return %d", name, named);
    return named;
}

bool is_in_default_list(const LayoutTable& table, const Adapter& adapter) {
    return flash::is_in_default_list(table,
                                     [&](const auto& card) { return names_adapter(card, adapter, false); });
}

bool has_known_version(const LayoutTable& table) {
    trace("ILT_Header_IsTableVersionMatched: Minimum Version=0x%x", kNewestTableVersion);
    trace("ILT_Header_IsTableVersionMatched: ILT_TableVer=0x%x", table.header.tableVersion);
    return table.header.tableVersion <= kNewestTableVersion;
}

// The copy behind boot code gets a new time stamp, so the table must reach that far.
std::optional<LayoutTable> read_table(base::Bytes file) {
    auto table = read_layout_table(file);
    if (!table || table->header.tableLength < table->time_stamp() + sizeof(ILT_Timestamp_t))
        return std::nullopt;
    trace("ILT_Header_GetNumOfRegionEntries: Number of region entries = %d", table->header.numOfEntries);
    return table;
}

class TableCheck {
  public:
    TableCheck(const Driver& driver, const Adapter& adapter, const char* step)
        : driver_(driver),
          adapter_(adapter),
          name_(base::format("Validate%sILTImage%s", driver.table_word, step)),
          revision_(driver.revisions == Revisions::Ignored ? 0 : adapter.chip_revision) {
        trace("%s: Enter...", name());
        core_log("%s:: adapterChipRev=0x%x", name(), revision_);
    }

    // The first look at a file, on all families but Kallor.
    int regions_to_update(base::Bytes file) const {
        const std::vector<u32> codes = driver_.revision_bound(revision_);
        trace("%s: iMaxSeqSize = %zu", name(), codes.size());
        if (!has_layout_signature(file)) return refuse(kMbiSignatureMismatch, "ILT signature not match!");
        if (file.size() < sizeof(ILT_Header_t)) return 0;  // the next step says so
        auto table = read_table(file);
        if (!table) return refuse(kMbiComponentWrong, "Unable to read ILT from MBI image file!");
        if (!has_known_version(*table))
            return refuse(kMbiTableVersionUnknown, "ILT table version not match!");
        auto found = std::ranges::count_if(codes, [&](u32 code) {
            return std::ranges::any_of(table->regions,
                                       [code](auto& entry) { return entry.regionType == code; });
        });
        trace("%s: numberOfMatchedRegion=%d, max seq size=%zu", name(), static_cast<int>(found),
              codes.size());
        return 0;
    }

    int header(base::Bytes file, std::optional<LayoutTable>& table) const {
        if (file.size() < sizeof(ILT_Header_t)) return refuse(kMbiCardTypeMissing, "Image buffer too small");
        if (!has_layout_signature(file)) return refuse(kMbiSignatureMismatch, "ILT signature not match!");
        table = read_table(file);
        if (!table) return refuse(kMbiComponentWrong, "Unable to read ILT from MBI image file!");
        const ILT_Header_t& header = table->header;
        trace("%s: ILT header size=0x%zx tableVersion=0x%x tableLength=0x%x tableCheckSum=0x%x version=%s",
              name(), sizeof header, header.tableVersion, header.tableLength, header.tableChecksum,
              package_version(header).c_str());
        if (revision_ != 0 || driver_.revisions == Revisions::Matched)
            for (u32 code : driver_.revision_bound(revision_))
                if (!has_component_for_chip(*table, code)) return kMbiChipRevisionMismatch;
        const int status = cards(*table);
        trace("%s: return %d", name(), status);
        return status;
    }

  private:
    const char* name() const { return name_.c_str(); }
    int refuse(int status, const char* reason) const {
        trace("%s: %s", name(), reason);
        return status;
    }

    // True also when the file has nothing for the region.
    bool has_component_for_chip(const LayoutTable& table, u32 code) const {
        bool seen = false;
        for (const ILT_Region_t& entry : table.regions) {
            if (entry.regionType != code) continue;
            seen = true;
            const int status = ValidateImageChipRevision(entry, revision_);
            if (status == 0) {
                trace("%s: Found maching chip revision (ILT=0x%02x, HBA=0x%02x)", name(), entry.chipRevision,
                      revision_);
                return true;
            }
            trace("%s: Skipping region 0x%x with status=%d", name(), code, status);
        }
        if (seen)
            trace("%s: %s failed with status=%d", name(),
                  driver_.two_sets ? name() : "ValidateImageChipRevision", kMbiChipRevisionMismatch);
        return !seen;
    }

    // Every family goes by the general rule here, whatever it uses afterwards.
    int cards(const LayoutTable& table) const {
        for (const CardList& list : table.card_lists)
            trace("%s: NoEntriesInList=%zu", name(), list.cards.size());
        if (!is_in_default_list(table, adapter_))
            return refuse(kMbiCardTypeMissing, "No matching card type (Signature not OK)");
        auto card_type = find_card_type(kAnyCards, table, adapter_);
        if (!card_type) return refuse(kMbiCardTypeMissing, "No matching card type!");
        trace("%s: Current card type=0x%x", name(), *card_type);
        return 0;
    }

    const Driver& driver_;
    const Adapter& adapter_;
    std::string name_;
    u16 revision_;
};

// Why a component is not for a chip.
enum : int {
    kOtherRevision = -3,
    kChipWithoutRevision = -12,
    kNotForChip = -13,
    kBoundResetSequence = -15,
    kBoundMinidumpTemplate = -16,
};

int judge_revision(const ILT_Region_t& entry, u16 own) {
    constexpr u16 kLastWithOldFirmware = 0x57;
    const u16 wanted = entry.chipRevision;
    switch (entry.regionType) {
        case kRegionFcFirmware:
        case kRegionFcBoot:
        case kRegionNicBoot:
        case kRegionIscsiBoot:
        case kRegionBootLoader:
        case kRegionPegTune:
        case kRegionFcoeBoot:
        case kRegionFcoeFirmware:
        case kRegionVpd0:
        case kRegionVpd1:
        case kRegionVpd2:
        case kRegionVpd3:
        case kRegionTrunkingFirmware:
        case kRegionPrimaryImageStatus:
        case kRegionSecondaryImageStatus:
        case kRegionSignature:
        case kRegionTamberMpiFirmware:
            return 0;
        case kRegionXtbFirmware:
            core_log("ValidateImageChipRevision: %s", entry.swapModeCardType <= 1   ? "Tamber XTB OP Firmware"
                                                      : entry.swapModeCardType == 2 ? "Dremin XTB OP Firmware"
                                                                                    : "Unknown OP Firmware");
            return 0;
        case kRegionCrbInit:
            if (wanted == 0 || wanted == own) return 0;
            return own == 0 ? kChipWithoutRevision : kOtherRevision;
        case kRegionOldNicFirmware:
            if (own == kR7vB0) return wanted == 0 || wanted == own ? 0 : kNotForChip;
            return wanted == 0 ? kNotForChip : 0;
        case kRegionNicFirmware:
            if (wanted == 0) return 0;
            if (own <= kLastWithOldFirmware) return kNotForChip;
            return wanted == own ? 0 : kOtherRevision;
        case kRegionMinidumpTemplate:
            return wanted == 0 ? 0 : kBoundMinidumpTemplate;
        case kRegionResetSequence:
            return wanted == 0 ? 0 : kBoundResetSequence;
        default:
            return kNotForChip;
    }
}

}  // namespace

int ValidateILTImageHeader(const Driver& driver, const Adapter& adapter, base::Bytes file,
                           std::optional<LayoutTable>& table) {
    if (driver.revision_bound)
        if (int status = TableCheck(driver, adapter, "RegionsToUpdate").regions_to_update(file))
            return status;
    return TableCheck(driver, adapter, "Header").header(file, table);
}

std::optional<u16> find_card_type(const CardSearch& search, const LayoutTable& table,
                                  const Adapter& adapter) {
    const auto card_type = static_cast<u16>(card_type_of(table, search.name, false, [&](const auto& card) {
        return names_adapter(card, adapter, search.exact);
    }));
    return card_type == kNoCardType ? std::nullopt : std::optional(card_type);
}

int ValidateImageChipRevision(const ILT_Region_t& entry, u16 chip_revision) {
    constexpr char kName[] = "ValidateImageChipRevision";
    core_log("%s: Adapter chip revision=0x%x", kName, chip_revision);
    core_log("%s: Region No=0x%x Image chipRev=0x%x", kName, entry.regionType, entry.chipRevision);
    core_log("%s: SwapModeCardType=0x%x", kName, entry.swapModeCardType);
    core_log("%s: Region low=0x%x, hi=0x%x", kName, entry.offsetLo, entry.offsetHi);
    core_log("%s: Region offset=0x%x len=0x%x", kName, offset_of(entry), size_of(entry));
    for (u32 code : {kRegionCrbInit, kRegionOldNicFirmware, kRegionNicFirmware, kRegionMinidumpTemplate,
                     kRegionResetSequence})
        if (entry.regionType == code)
            core_log("%s: Region No=0x%x Image chipRev=0x%x", kName, entry.regionType, entry.chipRevision);
    const int status = judge_revision(entry, chip_revision);
    core_log("%s: Region No=0x%x Ret=%d", kName, entry.regionType, status);
    return status;
}

}  // namespace flash::multiboot
