#include "flash/regions/tables/layouts.h"

#include "base/soundness.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "flash/regions/tables/builders.h"
#include "port/templates/writer.h"

static DataFile with_the_rest(const DataFile& layout, u64 size) {
    std::string text = base::text_at(layout.bytes(), 0, layout.bytes().size());
    for (u64 at = layout.lines(kFlashAreaDialect).image_size(); at < size; at += sizeof(u32))
        text += "\nReserved [0-FFFFFFFFh] = 0";
    return {layout.path(), text};
}

int WriteFwAreaBufferToFile(const Board& board, base::Bytes image, u32 region, const DataFile& layout,
                            const std::string& file) {
    if (int status = layout.status()) return status;
    const bool is_preload = region == kRegionPreloadTable;
    const DataFile whole = with_the_rest(layout, is_preload ? base::preload_table_size(image) : 0);
    const Template& lines = whole.lines(kFlashAreaDialect);
    if (lines.image_size() > image.size()) return kTemplateAborted;
    std::vector<u8> table(image.begin(), image.end());
    // The board's own bytes may have come in after the sum.
    if (const TemplateLine* sum = lines.find(FieldKey::Checksum);
        sum && is_preload && board.chip.preload->keeps_own)
        store_sum32(table, sum->offset, 0, lines.image_size());
    return save_by_template("WriteFwAreaBufferToFile", lines, table, file);
}

int save_table(const SDMDevice& port, u32 region, base::MutableBytes image, u16 serdes_entries,
               const char* progress, const std::string& file) {
    if (!base::is_sound(region, image)) return kImageDataInvalid;
    const Board board(port);
    const char* name = template_name(board, region, serdes_entries);
    if (!name) return kFileOpenFailed;
    const DataFile* layout = FindFWAreaTemplateDir(board, name);
    if (!layout) return kTemplateFileMissing;
    if (int status = ValidateFwAreaBufferForSaveToFileOperation(board, *layout, image, region)) return status;
    announce_save(port, progress, file);
    return WriteFwAreaBufferToFile(board, image, region, *layout, file);
}

void announce_save(const SDMDevice& port, const char* progress, const std::string& file) {
    if (!command.xml())
        dkmoPrint(base::format(progress, port.DeviceNumber, model_text(port).c_str(), file.c_str()));
}
