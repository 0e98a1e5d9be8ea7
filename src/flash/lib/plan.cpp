#include "flash/lib/plan.h"

#include "flash/lib/layout_table.h"
#include "flash/lib/make.h"

namespace flash {

namespace {

// Every component meant for the adapter, also those that no flash region takes: a file with one bad part is
// not written at all.
bool can_make_all(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, const FittingImage& image,
                  Rewritten& rewritten) {
    std::vector<u8> scratch;
    auto room_for = [&](std::size_t component) -> base::MutableBytes {
        const ILT_Region_t& entry = image.table.regions[component];
        const RegionRule* rule = find_rule(family, entry.regionType);
        bool is_kept = rule && rule->writing & kWritten && rule->maker->work != Maker::Copies;
        std::vector<u8>& room = is_kept ? rewritten[component] : scratch;
        room.resize(size_of(entry));
        return room;
    };
    return !make_all(family, image.table, image.card_type, adapter, room_for).failed;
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
    if (entry.regionType != rule.code) {
        cvfuLogMessage(kDebug, "%s: Skipping ILT region 0x%x", caller, entry.regionType);
        return CVFU_SUCCESS;
    }
    if (rule.writing == kVpd) return CVFU_SUCCESS;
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
    auto own = rewritten.find(write.component);
    base::Bytes component = own != rewritten.end()
                                ? own->second
                                : bytes_of(image.table.file, image.table.regions[write.component]);
    base::store_bytes(content, 0, component);
    if (write.rule->writing & kTable) base::store_bytes(content, component.size(), table);
}

bool read_layout(const Port& port, const Planner& planner, std::vector<FlashRegion>& flash) {
    bool is_missing = false;
    if (port.layout(flash, &is_missing) == CVFU_SUCCESS) return true;
    if (planner.says_fail)
        cvfuLogMessage(kError, "%s: FAIL - cvfuGetFlashLayoutTable() failed%s", planner.name,
                       is_missing ? " with empty response" : "");
    else
        cvfuLogMessage(kDebug, "%s: cvfuGetFlashLayoutTable() failed", planner.name);
    return false;
}

CVFU_STATUS make_plan(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                      const std::vector<FlashRegion>& flash, const Planner& planner,
                      std::optional<Plan>& plan) {
    const char* caller = planner.name;
    std::optional<FittingImage> image;
    CVFU_STATUS status = validate(file, adapter, &flash, image);
    if (status || !planner.says_fail)
        cvfuLogMessage(kDebug, "%s: %scvfuValidateFlash returns %d", caller,
                       planner.says_fail ? "FAIL - " : "", status);
    if (status) return status;
    Rewritten rewritten;
    if (!can_make_all(family, adapter, *image, rewritten)) {
        cvfuLogMessage(kDebug, "%s: Failed to modify all images!", caller);
        return CVFU_NOT_COMBINED;
    }
    plan.emplace(Plan{family, adapter, std::move(*image), std::move(rewritten), {}, {}});
    plan->table = stamped_table(plan->image.table);
    int step = 0;
    for (u32 code : update_sequence(family, adapter.chipRev, !planner.names_vpd)) {
        cvfuLogMessage(kDebug, "%s: uCurRegion sequence %d=0x%x", caller, step++, code);
        const RegionRule* rule = find_rule(family, code);
        if (!rule) continue;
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
