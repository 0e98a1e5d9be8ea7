// Multiboot image files for tests. Every file is good and complete for its family until a test changes a
// field of the description, or a byte of the result.
//
// What its components hold comes from the new
// chips of the simulated machine, so that a file brings to a card what its maker would ship on it.
#pragma once
#include <array>
#include <vector>

#include "base/bytes.h"
#include "base/converged.h"
#include "sim/machine/chip/chip.h"

namespace support {

struct ComponentSpec {
    u8 region;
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
    sim::ChipFacts chip;  // that the file is for
};

// Card types of the files.
enum : u16 { kConvergedCards = 1, kFcCards = 2 };

// A file for all boards of a family, with each component that an update writes.
ImageSpec image_for(Family family);
inline ImageSpec tamber_image() { return image_for(Family::None); }
// Leaves of each component only what the library looks at.
void shrink(ImageSpec& spec);
std::vector<u8> build(const ImageSpec& spec);
// Where a region's (first) component stands in the description, and a component in the built file.
std::size_t index_of(const ImageSpec& spec, u8 region);
std::size_t offset_of(const ImageSpec& spec, std::size_t component);

std::vector<u8> build_component(const sim::ChipFacts& chip, const ComponentSpec& spec);

}  // namespace support
