#include "fc/bridge/memory.h"

#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/writing.h"
#include "fc/bridge/engine.h"
#include "hbacli/numbers.h"
#include "port/bridge/access.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

int tell(const SDMDevice& port, const VestraReply& reply, const char* done, int failed) {
    if (reply.Status)
        return report_about_engine(
            failed,
            base::format("Command failed with error 0x%x (%s) on", reply.Status, reply.Message.c_str()),
            port);
    if (!command.xml()) HexDump(reply.Data.data(), static_cast<int>(reply.Data.size()));
    return report(kSuccess,
                  base::format("Vestra %s memory completed (HBA Instance %d)", done, port.DeviceNumber));
}

}  // namespace

int VestraReadMemory(const SDMDevice& port, u32 address, u32 size, EngineMemory& kept) {
    const VestraReply reply = read_engine_memory(port, address, size);
    kept = {address, reply.Data};
    return tell(port, reply, "read", kEngineMemoryReadFailed);
}

int ModifyVestraMemoryBuf(EngineMemory& kept, u32 value, u32 offset) {
    if (offset >= kept.bytes.size())
        return report(kEngineOffsetInvalid,
                      base::format("Offset is out of range (offset=0x%x, buffer size=0x%zx)", offset,
                                   kept.bytes.size()));
    kept.bytes[offset] = static_cast<u8>(value);
    return kSuccess;
}

int VestraWriteMemory(const SDMDevice& port, const EngineMemory& kept) {
    const WritingAdapter writing;
    const VestraReply reply = write_engine_memory(port, kept.address, kept.bytes);
    if (!reply.Status && reply.Data.size() < kept.bytes.size())
        return report_about_engine(kEngineMemoryWriteFailed, "Failed to run diagnostics write memory on",
                                   port);
    return tell(port, reply, "write", kEngineMemoryWriteFailed);
}

int VestraWriteMemoryCmdLine(const SDMDevice& port, const UserConfig& settings, bool modify) {
    WritingAdapter from_the_read_on;
    XmlDocument document;
    EngineMemory kept;
    if (const int status = VestraReadMemory(port, settings.address, settings.size, kept)) return status;
    if (const int status = modify ? ModifyVestraMemoryBuf(kept, settings.value, settings.offset) : kSuccess)
        return status;
    return VestraWriteMemory(port, kept);
}
