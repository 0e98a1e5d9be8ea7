// The host, its drivers, and what goes straight to the FC library.
#include "hbacli/host.h"

#include "base/guard.h"
#include "base/host.h"
#include "base/outside/sdm.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/writing.h"

int GetHostInfo(char* name, char* type, char* version, int size) {
    const HostIdentity& host = OSSGetHostIdentity();
    for (auto [out, text] : {std::pair(name, &host.name), {type, &host.type}, {version, &host.version}})
        if (out && size > 0) std::snprintf(out, static_cast<std::size_t>(size), "%s", text->c_str());
    return 0;
}

int CoreIsOnlineFlashUpdateSupportedSDMAPI() {
    char version[128] = {};
    u32 status = SDGetVersion(version, sizeof version - 1);
    if (!*version) {
        VTCXLogMessage(kDebug, "CoreIsOnlineFlashUpdateSupportedSDMAPI: SDGetVersion failed status = %x\n",
                       status);
        return 0;
    }
    // A letter, major and minor. Both must be high enough: 7.02 is not.
    int major = 0, minor = 0;
    std::sscanf(version + 1, "%d.%d", &major, &minor);
    if (major >= 6 && minor >= 4) {
        VTCXLogMessage(kDebug,
                       "SecuredFlashUpdateEndProcess: SDOnlineActivateFlashUpdate SDMAPI supported!\n");
        return 1;
    }
    VTCXLogMessage(
        kDebug,
        "SecuredFlashUpdateEndProcess: SDOnlineActivateFlashUpdate SDMAPI not supported! versionMajor "
        "= %d versionMinor = %d  versionBuild = %d \n",
        major, minor, 0);
    return 0;
}

int CoreFOStartStatistics() { return CoreFOSetParameters(0); }

int isStorPortDriverSpecificHBA() { return -1; }
int GetHBADriverType() { return -1; }
int DetectMiniPortDriverType() { return -1; }
int DetectMiniPortDriverTypeForSingleAdapter() { return -1; }
int isSolarisVKADriverWithNPIV() { return 0; }
int DetectSolarisVKADriverWithNPIV() { return 0; }

int OSSPostInitializeDevices() { return 0; }
void OSSInitCorePollingLoop() {}
int OSSInnerCorePollingLoop() { return 0; }
int OSSOuterCorePollingLoop() { return 0; }
int OSSPostCorePollingLoop() { return 0; }
int OSSGenerateHostNotificationAlarm() { return 0; }
int OSSRebootHost() { return -1; }

u32 CoreGetElsEchoPath(u32 handle, u16 port, u32 a, u32 b, u32 c, u32 d, u32* response_size) {
    u32 status = SDSendElsEcho(handle, port, a, b, c, d, response_size);
    if (status)
        VTCXLogMessage(kDebug, "CoreGetElsEchoPath:  Error Status %08X\n", status);
    else
        VTCXLogMessage(kDebug, "CoreGetElsEchoPath:  (*pRespDataSize) %u\n", *response_size);
    return status;
}

u32 CoreHandleVersionInI2cVpdOverAll(u32 handle, int type, const char* version, const char* date) {
    return CoreUpdateVersionInI2cVpdOverAll(handle, 0, version, date, type);
}

static u32 write_version_note(u32 handle, u16 port, const char* version, const char* date) {
    const WritingAdapter writing;
    char note[36] = {};
    std::snprintf(note, sizeof note, "V:%s,D:%s,A:Y,T:M", version, date);
    u16 result = 0;
    u32 status = SDWriteSFPData(handle, port, 160, note, sizeof note, 1030, 4096, &result);
    VTCXLogMessage(kDebug, "SDWriteSFPData: update i2c Over ALL flashVersion retStatus = %x\n", status);
    if (status) return status;

    // Bit 4 of the status register goes off for a second.
    constexpr u16 kRegister = 224, kOption = 4097;
    u8 value = 0;
    status = SDReadSFPData(handle, port, kRegister, &value, 1, 0, kOption, &result);
    VTCXLogMessage(kDebug, "SDReadSFPData: Read the status register:  0x%x retStatus = 0x%x\n", value,
                   status);
    if (status) return status;
    value &= 0xEF;
    status = SDWriteSFPData(handle, port, kRegister, &value, 1, 1, kOption, &result);
    VTCXLogMessage(kDebug, "SDWriteSFPData: Write the status register 0x%x retStatus = 0x%x\n", value,
                   status);
    base::host::wait(std::chrono::seconds(1));
    value |= 0x10;
    status = SDWriteSFPData(handle, port, kRegister, &value, 1, 1, kOption, &result);
    VTCXLogMessage(kDebug, "SDWriteSFPData: Write the status register 0x%x Final retStatus = 0x%x\n", value,
                   status);
    return status;
}

u32 CoreUpdateVersionInI2cVpdOverAll(u32 handle, u16 port, const char* version, const char* date, int type) {
    if (type != 20 || !version || !*version) return 0;
    return base::guarded(u32{SDM_DRIVER_MEMORY},
                         [&] { return write_version_note(handle, port, version, date); });
}
