#include "flash/regions/tables/layouts.h"

#include "base/maker.h"
#include "base/soundness.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "flash/regions/tables/builders.h"
#include "port/templates/writer.h"

const DataFile* FindFWAreaTemplateDir(const Board& board, const char* name) {
    const std::string own = board.ids.vendor == MakerPciVendorId
                                ? base::format("x%04x/", board.ids.device)
                                : base::format("x%04x/x%04x/", board.ids.vendor, board.ids.device);
    std::string path;
    for (const std::string& folder : {own, std::string()}) {
        path = installed_folder("nvramdefs") + "/" + folder + name;
        VTCXLogMessage(kDebug, "FindFWAreaTemplateDir: template file=%s", path.c_str());
        if (const DataFile& layout = installed_template(path); layout.status() != kFileOpenFailed)
            return &layout;
    }
    VTCXLogMessage(kDebug, "FindFWAreaTemplateDir: Missing template file (%s)", path.c_str());
    return nullptr;
}

const char* preload_template_name(const Board& board) {
    const PreloadForm* form = board.chip.preload;
    if (!form) return nullptr;
    return board.revision == 1 && form->first_revision_layout ? form->first_revision_layout : form->layout;
}

const char* serdes_template_name(const SerdesForm& form, u16 entries) {
    if (form.layout) return form.layout;
    if (entries > 32) return nullptr;  // a file would lack the others, and could not be loaded again
    return entries <= 16 ? "serdes_table.dat" : "serdes_table_32.dat";
}

int WriteFwAreaBufferToFile(base::Bytes image, const DataFile& layout, const std::string& file) {
    if (int status = layout.status()) return status;
    return save_by_template("WriteFwAreaBufferToFile", layout.lines(kFlashAreaDialect), image, file);
}

// A table that is longer than its template is saved whole.
static DataFile with_the_rest(const DataFile& layout, u64 size) {
    std::string text = base::text_at(layout.bytes(), 0, layout.bytes().size());
    for (u64 at = layout.lines(kFlashAreaDialect).image_size(); at < size; at += sizeof(u32))
        text += "\nReserved [0-FFFFFFFFh] = 0";
    return {layout.path(), text};
}

int save_table(const SDMDevice& port, u32 region, base::MutableBytes image, const char* template_name,
               const char* progress, const std::string& file) {
    if (!base::is_sound(region, image)) return kImageDataInvalid;
    if (!template_name) return kFileOpenFailed;
    const Board board(port);
    const DataFile* layout = FindFWAreaTemplateDir(board, template_name);
    if (!layout) return kTemplateFileMissing;
    const u64 size = region == kRegionPreloadTable ? base::preload_table_size(image) : 0;
    if (int status = ValidateFwAreaBufferForSaveToFileOperation(board, *layout, image, region)) return status;
    announce_save(port, progress, file);
    return WriteFwAreaBufferToFile(image, with_the_rest(*layout, size), file);
}

void announce_save(const SDMDevice& port, const char* progress, const std::string& file) {
    if (!command.xml())
        dkmoPrint(base::format(progress, port.DeviceNumber, model_text(port).c_str(), file.c_str()));
}
