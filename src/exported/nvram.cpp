#include "hbacli/nvram.h"

#include "core/board/board.h"
#include "core/runtime/at_work.h"
#include "core/runtime/console.h"
#include "fc/nvram/images/defaults.h"
#include "fc/nvram/phy/hex_file.h"
#include "fc/nvram/transceiver/display.h"
#include "report/report.h"

int LoadNVRAMDefaultToSpecificHBA(SDMDevice* port, char* path, int size) {
    return at_work([&]() -> int {
        if (!port) return kHbaNotFound;
        if (isVirtualPortHBA(*port)) return report_virtual_port(*port);
        std::string used;
        const int status = load_default_definition(*port, used);
        if (path && size > 0) std::snprintf(path, static_cast<std::size_t>(size), "%s", used.c_str());
        return status;
    });
}

int DisplayOpticalTransDiagCurrentHBA(SDMDevice* port, const char* file, int details) {
    return at_work([&] {
        return port ? display_saved_transceiver(*port, file ? file : "", details != 0)
                    : report_no_such_port();
    });
}

int parsefile(FILE* records, FILE* hex) {
    return at_work([&]() -> int {
        if (!records || !hex) return kFileOpenFailed;
        std::string text;
        char block[4096];
        while (std::size_t size = std::fread(block, 1, sizeof block, hex)) text.append(block, size);
        if (std::ferror(hex)) return kFileReadFailed;
        const std::vector<EdcImageRecord> all = convert_hex_file(text);
        if (all.empty()) return kSuccess;
        if (std::fwrite(all.data(), sizeof(EdcImageRecord), all.size(), records) == all.size() &&
            std::fflush(records) == 0)
            return kSuccess;
        dkmoPrint("Failed to write record to file");
        return kFileWriteFailed;
    });
}
