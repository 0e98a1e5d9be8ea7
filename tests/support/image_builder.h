// Multiboot image files for tests. Every file is good and complete for its family until a test changes a
// field of the description, or a byte of the result.
#pragma once
#include <array>
#include <vector>

#include "base/bytes.h"
#include "base/converged.h"

namespace support {

// What a component holds, and with it the headers, marks and sums that it needs.
enum class Content {
    Boot,     // a chain of BIOS, FCode and EFI images; `subject` is the PCI function
    BootR7v,  // with the layout table's locator behind it
    CrbInit,  // of the NIC processor, like the next three
    PegTune,
    BootLoader,
    NicFirmware,
    Risc,  // `subject` is the engine code
    Mpi,
    MpiConfiguration,
    Edc,
    Data,
};

struct ComponentSpec {
    u8 region;
    Content content;
    u16 subject;
    u32 size;
    std::array<u8, 3> version = {3, 12, 45};
    u16 card_types = 0;     // bits; none: all
    u16 chip_revision = 0;  // none: all
};

struct Card {
    u16 device, subsystem_device = 0xFFFF, subsystem_vendor = 0xFFFF;
};
struct CardListSpec {
    u16 card_type;  // 0: the default list
    std::vector<Card> cards;
};

struct ImageSpec {
    std::array<u8, 3> version = {5, 2, 7};
    std::vector<CardListSpec> card_lists;
    std::vector<ComponentSpec> components;
};

// A file for all cards of a family, with each component that an update writes.
ImageSpec image_for(Family family);
std::vector<u8> build(const ImageSpec& spec);
// Offset of a component in the built file.
std::size_t offset_of(const ImageSpec& spec, std::size_t component);

std::vector<u8> build_component(const ComponentSpec& spec);

// Renews the sums of a BIOS image, and of the layout table at the start of a file.
void fix_bios(base::MutableBytes image);
void fix_table(base::MutableBytes file);

}  // namespace support
