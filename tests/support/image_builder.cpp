#include "tests/support/image_builder.h"

#include <algorithm>
#include <stdexcept>

#include "base/checksum.h"
#include "base/flash_regions.h"
#include "base/maker.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/board/board_table.h"
#include "tests/support/cards.h"

using namespace base;

namespace support {

namespace {

constexpr std::size_t kEntry = 32;

bool is_boot_code(u8 region) { return region == 0x07 || region == 0x2E || region == 0x4F || region == 0xA2; }

// Components are as large as their regions, apart from these: boot code leaves room for the layout table
// behind it.
u32 size_of(const sim::ChipFacts& chip, u8 region) {
    constexpr u32 kBootCode = 0x2000, kMpiConfiguration = 0x1100;
    if (is_boot_code(region)) return kBootCode;
    if (region == 0x41) return kMpiConfiguration;
    // The two kinds of R7V firmware share a place.
    return sim::region_of(chip, region == 0x74 ? 0x97 : region)->size;
}

// Orvell chips are on converged cards and on Fibre Channel ones.
u16 card_types_of(Family family, u8 region) {
    if (family != Family::Orvell) return 0;
    if (region == 0x07 || region == 0x01) return kFcCards;
    return is_boot_code(region) || region == 0xA4 ? kConvergedCards : 0;
}

bool is_tamber(u16 device) { return chip_of(device).flash.method == FlashUpdateMethod::Tamber; }

// What the maker's files hold.
std::vector<u8> components_of(Family family) {
    switch (family) {
        case Family::Kallor:
            return {kRegionFcFirmware,  kRegionFcBoot,    kRegionNicBoot,
                    kRegionMpiFirmware, kRegionMpiConfig, kRegionEdcFirmware};
        case Family::R7V:
            return {kRegionFcBoot,     kRegionIscsiBoot, kRegionNicBoot,        kRegionCrbInit,
                    kRegionBootLoader, kRegionPegTune,   kRegionOldNicFirmware, kRegionNicFirmware};
        case Family::Orvell:
            return {kRegionFcBoot,     kRegionNicBoot,    kRegionFcoeBoot, kRegionIscsiBoot,
                    kRegionCrbInit,    kRegionBootLoader, kRegionPegTune,  kRegionFcoeFirmware,
                    kRegionFcFirmware, kRegionNicFirmware};
        case Family::Breska:
            return {kRegionNicBoot,     kRegionFcoeBoot,         kRegionIscsiBoot,
                    kRegionCrbInit,     kRegionBootLoader,       kRegionPegTune,
                    kRegionNicFirmware, kRegionMinidumpTemplate, kRegionResetSequence};
        case Family::None:
            break;
    }
    return {kRegionSignature,   kRegionFcBoot,           kRegionTamberMpiFirmware,
            kRegionXtbFirmware, kRegionTrunkingFirmware, kRegionFcFirmware};
}

// All boards with a chip of the family, by card type, and the default list with all of them behind. Tamber is
// no converged family.
std::vector<CardListSpec> boards_of(Family family) {
    CardListSpec converged = {kConvergedCards, {}}, fc = {kFcCards, {}}, all = {0, {}};
    for (const Board& board : BoardTable) {
        const ConvergedFunction function = converged_function(board.device);
        if (family == Family::None ? !is_tamber(board.device) : function.family != family) continue;
        CardListSpec& own = function.protocol == Protocol::Fc || family == Family::None ? fc : converged;
        for (u32 id = board.first; id <= board.last; id += board.step)
            for (CardListSpec* list : {&own, &all})
                list->cards.push_back({board.device, static_cast<u16>(id), board.vendor});
    }
    std::vector<CardListSpec> lists = {converged, fc, all};
    std::erase_if(lists, [](const CardListSpec& list) { return list.cards.empty(); });
    return lists;
}

// Bytes that differ from region to region, so that no component can pass for another.
void fill(MutableBytes bytes, u32 seed) {
    for (u8& byte : bytes) {
        seed = seed * 1664525 + 1013904223;
        byte = static_cast<u8>(seed >> 24);
    }
}

// Makes all 32-bit words sum to 0 by one of them.
void balance(MutableBytes bytes, std::size_t checksum) {
    store_le32(bytes, checksum, 0);
    store_le32(bytes, checksum, 0 - sum32(bytes));
}

std::size_t table_size(const ImageSpec& spec) {
    std::size_t size = kEntry * (spec.components.size() + 2) + 8;
    for (const CardListSpec& list : spec.card_lists) size += 8 + 8 * list.cards.size();
    return size;
}

}  // namespace

ImageSpec image_for(Family family) {
    ImageSpec spec;
    spec.card_lists = boards_of(family);
    spec.chip = family == Family::None ? card("tamber", 0x6120, 0, 0, 0x0160)
                                       : card_with(spec.card_lists.front().cards.front().device);
    for (u8 region : components_of(family)) {
        spec.components.push_back({region, size_of(spec.chip, region)});
        spec.components.back().card_types = card_types_of(family, region);
    }
    return spec;
}

void shrink(ImageSpec& spec) {
    for (ComponentSpec& component : spec.components) {
        component.size = 64;
        for (const sim::Piece& piece : sim::new_region(spec.chip, {{0, 64}, component.region}))
            component.size = std::max(component.size, static_cast<u32>(piece.offset + piece.data.size()));
    }
}

std::vector<u8> build_component(const sim::ChipFacts& model, const ComponentSpec& spec) {
    std::vector<u8> bytes(spec.size, 0xFF);
    if (!is_boot_code(spec.region)) fill(bytes, spec.region);
    sim::ChipFacts chip = model;
    chip.firmware = format("%u.%u.%u", spec.version[0], spec.version[1], spec.version[2]);
    chip.nicfirmware = chip.mpi = chip.xtb = chip.bios = chip.fcode = chip.efi = chip.firmware;
    for (const sim::Piece& piece : sim::new_region(chip, {{0, spec.size}, spec.region}))
        store_bytes(bytes, piece.offset, piece.data);
    switch (spec.region) {
        case 0x45:
            store_bytes(bytes, 17, spec.version);
            break;
        case 0x70:
        case 0x72:
        case 0x73:
            balance(bytes, spec.size - 4);
            break;
        case 0x74:
        case 0x97:
            store_le32(bytes, 12, spec.size);
            balance(bytes, 28);
            break;
    }
    return bytes;
}

std::size_t index_of(const ImageSpec& spec, u8 region) {
    auto found =
        std::find_if(spec.components.begin(), spec.components.end(),
                     [region](const ComponentSpec& component) { return component.region == region; });
    if (found == spec.components.end()) throw std::out_of_range("no such component");
    return static_cast<std::size_t>(found - spec.components.begin());
}

std::size_t offset_of(const ImageSpec& spec, std::size_t component) {
    std::size_t offset = (table_size(spec) + 511) / 512 * 512;
    for (std::size_t i = 0; i < component; ++i) offset += spec.components[i].size;
    return offset;
}

std::vector<u8> build(const ImageSpec& spec) {
    std::vector<u8> file(offset_of(spec, spec.components.size()), 0xFF);
    std::fill_n(file.begin(), table_size(spec), u8{0});
    u16 entries = static_cast<u16>(spec.components.size() + 1);
    store_text(file, 0, "VFIM");
    store_le16(file, 4, 1);
    store_le16(file, 6, static_cast<u16>(table_size(spec)));
    store_le16(file, 10, entries);
    store_bytes(file, 13, spec.version);
    for (std::size_t i = 0; i < spec.components.size(); ++i) {
        const ComponentSpec& component = spec.components[i];
        MutableBytes entry = MutableBytes(file).subspan(kEntry * (i + 1), kEntry);
        store_le16(entry, 0, component.region);
        store_u8(entry, 2, 3);
        store_bytes(entry, 3, component.version);
        store_le32(entry, 6, static_cast<u32>(offset_of(spec, i)));
        store_le32(entry, 10, component.size);
        store_le16(entry, 14, component.card_types);
        store_le16(entry, 16, component.chip_revision);
        store_bytes(file, offset_of(spec, i), build_component(spec.chip, component));
    }
    std::size_t at = kEntry * entries + kEntry;
    store_le16(file, at, static_cast<u16>(spec.card_lists.size()));
    at += 8;
    for (const CardListSpec& list : spec.card_lists) {
        store_le16(file, at, list.card_type);
        store_le16(file, at + 2, static_cast<u16>(list.cards.size()));
        at += 8;
        for (const Card& card : list.cards) {
            store_le16(file, at, MakerPciVendorId);
            store_le16(file, at + 2, card.device);
            store_le16(file, at + 4, card.subsystem_vendor);
            store_le16(file, at + 6, card.subsystem_device);
            at += 8;
        }
    }
    store_le16(file, 8, static_cast<u16>(-sum16(Bytes(file).first(table_size(spec)))));
    return file;
}

}  // namespace support
