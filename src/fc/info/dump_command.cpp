#include "fc/info/dump_command.h"

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/user_file.h"
#include "fc/info/firmware_dump.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr u32 kFailed = ~0u;

std::string instance_and_model(const SDMDevice& port) {
    return base::format("instance %d - %s", port.DeviceNumber, model_text(port).c_str());
}

u32 append(const std::string& file, base::Bytes dump) {
    return !dump.empty() && append_to_user_file(file, dump) ? SDM_OK : kFailed;
}

// The library's own file may be all that is left of the dump: it stays until the user has it.
u32 save_from_file(const std::string& handed_over, const std::string& file) {
    const auto dump = base::file::read(handed_over);
    const u32 status = dump ? append(file, *dump) : kFailed;
    if ((status == SDM_OK || handed_over.starts_with(dump_copy_name())) &&
        std::remove(handed_over.c_str()) != 0)
        VTCXLogMessage(kDebug, "GetAdapterFirmwareDump: Unable to delete file (%s)!", handed_over.c_str());
    return status;
}

u32 save_from_memory(const SDMDevice& port, u32 size, const std::string& file) {
    if (size > base::file::kLargest) return kFailed;
    std::vector<u8> dump(size);
    const u32 status = CoreGetFirmwareDumpData(&port, dump);
    if (status == SDM_BUFFER_TOO_SMALL)
        VTCXLogMessage(kDebug, "GetAdapterFirmwareDump: buffer size = %d", size);
    return status == SDM_OK ? append(file, dump) : status;
}

u32 save(const SDMDevice& port, const std::string& file) {
    std::string handed_over;
    u32 size = 0;
    const u32 status = CoreGetDumpDataSize(&port, handed_over, size);
    VTCXLogMessage(kDebug, "GetAdapterFirmwareDump: CoreGetDumpDataSize() return 0x%x (%s) bufsize=%d",
                   status, SDGetErrorString(status), size);
    if (status == SDM_DUMP_IN_FILE) return save_from_file(handed_over, file);
    if ((status == SDM_OK || status == SDM_BUFFER_TOO_SMALL) && size > 0)
        return save_from_memory(port, size, file);
    VTCXLogMessage(kDebug,
                   status == SDM_NO_DUMP
                       ? "GetAdapterFirmwareDump: HBA instance %d has no firmware dump."
                       : "GetAdapterFirmwareDump: Unable to retrieve firmware dump of HBA instance %d",
                   port.DeviceNumber);
    return status == SDM_OK ? kFailed : status;
}

const char* failure_in_log(u32 status) {
    switch (status) {
        case SDM_DRIVER_MEMORY:
            return "Out of memory";
        case SDM_NO_DUMP:
            return "Current adapter has no firmware dump";
        case SDM_NOT_SUPPORTED:
            return "FC dump is not supported with specified adapter";
        default:
            return "Unable to issue a firmware dump command on the specified adapter";
    }
}

std::pair<int, std::string> outcome(u32 status, const SDMDevice& port, bool mini, const std::string& file) {
    const char* kind = mini ? "mini" : "FC";
    const int number = GetPortIndex(&port);
    const std::string who = instance_and_model(port);
    switch (status) {
        case SDM_OK:
            return {0, base::format("%s dump of adapter port %d %s has been saved to file %s",
                                    mini ? "Mini" : "FC", number, who.c_str(), file.c_str())};
        case SDM_NOT_SUPPORTED:
            return {kFwDumpUnsupported, "FC dump is not supported with specified adapter (" + who + ")."};
        case SDM_NO_DUMP:
            return {kFwDumpNone,
                    base::format("Adapter port %d has no %s dump (%s).", number, kind, who.c_str())};
        case SDM_BUFFER_TOO_SMALL:
            return {kFwDumpBuffer,
                    base::format("Failed to retrieve %s dump on adapter port %d (%s). Buffer too small!",
                                 kind, number, who.c_str())};
        case SDM_DRIVER_MEMORY:
            return {kFwDumpMemory, "Out of memory"};
        default:
            return {kFwDumpFailed, base::format("Unable to issue a %s dump command on adapter port %d (%s)!",
                                                kind, number, who.c_str())};
    }
}

// Under XML a status block, which has the message for a success too.
int save_and_tell(const SDMDevice& port, bool mini, const std::string& file) {
    const auto [status, message] = outcome(GetAdapterFirmwareDump(port, file), port, mini, file);
    if (command.xml())
        xml_status_in_place({status != 0, message});
    else
        dkmoPrint(message);
    return status;
}

// The status of the last port that failed.
int save_ports(const std::vector<SDMDevice*>& ports, bool mini, const std::string& file) {
    if (!base::file::can_append(file))  // said before an adapter is asked for its dump
        return report(kFwDumpFailed, "Unable to open file '" + file + "' (" + std::strerror(errno) + ")!");
    const XmlFrame document;
    print_unless_xml("Retrieving adapter firmware dump, please wait...");
    int result = 0;
    for (const SDMDevice* port : ports)
        if (int status = isVirtualPortHBA(*port) ? 0 : save_and_tell(*port, mini, file)) result = status;
    return result;
}

}  // namespace

u32 GetAdapterFirmwareDump(const SDMDevice& port, const std::string& file) {
    if (chip_of(port).reports.dump == DumpKind::None) {
        VTCXLogMessage(kDebug,
                       "GetAdapterFirmwareDump: Option is unsupported with selected HBA (Instance %d - %s)!",
                       port.DeviceNumber, model_text(port).c_str());
        return kHbaFeatureUnsupported;
    }
    const u32 status = save(port, file);
    if (status != SDM_OK)
        VTCXLogMessage(kDebug, "GetAdapterFirmwareDump: %s (%s).", failure_in_log(status),
                       instance_and_model(port).c_str());
    VTCXLogMessage(kDebug, "GetAdapterFirmwareDump: return 0x%x", status);
    return status;
}

int GetAdapterPortFirmwareDump(SDMDevice& port, const std::string& file) {
    VTCXLogMessage(kDebug, "GetAdapterPortFirmwareDump: Enter...");
    if (isVirtualPortHBA(port))
        return report(kVportUnsupported, "Ignored virtual HBA (" + base::to_text(port.port()) + ")!");
    const DumpKind kind = chip_of(port).reports.dump;
    if (kind == DumpKind::None) return report_unsupported_option(port, kHbaFeatureUnsupported);
    const int status = save_ports({&port}, kind != DumpKind::Fc, file);
    VTCXLogMessage(kDebug, "GetAdapterPortFirmwareDump: returned %d", status);
    return status;
}

int GetAdapterFirmwareDumpAll(SDMDevice& port, const std::string& file) {
    const DumpKind kind = chip_of(port).reports.dump;
    if (kind == DumpKind::None) return report_unsupported_option(port, kHbaFeatureUnsupported);
    const int status = save_ports(ports_of_board(&port), kind == DumpKind::Mini, file);
    VTCXLogMessage(kDebug, "GetAdapterFirmwareDumpAll: returned %d", status);
    return status;
}

int ForceAdapterFirmwareDump() {
    report(kOptionDisabled, "Option is not available with this version.");
    return 0;
}
