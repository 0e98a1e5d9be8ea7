/*
 * Gathers names and versions of the host, the agent and the libraries into one record, and answers
 * questions about the host type by looking for a piece of text in it. The failover driver's
 * version and capabilities are read through the first listed port, so with an empty device list
 * those fields keep what the record held before.
 */
#include "core/model/host_info.h"

#include "base/outside/sdm.h"
#include "core/board/device.h"
#include "core/driver/failover.h"
#include "core/runtime/os.h"

int GetHostInformation(HostInformation& record) {
    const HostIdentity& host = OSSGetHostIdentity();
    record.HostName = host.name.substr(0, 63);
    record.HostType = host.type.substr(0, 63);
    record.HostVersion = host.version.substr(0, 63);
    record.AgentVersion = host.agent_version;
    char text[64] = {};
    SDGetVersion(text, sizeof text);
    // Guarantees an end to the text even if the library fills the whole buffer.
    text[sizeof text - 1] = '\0';
    record.SdmApiVersion = text;
    char version[64] = {};
    ISDFoGetApiVersion(version, sizeof version);
    record.FoApiVersion = version;
    if (!GetDeviceList().empty()) {
        u32 handle = GetDeviceList()[0]->DeviceHandle;
        FODRIVERVERSION driver{};
        ISDFoGetFoCapability(handle, &record.FoApiCapabilities);
        ISDFoGetFoDriverVersion(handle, &driver);
        record.FoDriverVersion = base::field_text(driver.VersionStr);
    }
    record.bViewVyPortName = true;
    return 0;
}

bool isHostSystemType(const std::string& part) {
    const std::string& type = OSSGetHostIdentity().type;
    return type.find(part) != type.npos;
}
bool CoreIsHostSystemEFISupportedType() {
    return isHostSystemType("IA64") || isHostSystemType("ia64") || isHostSystemType("Mac OS X i386");
}
