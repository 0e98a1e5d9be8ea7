#include "sim/machine/chip/tables.h"

#include <nettle/md5.h>
#include "base/flash_regions.h"

#include <algorithm>
#include <set>

#include "base/checksum.h"
#include "base/text.h"
#include "sim/machine/chip/areas.h"
#include "sim/machine/chip/boot.h"

namespace sim {

Content new_global_nvram(const ChipFacts&, const Region&) {
    constexpr u8 kRunning = 0x10;  // set for the first kind of IO module, and nothing waits for the boot code
    std::vector<u8> settings(512);
    base::store_text(settings, 0, "KXP ");
    settings[8] = kRunning;
    base::store_le32(settings, 508, -base::sum32(settings));
    return {{0, std::move(settings)}};
}

Content new_edc_firmware(const ChipFacts&, const Region&) { return {{0, {'V', 'E', 'D', 'C'}}}; }

Content new_mac_entry(const ChipFacts& chip, const Region& region) {
    constexpr u8 kMac = 1;
    const u8 port = region.code == kRegionMac1;
    std::vector<u8> entry(40);
    for (const ChipFunction& nic : chip.nic) {
        if (nic.port != port) continue;
        for (u32 place : {16, 24}) {  // the port's own and the one that an administrator may change
            entry[place] = kMac;
            entry[place + 1] = static_cast<u8>(nic.mac.bytes.size());
            base::store_bytes(entry, place + 2, nic.mac.bytes);
        }
    }
    return {{0, std::move(entry)}};
}

Content new_bridging_settings(const ChipFacts& chip, const Region&) {
    constexpr u8 kEnabled = 0x10, kPriorityPause = 0x40, kWillingAndSharing = 0x07;
    constexpr u8 kFcoeClass = 3, kFcoeMask = 1 << kFcoeClass, kIscsiMask = 1 << 4;
    std::vector<u8> settings(1024);
    settings[32] = kEnabled | kPriorityPause;
    if (chip.family == "r7v") {
        settings[78] = kWillingAndSharing;
        settings[86] = 50;  // per cent for storage
        return {{0, std::move(settings)}};
    }
    settings[338] = kWillingAndSharing | kFcoeClass << 4;
    base::store_bytes(settings, 346, std::array<u8, 2>{50, 50});  // groups 1 and 0
    settings[372] = 0x01;                                         // the class of FCoE is in group 1
    base::store_bytes(settings, 380, std::array<u8, 4>{kFcoeMask, kFcoeMask, 1, kIscsiMask});
    if (chip.family == "breska") {  // the same in the newer protocol's form
        constexpr u8 kBandwidthSharing = 2;
        settings[390] = 0x01;
        base::store_bytes(settings, 394, std::array<u8, 2>{50, 50});
        base::store_bytes(settings, 402, std::array<u8, 2>{kBandwidthSharing, kBandwidthSharing});
        base::store_bytes(settings, 408, std::array<u8, 2>{kFcoeMask, kFcoeMask});
        settings[412] = 0x0F;
        base::store_bytes(settings, 512, std::array<u8, 2>{1, kIscsiMask});
    }
    return {{0, std::move(settings)}};
}

Content new_user_settings(const ChipFacts& chip, const Region& region) {
    std::vector<u8> settings(region.size);
    if (chip.family == "r7v") {
        auto version = version_numbers(chip.bios);
        base::store_bytes(settings, 2108, base::Bytes(version).first(3));
        base::store_le32(settings, 2112, 0x3);  // both ports may boot from the network
        base::store_le32(settings, 2192, 0x1);  // the first one wakes the host
        base::store_le32(settings, 2196, 0x80000000);
    } else {
        base::store_le32(settings, 0, 0x5A5A5A5A);
        base::store_le16(settings, 8, chip.subvendor);
        base::store_le16(settings, 10, chip.subdevice);
        base::store_le32(settings, 4, -base::sum32(settings));
    }
    return {{0, std::move(settings)}};
}

Content new_feature_mask(const ChipFacts& chip, const Region&) {
    constexpr u32 kBothPersonalities = 2u << 22;
    std::vector<u8> mask(16);
    base::store_le32(mask, chip.family == "r7v" ? 8 : 12, kBothPersonalities);
    return {{0, std::move(mask)}};
}

Content new_partitions(const ChipFacts& chip, const Region&) {
    constexpr u32 kRecords = 8, kSize = 256;
    std::vector<u8> records(kRecords * kSize);
    for (u32 i = 0; i < kRecords; ++i) {
        auto record = base::MutableBytes(records).subspan(i * kSize, kSize);
        // Functions 0 and 1 are the ports' own; the others are switched off.
        const auto nic =
            std::find_if(chip.nic.begin(), chip.nic.end(), [&](const auto& f) { return f.function == i; });
        base::store_le32(record, 0, 0xFADEFADE);
        base::store_le32(record, 4, nic == chip.nic.end() ? 0x80000000 : 0x80000002);
        record[8] = static_cast<u8>(i % 2);
        base::store_le16(record, 16, 100);
        if (nic != chip.nic.end())
            std::reverse_copy(nic->mac.bytes.begin(), nic->mac.bytes.end(), &record[24]);
        base::store_le16(record, 254, static_cast<u16>(-base::sum16(record)));
    }
    return {{0, std::move(records)}};
}

Content new_image_status(const ChipFacts&, const Region& region) {
    const bool first = region.code == kRegionPrimaryImageStatus;
    std::vector<u8> status(16);
    status[0] = first;                           // the set in use
    base::store_le16(status, 1, first ? 2 : 1);  // generation
    base::store_le32(status, 12, 0xFACEFADE);
    base::store_le32(status, 8, -base::sum32(status));
    return {{0, std::move(status)}};
}

bool is_image_status(base::Bytes record) {
    return base::holds(record, 0, 16) && base::load_le32(record, 12) == 0xFACEFADE &&
           base::sum32(record.first(16)) == 0;
}

// An active record beats another one, a valid one a damaged one; then the generation counts.
bool starts_second_set(base::Bytes first, base::Bytes second) {
    auto rank = [](base::Bytes record) {
        return is_image_status(record) ? std::pair(1 + (record[0] & 1), base::load_le16(record, 1))
                                       : std::pair<int, u16>();
    };
    return rank(second) > rank(first);
}

namespace {
constexpr u32 kBoardData = 0x3E8000, kSector = 0x10000, kBoardSector = kBoardData / kSector;

using Digest = std::array<u8, MD5_DIGEST_SIZE>;
Digest digest_of(base::Bytes data) {
    md5_ctx context;
    md5_init(&context);
    md5_update(&context, data.size(), data.data());
    Digest digest;
    md5_digest(&context, digest.size(), digest.data());
    return digest;
}
}  // namespace

Content new_r7_board_data(const ChipFacts& chip, const Region& region) {
    std::vector<u8> data(region.size);
    auto store_version = [&](u32 place, std::string_view text) {
        auto parts = base::split(text, '.');
        parts.resize(3);
        data[place] = static_cast<u8>(base::parse_number(parts[0]).value_or(0));
        data[place + 1] = static_cast<u8>(base::parse_number(parts[1]).value_or(0));
        base::store_le16(data, place + 2, static_cast<u16>(base::parse_number(parts[2]).value_or(0)));
    };
    store_version(0x408, chip.firmware);
    for (const ChipFunction& nic : chip.nic)
        std::reverse_copy(nic.mac.bytes.begin(), nic.mac.bytes.end(), &data[0x418 + 8 * nic.port]);
    base::store_le32(data, 0x818, u32{chip.subdevice} << 16 | chip.subvendor);
    base::store_text(data, 0x81C, chip.serial.substr(0, 31));
    store_version(0x83C, chip.bios);
    return {{0, std::move(data)}};
}

void store_digests(std::vector<Piece>& pieces, u64 flash_size) {
    std::vector<u8> flash(flash_size, 0xFF);
    std::set<u64> used;  // sectors that are not erased
    Piece* board = nullptr;
    for (Piece& piece : pieces) {
        if (piece.offset >= flash_size) continue;
        base::store_bytes(flash, piece.offset, piece.data);
        used.insert(piece.offset / kSector);
        if (piece.offset == kBoardData) board = &piece;
    }
    auto sector_of = [&](u64 sector) { return base::Bytes(flash).subspan(sector * kSector, kSector); };
    auto store = [&](u64 sector, const Digest& digest) {  // as the chip's words are read: highest byte first
        for (u32 word = 0; word < 4; ++word)
            base::store_le32(flash, kBoardData + sector * 16 + word * 4, base::load_be32(digest, word * 4));
    };
    const Digest erased = digest_of(std::vector<u8>(kSector, 0xFF));
    for (u64 sector = 0; sector < flash_size / kSector; ++sector)
        if (sector != kBoardSector) store(sector, used.count(sector) ? digest_of(sector_of(sector)) : erased);
    store(kBoardSector, digest_of(sector_of(kBoardSector)));  // covers the others, and its own place as zeros
    std::copy_n(&flash[kBoardData], board->data.size(), board->data.begin());
}

}  // namespace sim
