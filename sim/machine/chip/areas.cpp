#include "sim/machine/chip/areas.h"

#include "base/checksum.h"
#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/chip/boot.h"
#include "sim/machine/chip/port.h"

namespace sim {
namespace {

class Builder {
  public:
    explicit Builder(u32 size) { area_.image.resize(size); }

    void add(u32 byte, u8 bits, std::string name, u32 value = 0, u8 bit = 0) {
        store_field(area_.image, byte, bit, bits, value);
        area_.fields.push_back({byte, bit, bits, std::move(name)});
    }
    void ids(const ChipFacts& chip, u32 vendor, u32 device) {
        add(vendor, 16, "Subsystem vendor ID", chip.subvendor);
        add(device, 16, "Subsystem device ID", chip.subdevice);
    }
    // The word at `at` makes those from `from` to `to` sum to zero. It comes after all that they hold.
    void sum(u32 at, u32 from, u32 to, std::string name = "Checksum") {
        base::Bytes words = base::Bytes(area_.image).subspan(from, to - from);
        add(at, 32, std::move(name), -base::sum32(words));
    }
    Area take() { return std::move(area_); }

  private:
    Area area_;
};

// Versions of the tables on new cards, lowest number first where they stand in the area.
void add_file_version(Builder& area, u32 first, u32 major = 1) {
    area.add(first, 8, "File version subminor", 2);
    area.add(first + 1, 8, "File version minor", 4);
    area.add(first + 2, 8, "File version major", major);
}

constexpr u32 kSerdesSignature = 0x53434656, kTamberSerdesSignature = 0x27534C55;

void add_serdes_entries(Builder& area, u32 first, u32 entries) {
    for (u32 i = 0; i < entries; ++i)
        for (u32 word = 0; word < 4; ++word)
            area.add(first + i * 16 + word * 4, 32, base::format("Serdes entry %u word %u", i + 1, word + 1),
                     (i + 1) << 16 | word);
}

}  // namespace

Area new_preload_table(const ChipFacts& chip) {
    struct Form {
        std::string_view family;
        u32 size, signature, version, vendor, device, checksum;
    };
    constexpr Form kForms[] = {
        {"fc8", 1024, 0xCABA3821, 24, 8, 10, 4},
        {"kallor", 1024, 0xCABA4821, 48, 8, 10, 4},
        {"orvell", 10752, 0xCABA9130, 5, 10744, 10746, 8},
        {"tamber", 1024, 0x4B4F5256, 5, 16, 18, 8},
    };
    for (const Form& form : kForms) {
        if (form.family != chip.family) continue;
        Builder area(form.size);
        area.add(0, 32, "Signature", form.signature);
        // The first revision of Kallor chips takes tables up to version 3 only, the others none of version 3.
        const u32 major = chip.family != "kallor" ? 1 : chip.revision == 1 ? 3 : 4;
        add_file_version(area, form.version, major);
        area.ids(chip, form.vendor, form.device);
        area.sum(form.checksum, 0, form.size);
        return area.take();
    }
    return {};
}

Area new_serdes_table(const ChipFacts& chip, u32 entries) {
    constexpr u32 kHead = 32;
    Builder area(kHead + entries * 16);
    area.add(0, 32, "Signature", kSerdesSignature);
    area.add(4, 8, "File version minor", 4);
    area.add(5, 8, "File version major", 1);
    area.add(8, 16, "No of Serdes Entries", entries);
    area.ids(chip, 12, 14);
    add_serdes_entries(area, kHead, entries);
    area.sum(16, 0, kHead + entries * 16);
    return area.take();
}

Area new_fc_configuration(const ChipFacts& chip) {
    const bool tamber = chip.family == "tamber";
    const u32 serdes = tamber ? 4608 : 2048, size = tamber ? 60928 : 12288;
    const u32 count = tamber ? 4630 : 2058;
    Builder area(size);
    area.add(0, 32, "Signature", tamber ? 0x27464243 : 0x42434647);
    add_file_version(area, 5);
    area.ids(chip, 16, 18);
    if (tamber) {
        for (u32 port = 0; port < 4; ++port) {
            // Bit 0 is one of two for forward error correction, bits 4 to 7 count the credits.
            area.add(818 + 960 * port, 8, base::format("BB_SC_N enable of port %u", port + 1));
            area.add(822 + 960 * port, 8, base::format("HostFECsupport of port %u", port + 1));
        }
    } else {
        for (u32 port = 0; port < 2; ++port) {
            area.add(130 + 1024 * port, 8, base::format("Error correction of port %u", port + 1));
            area.add(1018 + 1024 * port, 8, base::format("HostFECsupport of port %u", port + 1));
        }
    }
    area.add(serdes, 32, "Serdes signature", tamber ? kTamberSerdesSignature : kSerdesSignature);
    area.add(count, 16, "No of Serdes Entries", kNewSerdesEntries);
    add_serdes_entries(area, count + 6, kNewSerdesEntries);
    area.sum(8, 0, serdes);
    area.sum(tamber ? serdes + 8 : serdes + 4, serdes, size, "Serdes checksum");
    return area.take();
}

std::vector<base::Mac> macs_of(const ChipFacts& chip) {
    std::vector<base::Mac> macs(kMacEntries);
    for (const ChipFunction& nic : chip.nic) macs.at(nic.port) = nic.mac;
    for (const FcFunction& fc : chip.fc) macs.at(2 + fc.port) = mac_of(fc);
    for (const IscsiFunction& iscsi : chip.iscsi) macs.at(4 + iscsi.port) = iscsi.mac;
    return macs;
}

Area new_board_configuration(const ChipFacts& chip) {
    const bool r7v = chip.family == "r7v";
    const u32 ids = u32{chip.subdevice} << 16 | chip.subvendor;
    Builder area(r7v ? 4096 : 20480);
    // An address stands last byte first, in a word and a half.
    u32 entry = 0;
    for (const base::Mac& mac : macs_of(chip)) {
        const u32 place = (r7v ? 2048 : 1024) + 8 * entry;
        area.add(place, 32, base::format("MAC address %u low", entry), base::load_be32(mac.bytes, 2));
        area.add(place + 4, 32, base::format("MAC address %u high", entry), base::load_be16(mac.bytes, 0));
        ++entry;
    }
    std::array<u8, 8> name{};
    std::copy_n(chip.model.begin(), std::min(chip.model.size(), name.size()), name.begin());
    auto add_name = [&](u32 place) {
        area.add(place, 32, "Board name, first half", base::load_le32(name, 0));
        area.add(place + 4, 32, "Board name, second half", base::load_le32(name, 4));
    };
    if (r7v) {
        area.add(8, 32, "Board type", 1);
        area.add(256, 32, "Crystal frequency", 25);
        area.add(260, 32, "Memory speed", 400);
        area.add(296, 32, "Magic", 0x12345678);
        area.add(388, 32, "Wake on LAN mask", 1);
        add_name(392);
        // One word of ids for each PCI function.
        for (u32 place : {380, 404, 408, 412, 420, 424, 428})
            area.add(place, 32, base::format("Subsystem ids at %u", place), ids);
        area.ids(chip, 416, 418);
        area.add(436, 16, "PCI vendor", MakerPciVendorId);
        area.add(496, 32, "Memory type", 1);
        area.sum(4092, 0, 4096);
    } else {
        constexpr u32 kChangeOfPersonality = 0x10;
        area.add(64, 32, "Feature exclusivity", kChangeOfPersonality);
        for (u32 place : {6144, 6148, 6152})
            area.add(place, 32, base::format("Subsystem ids at %u", place), ids);
        area.ids(chip, 6160, 6162);
        add_name(6168);
        area.add(6284, 32, "Memory speed", 400);
        area.add(6332, 32, "Wake on LAN mask", 1);
        area.sum(28, 0, 20480);
    }
    return area.take();
}

Area new_mpi_configuration(const ChipFacts& chip) {
    constexpr u32 kHeadSize = 1280, kPortSize = 1536, kSize = kHeadSize + 2 * kPortSize;
    Builder area(kSize);
    area.add(0, 32, "Signature", 0x5555AAAA);
    area.add(8, 32, "Header size", 32);
    area.add(12, 32, "Data size", kSize - 32);
    area.add(16, 32, "Port 0 offset", kHeadSize);
    area.add(20, 32, "Port 1 offset", kHeadSize + kPortSize);
    area.ids(chip, 24, 26);
    add_file_version(area, 28);
    for (u32 port = 0; port < 2; ++port) {
        const u32 start = kHeadSize + port * kPortSize;
        auto add = [&](u32 place, u8 bits, const char* name, u32 value, u8 bit = 0) {
            area.add(start + place, bits, base::format("Port %u %s", port, name), value, bit);
        };
        add(0, 32, "signature", 0x5555AAAA);
        add(8, 32, "header size", 16);
        add(12, 32, "data size", kPortSize - 16);
        add(32, 3, "number", port);
        add(36, 1, "DCBX", 1, 4);
        add(36, 2, "pause type", 2, 5);
        add(60, 8, "classes of FCoE", 0x08);
        add(64, 8, "classes of LAN", 0xF7);
        add(68, 7, "FCoE bandwidth", 50);
        add(76, 8, "wake on LAN", port == 0 ? 0x02 : 0);
        add(754, 1, "willing", 1);
        add(754, 1, "LAN may exceed its share", 1, 1);
        add(754, 1, "FCoE may exceed its share", 1, 2);
        for (u32 group = 0; group < 8; ++group)
            area.add(start + 760 + (group ^ 3), 8, base::format("Port %u group %u bandwidth", port, group),
                     group < 2 ? 50 : 0);
        add(788, 16, "groups of classes 0 to 3", 0x0001);
        add(793, 8, "traffic classes", 2);
        add(794, 16, "groups of classes 4 to 7", 0);
        add(796, 8, "FCoE priorities", 0x08);
        add(797, 8, "flow control priorities", 0x08);
        area.sum(start + 4, start, start + kPortSize, base::format("Port %u checksum", port));
    }
    area.sum(4, 0, kHeadSize);
    return area.take();
}

Area new_jump_table(const ChipFacts& chip) {
    constexpr u32 kSize = 256;
    Builder area(kSize);
    area.add(0, 32, "FJT Signature ", chip.family == "tamber" ? 0x504B474E : 0x464A5400);
    area.ids(chip, 16, 18);
    area.sum(8, 0, kSize);
    return area.take();
}

Area new_feature_configuration(const ChipFacts& chip) {
    Builder area(256);
    area.add(0, 32, "FCFG Signature ", 0x47434647);
    area.add(4, 32, "Personality Control", is_fibre_channel(chip) ? 0 : 1);
    area.ids(chip, 8, 10);
    area.sum(252, 0, 256);
    return area.take();
}

Area new_xtb_configuration(const ChipFacts& chip) {
    constexpr u32 kSize = 0x20000;  // all of it is summed
    Builder area(kSize);
    area.add(0, 32, "Signature", 0x5F4C545F);
    auto version = version_numbers(chip.xtb);
    area.add(4, 32, "Version", base::load_be32(version, 0));
    area.ids(chip, 12, 14);
    area.sum(8, 0, kSize);
    return area.take();
}

}  // namespace sim
