// New flash chips must pass the checks of real tools: sums, signatures, chains, and the same facts
// everywhere.
#include "sim/machine/chip/chip.h"

#include <gtest/gtest.h>

#include <bit>
#include <set>

#include "base/checksum.h"
#include "base/converged.h"
#include "base/soundness.h"
#include "base/text.h"
#include "flash/lib/regions.h"
#include "sim/machine/chip/areas.h"
#include "sim/machine/chip/nvram.h"
#include "tests/support/cards.h"

using support::card;

namespace sim {
namespace {

// One of each kind of chip.
const ChipFacts kCards[] = {
    card("old", 0x6420),
    card("fc2", 0x6440),
    card("fc4", 0x6540),
    card("fc8", 0x6620, 0, 0, 0x010F),
    card("kallor", 0x9110, 0x8000),
    card("r7v", 0x9120, 0x9115, 0x9125),
    card("orvell", 0x6110),
    card("orvell", 0x9135, 0x9130, 0x9140),
    card("breska", 0x9150, 0x9145, 0x9155),
    card("tamber", 0x6120),
    card("r7", 0, 0x0100),
    card("i7610", 0, 0, 0x7610, 0x7610, 1),
    card("i7620", 0, 0, 0x7630, 0x7630),
};

std::vector<u8> image_of(const ChipFacts& chip) {
    std::vector<u8> image(file_size(chip), 0xFF);
    u64 end = 0;
    for (const Piece& piece : new_chip(chip)) {
        EXPECT_GE(piece.offset, end) << chip.family << ": contents overlap at " << std::hex << piece.offset;
        end = piece.offset + piece.data.size();
        base::store_bytes(image, piece.offset, piece.data);
    }
    return image;
}

std::string keyword(base::Bytes vpd, std::string_view name) {
    for (u64 at = 3 + base::load_le16(vpd, 1) + 3; vpd[at] != 0x78; at += 3 + vpd[at + 2])
        if (base::text_at(vpd, at, 2) == name) return base::text_at(vpd, at + 3, vpd[at + 2]);
    return "";
}

TEST(Chip, NewContentHasTheSumsThatItsReadersCheck) {
    u32 sums = 0;
    for (const ChipFacts& chip : kCards) {
        if (chip.family[0] == 'i') continue;  // their item numbers are no region codes
        auto image = image_of(chip);
        for (const Region& region : regions_of(chip)) {
            auto bytes = base::MutableBytes(image).subspan(region.offset, region.size);
            const auto right = has_right_sum(region.code, bytes);
            if (!right) continue;
            ++sums;
            EXPECT_TRUE(*right) << chip.family << " region " << std::hex << int(region.code);
            EXPECT_TRUE(bytes[0] != 0x82 || keyword(bytes, "SN") == chip.serial) << chip.family;
            const bool ends_with_head = region.code == 0x70 || region.code == 0x72 || region.code == 0x73;
            const bool is_short =
                region.code == kRegionPrimaryImageStatus || region.code == kRegionSecondaryImageStatus;
            bytes[ends_with_head ? bytes.size() - 20 : is_short ? 4 : 20] ^= 1;
            EXPECT_FALSE(has_right_sum(region.code, bytes).value())
                << chip.family << " region " << std::hex << int(region.code);
        }
    }
    EXPECT_GT(sums, 60u);
}

// What the library that updates converged adapters wants of each component in an image file.
TEST(Chip, ChipConvergedsHoldGoodComponents) {
    for (const ChipFacts& chip : kCards) {
        const Family family = chip.nic.empty() ? Family::None : converged_function(chip.nic[0].device).family;
        const flash::FamilyRules* rules = flash::rules_of(family);
        if (!rules) continue;
        const auto image = image_of(chip);
        for (const flash::RegionRule& rule : rules->regions) {
            auto place = region_of(chip, rule.code);
            if (!place || !rule.check) continue;
            flash::Component component{{}, base::Bytes(image).subspan(place->offset, place->size)};
            const std::array<u8, 3> version = rule.code == 0x40   ? std::array<u8, 3>{1, 40, 0}
                                              : rule.code == 0x45 ? std::array<u8, 3>{1, 0, 4}
                                                                  : std::array<u8, 3>{8, 5, 44};
            component.entry.regionVerMajor = version[0];
            component.entry.regionVerMinor = version[1];
            component.entry.regionVerUpdate = version[2];
            MultibootVersions versions{};
            EXPECT_TRUE(rule.check(component, rule.subject, versions))
                << chip.family << " region " << std::hex << int(rule.code);
        }
    }
}

// Areas with a signature whose words sum to zero, as far as they are described.
constexpr struct {
    std::string_view family;
    u8 code;
    u32 from, to, signature;
} kSummedAreas[] = {
    {"fc8", 0x13, 0, 1024, 0xCABA3821},
    {"kallor", 0x13, 0, 1024, 0xCABA4821},
    {"orvell", 0x13, 0, 10752, 0xCABA9130},
    {"tamber", 0x13, 0, 1024, 0x4B4F5256},
    {"fc8", 0x2B, 0, 288, 0x53434656},
    {"fc8", 0x18, 0, 512, 0x2050584B},
    {"kallor", 0x41, 0, 1280, 0x5555AAAA},
    {"kallor", 0x41, 1280, 2816, 0x5555AAAA},
    {"kallor", 0x41, 2816, 4352, 0x5555AAAA},
    {"orvell", 0xBA, 0, 2048, 0x42434647},
    {"orvell", 0xBA, 2048, 12288, 0x53434656},
    {"tamber", 0xBA, 0, 4608, 0x27464243},
    {"tamber", 0xBA, 4608, 60928, 0x27534C55},
    {"tamber", 0xCF, 0, 131072, 0x5F4C545F},
    {"tamber", 0x95, 0, 16, 2 << 8 | 1},
    {"tamber", 0x96, 0, 16, 1 << 8},
    {"orvell", 0xA5, 0, 256, 0x464A5400},
    {"tamber", 0xCE, 0, 256, 0x504B474E},
    {"orvell", 0xA6, 0, 256, 0x47434647},
    {"breska", 0xA6, 0, 256, 0x47434647},
    {"r7v", 0x71, 0, 4096, 0},
    {"orvell", 0x71, 0, 20480, 0},
    {"breska", 0x71, 0, 20480, 0},
    {"r7v", 0x6F, 0, 6176, 0x5555AAAA},
    {"orvell", 0x80, 0, 3072, 0x5A5A5A5A},
};

TEST(Chip, ParameterAreasSumToZero) {
    for (const ChipFacts& chip : kCards) {
        const auto image = image_of(chip);
        for (const auto& area : kSummedAreas) {
            if (area.family != chip.family) continue;
            const u64 start = region_of(chip, area.code)->offset;
            const auto words = base::Bytes(image).subspan(start + area.from, area.to - area.from);
            EXPECT_EQ(base::sum32(words), 0u)
                << chip.family << " " << std::hex << int(area.code) << " " << area.from;
            EXPECT_TRUE(area.signature == 0 || base::load_le32(words, 0) == area.signature)
                << chip.family << " " << std::hex << int(area.code);
        }
    }
}

// What may be changed in part. Each kind tells a flipped bit, in the first piece of it and in the last.
TEST(Chip, DamageShowsInWhatUsersChange) {
    constexpr struct {
        std::string_view family;
        u32 region, first, last;
    } kChanged[] = {
        {"kallor", kRegionMpiConfig, 30, 4351},     {"r7v", kRegionBoardConfig, 2048, 4091},
        {"orvell", kRegionBoardConfig, 0, 20479},   {"breska", kRegionBoardConfig, 1024, 8192},
        {"orvell", kRegionFeatureConfig, 0, 255},   {"orvell", kRegionFcBoardConfig, 0, 12287},
        {"tamber", kRegionFcBoardConfig, 0, 60927}, {"r7v", kRegionIscsiParameters, 0, 2047},
    };
    u32 met = 0;
    for (const ChipFacts& chip : kCards) {
        auto image = image_of(chip);
        for (const auto& changed : kChanged) {
            if (changed.family != chip.family) continue;
            SCOPED_TRACE(&changed - kChanged);
            const Place place = *region_of(chip, changed.region);
            const auto region = base::MutableBytes(image).subspan(place.offset, place.size);
            EXPECT_TRUE(base::is_sound(changed.region, region));
            for (u32 at : {changed.first, changed.last}) {
                region[at] ^= 1;
                EXPECT_FALSE(base::is_sound(changed.region, region)) << at;
                region[at] ^= 1;
            }
            const bool has_any_length = changed.region == kRegionBoardConfig;
            EXPECT_TRUE(has_any_length || !base::is_sound(changed.region, region.first(changed.last)));
            ++met;
        }
    }
    EXPECT_GE(met, std::size(kChanged));
    const std::vector<u8> erased(4096, 0xFF);
    for (u32 region : {kRegionUserInfo, kRegionBoardConfig, kRegionActivePartitions})
        EXPECT_FALSE(base::is_sound(region, erased));
    EXPECT_TRUE(base::is_sound(kRegionUserInfo, std::vector<u8>(4096)));
}

TEST(Chip, APartitionAreaMayHoldFewerRecordsThanFunctionsWithAnySum) {
    const ChipFacts& chip = *std::ranges::find(kCards, "orvell", &ChipFacts::family);
    const Place place = *region_of(chip, kRegionActivePartitions);
    const auto image = image_of(chip);
    const auto records = base::Bytes(image).subspan(place.offset, 2048);
    for (const u8 erased : {0xFF, 0}) {
        for (u32 blank = 0; blank <= 8; ++blank) {
            std::vector<u8> area(records.begin(), records.end());
            area[100] ^= 1;
            std::fill_n(area.begin() + (blank == 3 ? 256 : 2048 - 256 * blank), 256 * blank, erased);
            EXPECT_EQ(base::is_sound(kRegionActivePartitions, area), blank < 8) << blank;
        }
    }
}

TEST(Chip, EveryPortFindsItsSettingsAndProductData) {
    for (const ChipFacts& chip : kCards) {
        const auto image = image_of(chip);
        for (const FcFunction& port : chip.fc) {
            const PortPlaces places = places_of(chip, port.port);
            auto at = [&](Place place) { return base::Bytes(image).subspan(place.offset, place.size); };
            EXPECT_TRUE(has_right_checksum(at(places.nvram))) << chip.family;
            EXPECT_TRUE(std::ranges::equal(at(places.nvram), at(places.initial_nvram))) << chip.family;
            EXPECT_EQ(variable(at(places.nvram), 31), port.port_name.bytes[7]) << chip.family;
            EXPECT_EQ(variable(at(places.nvram), 128), chip.subdevice) << chip.family;
            EXPECT_EQ(keyword(at(places.vpd), "SN"), chip.serial) << chip.family;
            EXPECT_EQ(base::text_at(at(places.transceiver), 96, 6), "CORVAN") << chip.family;
        }
    }
}

TEST(Chip, IscsiPortsKnowTheirTargetsAndLogins) {
    const StoredTarget open_target = {"iqn.sim:open", "198.51.100.200", "", ""};
    const StoredTarget closed_target = {"iqn.sim:closed", "198.51.100.200", "simuser", "simsecret0001"};
    for (ChipFacts chip : {card("r7v", 0x9120, 0x9115, 0x9125), card("i7620", 0, 0, 0x7630, 0x7630)}) {
        for (IscsiFunction& port : chip.iscsi) port.targets = {open_target, closed_target};
        const auto image = image_of(chip);
        const bool converged = chip.family == "r7v";
        for (u8 port : {0, 1}) {
            auto block = [&](u8 converged_code, u8 old_code) {
                const Place place = *region_of(chip, converged ? converged_code : old_code, port);
                return base::Bytes(image).subspan(place.offset + (converged ? port * place.size / 2 : 0));
            };
            const auto slot = block(0x6A, 0x8A).subspan(512, 512), login = block(0x63, 0x06);
            EXPECT_EQ(base::text_at(slot, 192, 224), closed_target.name) << chip.family;
            EXPECT_EQ(base::load_le16(slot, 508), 0x9034) << chip.family;
            EXPECT_EQ(base::text_at(login, 4, login[3]), closed_target.secret) << chip.family;
            EXPECT_EQ(base::load_le32(block(0x69, 0x04), 512), 0x11BEAD5Au) << chip.family;
        }
    }
    EXPECT_EQ(base::sum16(new_card_nvram(card("i7620", 0, 0, 0x7630, 0x7630))), 0);
}

TEST(Chip, OldestNetworkChipsKeepADigestOfEachSector) {
    const auto image = image_of(card("r7", 0, 0x0100));
    const std::string erased = "6F9EB9EC1EBEA7FE0F3519546BA85D72";  // its words as the chip reads them
    EXPECT_EQ(base::hex_pairs(base::Bytes(image).subspan(0x3E8000 + 16 * 20, 16), ""), erased);
    EXPECT_NE(base::hex_pairs(base::Bytes(image).subspan(0x3E8000, 16), ""), erased);
}

TEST(Chip, BootCodeCarriesTheDefaultsOfItsBoard) {
    for (const ChipFacts& chip : kCards) {
        if (chip.fc.empty()) continue;
        const auto image = image_of(chip);
        const auto code =
            region_of(chip, chip.fc[0].device >= 0x9130 && chip.fc[0].device < 0x9500 ? 0xA2 : 0x07)
                .value_or(Place{0, 0x20000});
        const auto defaults = base::find(base::Bytes(image).subspan(code.offset, code.size), "MEKXP ");
        ASSERT_TRUE(defaults) << chip.family;
        auto nvram = base::Bytes(image).subspan(code.offset + *defaults + 2, places_of(chip, 0).nvram.size);
        EXPECT_TRUE(has_right_checksum(nvram)) << chip.family;
        EXPECT_EQ(variable(nvram, 127), chip.subvendor) << chip.family;
        EXPECT_EQ(variable(nvram, 24), 0u) << chip.family;
    }
}

TEST(Chip, AWriteTellsTheVersionsThatItBrought) {
    ChipFacts newer = card("fc8", 0x6620);
    newer.firmware = "8.07.00", newer.bios = "3.50", newer.efi = "", newer.multiboot = "3.01.02";
    auto flash = image_of(newer);
    settle(newer, flash);
    EXPECT_EQ(base::text_at(flash, 0x3FFC0, 7), std::string("VMBV\3\1\2"));

    auto told = [&](u64 offset, u64 length) {
        std::string text;
        for (const VersionChange& change : versions_after_write(newer, flash, offset, length))
            text += std::string(change.key) + "=" + change.value + " ";
        return text;
    };
    EXPECT_EQ(told(0, 0x40000), "optrom=3.50 bi_fcode=4.11 bi_efi= ");
    EXPECT_EQ(told(0x80000, 16), "bi_fw=8.07.00 ");
    EXPECT_EQ(told(0x120000, 0x10000), "");
    flash[0] = 0;  // no boot code any more that anybody could read
    EXPECT_EQ(told(0, newer.family.size()), "");
}

TEST(NvramMap, NoTwoVariablesShareABit) {
    for (u32 size : {256u, 512u}) {
        for (u32 id = 0; id < 160; ++id) {
            std::vector<u8> image(size);
            set_variable(image, id, 0xFFFFFFFF);
            for (u32 other = 0; other < 160; ++other)
                EXPECT_TRUE(other == id || variable(image, other) == 0)
                    << size << ": " << id << ", " << other;
        }
    }
}

// The image that a template describes: fields without gaps, lowest bit first, as wide as their highest value.
std::vector<u8> load_template(std::string_view text, int radix) {
    std::vector<u8> image;
    u32 bit = 0;
    for (const std::string& line : base::split(text, '\n')) {
        if (line.empty()) continue;
        EXPECT_TRUE(line.size() >= 11 && line.size() < 99) << line;
        const auto high = line.find('-') + 1, end = line.find(']'), value = line.find('=') + 2;
        EXPECT_LT(line.find('['), high) << line;
        const u32 highest = std::stoul(line.substr(high, end - high), nullptr, radix);
        const u32 bits = std::bit_width(highest);
        EXPECT_TRUE(bits % 8 != 0 || bit % 8 == 0) << "whole bytes begin inside a byte: " << line;
        const u64 number = std::stoul(line.substr(value), nullptr, radix);
        for (u32 i = 0; i < bits; ++i, ++bit) {
            if (bit % 8 == 0) image.push_back(0);
            image.back() |= (number >> i & 1) << (bit % 8);
        }
    }
    return image;
}

std::size_t count(const std::string& text, std::string_view key) {
    std::size_t found = 0;
    for (auto at = text.find(key); at != std::string::npos; at = text.find(key, at + 1)) ++found;
    return found;
}

TEST(Templates, ADefinitionFileYieldsTheStockImage) {
    for (u32 size : {kSmallNvram, kLargeNvram}) {
        const auto image = new_nvram(size);
        const std::string text = template_text(image, nvram_fields(size), Radix::Decimal);
        EXPECT_EQ(load_template(text, 10), image);
        EXPECT_EQ(count(text, "serial number"), 3u);  // bytes: a loader programs them together
        EXPECT_EQ(count(text, "subsystem vendor ID") + count(text, "subsystem device ID"), 2u);
        EXPECT_EQ(count(text, "checksum"), 1u);
        EXPECT_GT(text.size(), size);
    }
}

TEST(Templates, AFlashAreaAndItsTemplateAgree) {
    for (const ChipFacts& chip : kCards) {
        std::vector<Area> areas = {new_preload_table(chip), new_serdes_table(chip),
                                   new_fc_configuration(chip), new_board_configuration(chip),
                                   new_mpi_configuration(chip)};
        for (const Area& area : areas) {
            const auto fields = without_gaps(area.fields, area.image.size(), 32);
            EXPECT_EQ(load_template(template_text(area.image, fields, Radix::Hexadecimal), 16), area.image);
        }
    }
}

}  // namespace
}  // namespace sim
