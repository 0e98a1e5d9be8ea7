#include "flash/regions/areas/builders.h"

#include "base/checksum.h"
#include "base/flash_layout.h"

namespace {

using enum FieldKey;
constexpr auto kHexadecimal = Dialect::Radix::Hexadecimal;

constexpr KeyWords kBoardConfigKeys[] = {
    {"checksum", Checksum},
    {"version", Other},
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

constexpr u64 kPartitionSize = 256, kAddressInPartition = 24, kAddressSize = 8;

bool is_all(base::Bytes bytes, u8 value) {
    return std::ranges::all_of(bytes, [&](u8 byte) { return byte == value; });
}

// The file ends within the name of a field. A cut further on leaves a number without its value.
bool breaks_off(const Overlay& file) {
    const std::vector<TemplateLine>& lines = file.fields().lines();
    return !lines.empty() && lines.back().kind == TemplateLine::Kind::Other &&
           !lines.back().source.ends_with('\n') && lines.back().source.back() >= ' ';
}

// For areas without a fixed length: the board's own is longer, and what the file leaves of it would spoil a
// sum that is right now.
bool spoils_sum(const Overlay& file, base::Bytes image) {
    constexpr u64 kWord = sizeof(u32);
    u64 written = image.size() / kWord * kWord;
    while (written != 0 && is_all(image.subspan(written - kWord, kWord), 0xFF)) written -= kWord;
    const u64 described = (file.size() + kWord - 1) / kWord * kWord;
    return described < written && base::sum32(image.first(written)) == 0 &&
           base::sum32(image.first(written).subspan(described)) != 0;
}

// A table with one sum over all that its file describes. A file without a signature line passes.
int build_table(const Board& board, const DataFile& file, const Dialect& dialect, u32 signature,
                base::MutableBytes image) {
    const Overlay overlay(file, dialect, {{IdRule::kZero, true}, {IdRule::kZeroOrOnes, true}}, board.ids);
    const auto examine = [&](const TemplateLine& number) {
        const bool wrong = number.key == Signature && (signature == 0 || number.value != signature);
        return wrong ? kFileSignatureInvalid : kSuccess;
    };
    if (int status = overlay.check(examine)) return status;
    const std::vector<u64> sums = overlay.checksums();
    if (sums.empty()) return kChecksumIncorrect;
    if (breaks_off(overlay) || spoils_sum(overlay, image)) return kFileSizeIncorrect;
    if (int status = overlay.fill(image)) return status;
    store_sum32(image, sums.back(), 0, overlay.size());
    return kSuccess;
}

bool has_signature(const Overlay& overlay, u32 signature) {
    return std::ranges::any_of(overlay.fields().lines(), [&](const TemplateLine& line) {
        return line.key == Signature && line.value == signature;
    });
}

// An area that must have its signature. `place` is that of its sum where no line tells one.
int build_area(const Overlay& overlay, u32 signature, u64 least, std::optional<u64> place,
               base::MutableBytes image) {
    if (int status = overlay.check()) return status;
    if (!has_signature(overlay, signature)) return kFileSignatureInvalid;
    if (const std::vector<u64> sums = overlay.checksums(); !sums.empty()) place = sums.back();
    if (!place || overlay.fill(image, least) != kSuccess) return kFileDataInvalid;
    store_sum32(image, *place, 0, overlay.size());
    return kSuccess;
}

// A partition file serves many boards, but has a field for each function's address. One that contradicts an
// address of this board gives it none at all; so only a board that lacks them gets addresses from a file.
void keep_partition_addresses(base::MutableBytes described, base::Bytes old) {
    const auto is_record = [](base::Bytes area, u64 start) {
        return base::load_le32(area, start) == kPartitionSignature;
    };
    std::vector<u8> kept(described.begin(), described.end());
    bool contradicts = false;
    for (u64 start = 0; start + kPartitionSize <= described.size(); start += kPartitionSize) {
        if (!is_record(described, start)) continue;
        const u64 place = start + kAddressInPartition;
        std::array<u8, kAddressSize> own{};
        if (is_record(old, start)) base::store_bytes(own, 0, old.subspan(place, kAddressSize));
        contradicts |= !is_all(own, 0) && !is_all(own, 0xFF) &&
                       !std::ranges::equal(own, described.subspan(place, kAddressSize));
        base::store_bytes(kept, place, own);
    }
    if (contradicts) base::store_bytes(described, 0, kept);
}

}  // namespace

int updateFlashJumpTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    return build_table(board, file, kJumpTableDialect, board.chip.jump_signature, image);
}

int updateFlashLayoutTableBuffer(const Board&, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kBoardConfigDialect);
    if (int status = overlay.check()) return status;
    const std::vector<u64> sums = overlay.checksums(sizeof(u16));
    if (sums.empty()) return kChecksumIncorrect;
    // A board whose table ends before its last entry finds no firmware any more.
    const u64 entries_end = sizeof(FlashLayoutTableHeader) + (overlay.word_at(0).value_or(0) >> 16);
    if (int status = overlay.fill(image, entries_end)) return status;
    store_sum16(image, sums.back(), 0, overlay.size());
    // Readers sum one entry more.
    const bool ends_early = overlay.size() < entries_end + sizeof(FlashLayoutTableEntry);
    return ends_early && !base::flash_layout_is_valid(image) ? kFileSizeIncorrect : kSuccess;
}

int updateXTBBoardConfigBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    if (int status = build_table(board, file, kBoardConfigDialect, kXtbSignature, image)) return status;
    // Readers sum the whole image. So what the file leaves out is zeros on a new board, and on any other must
    // not belong to the old configuration.
    const base::MutableBytes summed = image.first(std::min<u64>(image.size(), kXtbImageSize));
    const base::MutableBytes rest =
        summed.subspan(std::min<u64>(file.lines(kBoardConfigDialect).image_size(), summed.size()));
    if (is_all(rest, 0xFF)) std::ranges::fill(rest, 0);
    return base::sum32(summed) == 0 ? kSuccess : kFileSizeIncorrect;
}

int updateFeatureCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kFeatureDialect, {{IdRule::kOwn}, {IdRule::kZero, true}}, board.ids);
    return build_area(overlay, kFeatureSignature, kFeatureAreaSize, std::nullopt, image);
}

int updateUserInfoBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    constexpr u64 kSumPlace = 4;
    const Overlay overlay(file, kUserInfoDialect, {{IdRule::kZero}, {IdRule::kZero}}, board.ids);
    const bool cut = breaks_off(overlay) || spoils_sum(overlay, image);
    const int status = build_area(overlay, kUserInfoSignature, kSumPlace + sizeof(u32), kSumPlace, image);
    return status == kSuccess && cut ? kFileDataInvalid : status;
}

int updateUserInfoBufferForR7V(const Board&, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kR7VUserInfoDialect);
    if (int status = overlay.check()) return status;
    const std::vector<u64> sums = overlay.checksums();
    if (sums.empty() || overlay.fill(image) != kSuccess) return kFileDataInvalid;
    store_sum32(image, sums.back(), 0, overlay.size() - sizeof(u32));  // the last word is not added
    return kSuccess;
}

int updateActiveCfgBuffer(const Board&, const DataFile& file, base::MutableBytes image) {
    const Overlay overlay(file, kPartitionDialect);
    if (int status = overlay.check()) return status;
    if (!has_signature(overlay, kPartitionSignature) && overlay.word_at(0) != kPartitionSignature)
        return kFileSignatureInvalid;
    const std::vector<u8> old(image.begin(), image.end());
    if (breaks_off(overlay) || overlay.fill(image) != kSuccess) return kFileDataInvalid;
    keep_partition_addresses(image.first(overlay.size()), old);

    // A record ends with its checksum, which is set when the next begins. Each sum runs from the first byte
    // of the area, where the records before add nothing, and includes the value that the file gave the field.
    u64 summed = 0, end = 0;
    u16 total = 0;
    const auto close_record = [&] {
        if (end < summed + sizeof(u16)) return;
        const base::MutableBytes record = image.subspan(summed, end - summed);
        base::store_le16(image, end - sizeof(u16), static_cast<u16>(-(total + base::sum16(record))));
        total = static_cast<u16>(total + base::sum16(record));
        summed = end;
    };
    for (const TemplateLine& line : overlay.fields().lines()) {
        if (line.key == Signature && line.kind == TemplateLine::Kind::Number) close_record();
        if (line.key == Checksum) end = line.end();
    }
    close_record();
    return summed != 0 && summed == overlay.size() ? kSuccess : kFileDataInvalid;
}
