#include "fc/info/firmware_dump.h"

#include "base/file.h"
#include "base/host.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"

std::string dump_copy_name() { return base::host::path("/tmp/dumpFile"); }

u32 CoreGetDumpDataSize(const SDMDevice* port, std::string& file, u32& size) {
    constexpr u32 kFailed = ~0u;
    if (!port) return kFailed;
    char buffer[260] = {};
    u32 reported = sizeof buffer - 1;
    u32 status = SDGetFwDump(port->DeviceHandle, 0, buffer, &reported);
    VTCXLogMessage(kDebug, "CoreGetDumpDataSize: BufferSize = %u, result = (0x%x) (%s)", reported, status,
                   SDGetErrorString(status));
    size = status == SDM_NO_DUMP ? ~0u : reported;
    if (status == SDM_DUMP_IN_FILE) {
        file = buffer;
        const auto extension = GetFileExtension(file);
        const auto dump = base::file::read(file);
        if (dump)
            file = base::file::write_temporary(dump_copy_name(), *dump, extension ? "." + *extension : "")
                       .value_or(file);
    }
    bool known = status == SDM_OK || status == SDM_BUFFER_TOO_SMALL || status == SDM_DUMP_IN_FILE ||
                 status == SDM_NO_DUMP;
    return known ? status : kFailed;
}

u32 CoreGetFirmwareDumpData(const SDMDevice* port, base::MutableBytes buffer) {
    std::fill(buffer.begin(), buffer.end(), u8{0});
    u32 size = static_cast<u32>(buffer.size());
    const u32 status = SDGetFwDump(port->DeviceHandle, 0, buffer.data(), &size);
    return status == SDM_OK && size < buffer.size() ? SDM_DATA_UNDERRUN : status;
}
