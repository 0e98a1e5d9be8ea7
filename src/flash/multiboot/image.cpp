#include "flash/multiboot/image.h"

#include "base/cli_status.h"
#include "flash/lib/components.h"
#include "flash/multiboot/table_check.h"

namespace flash::multiboot {

namespace {

constexpr u16 kSwapBit = 0x8000;  // of a card type
constexpr u8 kErased = 0xFF, kOriginator = 20;

bool is_section(u32 code) {
    return code == kRegionCrbInit || code == kRegionBootLoader || code == kRegionPegTune ||
           code == kRegionOldNicFirmware || code == kRegionNicFirmware;
}

// Whatever leads outside a component makes it a bad one.
bool within_bounds(auto work) {
    try {
        return work();
    } catch (const base::OutOfView&) {
        return false;
    }
}

}  // namespace

void GetILTImageBuildDate(const ILT_Header_t& header, MultibootVersions& versions) {
    versions.BuildDateByte1 = header.reserved[0];
    versions.BuildDateByte2 = header.reserved[1];
    versions.BuildDateWord = base::load_le16(header.reserved, 2);
    trace("GetILTImageBuildDate: Flash Image Build Date: %02d/%02d/%02d", versions.BuildDateByte1,
          versions.BuildDateByte2, versions.BuildDateWord);
}

int Image::validate(base::Bytes file) {
    if (int status = ValidateILTImageHeader(driver_, adapter_, file, table_)) return status;
    if (is_damaged(*table_)) {
        trace("%s: Regions share bytes of the file!", driver_.name);
        return kMbiComponentWrong;
    }
    auto card_type = find_card_type(driver_.cards, *table_, adapter_);
    if (!card_type) {
        trace("%s: Unable to find card type that matches current adapter (ssdid=0x%x ssvid=0x%x)!",
              driver_.name, adapter_.subsystem_device, adapter_.subsystem_vendor);
        return driver_.two_sets ? kMbiCardTypeUnknown : kMbiCardTypeMissing;
    }
    card_type_ = *card_type;
    if (!validate_components()) return driver_.two_sets ? kMbiValidationFailed : kMbiComponentInvalid;
    if (!combine()) return driver_.two_sets ? kMbiCombineFailed : kMbiModifyFailed;
    return 0;
}

const ComponentRule* Image::rule_of(const ILT_Region_t& entry) const {
    for (const ComponentRule& rule : driver_.components)
        if (rule.code == entry.regionType) return &rule;
    return nullptr;
}

bool Image::is_selected(const ILT_Region_t& entry, u16 card_type) const {
    const bool any_revision = driver_.revisions != Revisions::Matched;
    return is_for(entry, card_type, any_revision ? entry.chipRevision : adapter_.chip_revision);
}

u16 Image::subject_of(const ComponentRule& rule) const {
    return rule.subject == kOwnFunction ? adapter_.device : rule.subject;
}

bool Image::is_sound(const ILT_Region_t& entry) {
    const char* word = driver_.images_word;
    auto bytes = base::part(table_->file, offset_of(entry), size_of(entry));
    if (!bytes) {
        trace("Validate%sImages: region 0x%x reaches past the end of the file", word, entry.regionType);
        return false;
    }
    const ComponentRule* rule = rule_of(entry);
    if (!rule) {
        trace("Validate%sImages: Unrecognized Image Type...", word);
        return true;
    }
    if (is_section(rule->code) && !is_for_chip(entry, adapter_.chip_revision)) return true;
    trace("Validate%sImages: validating %s...", word, rule->name);
    const Component component = {entry, *bytes, adapter_.boot_rules};
    if (!within_bounds([&] { return rule->check(component, subject_of(*rule), versions_); })) return false;
    trace("Validate%sImages: %s OK", word, rule->name);
    return true;
}

bool Image::validate_components() {
    const char* word = driver_.images_word;
    const ILT_Header_t& header = table_->header;
    file_version(versions_, NEW_VERSION(Multiboot), header.imageVersion);
    if (driver_.revisions == Revisions::Matched) {
        GetILTImageBuildDate(header, versions_);
        trace("Validate%sImageComponents: Flash Image Version: %s", word, package_version(header).c_str());
        trace("Validate%sImageComponents: Flash Image Build Date: %02d/%02d/%02d", word,
              versions_.BuildDateByte1, versions_.BuildDateByte2, versions_.BuildDateWord);
    }
    // A card type with the swap bit expects only what serves all cards: files with more for it are refused.
    const u16 counted_as = card_type_ & kSwapBit ? 0 : card_type_;
    int expected = 0, validated = 0;
    for (const ILT_Region_t& entry : table_->regions) {
        expected += is_selected(entry, counted_as);
        if (!is_selected(entry, card_type_)) continue;
        if (!is_sound(entry)) {
            trace("Validate%sImageComponents: Validated failed!", word);
            return false;
        }
        ++validated;
    }
    trace("Validate%sImageComponents: Validated %d images for cardtype %d", word, validated, card_type_);
    return validated == expected;
}

bool Image::make_fit(const ComponentRule& rule, base::MutableBytes copy) const {
    const cvfuHbaIdentifiers ids =
        adapter(adapter_.device, adapter_.subsystem_device, adapter_.subsystem_vendor, adapter_.chip_revision,
                adapter_.model.c_str());
    return within_bounds([&] { return make(*rule.maker, copy, subject_of(rule), ids, adapter_.boot_rules); });
}

// A trial: components are made again when their turn comes, so that the file is never held twice.
bool Image::combine() {
    const char* word = driver_.images_word;
    trace("Combine%sImageComponentsInBuffer: for cardtype %d", word, card_type_);
    int count = 0;
    for (const ILT_Region_t& entry : table_->regions) {
        if (!is_selected(entry, card_type_)) continue;
        ++count;
        trace("Combine%sImage: region type=0x%x chipRev=0x%x", word, entry.regionType, entry.chipRevision);
        const ComponentRule* rule = rule_of(entry);
        if (!rule) {
            trace("Combine%sImage: Unrecognized Image Type...\n", word);
            continue;
        }
        if (rule->maker->work == Maker::Copies && !rule->maker->has_locator) continue;  // cannot fail
        const base::Bytes bytes = bytes_of(table_->file, entry);
        std::vector<u8> copy(bytes.begin(), bytes.end());
        if (!make_fit(*rule, copy)) {
            trace("Combine%sImageComponentsInBuffer: Update failed!", word);
            return false;
        }
    }
    stamped_table_.resize(table_->header.tableLength);
    stamp_layout_table(*table_, stamped_table_, kOriginator);
    trace("Combine%sImageComponentsInBuffer: combined/updated %d images for cardtype %d", word, count,
          card_type_);
    return true;
}

bool Image::is_written(const Step& step, const ILT_Region_t& entry) const {
    const u16 revision = adapter_.chip_revision;
    if (entry.regionType != step.code || !is_selected(entry, card_type_)) return false;
    if (step.flags & kPhyBoardsOnly && !adapter_.takes_phy_firmware) {
        trace("%s: Skipping ILT region 0x%x", driver_.name, step.code);
        return false;
    }
    if (driver_.revisions == Revisions::Sections) {
        const bool is_firmware = step.code == kRegionOldNicFirmware || step.code == kRegionNicFirmware;
        if (!is_for_chip(entry, revision) || (is_firmware && step.code != r7v_firmware(revision))) {
            trace("%s: Skipping Region No=0x%x Offset=0x%x", driver_.name, step.code, offset_of(entry));
            return false;
        }
    }
    if (step.flags & kByRevision && ValidateImageChipRevision(entry, revision) != 0) {
        trace("%s: Chip version not matched (Region No=0x%x Offset=0x%x)", driver_.name, step.code,
              offset_of(entry));
        return false;
    }
    return true;
}

std::optional<std::vector<Write>> Image::plan(const FlashLayout& layout,
                                              const std::function<u32(u32)>& target_of) const {
    trace("ValidateILTRegionLen: Enter...");
    std::vector<Write> writes;
    for (const Step& step : driver_.steps) {
        // A region that only the other image set has is missing, not absent: that set would stay incomplete.
        const u32 region = target_of(step.code);
        if (!layout.size_of(region) && !layout.size_of(step.code)) continue;
        const u32 room = layout.size_of(region).value_or(0);
        for (const ILT_Region_t& entry : table_->regions) {
            if (!is_written(step, entry)) continue;
            const u64 needed = u64{size_of(entry)} + (step.flags & kWithTable ? stamped_table_.size() : 0);
            trace("ValidateILTRegionLen: region=0x%x offset=0x%x size=0x%x", region, offset_of(entry),
                  size_of(entry));
            if (room == 0 || (needed > room && !(step.flags & kCutToRegion))) {
                trace("ValidateILTRegionLen: Incorrect region size!!!");
                return std::nullopt;
            }
            writes.push_back({&step, entry, region, room});
        }
    }
    return writes;
}

bool Image::is_for_other_revision() const {
    constexpr u32 kSections[][2] = {{kRegionCrbInit, kRegionCrbInit},
                                    {kRegionBootLoader, kRegionBootLoader},
                                    {kRegionPegTune, kRegionPegTune},
                                    {kRegionOldNicFirmware, kRegionNicFirmware}};
    return std::ranges::any_of(kSections, [this](const auto& codes) {
        bool is_there = false, is_used = false;
        for (const Step& step : driver_.steps)
            for (const ILT_Region_t& entry : table_->regions)
                if (std::ranges::count(codes, u32{step.code}) && entry.regionType == step.code) {
                    is_there = true;
                    is_used |= is_written(step, entry);
                }
        return is_there && !is_used;
    });
}

void Image::make_content(const Write& write, std::vector<u8>& content) const {
    base::Bytes bytes = bytes_of(table_->file, write.entry);
    if (bytes.size() > write.size) {
        bytes = bytes.first(write.size);
        trace("%s: Corrected region len=0x%x ", driver_.name, write.size);
    }
    content.assign(write.size, kErased);
    base::store_bytes(content, 0, bytes);
    make_fit(*rule_of(write.entry), base::MutableBytes(content).first(bytes.size()));  // as in the trial
    if (write.step->flags & kWithTable) base::store_bytes(content, bytes.size(), stamped_table_);
}

}  // namespace flash::multiboot
