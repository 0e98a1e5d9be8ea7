#include "flash/regions/areas/builders.h"

#include "base/flash_layout.h"
#include "base/soundness.h"

namespace {

using enum FieldKey;
constexpr auto kHexadecimal = Dialect::Radix::Hexadecimal;

constexpr KeyWords kBoardConfigKeys[] = {
    {"checksum", Checksum},
    {"version", MajorVersion},
    {"feature_exclusive", Other},
    {"subsystem vendor ID", VendorId},
    {"subsystem device id", DeviceId},
    {"Signature", Signature},
};
constexpr KeyWords kJumpTableKeys[] = {
    {"checksum", Checksum},
    {"subsystem vendor ID", VendorId},
    {"subsystem device id", DeviceId},
    {"FJT Signature ", Signature},
};
constexpr KeyWords kFeatureKeys[] = {
    {"checksum", Checksum},
    {"Personality Control", Other},
    {"subsystem vendor ID", VendorId},
    {"subsystem device ID", DeviceId},
    {"FCFG Signature ", Signature},
};
constexpr KeyWords kUserInfoKeys[] = {
    {"Checksum", Checksum},
    {"Subsystem vendor ID", VendorId},
    {"Subsystem device ID", DeviceId},
    {"Signature ", Signature},
};
constexpr KeyWords kPartitionKeys[] = {{"Signature ", Signature}, {"Checksum", Checksum}};

constexpr Dialect kBoardConfigDialect{kHexadecimal, kBoardConfigKeys};
constexpr Dialect kJumpTableDialect{kHexadecimal, kJumpTableKeys};
// In these a bound with a capital H is no hexadecimal one.
constexpr Dialect kFeatureDialect{kHexadecimal, kFeatureKeys, "h"};
constexpr Dialect kUserInfoDialect{kHexadecimal, kUserInfoKeys, "h"};
constexpr Dialect kR7VUserInfoDialect{kHexadecimal, kUserInfoKeys, "h", false};
constexpr Dialect kPartitionDialect{kHexadecimal, kPartitionKeys, "h"};

constexpr u32 kFeatureSignature = 0x47434647, kUserInfoSignature = 0x5A5A5A5A,
              kPartitionSignature = 0xFADEFADE;

constexpr u64 kFeatureChecksum = kFeatureAreaSize - sizeof(u32);
constexpr u64 kPartitionSize = 256, kPartitionChecksum = 254, kAddressInPartition = 24, kAddressSize = 8;

bool is_all(base::Bytes bytes, u8 value) {
    return std::ranges::all_of(bytes, [&](u8 byte) { return byte == value; });
}

// A table of which readers sum the first `summed` bytes, however many the file describes. Its signature
// stands first, whether or not the file has a line for it.
int build_table(const Board& board, const DataFile& file, const Dialect& dialect, u32 signature, u64 summed,
                base::MutableBytes image) {
    const Overlay overlay(file, dialect, {{IdRule::kZero, true}, {IdRule::kZeroOrOnes, true}}, board.ids);
    const auto examine = [&](const TemplateLine& number) {
        return number.key == Signature && number.value != signature ? kFileSignatureInvalid : kSuccess;
    };
    if (int status = overlay.check(examine)) return status;
    const std::vector<u64> sums = overlay.checksums();
    if (sums.empty()) return kChecksumIncorrect;
    if (int status = overlay.fill(image)) return status;
    if (int status = seal_sum32(image, sums.back(), 0, summed)) return status;
    return base::load_le32(image, 0) == signature ? kSuccess : kFileSignatureInvalid;
}

bool has_signature(const Overlay& overlay, u32 signature) {
    return std::ranges::any_of(overlay.fields().lines(), [&](const TemplateLine& line) {
        return line.key == Signature && line.value == signature;
    });
}

// `place` is that of the sum where no line tells one.
int fill_user_info(const Overlay& overlay, std::optional<u64> place, base::MutableBytes image) {
    if (const std::vector<u64> sums = overlay.checksums(); !sums.empty()) place = sums.back();
    const bool sound =
        place && overlay.fill(image) == kSuccess && seal_sum32(image, *place, 0, kUserInfoSize) == kSuccess;
    return sound ? kSuccess : kFileDataInvalid;
}

bool lists_regions(base::Bytes layout) {
    const auto entries = base::flash_layout_entries(layout);
    return !entries.empty() && std::ranges::all_of(entries, [](const FlashLayoutTableEntry& entry) {
        return entry.size == entry.end_address - entry.begin_address + 1;
    });
}

// Every record runs from its signature to its checksum. A line too few would shift all that follow.
bool lists_partitions(const Overlay& file) {
    u64 end = 0;
    for (const TemplateLine& line : file.fields().lines()) {
        if (line.kind != TemplateLine::Kind::Number || line.key == None) continue;
        const bool begins = line.key == Signature;
        if (line.offset != end || line.bit != 0 || end % kPartitionSize != (begins ? 0 : kPartitionChecksum))
            return false;
        end += begins ? kPartitionChecksum : sizeof(u16);
    }
    return end != 0 && end % kPartitionSize == 0 && end == file.size();
}

// A partition file serves many boards, but has a field for each function's address. One that contradicts an
// address of this board gives it none at all; so only a board that lacks them gets addresses from a file.
void keep_partition_addresses(base::MutableBytes described, base::Bytes old) {
    std::vector<u8> kept(described.begin(), described.end());
    bool contradicts = false;
    for (u64 start = 0; start + kPartitionSize <= described.size(); start += kPartitionSize) {
        if (base::load_le32(described, start) != kPartitionSignature) continue;
        const u64 place = start + kAddressInPartition;
        std::array<u8, kAddressSize> own{};
        if (base::is_partition(old.subspan(start, kPartitionSize)))
            base::store_bytes(own, 0, old.subspan(place, kAddressSize));
        contradicts |= !is_all(own, 0) && !is_all(own, 0xFF) &&
                       !std::ranges::equal(own, described.subspan(place, kAddressSize));
        base::store_bytes(kept, place, own);
    }
    if (contradicts) base::store_bytes(described, 0, kept);
}

}  // namespace

int updateFlashJumpTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    return build_table(board, file, kJumpTableDialect, board.chip.jump_signature, kJumpTableSize, image);
}

int updateXTBBoardConfigBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    if (int status = build_table(board, file, kBoardConfigDialect, kXtbSignature, kXtbImageSize, image))
        return status;
    const TemplateLine* version = file.lines(kBoardConfigDialect).find(MajorVersion);
    return !version || version->offset == sizeof(kXtbSignature) ? kSuccess : kFileDataInvalid;
}

int updateFlashLayoutTableBuffer(const Board&, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kBoardConfigDialect);
    if (int status = overlay.check()) return status;
    const std::vector<u64> sums = overlay.checksums(sizeof(u16));
    if (sums.empty()) return kChecksumIncorrect;
    // A board whose table ends before its last entry finds no firmware any more.
    const u64 entries_end = sizeof(FlashLayoutTableHeader) + (overlay.word_at(0).value_or(0) >> 16);
    if (int status = overlay.fill(image, entries_end)) return status;
    const u64 summed = base::flash_layout_summed(image);
    if (summed > image.size()) return kFileSizeIncorrect;
    if (sums.back() != offsetof(FlashLayoutTableHeader, checksum) || !lists_regions(image))
        return kFileDataInvalid;
    store_sum16(image, sums.back(), 0, summed);
    return base::flash_layout_is_valid(image) ? kSuccess : kChecksumIncorrect;
}

int updateFeatureCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kFeatureDialect, {{IdRule::kOwn}, {IdRule::kZero, true}}, board.ids);
    if (int status = overlay.check()) return status;
    if (!has_signature(overlay, kFeatureSignature)) return kFileSignatureInvalid;
    // One line too few or too many would shift all that follow.
    const std::vector<u64> sums = overlay.checksums();
    const bool in_place =
        overlay.word_at(0) == kFeatureSignature && !sums.empty() && sums.back() == kFeatureChecksum;
    if (!in_place || overlay.fill(image) != kSuccess) return kFileDataInvalid;
    store_sum32(image, kFeatureChecksum, 0, kFeatureAreaSize);
    return kSuccess;
}

int updateUserInfoBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    constexpr u64 kSumPlace = 4;
    const Overlay overlay(file, kUserInfoDialect, {{IdRule::kZero}, {IdRule::kZero}}, board.ids);
    if (int status = overlay.check()) return status;
    return has_signature(overlay, kUserInfoSignature) ? fill_user_info(overlay, kSumPlace, image)
                                                      : kFileSignatureInvalid;
}

int updateUserInfoBufferForR7V(const Board&, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kR7VUserInfoDialect);
    const int status = overlay.check();
    return status == kSuccess ? fill_user_info(overlay, std::nullopt, image) : status;
}

int updateActiveCfgBuffer(const Board&, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kPartitionDialect);
    if (int status = overlay.check()) return status;
    if (!has_signature(overlay, kPartitionSignature)) return kFileSignatureInvalid;
    const std::vector<u8> old(image.begin(), image.end());
    if (!lists_partitions(overlay) || overlay.fill(image) != kSuccess) return kFileDataInvalid;
    keep_partition_addresses(image.first(overlay.size()), old);
    for (u64 start = 0; start < overlay.size(); start += kPartitionSize) {
        const base::MutableBytes record = image.subspan(start, kPartitionSize);
        if (is_all(record.first(kPartitionChecksum), 0xFF))  // of a function that the board does not have
            base::store_le16(record, kPartitionChecksum, 0xFFFF);
        else if (base::load_le32(record, 0) == kPartitionSignature)
            store_sum16(record, kPartitionChecksum, 0, kPartitionSize);
        else
            return kFileSignatureInvalid;
    }
    return kSuccess;
}
