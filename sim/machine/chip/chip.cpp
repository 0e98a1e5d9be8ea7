// What a new chip holds, region by region, and what follows from a write.
#include "sim/machine/chip/chip.h"
#include "base/flash_regions.h"

#include <algorithm>
#include <iterator>

#include "base/checksum.h"
#include "base/converged.h"
#include "sim/machine/chip/areas.h"
#include "sim/machine/chip/boot.h"
#include "sim/machine/chip/firmware.h"
#include "sim/machine/chip/iscsi.h"
#include "sim/machine/chip/port.h"
#include "sim/machine/chip/tables.h"

namespace sim {
namespace {

constexpr u32 kKallorLayout = 0x193000, kR7vLayoutCopy = 0x3F0000;

Content whole(std::vector<u8> data) {
    Content content;
    content.push_back({0, std::move(data)});
    return content;
}

Family family_of(const ChipFacts& chip) {
    constexpr std::pair<std::string_view, Family> kNames[] = {{"kallor", Family::Kallor},
                                                              {"r7v", Family::R7V},
                                                              {"orvell", Family::Orvell},
                                                              {"breska", Family::Breska}};
    for (auto [name, family] : kNames)
        if (name == chip.family) return family;
    return Family::None;
}

// The function for which a region's boot code is made. Converged chips hold it for all their protocols, also
// for those that the card does not use.
u16 boot_device(const ChipFacts& chip, u8 code) {
    const Family family = family_of(chip);
    if (family == Family::None) return chip.fc.empty() ? chip.iscsi.at(0).device : chip.fc[0].device;
    const Protocol protocol = code == kRegionFcBoot && family == Family::Orvell  ? Protocol::Fc
                              : code == kRegionFcBoot || code == kRegionFcoeBoot ? Protocol::Fcoe
                              : code == kRegionIscsiBoot                         ? Protocol::Iscsi
                                                                                 : Protocol::Nic;
    for (const FcFunction& function : chip.fc)
        if (converged_function(function.device).protocol == protocol) return function.device;
    for (const ConvergedFunction& row : kConvergedFunctions)
        if (row.family == family && row.protocol == protocol) return row.device;
    return 0;
}

Content boot_code(const ChipFacts& chip, const Region& region) {
    const bool has_defaults = region.code == kRegionFcBoot || region.code == kRegionSecondaryFcBoot ||
                              region.code == kRegionFcoeBoot;
    auto code = new_boot_code(chip, boot_device(chip, region.code),
                              has_defaults ? new_port_nvram(chip, nullptr) : std::vector<u8>());
    if (chip.family == "kallor") append_locator(code, kKallorLayout);
    if (chip.family == "r7v") append_locator(code, kR7vLayoutCopy);
    Content content = whole(std::move(code));
    if (has_version_mark(chip)) content.push_back(new_version_mark(chip));
    return content;
}

Content port_settings(const ChipFacts& chip, const Region& region) {
    const u8 port = region.code == kRegionNvram1 || region.code == kRegionFcoeNvram1;
    auto function =
        std::find_if(chip.fc.begin(), chip.fc.end(), [&](const auto& fc) { return fc.port == port; });
    return whole(new_port_nvram(chip, function == chip.fc.end() ? nullptr : &*function));
}

Content product_data(const ChipFacts& chip, const Region&) { return whole(new_vpd(chip)); }

Content layout_table(const ChipFacts& chip, const Region&) {
    std::vector<u8> table(8);
    for (const Region& region : regions_of(chip)) {
        if (region.code == kRegionWholeFlash) continue;
        std::vector<u8> entry(16);
        entry[0] = region.code;
        base::store_le32(entry, 4, region.size);
        base::store_le32(entry, 8, static_cast<u32>(region.offset));
        base::store_le32(entry, 12, static_cast<u32>(region.offset) + region.size - 1);
        table.insert(table.end(), entry.begin(), entry.end());
    }
    base::store_le16(table, 0, 1);
    base::store_le16(table, 2, static_cast<u16>(table.size() - 8));
    table.resize(table.size() + 16, 0xFF);  // the sum covers one entry more than the table has
    base::store_le16(table, 4, static_cast<u16>(-base::sum16(table)));
    return whole(std::move(table));
}

template <Area (*make)(const ChipFacts&)>
Content area(const ChipFacts& chip, const Region&) {
    return whole(make(chip).image);
}
Content serdes_table(const ChipFacts& chip, const Region&) { return whole(new_serdes_table(chip).image); }

Content r7_start(const ChipFacts&, const Region&) {
    std::vector<u8> start(16);  // a table of registers without entries
    return whole(std::move(start));
}
Content r7_partitions(const ChipFacts&, const Region&) {
    std::vector<u8> head(8);
    base::store_le16(head, 0, 0xFADE);
    base::store_le16(head, 6, 1);  // entries of 8 bytes, this one included
    return whole(std::move(head));
}
Content r7_board_configuration(const ChipFacts&, const Region&) {
    std::vector<u8> configuration(16);
    configuration[8] = 1;  // board type
    return whole(std::move(configuration));
}

struct Holds {
    Content (*make)(const ChipFacts&, const Region&);
    std::initializer_list<u32> regions;
};
const Holds kContents[] = {
    {&new_fc_firmware, {kRegionFcFirmware, kRegionSecondaryFcFirmware, kRegionFcoeFirmware}},
    {&boot_code,
     {kRegionFcBoot, kRegionSecondaryFcBoot, kRegionNicBoot, kRegionIscsiBoot, kRegionFunction0Boot,
      kRegionFunction1Boot, kRegionFunction2Boot, kRegionFunction3Boot, kRegionFunction4Boot,
      kRegionFunction5Boot, kRegionFunction6Boot, kRegionFunction7Boot, kRegionFcoeBoot}},
    {&new_edc_firmware, {kRegionFirmwareExpansion}},
    {&area<new_preload_table>, {kRegionPreloadTable}},
    {&product_data,
     {kRegionVpd0, kRegionVpd1, kRegionNicVpd0, kRegionNicVpd1, kRegionSecondaryVpd0, kRegionSecondaryVpd1,
      kRegionAdapterVpd, kRegionVpd2, kRegionVpd3, kRegionSecondaryVpd2, kRegionSecondaryVpd3}},
    {&port_settings, {kRegionNvram0, kRegionNvram1, kRegionFcoeNvram0, kRegionFcoeNvram1}},
    {&new_global_nvram, {kRegionGlobalNvram}},
    {&layout_table, {kRegionLayoutTable}},
    {&serdes_table, {kRegionSerdesTable}},
    {&new_mpi_firmware, {kRegionMpiFirmware}},
    {&area<new_mpi_configuration>, {kRegionMpiConfig}},
    {&new_phy_firmware, {kRegionEdcFirmware}},
    {&new_mac_entry, {kRegionMac0, kRegionMac1}},
    {&new_chap_table, {kRegionIscsiChap}},
    {&new_iscsi_parameters, {kRegionIscsiParameters}},
    {&new_init_blocks, {kRegionIscsiInitBlock}},
    {&new_target_slots, {kRegionIscsiTargets}},
    {&new_iscsi_defaults, {kRegionIscsiFactoryDefaults}},
    {&new_section, {kRegionCrbInit, kRegionBootLoader, kRegionPegTune}},
    {&area<new_board_configuration>, {kRegionBoardConfig}},
    {&new_nic_firmware, {kRegionOldNicFirmware, kRegionNicFirmware}},
    {&new_bridging_settings, {kRegionDcbx0, kRegionDcbx1, kRegionDcbx2, kRegionDcbx3}},
    {&new_user_settings, {kRegionUserInfo}},
    {&new_feature_mask, {kRegionFeatureMask}},
    {&new_partitions, {kRegionDefaultPartitions, kRegionActivePartitions}},
    {&new_image_status, {kRegionPrimaryImageStatus, kRegionSecondaryImageStatus}},
    {&area<new_jump_table>, {kRegionPreloadJumpTable, kRegionTamberJumpTable}},
    {&area<new_feature_configuration>, {kRegionFeatureConfig}},
    {&area<new_fc_configuration>, {kRegionFcBoardConfig}},
    {&area<new_xtb_configuration>, {kRegionXtbBoardConfig}},
};
const Holds kR7Contents[] = {
    {&r7_start, {kRegionNone}},
    {&r7_partitions, {kRegionActivePartitions}},
    {&r7_board_configuration, {kRegionBoardConfig}},
    {&new_r7_board_data, {kRegionUserInfo}},
    {&product_data, {kRegionAdapterVpd}},
};
const Holds kIscsiContents[] = {
    {&new_iscsi_firmware, {kIscsiRegionSecondFirmware, kIscsiRegionFirmware}},
    {&new_init_blocks, {kIscsiRegionInitBlock}},
    {&new_chap_table, {kIscsiRegionChap}},
    {&boot_code, {kIscsiRegionBootCode}},
    {&new_target_slots, {kIscsiRegionTargets}},
};
std::span<const Holds> contents_of(const ChipFacts& chip) {
    if (chip.family == "r7") return kR7Contents;
    if (chip.family == "i7610" || chip.family == "i7620") return kIscsiContents;
    return kContents;
}

// Places that hold something without being rows of the layout.
constexpr struct {
    std::string_view family;
    u32 offset, size;
    u8 like;  // the region code with such content
} kHiddenRegions[] = {
    {"old", 0, 0x20000, kRegionFcBoot},
    {"kallor", kKallorLayout, 0x1000, kRegionLayoutTable},
    {"r7v", kR7vLayoutCopy, 0x1000, kRegionLayoutTable},
    {"r7", 0, 0x4000, kRegionNone},
    {"r7", 0x3E0000, 0x8000, kRegionActivePartitions},
};

// Where the firmware and the boot code of the card's FC functions lie. Converged chips of the later lines
// have regions of their own for FCoE.
bool has_fcoe_regions(const ChipFacts& chip) {
    return chip.family == "breska" || (chip.family == "orvell" && !is_fibre_channel(chip));
}
bool is_fc_firmware(const ChipFacts& chip, u8 code) {
    if (chip.family == "r7v") return code == kRegionOldNicFirmware || code == kRegionNicFirmware;
    return has_fcoe_regions(chip) ? code == kRegionFcoeFirmware
                                  : code == kRegionFcFirmware || code == kRegionSecondaryFcFirmware;
}
bool is_fc_boot_code(const ChipFacts& chip, u8 code) {
    return has_fcoe_regions(chip) ? code == kRegionFcoeBoot
                                  : code == kRegionFcBoot || code == kRegionSecondaryFcBoot;
}

std::vector<Region> all_regions(const ChipFacts& chip) {
    std::vector<Region> regions = regions_of(chip);
    for (const auto& hidden : kHiddenRegions)
        if (hidden.family == chip.family) regions.push_back({{hidden.offset, hidden.size}, hidden.like});
    return regions;
}

}  // namespace

std::vector<Piece> new_region(const ChipFacts& chip, const Region& region) {
    for (const Holds& row : contents_of(chip))
        if (std::ranges::count(row.regions, region.code)) return row.make(chip, region);
    return {};
}

std::vector<Piece> new_chip(const ChipFacts& chip) {
    return new_chip(chip, [](Place) { return true; });
}

std::vector<Piece> new_chip(const ChipFacts& chip, const std::function<bool(Place)>& is_wanted) {
    const bool is_one_part = chip.family == "r7";  // its digests cover all regions
    if (is_one_part && !is_wanted({0, static_cast<u32>(file_size(chip))})) return {};
    std::vector<Piece> pieces;
    for (const Region& region : all_regions(chip)) {
        if (!is_one_part && !is_wanted(region)) continue;
        for (Piece& piece : new_region(chip, region))
            pieces.push_back({region.offset + piece.offset, std::move(piece.data)});
    }

    const u64 flash = regions_of(chip).back().size;
    for (const FcFunction& port : chip.fc) {
        const PortPlaces places = places_of(chip, port.port);
        auto add = [&](Place place, auto make) {
            if (place.offset >= flash && is_wanted(place)) pieces.push_back({place.offset, make()});
        };
        add(places.nvram, [&] { return new_port_nvram(chip, &port); });
        add(places.initial_nvram, [&] { return new_port_nvram(chip, &port); });
        add(places.vpd, [&] { return new_vpd(chip); });
        add(places.transceiver, [&] { return new_transceiver(chip, port); });
    }
    if (is_one_part) store_digests(pieces, flash);
    std::sort(pieces.begin(), pieces.end(),
              [](const Piece& a, const Piece& b) { return a.offset < b.offset; });
    return pieces;
}

void settle(const ChipFacts& chip, base::MutableBytes flash) {
    if (!has_version_mark(chip)) return;
    const u64 firmware = region_of(chip, kRegionFcFirmware)->offset;
    base::store_bytes(flash, kVersionMark, flash.subspan(firmware + kVersionMark, kVersionMarkSize));
}

std::vector<VersionChange> versions_after_write(const ChipFacts& chip, base::Bytes flash, u64 offset,
                                                u64 length) {
    std::vector<VersionChange> changes;
    if (chip.fc.empty()) return changes;
    for (const Region& region : all_regions(chip)) {
        const bool written = region.offset < offset + length && offset < region.offset + region.size;
        if (!written || region.code == kRegionWholeFlash) continue;
        const base::Bytes data = flash.subspan(region.offset, region.size);
        if (is_fc_boot_code(chip, region.code))
            for (VersionChange& change : boot_versions(data)) changes.push_back(std::move(change));
        const std::string_view key = is_fc_firmware(chip, region.code)   ? "bi_fw"
                                     : region.code == kRegionMpiFirmware ? "bi_mpi"
                                                                         : "";
        if (key.empty()) continue;
        if (std::string version = firmware_version(region, data); !version.empty())
            changes.push_back({key, std::move(version)});
    }
    return changes;
}

}  // namespace sim
