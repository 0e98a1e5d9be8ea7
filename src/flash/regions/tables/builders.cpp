#include "flash/regions/tables/builders.h"

#include "base/checksum.h"
#include "base/soundness.h"
#include "core/runtime/log.h"
#include "port/nvram/image.h"
#include "port/regions/layouts.h"
#include "port/regions/load.h"

namespace {

constexpr u64 kSerdesHead = 32, kSerdesEntry = 16;

IdRules id_rules(u32 region, bool replaced) {
    const IdRule open{IdRule::kZeroOrOnes, replaced};
    if (region == kRegionSerdesTable) return {open, {IdRule::kOwn}};
    return region == kRegionPreloadTable || region == kRegionFcBoardConfig ? IdRules{open, open} : IdRules{};
}

bool runs_version(const Board& board, u32 major) {
    constexpr u32 kLastOfFirstRevision = 3;
    if (!board.chip.tables_by_revision) return true;
    if (board.revision == 1) return major <= kLastOfFirstRevision;
    return board.revision != 2 || major != kLastOfFirstRevision;
}

std::optional<u32> signature_of(const Board& board, u32 region) {
    if (region == kRegionSerdesTable) return region_forms::Ser8Gb.signature;
    if (region == kRegionPreloadTable && board.chip.preload) return board.chip.preload->signature;
    return std::nullopt;
}

// Looks at the fields of a table of any of the three regions, and remembers whether its signature was there.
class TableFields {
  public:
    TableFields(const Board& board, u32 region, const Overlay& file)
        : board_(board), region_(region), file_(file) {}

    int check_file() {
        return file_.check([&](const TemplateLine& number) -> int {
            if (number.key == FieldKey::MajorVersion && !runs_version(board_, *number.value))
                return kPreloadFileMismatch;
            if (number.key != FieldKey::Signature) return kSuccess;
            // A wrong preload signature may yet be followed by the right one.
            const bool wrong = region_ == kRegionSerdesTable
                                   ? number.value != signature_of(board_, region_)
                                   : region_ == kRegionFcBoardConfig && number.value == 0u;
            return wrong ? kFileSignatureInvalid : note_signature(number);
        });
    }
    int check_template() {
        return file_.check([&](const TemplateLine& number) {
            return number.key == FieldKey::Signature ? note_signature(number) : kSuccess;
        });
    }
    bool has_signature() const { return found_; }

  private:
    int note_signature(const TemplateLine& number) {
        VTCXLogMessage(kDebug, "Signature=0x%x at offset %d", *number.value, static_cast<int>(number.offset));
        if (region_ != kRegionFcBoardConfig) {
            found_ |= number.value == signature_of(board_, region_);
            return kSuccess;
        }
        const BoardConfigParts parts(serdes_form(board_.chip), file_);
        found_ |= parts.is_serdes_signature(number);
        return parts.examine(number);
    }

    const Board& board_;
    u32 region_;
    const Overlay& file_;
    bool found_ = false;
};

int fill_serdes_table(const Overlay& file, base::MutableBytes image) {
    const u16 entries = static_cast<u16>(file.word_at(region_forms::Ser8Gb.entries).value_or(0));
    return file.fill(image, kSerdesHead + entries * kSerdesEntry);
}

u32 seal_preload_table(base::MutableBytes image, u64 place, u64 size) {
    store_sum32(image, place, 0, size);
    const u32 checksum = base::load_le32(image, place);
    CoreLogMessage(kDebug, "Compute32BitsChecksum: checksum=0x%x", checksum);
    return checksum;
}

int fill_preload_table(const Board& board, const Overlay& file, base::MutableBytes image) {
    const PreloadForm& form = *board.chip.preload;
    const std::vector<u64> sums = file.checksums();
    if (sums.empty()) return kChecksumIncorrect;
    const std::vector<u8> current(image.begin(), image.end());
    if (int status = file.fill(image)) return status;
    const auto own = base::part(base::Bytes(current), form.own, form.own_size);
    if (form.keeps_own && own && !base::is_erased(*own) && !is_blank(current))
        base::store_bytes(image, form.own, *own);

    const Template* layout = region_layout(board, kRegionPreloadTable);
    const u64 size = file.size(), usual = std::min(layout ? layout->image_size() : 0, image.size());
    const u32 sum = seal_preload_table(image, sums.back(), std::max(size, usual));
    // Behind a short file the board's table goes on, with a sum that stays as right or as wrong as it was.
    if (size < usual)
        base::store_le32(image, sums.back(), sum + base::sum32(base::Bytes(current).first(usual)));
    // Of a longer table that ends with FF, the erased flash behind it would hide the end.
    const u64 next = (size + sizeof(u32) - 1) / sizeof(u32) * sizeof(u32);
    if (size > usual && next < image.size() && base::preload_table_size(image) == 0) image[next] = 0;
    return kSuccess;
}

// Some Orvell boards have a signature of their own, which a user's file may hold.
int build_board_config(const Board& board, const DataFile& file, base::MutableBytes image,
                       IdRule::Fits vendor, bool is_users) {
    const SerdesForm& form = serdes_form(board.chip);
    const Overlay overlay(file, kFlashAreaDialect, {{vendor}, {IdRule::kZeroOrOnes}}, board.ids);
    const BoardConfigParts parts(form, overlay);
    if (int status = overlay.check([&](const TemplateLine& number) { return parts.examine(number); }))
        return status;
    const u32 given = overlay.word_at(0).value_or(0);
    const bool is_tamber = form.board_signature == 0;
    const bool is_own = is_users && given != 0 && (!is_tamber || given == base::load_le32(image, 0));
    const bool is_usual = given == (is_tamber ? kTamberBoardSignature : form.board_signature);
    if (!(is_usual || is_own) || !parts.has_signature()) return kFileSignatureInvalid;
    if (overlay.checksums().size() < 2) return kChecksumIncorrect;
    if (int status = overlay.fill(image, form.end)) return status;
    return parts.store_sums(image);
}

}  // namespace

int updateFwAreaBuffer(const Board& board, const DataFile& file, base::MutableBytes image, u32 region) {
    VTCXLogMessage(kDebug, "updateFwAreaBuffer: chip revision=%d", board.revision);
    const Overlay overlay(file, kFlashAreaDialect, id_rules(region, true), board.ids);
    TableFields fields(board, region, overlay);
    if (int status = fields.check_file()) return status;
    const auto signature = signature_of(board, region);
    if (!signature || !(fields.has_signature() || overlay.word_at(0) == signature))
        return kFileSignatureInvalid;
    return region == kRegionSerdesTable ? fill_serdes_table(overlay, image)
                                        : fill_preload_table(board, overlay, image);
}

int ValidateFirmwareDataFile(const Board& board, u32 region, const DataFile& file,
                             base::MutableBytes scratch) {
    const Overlay overlay(file, kFlashAreaDialect, id_rules(region, false), board.ids);
    TableFields fields(board, region, overlay);
    if (int status = fields.check_file()) return status;
    if (!fields.has_signature()) return kFileSignatureInvalid;
    if (int status = overlay.fill(scratch); status || region != kRegionPreloadTable) return status;

    const std::vector<u64> sums = overlay.checksums();
    const u32 given = sums.empty() ? 0 : base::load_le32(scratch, sums.back());
    if (given == 0) return kChecksumIncorrect;
    const u32 computed = seal_preload_table(scratch, sums.back(), overlay.size());
    VTCXLogMessage(kDebug, "ValidateFirmwareDataFile: file checksum=0x%x computed=0x%x", given, computed);
    return given == computed ? kSuccess : kChecksumMismatch;
}

int ValidateFwAreaBufferForSaveToFileOperation(const Board& board, const DataFile& layout,
                                               base::MutableBytes image, u32 region) {
    const Overlay overlay(layout, kFlashAreaDialect);
    TableFields fields(board, region, overlay);
    if (int status = fields.check_template()) return status;
    overlay.fill_texts(image);
    return fields.has_signature() ? kSuccess : kFileSignatureInvalid;
}

void PreserveFirmwarePreloadData(const PreloadForm& form, base::MutableBytes image, base::Bytes current) {
    if (const auto own = base::part(current, form.own, form.own_size))
        base::store_bytes(image, form.own, *own);
}

void PreserveOrvellFirmwarePreloadData(const Board& board, base::MutableBytes image, base::Bytes current) {
    const PreloadForm* form = board.chip.preload;
    if (form && !form->keeps_own) PreserveFirmwarePreloadData(*form, image, current);
}

int updateOrvellSerdesTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    return build_board_config(board, file, image, IdRule::kZero, true);
}

int updateOrvellFCBoardCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image) {
    return build_board_config(board, file, image, IdRule::kZeroOrOnes, false);
}

bool BoardConfigParts::is_serdes_signature(const TemplateLine& number) const {
    return form_.is_part() && number.kind == TemplateLine::Kind::Number &&
           number.key == FieldKey::Signature &&
           (number.offset == form_.start || (form_.other_start && number.offset == form_.other_start));
}

int BoardConfigParts::examine(const TemplateLine& number) const {
    return is_serdes_signature(number) && number.value != form_.signature ? kFileSignatureInvalid : kSuccess;
}

bool BoardConfigParts::has_signature() const {
    return std::ranges::any_of(file_.fields().lines(),
                               [&](auto& line) { return is_serdes_signature(line); }) ||
           (form_.is_part() && file_.word_at(form_.start) == form_.signature);
}

int BoardConfigParts::store_sums(base::MutableBytes image) const {
    std::vector<u64> sums = file_.checksums();
    std::erase_if(sums, [&](u64 place) { return place >= form_.end; });  // what lies there is for others
    return sums.size() < 2 ? kChecksumIncorrect
                           : ComputeFCBoardConfigAreaChecksum(form_, image, sums.front(), sums.back());
}

int ComputeFCBoardConfigAreaChecksum(const SerdesForm& form, base::MutableBytes image,
                                     u64 boardChecksumOffset, u64 serdesChecksumOffset) {
    VTCXLogMessage(kDebug, "ComputeFCBoardConfigAreaChecksum: Signature=0x%x", base::load_le32(image, 0));
    if (int status = seal_sum32(image, boardChecksumOffset, 0, form.start)) return status;
    return seal_sum32(image, serdesChecksumOffset, form.start, form.end);
}
