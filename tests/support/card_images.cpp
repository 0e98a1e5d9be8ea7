#include "tests/support/card_images.h"

#include <stdexcept>

#include "base/flash_regions.h"
#include "sim/machine/card/cards.h"
#include "tests/support/iscsi_images.h"

namespace support {

namespace {

constexpr std::array<u8, 3> kNewer = {9, 1, 2};

std::vector<u8> region_file(sim::ChipFacts chip, u8 region) {
    const auto place = sim::region_of(chip, region);
    if (!place) throw std::invalid_argument("this card has no such region");
    chip.multiboot = "5.2.7";
    return build_component(chip, {region, place->size, kNewer});
}

std::vector<u8> whole_image(const sim::ChipFacts& chip) {
    std::vector<u8> image(0x100000, 0xFF);
    for (u8 region : {kRegionFcBoot, kRegionFcFirmware, kRegionFirmwareExpansion})
        if (auto place = sim::region_of(chip, region))
            base::store_bytes(image, place->offset, region_file(chip, region));
    return image;
}

std::vector<u8> first_generation_iscsi_file(u32 model, std::string_view kind) {
    if (kind == "boot") return iscsi_boot_code(model);
    if (kind == "rom") return iscsi_boot_rom(model);
    if (kind != "fw" && kind != "image") throw std::invalid_argument("no such kind of file");
    return iscsi_firmware(model, "9.1.2.0");
}

}  // namespace

sim::ChipFacts chip_of_card(sim::Description& machine, std::string_view card) {
    const sim::Record* record = machine.find("card", card);
    if (!record) throw std::invalid_argument("no such card");
    return sim::facts_of(machine, *record, 0);
}

ImageSpec multiboot_spec(const sim::ChipFacts& chip) {
    const Family family = converged_function(chip.fc.at(0).device).family;
    ImageSpec spec = family == Family::None ? tamber_image() : image_for(family);
    for (ComponentSpec& component : spec.components) component.version = kNewer;
    return spec;
}

std::vector<u8> file_for(const sim::ChipFacts& chip, std::string_view kind) {
    if (chip.family.starts_with("i76")) return first_generation_iscsi_file(chip.subdevice, kind);
    if (chip.fc.empty()) throw std::invalid_argument("this card has no Fibre Channel or FCoE port");
    if (kind == "boot") return region_file(chip, kRegionFcBoot);
    if (kind == "fw") return region_file(chip, kRegionFcFirmware);
    if (kind == "fcoe") return region_file(chip, kRegionFcoeFirmware);
    if (kind != "image") throw std::invalid_argument("no such kind of file");
    if (chip.family == "old") return build_component(chip, {kRegionFcBoot, 0x20000, kNewer});
    return chip.family.starts_with("fc") ? whole_image(chip) : build(multiboot_spec(chip));
}

}  // namespace support
