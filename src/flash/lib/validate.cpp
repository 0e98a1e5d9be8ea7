#include "flash/lib/validate.h"

#include "flash/lib/components.h"

namespace flash {

i8 check_component(const FamilyRules& family, const ILT_Region_t& entry, base::Bytes file,
                   MultibootVersions& versions) {
    constexpr i8 kUnknownRegion = -2;
    const RegionRule* rule = find_rule(family, entry.regionType);
    auto bytes = base::part(file, offset_of(entry), size_of(entry));
    if (!bytes) return rule && rule->bad ? rule->bad : kUnknownRegion;

    if (!rule || !rule->check) {
        if (family.family == Family::Kallor) {
            cvfuLogMessage(kDebug, "ValidateImages: Unrecognized Image Type...");
            return kUnknownRegion;
        }
        cvfuLogMessage(kWarning, "%s: Unrecognized Image Region Type... 0x%x", family.check,
                       entry.regionType);
        return 0;
    }
    if (!rule->name) return 0;
    cvfuLogMessage(kDebug, "%s: validating %s%s", family.check, family.prefix, rule->name);
    if (!answer(false, [&] { return rule->check({entry, *bytes}, rule->subject, versions); }))
        return rule->bad;
    std::string_view name = rule->good ? rule->good : rule->name;
    if (name.ends_with("...")) name.remove_suffix(3);
    cvfuLogMessage(kDebug, "%s: %s%.*s OK", family.check, family.prefix, static_cast<int>(name.size()),
                   name.data());
    return 0;
}

int count_components(const LayoutTable& table, i16 card_type, u16 chip_revision) {
    cvfuLogMessage(kDebug, "HowManyImagesForCardType: for cardtype %d", card_type);
    // Card types with the swap bit count as none, here only: files with components for such cards are
    // refused.
    u16 counted = card_type < 0 ? 0 : static_cast<u16>(card_type);
    int count = 0;
    for (const ILT_Region_t& region : table.regions) count += is_for(region, counted, chip_revision);
    cvfuLogMessage(kDebug, "HowManyImagesForCardType: %d images for cardtype %d", count, card_type);
    return count;
}

int check_components(const FamilyRules* family, const LayoutTable& table, i16 card_type, u16 chip_revision,
                     MultibootVersions& versions) {
    const u8(&package)[3] = table.header.imageVersion;
    file_version(versions, NEW_VERSION(Multiboot), package);
    cvfuLogMessage(kDebug, "ValidateImageComponents: for cardtype %d, mbi version=%2.2x.%2.2x.%2.2x",
                   card_type, package[0], package[1], package[2]);
    int count = 0;
    for (const ILT_Region_t& region : table.regions) {
        if (!is_for(region, static_cast<u16>(card_type), chip_revision)) continue;
        int error =
            family ? check_component(*family, region, table.file, versions) : int{CVFU_UNKNOWN_DEVICE};
        if (error) {
            cvfuLogMessage(kDebug, "ValidateImageComponents: Validated failed with error %u",
                           static_cast<unsigned>(error));
            return -1;
        }
        ++count;
    }
    cvfuLogMessage(kDebug, "ValidateImageComponents: Validated %d images for cardtype %d", count, card_type);
    return count;
}

// The first component of each region code counts, whatever card it is for.
static CVFU_STATUS check_sequence(const LayoutTable& table, const cvfuHbaIdentifiers& adapter,
                                  const std::vector<FlashRegion>* flash) {
    constexpr char kName[] = "cvfuValidateFlashUpdateSequence()";
    cvfuLogMessage(kDebug, "%s", kName);
    const FamilyRules* family = rules_of(adapter.deviceKXP);
    if (!family || family->family == Family::Kallor) return CVFU_UNKNOWN_DEVICE;
    if (table.header.numOfEntries == 0) return CVFU_INVALID_LAYOUT;
    CVFU_STATUS status = CVFU_SUCCESS;
    bool any = false;
    for (u32 code : update_sequence(*family, adapter.chipRev, true)) {
        auto component =
            std::find_if(table.regions.begin(), table.regions.end(),
                         [code](const ILT_Region_t& region) { return region.regionType == code; });
        if (component == table.regions.end()) {
            cvfuLogMessage(kWarning, "%s expected region %2.2x not found in flash ILT", kName, code);
            continue;
        }
        any = true;
        if (!flash) continue;
        auto room = std::find_if(flash->begin(), flash->end(),
                                 [code](const FlashRegion& region) { return region.Region == code; });
        if (room == flash->end() || size_of(*component) <= room->Size) continue;
        cvfuLogMessage(kWarning,
                       "%s Region (0x%x) ILT Regions Size [%u] may not be greater than FLT region size [%u]",
                       kName, code, size_of(*component), room->Size);
        status = CVFU_WRONG_IMAGE;
    }
    if (any) return status;
    cvfuLogMessage(kWarning, "%s At least ONE expected region must be found in flash ILT", kName);
    return CVFU_NO_REGION;
}

CVFU_STATUS validate(base::Bytes file, const cvfuHbaIdentifiers& adapter,
                     const std::vector<FlashRegion>* flash, std::optional<FittingImage>& image) {
    std::optional<LayoutTable> table;
    cvfuLogMessage(kDebug, "cvfuValidateFlash: call cvfuValidateILTImageHeader");
    CVFU_STATUS status = check_layout_table(file, adapter, table);
    cvfuLogMessage(kDebug, "cvfuValidateFlash: cvfuValidateILTImageHeader returns %d", status);
    if (status) return status;
    if (is_damaged(*table)) {
        cvfuLogMessage(kDebug, "cvfuValidateFlash: Regions share bytes of the file!");
        return CVFU_INVALID_LAYOUT;
    }

    int card_type = card_type_of(*table, adapter, true);
    cvfuLogMessage(kDebug, "cvfuValidateFlash: Adapter CardType=%d", card_type);
    if (card_type == -1) {
        cvfuLogMessage(kDebug,
                       "cvfuValidateFlash: Unable to find card type that matches current adapter (ssdid=0x%x "
                       "ssvid=0x%x)!",
                       adapter.deviceId, adapter.vendorId);
        return CVFU_WRONG_IMAGE;
    }
    FittingImage fitting = {std::move(*table), static_cast<i16>(card_type), {}};
    int expected = count_components(fitting.table, fitting.card_type, adapter.chipRev);
    cvfuLogMessage(kDebug, "cvfuValidateFlash: numberOfImagesForCardType=%d", expected);
    if (check_components(rules_of(adapter.deviceKXP), fitting.table, fitting.card_type, adapter.chipRev,
                         fitting.versions) != expected) {
        cvfuLogMessage(kDebug, "cvfuValidateFlash: Failed to verify all images!");
        return CVFU_INVALID_IMAGE;
    }
    if (CVFU_STATUS wrong = check_sequence(fitting.table, adapter, flash)) {
        cvfuLogMessage(kError, "cvfuValidateFlash: cvfuValidateFlashUpdateSequence() return error %u", wrong);
        return wrong;
    }
    image = std::move(fitting);
    return CVFU_SUCCESS;
}

}  // namespace flash
