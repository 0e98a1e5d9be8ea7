#include "sim/machine/chip/iscsi.h"

#include "base/checksum.h"
#include "base/text.h"
#include "sim/machine/chip/areas.h"
#include "sim/machine/chip/port.h"

namespace sim {
namespace {

constexpr u32 kBlockSize = 768, kSlotSize = 512, kChapSize = 364;

std::array<u8, 4> ip_bytes(std::string_view text) {
    std::array<u8, 4> address{};
    std::size_t i = 0;
    for (const std::string& part : base::split(text, '.'))
        if (i < address.size()) address[i++] = static_cast<u8>(base::parse_number(part).value_or(0));
    return address;
}

bool has_login(const StoredTarget& target) { return !target.user.empty(); }

std::vector<u8> new_target_slot(const StoredTarget& target, u16 chap_entry) {
    constexpr u16 kUsesChap = 0x0080;
    std::vector<u8> slot(kSlotSize);
    if (has_login(target)) base::store_le16(slot, 8, kUsesChap);
    base::store_le16(slot, 40, target.portal_port);
    base::store_bytes(slot, 48, ip_bytes(target.address));
    base::store_text(slot, 192, target.name.substr(0, 223));
    base::store_le16(slot, 450, chap_entry);
    base::store_le16(slot, 508, 0x9034);  // in use
    base::store_le16(slot, 510, kSlotSize);
    return slot;
}

// One block for each port. On converged chips the second port's begins in the middle of the region, or where
// told; older ones have a region for each port.
template <typename Make>
Content for_each_port(const ChipFacts& chip, const Region& region, u32 second_port, Make make) {
    Content content;
    for (const IscsiFunction& port : chip.iscsi) {
        u32 place = port.port * second_port;
        if (chip.nic.empty()) {
            if (region_of(chip, region.code, port.port)->offset != region.offset) continue;
            place = 0;
        }
        if (auto data = make(port); !data.empty()) content.push_back({place, std::move(data)});
    }
    return content;
}

}  // namespace

std::vector<u8> new_init_block(const IscsiFunction& port) {
    constexpr u8 kValidAddress = 5;
    std::vector<u8> block(kBlockSize);
    block[0] = 1;
    base::store_le16(block, 8, 1500);
    base::store_bytes(block, 80, ip_bytes(port.address));
    block[86] = kValidAddress;
    base::store_bytes(block, 96, ip_bytes(port.mask));
    base::store_bytes(block, 112, ip_bytes(port.gateway));
    base::store_text(block, 256, port.name.substr(0, 223));
    base::store_le32(block, 512, 0x11BEAD5A);
    return block;
}

Content new_init_blocks(const ChipFacts& chip, const Region& region) {
    return for_each_port(chip, region, 0x8000, new_init_block);
}

Content new_target_slots(const ChipFacts& chip, const Region& region) {
    return for_each_port(chip, region, region.size / 2, [](const IscsiFunction& port) {
        std::vector<u8> slots;
        u16 logins = 0;
        for (const StoredTarget& target : port.targets) {
            auto slot = new_target_slot(target, logins);
            if (has_login(target)) ++logins;
            slots.insert(slots.end(), slot.begin(), slot.end());
        }
        return slots;
    });
}

Content new_chap_table(const ChipFacts& chip, const Region& region) {
    return for_each_port(chip, region, region.size / 2, [](const IscsiFunction& port) {
        std::vector<u8> table;
        for (const StoredTarget& target : port.targets) {
            if (!has_login(target)) continue;
            std::vector<u8> entry(kChapSize);
            const std::string secret = target.secret.substr(0, 99);
            entry[3] = static_cast<u8>(secret.size());
            base::store_text(entry, 4, secret);
            base::store_text(entry, 104, target.user.substr(0, 255));
            base::store_le16(entry, 362, 0x4092);  // in use
            table.insert(table.end(), entry.begin(), entry.end());
        }
        return table;
    });
}

Content new_iscsi_parameters(const ChipFacts& chip, const Region&) {
    // Blocks of 1024 bytes for each port; boot settings of 0 say that it does not boot from iSCSI.
    std::vector<u8> parameters(2048);
    for (const IscsiFunction& port : chip.iscsi)
        base::store_bytes(parameters, port.port * 1024 + 464, port.mac.bytes);
    base::store_le16(parameters, 2046, static_cast<u16>(-base::sum16(parameters)));
    return {{0, std::move(parameters)}};
}

Content new_iscsi_defaults(const ChipFacts& chip, const Region&) {
    std::vector<u8> defaults(6176);
    base::store_le32(defaults, 0, 0x5555AAAA);
    base::store_le16(defaults, 24, chip.subvendor);
    base::store_le16(defaults, 26, chip.subdevice);
    base::store_bytes(defaults, 28, std::array<u8, 3>{2, 4, 1});  // version 1.4.2
    for (const IscsiFunction& port : chip.iscsi)
        for (u32 copy = 0; copy < 2; ++copy)
            base::store_bytes(defaults, 32 + port.port * 2 * kBlockSize + copy * kBlockSize,
                              new_init_block(port));
    base::store_le32(defaults, 4, -base::sum32(defaults));
    return {{0, std::move(defaults)}};
}

Content new_iscsi_firmware(const ChipFacts& chip, const Region&) {
    std::vector<u8> head(128);
    base::store_text(head, 16, "CRVN");
    base::store_le16(head, 20,
                     static_cast<u16>(base::parse_number(base::format("%04X", chip.subdevice)).value_or(0)));
    base::store_text(head, 22, "0000000000");
    base::store_text(head, 96, "v" + chip.firmware);
    return {{0, std::move(head)}};
}

std::vector<u8> new_card_nvram(const ChipFacts& chip) {
    std::vector<u8> settings(2048);
    const std::string model = base::format("%04X", chip.subdevice);
    base::store_text(settings, 0, model);
    const bool oldest = chip.family == "i7610";
    base::store_le16(settings, oldest ? 104 : 150, 0x8000);  // TCP window
    base::store_bytes(settings, oldest ? 378 : 512, new_vpd(chip, Vpd::Short));
    for (const IscsiFunction& port : chip.iscsi) {
        base::store_text(settings, 8, (port.board_text.empty() ? chip.model : port.board_text).substr(0, 15));
        if (oldest) {
            base::store_bytes(settings, 26, port.mac.bytes);
            continue;
        }
        // The network function's address is the one before.
        base::Mac network = port.mac;
        --network.bytes[5];
        base::store_bytes(settings, 494 + 1024 * port.port, network.bytes);
        base::store_bytes(settings, 1006 + 1024 * port.port, port.mac.bytes);
    }
    base::store_le16(settings, 2046, static_cast<u16>(-base::sum16(settings)));
    return settings;
}

}  // namespace sim
