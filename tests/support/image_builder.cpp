#include "tests/support/image_builder.h"

#include "base/checksum.h"
#include "base/settings.h"
#include "base/text.h"

using namespace base;

namespace support {

namespace {

constexpr std::size_t kEntry = 32;

// Each family's components, as large as their flash regions; boot code leaves room for the layout table
// behind it.
struct FamilyRow {
    Family family;
    ComponentSpec component;
};
const FamilyRow kComponents[] = {
    {Family::Kallor, {0x01, Content::Risc, 8, 0x40000}},
    {Family::Kallor, {0x07, Content::BootR7v, 0x9110, 0x8000}},
    {Family::Kallor, {0x2E, Content::BootR7v, 0x8000, 0x8000}},
    {Family::Kallor, {0x40, Content::Mpi, 0, 0x40000}},
    {Family::Kallor, {0x41, Content::MpiConfiguration, 0, 0x1100}},
    {Family::Kallor, {0x45, Content::Edc, 0, 0x40000}},
    {Family::R7V, {0x07, Content::BootR7v, 0x9120, 0x8000}},
    {Family::R7V, {0x4F, Content::BootR7v, 0x9125, 0x8000}},
    {Family::R7V, {0x2E, Content::BootR7v, 0x9115, 0x8000}},
    {Family::R7V, {0x70, Content::CrbInit, 0, 0x4000}},
    {Family::R7V, {0x72, Content::BootLoader, 0, 0x20000}},
    {Family::R7V, {0x73, Content::PegTune, 0, 0x20000}},
    {Family::R7V, {0x74, Content::NicFirmware, 0, 0x100000}},
    {Family::R7V, {0x97, Content::NicFirmware, 0, 0x100000}},
    {Family::Orvell, {0x07, Content::Boot, 0x6110, 0x8000}},
    {Family::Orvell, {0x2E, Content::Boot, 0x9130, 0x8000}},
    {Family::Orvell, {0xA2, Content::Boot, 0x9135, 0x8000}},
    {Family::Orvell, {0x4F, Content::Boot, 0x9140, 0x8000}},
    {Family::Orvell, {0x70, Content::CrbInit, 0, 0x4000}},
    {Family::Orvell, {0x72, Content::BootLoader, 0, 0x20000}},
    {Family::Orvell, {0x73, Content::PegTune, 0, 0x20000}},
    {Family::Orvell, {0xA4, Content::Risc, 16, 0x80000}},
    {Family::Orvell, {0x01, Content::Risc, 32, 0x80000}},
    {Family::Orvell, {0x97, Content::NicFirmware, 0, 0x100000}},
    {Family::Breska, {0x2E, Content::Boot, 0x9145, 0x8000}},
    {Family::Breska, {0xA2, Content::Boot, 0x9150, 0x8000}},
    {Family::Breska, {0x4F, Content::Boot, 0x9155, 0x8000}},
    {Family::Breska, {0x70, Content::CrbInit, 0, 0x4000}},
    {Family::Breska, {0x72, Content::BootLoader, 0, 0x20000}},
    {Family::Breska, {0x73, Content::PegTune, 0, 0x20000}},
    {Family::Breska, {0x97, Content::NicFirmware, 0, 0x100000}},
    {Family::Breska, {0xA3, Content::Data, 0, 0x20000}},
    {Family::Breska, {0xB1, Content::Data, 0, 0x10000}},
};

// Bytes that differ from region to region, so that no component can pass for another.
void fill(MutableBytes bytes, u32 seed) {
    for (u8& byte : bytes) {
        seed = seed * 1664525 + 1013904223;
        byte = static_cast<u8>(seed >> 24);
    }
}

void store_be32(MutableBytes bytes, std::size_t offset, u32 value) { base::store_be32(bytes, offset, value); }

// Makes all 32-bit words sum to 0 by one of them.
void balance(MutableBytes bytes, std::size_t checksum) {
    store_le32(bytes, checksum, 0);
    store_le32(bytes, checksum, 0 - sum32(bytes));
}

void store_section(MutableBytes bytes, std::size_t header, u32 kind, const ComponentSpec& spec) {
    std::fill_n(bytes.begin() + static_cast<std::ptrdiff_t>(header), 32, u8{0});
    store_le32(bytes, header, NicChipVendorId * 0x10000u + kind);
    store_bytes(bytes, header + 4, spec.version);
    store_le32(bytes, header + 12, static_cast<u32>(bytes.size()));
    balance(bytes, header + 28);
}

// One expansion ROM image of 8 KB; a BIOS carries the settings of its user, and serves several chips.
constexpr std::size_t kRom = 0x2000, kRomData = 0x100, kSettings = 0x400;
void store_rom(MutableBytes image, u8 code, bool last, const ComponentSpec& spec) {
    std::fill_n(image.begin(), kRomData + 32, u8{0});
    store_le16(image, 0, 0xAA55);
    store_u8(image, 2, kRom / 512);
    store_le16(image, 24, kRomData);
    store_text(image, kRomData, "PCIR");
    store_le16(image, kRomData + 4, MakerPciVendorId);
    store_le16(image, kRomData + 6, spec.subject);
    store_le16(image, kRomData + 10, 24);
    store_le16(image, kRomData + 16, kRom / 512);
    store_u8(image, kRomData + 18, spec.version[1]);
    store_u8(image, kRomData + 19, spec.version[0]);
    store_u8(image, kRomData + 20, code);
    store_u8(image, kRomData + 21, last ? 0x80 : 0);
    if (code != 0) return;
    store_text(image, 9, format("%04X", spec.subject));
    store_text(image, 28, "SVID");
    store_text(image, 64, "MODL");
    store_text(image, kSettings, "MEKXP ");
    fix_bios(image);
}

void store_boot(MutableBytes bytes, const ComponentSpec& spec) {
    constexpr u8 kCodes[] = {0, 1, 3};
    std::size_t end = std::size(kCodes) * kRom;
    for (std::size_t i = 0; i < std::size(kCodes); ++i)
        store_rom(bytes.subspan(i * kRom, kRom), kCodes[i], i + 1 == std::size(kCodes), spec);
    std::fill(bytes.begin() + static_cast<std::ptrdiff_t>(end), bytes.end(), u8{0xFF});
    if (spec.content != Content::BootR7v) return;
    MutableBytes locator = bytes.subspan(end, 16);
    std::fill(locator.begin(), locator.end(), u8{0});
    store_text(locator, 0, "VFLT");
    store_le32(locator, 4, 0x3F0000);
    store_le16(locator, 14, static_cast<u16>(-sum16(locator)));
}

std::size_t table_size(const ImageSpec& spec) {
    std::size_t size = kEntry * (spec.components.size() + 2) + 8;
    for (const CardListSpec& list : spec.card_lists) size += 8 + 8 * list.cards.size();
    return size;
}

}  // namespace

ImageSpec image_for(Family family) {
    ImageSpec spec;
    for (const FamilyRow& row : kComponents)
        if (row.family == family) spec.components.push_back(row.component);
    for (const ConvergedFunction& function : kConvergedFunctions)
        if (function.family == family) {
            spec.card_lists = {{0, {{function.device}}}};
            break;
        }
    return spec;
}

std::vector<u8> build_component(const ComponentSpec& spec) {
    std::vector<u8> bytes(spec.size);
    fill(bytes, spec.region * 0x10000u + spec.subject);
    auto version_word = [&](std::size_t part) { return u32{spec.version[part]}; };
    switch (spec.content) {
        case Content::Boot:
        case Content::BootR7v:
            store_boot(bytes, spec);
            break;
        case Content::CrbInit:
            store_section(bytes, spec.size - 32, 0, spec);
            break;
        case Content::PegTune:
            store_section(bytes, spec.size - 32, 1, spec);
            break;
        case Content::BootLoader:
            store_section(bytes, spec.size - 32, 2, spec);
            break;
        case Content::NicFirmware:
            store_section(bytes, 0, 3, spec);
            break;
        case Content::Risc:
            for (std::size_t i = 0; i < 3; ++i) store_be32(bytes, 16 + 4 * i, version_word(i));
            store_be32(bytes, 32, spec.subject);
            break;
        case Content::Mpi:
        case Content::Edc:
            store_le32(bytes, 0, 0x5555BBBB);
            store_bytes(bytes, 17, spec.version);
            store_be32(bytes, 32, spec.content == Content::Mpi ? 0x10000008 : 0x20000008);
            break;
        case Content::MpiConfiguration:
            store_le32(bytes, 0, 0x5555AAAA);
            for (std::size_t i = 0; i < 3; ++i) store_u8(bytes, 30 - i, spec.version[i]);
            balance(MutableBytes(bytes).first(1280), 4);
            break;
        case Content::Data:
            break;
    }
    return bytes;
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
        store_bytes(file, offset_of(spec, i), build_component(component));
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
    fix_table(file);
    return file;
}

void fix_bios(MutableBytes image) {
    std::size_t size = image[2] * std::size_t{512};
    store_u8(image, size - 1, static_cast<u8>(-sum8(image.first(size - 2))));
}

void fix_table(MutableBytes file) {
    store_le16(file, 8, 0);
    store_le16(file, 8, static_cast<u16>(-sum16(file.first(load_le16(file, 6)))));
}

}  // namespace support
