#include "flash/regions/areas/builders.h"

#include "base/flash_layout.h"
#include "base/soundness.h"
#include "port/nvram/image.h"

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
constexpr u64 kPartitionSize = 256, kPartitionChecksum = 254, kAddressInPartition = 24;

// The sum covers `summed` bytes, or else what the file describes. The signature stands first, whether or not
// the file has a line for it.
int build_table(const Board& board, const DataFile& file, const Dialect& dialect, u32 signature,
                std::optional<u64> summed, base::MutableBytes image) {
    const Overlay overlay(file, dialect, {{IdRule::kZero, true}, {IdRule::kZeroOrOnes, true}}, board.ids);
    const auto examine = [&](const TemplateLine& number) {
        return number.key == Signature && number.value != signature ? kFileSignatureInvalid : kSuccess;
    };
    if (int status = overlay.check(examine)) return status;
    const std::vector<u64> sums = overlay.checksums();
    if (sums.empty()) return kChecksumIncorrect;
    if (int status = overlay.fill(image)) return status;
    if (int status = seal_sum32(image, sums.back(), 0, summed.value_or(overlay.size()))) return status;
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
        place && overlay.fill(image) == kSuccess && seal_sum32(image, *place, 0, overlay.size()) == kSuccess;
    return sound ? kSuccess : kFileDataInvalid;
}

bool lists_regions(base::Bytes layout, bool each_once) {
    constexpr auto code = &FlashLayoutTableEntry::region_code;
    const auto entries = base::flash_layout_entries(layout);
    return !entries.empty() && std::ranges::all_of(entries, [&](const FlashLayoutTableEntry& entry) {
        return entry.size == entry.end_address - entry.begin_address + 1 &&
               (!each_once || std::ranges::count(entries, entry.region_code, code) == 1);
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

// A file need not name its board: then the function keeps its address.
void settle_address(const DataFile& file, base::MutableBytes record, base::Bytes old) {
    constexpr u64 kAddress = 6, kField = 8;
    const base::MutableBytes field = record.subspan(kAddressInPartition, kField);
    const base::Bytes own = old.subspan(kAddressInPartition, kField);
    if (file.names_a_board && !is_blank(field.first(kAddress))) return;
    std::ranges::fill(field, 0);
    if (!is_blank(own.first(kAddress))) base::store_bytes(field, 0, own);
}

}  // namespace

int updateFlashJumpTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    return build_table(board, file, kJumpTableDialect, board.chip.jump_signature, {}, image);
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
    // The board's own entries follow those of a short file. If it has lost one, its last is listed twice.
    const u64 entries_end = sizeof(FlashLayoutTableHeader) + (overlay.word_at(0).value_or(0) >> 16);
    const bool is_short = overlay.size() < entries_end;
    // Without its last line end, a file may be cut within a value. In a whole entry that would show.
    const bool may_be_cut = !overlay.fields().ends_whole() &&
                            overlay.size() % sizeof(FlashLayoutTableEntry) != sizeof(FlashLayoutTableHeader);
    if (is_short && (may_be_cut || !base::flash_layout_is_valid(image))) return kFileSizeIncorrect;
    if (int status = overlay.fill(image)) return status;
    const u64 summed = base::flash_layout_summed(image);
    if (summed > image.size()) return kFileSizeIncorrect;
    if (sums.back() != offsetof(FlashLayoutTableHeader, checksum) || !lists_regions(image, is_short))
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
    for (u64 start = 0; start < overlay.size(); start += kPartitionSize) {
        const base::MutableBytes record = image.subspan(start, kPartitionSize);
        if (is_blank(record.first(kPartitionChecksum))) {  // of a function that the board does not have
            base::store_bytes(record, kPartitionChecksum, record.first(sizeof(u16)));
            continue;
        }
        if (!base::is_partition(record)) return kFileSignatureInvalid;
        settle_address(file, record, base::Bytes(old).subspan(start, kPartitionSize));
        store_sum16(record, kPartitionChecksum, 0, kPartitionSize);
    }
    return kSuccess;
}
