/*
 * Serves three single readings of a port: the board temperature, the SerDes parameters and the
 * trace buffer. Each public function turns the outcome into a message through report() and returns
 * a status. The SerDes text has two ways out, XML and plain text, which share read_serdes. The
 * trace goes to a file instead of the screen, and the file is written only after the read has
 * succeeded.
 */
#include "fc/info/readings.h"

#include <cerrno>

#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "port/info/temperature.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

int report_temperature(const SDMDevice& port) {
    ThermalTemperatureInfo reading;
    const int status = GetAdapterAsicBoardTemperature(port, reading);
    // Both are reported as an unsupported feature, so the message does not tell a missing port
    // from a missing feature.
    if (status == kHbaNotFound || status == kHbaFeatureUnsupported)
        return report_unsupported_option(port, kHbaFeatureUnsupported);
    const std::string model = model_text(port);
    if (status == 0)
        return report(kSuccess, base::format("Current temperature of HBA instance %d (%s) is %d C",
                                             port.DeviceNumber, model.c_str(), reading.temperature));
    // Each pattern takes the instance number and then the model, since one format call below
    // serves them all.
    const char* pattern = "Unable to read current temperature of HBA instance %d (%s)!";
    if (status == kTemperatureMailboxFailed)
        pattern = "Unable to read current temperature (Fw mailbox failed) of HBA instance %d (%s)!";
    if (status == kTemperatureMailboxUnsupported)
        pattern = "Unable to read current temperature (Fw mailbox unsupported) of HBA instance %d (%s)!";
    return report(status, base::format(pattern, port.DeviceNumber, model.c_str()));
}

// Gives no value when the library call fails; the status goes to the log only, and the callers
// choose the message.
std::optional<std::string> read_serdes(const SDMDevice& port) {
    char text[256] = {};
    const u32 status = SDReadSerdesParams(port.DeviceHandle, text, sizeof text);
    if (status == SDM_OK) return base::field_text(text);
    VTCXLogMessage(kDebug, "DisplayAdapterSerdesParams: SDReadSerdesParams returned 0x%x (%s)", status,
                   SDGetErrorString(status));
    return std::nullopt;
}

int XML_EmitReadAdaptersSerdesParams(const SDMDevice& port) {
    XmlDocument document;
    const std::optional<std::string> text = read_serdes(port);
    if (!text) return report(kSerdesReadFailed, "Unable to read serdes parameter!");
    XmlElement element("Serdes");
    xml_line("\t\t<Read Params=\"%s\"/>", text->c_str());
    return 0;
}

int save_trace(const SDMDevice& port, const std::string& file) {
    const std::string board =
        base::format("HBA instance %d (%s)", port.DeviceNumber, model_text(port).c_str());
    // The buffer holds 262144 bytes, which is 256 KiB. Its size goes in through length, and the
    // same variable is then read as the number of bytes filled.
    std::vector<u8> trace(262'144);
    u32 length = static_cast<u32>(trace.size());
    const u32 status = SDGetTraceBuffer(port.DeviceHandle, trace.data(), &length);
    VTCXLogMessage(kDebug, "GetAdapterFCTrace: SDGetTraceBuffer returned 0x%x (%s)", status,
                   SDGetErrorString(status));
    // A length that gives no valid part of the buffer counts as a failed read, and the file is not
    // touched then.
    const auto filled = base::part(base::Bytes(trace), 0, length);
    if (status != SDM_OK || !filled)
        return report(kTraceReadFailed, "Unable to get FCE trace of " + board + " ");

    if (base::file::replace(file, *filled))
        return report(kSuccess, "FCE trace of " + board + " has been saved successfully as " + file);
    // errno has to be read right after the failed replace, before another call can change it. A
    // full disk, an exceeded quota, a file too large or an input/output error counts as a write
    // failure; other causes are reported as a file that could not be opened.
    if (errno == ENOSPC || errno == EDQUOT || errno == EFBIG || errno == EIO)
        return report(kFileWriteFailed, "Unable to write file '" + file + "'!");
    return report(kFileOpenFailed, "Unable to open file '" + file + "' for saving!");
}

}  // namespace

// The document tells only whether it could be read, as it always has.
int DisplayAdapterBoardTemperatureInfo(SDMDevice& port) {
    VTCXLogMessage(kDebug, "DisplayAdapterBoardTemperatureInfo: Enter");
    XmlDocument document;
    XmlPort element(&port);
    const int status = report_temperature(port);
    VTCXLogMessage(kDebug, "DisplayAdapterBoardTemperatureInfo: returns %d", status);
    return status;
}

int DisplayAdapterSerdesParams(SDMDevice& port) {
    if (command.xml()) return XML_EmitReadAdaptersSerdesParams(port);
    if (const std::optional<std::string> text = read_serdes(port)) return report(kSuccess, *text);
    return report(kSerdesReadFailed,
                  base::format("Unable to read serdes parameter of adapter instance %d (%s)",
                               port.DeviceNumber, model_text(port).c_str()));
}

int GetAdapterFCTrace(SDMDevice& port, const std::string& file) {
    const int status = save_trace(port, file);
    VTCXLogMessage(kDebug, "GetAdapterFCTrace: return %d", status);
    return status;
}
