#include "tests/support/data_files.h"

#include <stdexcept>

#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/chip/areas.h"

namespace {

using sim::Area;

Area first_bytes(const sim::ChipFacts& chip, u32 region, u32 size, std::vector<sim::Field> fields) {
    Area area{std::vector<u8>(region_of(chip, region)->size), std::move(fields)};
    u64 end = 0;
    for (const sim::Piece& piece :
         sim::new_region(chip, {*region_of(chip, region), static_cast<u8>(region)})) {
        base::store_bytes(area.image, piece.offset, piece.data);
        end = piece.offset + piece.data.size();
    }
    area.image.resize(size ? size : end);
    return area;
}

Area partitions(const sim::ChipFacts& chip, u32 region) {
    Area area = first_bytes(chip, region, 0, {});
    for (u32 start = 0; start < area.image.size(); start += 256) {
        area.fields.push_back({start, 0, 32, "Signature "});
        area.fields.push_back({start + 16, 0, 16, "Max Bandwidth"});
        area.fields.push_back({start + 254, 0, 16, "Checksum"});
        base::store_le16(area.image, start + 254, 0);
    }
    return area;
}

Area user_information(const sim::ChipFacts& chip) {
    if (chip.family == "r7v") return first_bytes(chip, kRegionUserInfo, 0, {{3068, 0, 32, "Checksum"}});
    return first_bytes(chip, kRegionUserInfo, 0,
                       {{0, 0, 32, "Signature "},
                        {4, 0, 32, "Checksum"},
                        {8, 0, 16, "Subsystem vendor ID"},
                        {10, 0, 16, "Subsystem device ID"}});
}

Area area_of(const sim::ChipFacts& chip, u32 region) {
    switch (region) {
        case kRegionPreloadTable:
            return new_preload_table(chip);
        case kRegionSerdesTable:
            return new_serdes_table(chip, 32);
        case kRegionFcBoardConfig:
            return new_fc_configuration(chip);
        case kRegionBoardConfig:
            return new_board_configuration(chip);
        case kRegionPreloadJumpTable:
        case kRegionTamberJumpTable:
            return new_jump_table(chip);
        case kRegionFeatureConfig:
            return new_feature_configuration(chip);
        case kRegionXtbBoardConfig:
            return new_xtb_configuration(chip);
        case kRegionUserInfo:
            return user_information(chip);
        case kRegionActivePartitions:
        case kRegionDefaultPartitions:
            return partitions(chip, region);
        case kRegionDcbx0:
            return first_bytes(chip, region, 0, {{86, 0, 8, "SAN bandwidth"}});
        case kRegionLayoutTable:
            return first_bytes(chip, region, 0, {{4, 0, 16, "Checksum"}});
        case kRegionIscsiFactoryDefaults:
            return first_bytes(
                chip, region, 0,
                {{0, 0, 32, "Signature"}, {4, 0, 32, "Checksum"}, {26, 0, 16, "Subsystem device ID"}});
        case kRegionIscsiParameters:
            return first_bytes(chip, region, 4096, {{2046, 0, 16, "checksum"}});
    }
    throw std::invalid_argument("no data file for this region");
}

}  // namespace

std::string data_file(u32 region, const std::string& family, u16 board) {
    sim::ChipFacts chip;
    chip.family = family;
    chip.subvendor = MakerPciVendorId;
    chip.subdevice = board;
    chip.xtb = "1.00.09";
    const Area area = area_of(chip, region);
    return template_text(area.image, without_gaps(area.fields, static_cast<u32>(area.image.size()), 32),
                         region == kRegionIscsiParameters ? sim::Radix::Decimal : sim::Radix::Hexadecimal);
}

std::string with_value(const std::string& text, const std::string& beginning, const std::string& value) {
    std::string changed = "\n" + text;
    const std::size_t equals = changed.find('=', changed.find("\n" + beginning));
    changed.replace(equals, changed.find('\n', equals) - equals, "= " + value);
    return changed.substr(1);
}

std::string without_lines(const std::string& text, const std::string& words) {
    std::string rest;
    for (std::string_view line : base::lines(text))
        if (!base::contains_word(line, words)) rest += line;
    return rest;
}
