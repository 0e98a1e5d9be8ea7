#include "fc/nvram/images/save.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "core/runtime/text.h"
#include "core/runtime/user_file.h"
#include "port/templates/writer.h"
#include "report/xml.h"

namespace {

constexpr Message kFailures[] = {
    {kFileOpenFailed, "Cannot open default/template file!"},
    {kFileReadFailed, "Error: File read error!"},
    {kFileForOtherAdapter,
     "Unable to save current NVRAM of HBA instance %u - %s to file. Please check the nvram template "
     "directory!"},
    {kFileSizeIncorrect, kWrongSize},
    {kHbaNotSupported, "This feature is not supported on this HBA (Instance %d - %s)!"},
    {kFileDataInvalid, "Selected file has invalid data (%s)!", Message::kFile},
};

std::string outcome_text(int status, const SDMDevice& port, const std::string& file) {
    return base::format(status == kSuccess
                            ? "HBA Parameters saved successfully (HBA instance %u - %s)."
                            : "Unable to save current HBA Parameters of this HBA (Instance %u) to %s!",
                        port.DeviceNumber, file.c_str());
}

int SaveNVRAMToFile(SDMDevice& port, const std::string& file) {
    VTCXLogMessage(kDebug, "SaveNVRAMToFile: Adapter %d serial number=%s", port.DeviceNumber,
                   GetAdapterSerialNoFromAPIs(&port).c_str());
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    // Neither a damaged image nor one that is saved by a definition that cannot be loaded would be a backup.
    const std::optional<NvramImage> own = read_sound_nvram(port);
    if (!own) return kNvramReadFailed;
    const NvramImage& image = *own;
    const SubsystemIds ids(image);

    const Definition found = FindNVRAMDir(port, ids);
    const NvramFile definition(found.path);
    NvramImage scratch(port);
    if (definition.status) return definition.status;
    if (int status = updateNvramBuffer(definition.lines, ids, found.check, scratch)) return status;

    announce_saving(port, file);
    const Told dumped = DumpNVRAMtoFile(image, definition, file);
    if (!dumped.text.empty() && !command.xml()) dkmoPrint(dumped.text);
    return dumped.status();
}

}  // namespace

void announce_saving(const SDMDevice& port, const std::string& file) {
    if (!command.xml())
        dkmoPrint(base::format("Saving current HBA Parameters of HBA %d to file %s...", port.DeviceNumber,
                               file.c_str()));
}

Told DumpNVRAMtoFile(const NvramImage& image, const NvramFile& definition, const std::string& file) {
    if (definition.status) return {kFileOpenFailed, "Unable to open file '" + definition.path + "'!"};
    const TemplateText lines = text_of(definition.lines, image.bytes());
    if (lines.invalid || definition.lines.image_size() != image.bytes().size()) {
        VTCXLogMessage(kDebug, "DumpNVRAMtoFile: Invalid data!");
        return {kFileDataInvalid};
    }
    if (save_user_file(file, base::bytes_of(lines.text))) return {};
    return {kFileOpenFailed, "Unable to open file '" + file + "' for saving!"};
}

int SaveSingleAdapterNVRAMToFile(SDMDevice& port, const std::string& file) {
    if (isVirtualPortHBA(port)) return report(ignored_virtual_port(port));
    const int status = SaveNVRAMToFile(port, file);
    if (find_message(kFailures, status)) return report(told_by(kFailures, status, port, file));
    return report(status, outcome_text(status, port, file));
}

int SaveAllHBAsNVRAMToFile(const std::string& file) {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    const XmlDocument document;
    Tally tally;
    for (const auto& port : GetMyDeviceList()) {
        const std::string name = with_name_prefix(
            file, base::format("%d_%s_", port->DeviceNumber, GetAdapterSerialNoFromAPIs(port.get()).c_str()));
        const int status = SaveNVRAMToFile(*port, name);
        tally.add(status);
        report(status, command.xml() ? "Error" : outcome_text(status, *port, name));
        if (command.bMenu) press_enter_to_continue();
    }
    return tally.result();
}
