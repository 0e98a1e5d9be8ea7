#include "flash/lib/plan.h"

#include "flash/lib/layout_table.h"
#include "flash/lib/make.h"

namespace flash {

namespace {

// Every component meant for the adapter, also those that no flash region takes: a file with one bad part is
// not written at all.
bool can_make_all(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, const FittingImage& image) {
    std::vector<u8> scratch;
    for (const ILT_Region_t& region : image.table.regions) {
        if (!is_for(region, static_cast<u16>(image.card_type), adapter.chipRev)) continue;
        scratch.resize(size_of(region));
        if (make_component(family, region, image.table.file, adapter, scratch)) return false;
    }
    return true;
}

std::vector<u8> stamped_table(const LayoutTable& table) {
    std::size_t length = table.header.tableLength;
    std::vector<u8> copy(std::max(length, table.time_stamp() + sizeof(ILT_Timestamp_t)));
    stamp_layout_table(table, copy);
    copy.resize(length);
    return copy;
}

// Plans a component for each flash region of the rule's code, normally one, if it is meant for the adapter.
CVFU_STATUS add_writes(const RegionRule& rule, std::size_t component, const std::vector<FlashRegion>& flash,
                       const char* caller, Plan& plan) {
    const ILT_Region_t& entry = plan.image.table.regions[component];
    if (entry.regionType != rule.code) return CVFU_SUCCESS;
    u16 chip = plan.adapter.chipRev;
    if (!is_for_chip(entry, chip))
        cvfuLogMessage(kDebug, "%s: Skipping ILT region 0x%x - invalid chiprevision 0x%x, sb 0x%x )", caller,
                       rule.code, entry.chipRevision, chip);
    if (!is_for(entry, static_cast<u16>(plan.image.card_type), chip)) return CVFU_SUCCESS;
    for (const FlashRegion& row : flash) {
        if (row.Region != rule.code) continue;
        cvfuLogMessage(kDebug, "%s: Region No=0x%02x ROM RegionSize=0x%x ILT Offset=0x%x ILT RegionSize=0x%x",
                       caller, rule.code, row.Size, offset_of(entry), size_of(entry));
        u64 needed = size_of(entry) + (rule.writing & kTable ? u64{plan.table.size()} : 0);
        if (needed > row.Size) {
            cvfuLogMessage(kError, "%s: Region 0x%x is too small for its new content", caller, rule.code);
            return CVFU_WRONG_IMAGE;
        }
        plan.writes.push_back({&rule, component, row.Size});
    }
    return CVFU_SUCCESS;
}

}  // namespace

void Plan::make_content(const Write& write, std::vector<u8>& content) const {
    content.assign(write.size, 0xFF);
    base::MutableBytes component = base::MutableBytes(content).first(component_size(write));
    // The plan stands only when this has worked before.
    make_component(family, image.table.regions[write.component], image.table.file, adapter, component);
    if (write.rule->writing & kTable) base::store_bytes(content, component.size(), table);
}

CVFU_STATUS make_plan(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                      const std::vector<FlashRegion>& flash, const char* caller, std::optional<Plan>& plan) {
    std::optional<FittingImage> image;
    CVFU_STATUS status = validate(file, adapter, &flash, image);
    cvfuLogMessage(kDebug, "%s: cvfuValidateFlash returns %d", caller, status);
    if (status) return status;
    if (!can_make_all(family, adapter, *image)) {
        cvfuLogMessage(kDebug, "%s: Failed to modify all images!", caller);
        return CVFU_NOT_COMBINED;
    }
    plan.emplace(Plan{family, adapter, std::move(*image), {}, {}});
    plan->table = stamped_table(plan->image.table);
    int step = 0;
    for (u32 code : update_sequence(family, adapter.chipRev, true)) {
        cvfuLogMessage(kDebug, "%s: uCurRegion sequence %d=0x%x", caller, step++, code);
        const RegionRule* rule = find_rule(family, code);
        if (!rule || rule->writing == kVpd) continue;
        for (std::size_t i = 0; i < plan->image.table.regions.size(); ++i)
            if (CVFU_STATUS too_large = add_writes(*rule, i, flash, caller, *plan)) return too_large;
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
