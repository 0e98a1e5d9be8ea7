#include "port/bridge/access.h"

#include "base/cli_status.h"
#include "base/host.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"

namespace {

// `failure` takes the library's status and its text.
VestraStatusRecord send(const SDMDevice& port, VestraRequestType type, SD_VESTRA_MGT& request, int status,
                        const char* failure) {
    const u32 answer = SDVestraMgt(port.DeviceHandle, type, &request);
    if (answer == SDM_OK) return {};
    const std::string message = base::format(failure, answer, SDGetErrorString(answer));
    VTCXLogMessage(kDebug, "%s", message.c_str());
    return {status, message};
}

u16 link_bits(const SDMDevice& port) {
    DEVICEPORTPROPERTY property{};
    return SDGetHbaDevicePortProperty(port.DeviceHandle, 0, &property) == SDM_OK ? property.LinkState3 : 0;
}

VestraReply VestraManage(const SDMDevice& port, VestraOperation operation, u32 first, u32 second,
                         std::vector<u8> data) {
    CoreLockGuard lock;
    if (data.size() > kVestraLargestTransfer) data.resize(kVestraLargestTransfer);
    SD_VESTRA_MGT request = {{operation, 0, {first, second, 0}, static_cast<u32>(data.size()), data.data()}};
    const auto result =
        send(port, kVestraManage, request, kEngineRequestFailed, "Command failed (0x%x) - %s");
    const std::size_t returned = request.VestraManageInfo.TotalByteCount;
    data.resize(result.Status ? 0 : std::min(returned, data.size()));
    return {result, std::move(data)};
}

}  // namespace

VestraStatusRecord ResetVestraASIC(const SDMDevice& port) {
    CoreLockGuard lock;
    SD_VESTRA_MGT request{};
    return send(port, kVestraReset, request, kEngineResetFailed,
                "resetvestra: Unable to reset Vestra (0x%x) - %s!");
}

VestraVersion GetVestraFWVersion(const SDMDevice& port) {
    CoreLockGuard lock;
    SD_VESTRA_MGT request{};
    VestraVersion version = {send(port, kVestraVersion, request, kEngineVersionFailed,
                                  "GetVestraFWVersion: Unable to get FW Version (0x%x) - %s")};
    if (version.Status) return version;
    const u16 link = link_bits(port);
    version.GoldenImage = link & kVestraLoggedIn && link & kVestraGolden;
    version.FwVersion = request.VestraGetFwVer.FwVersion;
    return version;
}

VestraStatusRecord UpdateVestraFirmware(const SDMDevice& port, base::Bytes image) {
    constexpr u16 kUpdateFlags = 2;
    constexpr int kAttempts = 20;
    CoreLockGuard lock;
    SD_VESTRA_MGT request{};
    request.VestraUpdateFw = {kUpdateFlags, 0, static_cast<u32>(image.size()), image.data()};
    const auto result = send(port, kVestraUpdate, request, kEngineUpdateFailed,
                             "UpdateVestraFW: Unable to update Vestra Firmware (0x%x) - %s");
    // The engine has the image now; that it never says so is no failure.
    for (int attempt = 1; !result.Status && attempt <= kAttempts && !(link_bits(port) & kVestraGolden);
         attempt++) {
        VTCXLogMessage(kDebug, "UpdateVestraFW: Waiting for the engine, attempt %d, state 0", attempt);
        base::host::wait(std::chrono::seconds(1));
    }
    return result;
}

VestraReply read_engine_memory(const SDMDevice& port, u32 address, u32 size) {
    return VestraManage(port, kVestraRead, address, 0,
                        std::vector<u8>(std::min(size, kVestraLargestTransfer)));
}

VestraReply write_engine_memory(const SDMDevice& port, u32 address, base::Bytes data) {
    return VestraManage(port, kVestraWrite, address, 0, {data.begin(), data.end()});
}

VestraReply engine_information(const SDMDevice& port, VestraInfo type, u32 context) {
    return VestraManage(port, kVestraGetInfo, type, context, std::vector<u8>(kVestraLargestTransfer));
}

VestraStatusRecord VestraManage_V2(const SDMDevice& port, const std::vector<VestraConfig>& requests) {
    CoreLockGuard lock;
    bool failed = false;
    for (const auto& [id, first, second] : requests) {
        SD_VESTRA_MGT request = {{kVestraSetConfig, 0, {id, first, second}, 0, nullptr}};
        failed |= send(port, kVestraManage, request, kEngineRequestFailed,
                       "VestraManage_V2: call failed (0x%x) - %s")
                      .Status != 0;
    }
    if (!failed) return {};
    constexpr char kMessage[] = "VestraManage_V2: One or multiple parameters failed to be updated!";
    VTCXLogMessage(kDebug, kMessage);
    return {kEngineRequestFailed, kMessage};
}

int GetLinuxXGMACStats(const SDMDevice& port, std::vector<u8>& counters) {
    VestraReply reply = engine_information(port, kVestraPortCounters, 0);
    counters = std::move(reply.Data);
    return reply.Status ? kEngineXgmacFailed : kSuccess;
}
