#include "flash/lib/plan.h"

#include "flash/lib/layout_table.h"
#include "flash/lib/make.h"
#include "flash/lib/validate.h"

namespace flash {

namespace {

// Every component meant for the adapter, by its place in the table; also those that no flash region takes,
// because a file with one bad part is not written at all.
CVFU_STATUS make_components(const FamilyRules& family, const cvfuHbaIdentifiers& adapter,
                            const FittingImage& image, std::vector<std::vector<u8>>& made) {
    const LayoutTable& table = image.table;
    made.resize(table.regions.size());
    for (std::size_t i = 0; i < made.size(); ++i) {
        const ILT_Region_t& region = table.regions[i];
        if (!is_for(region, static_cast<u16>(image.card_type), adapter.chipRev)) continue;
        made[i].resize(size_of(region));
        if (make_component(family, region, table.file, adapter, made[i])) return CVFU_NOT_COMBINED;
    }
    return CVFU_SUCCESS;
}

std::vector<u8> stamped_table(const LayoutTable& table) {
    std::size_t length = table.header.tableLength;
    std::vector<u8> copy(std::max(length, table.time_stamp() + sizeof(ILT_Timestamp_t)));
    stamp_layout_table(table, copy);
    copy.resize(length);
    return copy;
}

}  // namespace

CVFU_STATUS make_plan(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                      const std::vector<FlashRegion>& flash, const char* caller, Plan& plan) {
    std::optional<FittingImage> image;
    CVFU_STATUS status = validate(file, adapter, &flash, image);
    cvfuLogMessage(kDebug, "%s: cvfuValidateFlash returns %d", caller, status);
    if (status) return status;
    const LayoutTable& table = image->table;
    if (make_components(family, adapter, *image, plan.components)) {
        cvfuLogMessage(kDebug, "%s: Failed to modify all images!", caller);
        return CVFU_NOT_COMBINED;
    }
    plan.table = stamped_table(table);
    plan.versions = image->versions;

    int step = 0;
    for (u32 code : update_sequence(family, adapter.chipRev, true)) {
        cvfuLogMessage(kDebug, "%s: uCurRegion sequence %d=0x%x", caller, step++, code);
        const RegionRule* rule = find_rule(family, code);
        if (!rule || rule->writing == kVpd) continue;
        for (std::size_t i = 0; i < table.regions.size(); ++i) {
            const ILT_Region_t& region = table.regions[i];
            if (region.regionType != code) continue;
            if (!is_for_chip(region, adapter.chipRev))
                cvfuLogMessage(kDebug, "%s: Skipping ILT region 0x%x - invalid chiprevision 0x%x, sb 0x%x )",
                               caller, code, region.chipRevision, adapter.chipRev);
            if (!is_for(region, static_cast<u16>(image->card_type), adapter.chipRev)) continue;
            for (const FlashRegion& row : flash) {
                if (row.Region != code) continue;
                cvfuLogMessage(kDebug,
                               "%s: Region No=0x%02x ROM RegionSize=0x%x ILT Offset=0x%x ILT RegionSize=0x%x",
                               caller, code, row.Size, offset_of(region), size_of(region));
                u64 needed = plan.components[i].size() + (rule->writing & kTable ? plan.table.size() : 0);
                if (needed > row.Size) {
                    cvfuLogMessage(kError, "%s: Region 0x%x is too small for its new content", caller, code);
                    return CVFU_WRONG_IMAGE;
                }
                plan.writes.push_back({rule, i, row.Size});
            }
        }
    }
    return CVFU_SUCCESS;
}

bool is_refused(const Write& write, const Port& port, const cvfuHbaIdentifiers& adapter, const char* caller) {
    if (!(write.rule->writing & kNotByAll) ||
        converged_function(adapter.deviceKXP).protocol != Protocol::Iscsi)
        return false;
    Port::Version running;
    if (port.firmware_version(adapter.chipRev, running)) return false;
    cvfuLogMessage(kDebug, "%s: cvfuGetAdapterFWVersion() returns %d.%d.%d", caller, running.major,
                   running.minor, running.sub);
    bool refused = running.major == 5 && ((running.minor == 2 && running.sub >= 14 && running.sub <= 18) ||
                                          (running.minor == 6 && running.sub == 2));
    if (refused)
        cvfuLogMessage(kDebug, "%s: Region 0x%x skipped - not supported by this fw.", caller,
                       write.rule->code);
    return refused;
}

}  // namespace flash
