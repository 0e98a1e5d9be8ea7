// Updates of the network driver's adapters.
//
//                      VMkernel                 other hosts
//     R7               the ROM image flasher    the host's frflash
//     R7V              flash-update library     the host's cvflash
//     Orvell, Breska   flash-update library     flash-update library
#include <unistd.h>

#include "base/host.h"
#include "base/text.h"
#include "nicmgr/api/flash/library.h"
#include "nicmgr/api/flash/routes.h"
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/hostinfo/interfaces.h"
#include "nicmgr/romimage/flasher.h"
#include "nicmgr/settings.h"

namespace {
constexpr const char* kCall = "cnaFrLoadFlashImage";

struct Tool {
    const char *path, *family;
};
constexpr Tool kR7Tool = {"/usr/lib/vmware/bin/frflash", "R7"},
               kR7vTool = {"/usr/lib/vmware/bin/cvflash", "R7V"};

// The result is the tool's own.
CNA_STATUS run_tool(Tool tool, const std::string& ifname, ImageSource& image) {
    constexpr int kNotStarted = 127;
    constexpr std::size_t kLongestLine = 1024;
    if (::access(base::host::path(tool.path).c_str(), R_OK) != 0) {
        LOG_ERROR("%s Does not exist", tool.path);
        return CNA_STATUS_SYSTEM_CALL;
    }
    if (CNA_STATUS status = image.need_file()) return status;
    const auto [exit_code, output] =
        base::host::run({"/usr/lib/vmware/bin/vmkload_app", tool.path, ifname, image.path()});
    for (std::string_view line : base::lines(output, kLongestLine))
        LOG_DEBUG("%s", std::string(base::trim_end(line)).c_str());
    if (exit_code != kNotStarted) return static_cast<CNA_STATUS>(exit_code);
    LOG_ERROR("%s flashupdate popen failed %d", tool.family, CNA_STATUS_SYSTEM_CALL);
    return CNA_STATUS_SYSTEM_CALL;
}

CNA_STATUS write_r7(const std::string& ifname, ImageSource& image) {
    const int host = NicMgr_CheckESXType();
    if (host == CNA_ESX_OS_TYPE_COS) return run_tool(kR7Tool, ifname, image);
    if (host != CNA_ESX_OS_TYPE_VISOR) return CNA_STATUS_SYSTEM_CALL;
    LOG_DEBUG("cna_r7_flash_from_romimage() F/W file %s", image.path().c_str());
    const nic::FlasherStatus status =
        nic::cv_r7_flash_from_romimage(ifname, "nic", image.path(), image.read_bytes(), true, true);
    if (status) LOG_ERROR("cv_r7_flash_from_romimage  with error %d", status);
    return status;
}

CNA_STATUS write_with_library(const CacheCNAPort& cached, ImageSource& image, CNA_FLASH_PROGRESS progress) {
    const std::string& ifname = cached.WMI_GuidInstName;
    const CNA_ADAPTER_PROPERTIES& board = cached.CnaAdapterProperty;
    u32 revision = 0;  // stays so when it cannot be read
    nic::cv_get_chip_revision_bin(ifname, revision);
    if (CNA_STATUS status = image.need_bytes()) return status;
    const FlashLibrary library;
    return library_result(
        kCall, "cvfuUpdateFirmwareImage",
        cvfuUpdateFirmwareImage2(port_id(ifname), board.DeviceID, revision, board.SubSystemID,
                                 board.SubVendorID, board.Model, static_cast<int>(image.bytes().size()),
                                 image.bytes().data(), progress));
}

CNA_STATUS write_by_chip_and_host(const CacheCNAPort& cached, ImageSource& image,
                                  CNA_FLASH_PROGRESS progress) {
    u32 chip = 0;
    if (CV_STATUS status = nic::cv_get_chip_model(cached.WMI_GuidInstName, chip)) {
        LOG_ERROR("cnaFrLoadFlashImage(): cv_get_chip_model() failed with error %d", status);
        return cnaCVStatusToCNAStatus(status);
    }
    int host = NicMgr_CheckESXType();
    if (chip == kOrvellNic || chip == kBreskaNic) {
        LOG_DEBUG("Found 0x%X adapter  setting esx_type = NICMGR_ESX_OS_TYPE_VISOR", chip);
        host = CNA_ESX_OS_TYPE_VISOR;
    }
    if (host == CNA_ESX_OS_TYPE_COS) return run_tool(kR7vTool, cached.WMI_GuidInstName, image);
    return host == CNA_ESX_OS_TYPE_VISOR ? write_with_library(cached, image, progress)
                                         : CNA_STATUS_SYSTEM_CALL;
}

void set_quiescent(const std::string& ifname, bool on) {
    const char* change = on ? "Enable" : "Disable";
    if (CV_STATUS status = nic::cv_change_quiescent_mode(ifname, on))
        LOG_WARNING("cnaFrLoadFlashImage() %s Quiescent Mode failed with error [%u] - ignoring failure",
                    change, status);
    else
        LOG_INFO("cnaFrLoadFlashImage() %sd Quiescent Mode", change);
}

// The driver would take a firmware that stalls during the update for dead, and reset the chip.
CNA_STATUS pause_health_monitoring(CNA_HANDLE adapter, bool& paused) {
    OpenPort port;
    CNA_BOOLEAN enabled = CNA_FALSE;
    if (CNA_STATUS status = STEP(kCall, cnaOpenPortByAdapter, adapter, 0, &port.handle)) return status;
    // A driver without this setting answers "invalid handle", though the port has just been opened.
    if (CNA_STATUS status = STEP(kCall, cnaGetHealthMonitoringEnabled, port.handle, &enabled, true))
        return status == CNA_STATUS_INVALID_HANDLE ? CNA_STATUS_NOT_SUPPORTED : status;
    if (!enabled) {
        LOG_INFO("cnaFrLoadFlashImage(): Leave HealthMonitoring Disabled");
        return CNA_STATUS_OK;
    }
    if (CNA_STATUS status = STEP(kCall, cnaSetHealthMonitoringEnabled_V2, port.handle, false, true))
        return status;
    LOG_INFO("cnaFrLoadFlashImage(): cnaSetHealthMonitoringEnabled_V2(CNA_FALSE) success");
    paused = true;
    return CNA_STATUS_OK;
}

CNA_STATUS resume_health_monitoring(CNA_HANDLE adapter) {
    OpenPort port;
    if (CNA_STATUS status = STEP(kCall, cnaOpenPortByAdapter, adapter, 0, &port.handle)) return status;
    const CNA_STATUS status = cnaSetHealthMonitoringEnabled_V2(port.handle, true, true);
    if (status)
        LOG_ERROR("cnaFrLoadFlashImage(): cnaSetHealthMonitoringEnabled_V2(TRUE) failed with error %u:%s",
                  WITH_TEXT(status));
    return status;
}

void tell(const UpdateOptions& options, int stage) {
    if (options.progress) options.progress(stage);
}

CNA_STATUS read_back(CNA_HANDLE adapter, ImageSource& image, const UpdateOptions& options) {
    tell(options, CNA_FLASH_READING_BACK);
    CNA_STATUS status = image.need_bytes();
    if (!status)
        status =
            cnaPostValidateFlashImage(adapter, image.bytes().data(), static_cast<u32>(image.bytes().size()));
    if (status) LOG_ERROR("cnaFrLoadFlashImage(): PostValidate() failed with error %d", status);
    return status;
}

CNA_STATUS reset(CNA_HANDLE adapter, const UpdateOptions& options) {
    tell(options, CNA_FLASH_RESETTING);
    const CNA_STATUS status = cnaChipReset(adapter);
    if (status) LOG_ERROR("cnaFrLoadFlashImage(): Chip Reset failed with error %d", status);
    return status ? CNA_STATUS_CHIP_RESET : CNA_STATUS_OK;
}

// After a failure health monitoring stays off: a reset would start half an image.
CNA_STATUS update_r7v_generation(Adapter& adapter, const CacheCNAPort& cached, ImageSource& image,
                                 const UpdateOptions& options, const std::function<void()>& end_turn) {
    bool paused = false;
    CNA_STATUS result =
        options.pause_health_monitoring ? pause_health_monitoring(adapter.handle, paused) : CNA_STATUS_OK;
    if (result == CNA_STATUS_NOT_SUPPORTED) result = CNA_STATUS_OK;

    const CNA_STATUS written = with_interface(Use::Writes, adapter, [&] {
        if (CV_STATUS status = nic::check_nothing_waits(adapter.netCfgGuid))
            return driver_result("check_nothing_waits", adapter.netCfgGuid, status);
        set_quiescent(adapter.netCfgGuid, true);
        const CNA_STATUS status = write_by_chip_and_host(cached, image, options.progress);
        set_quiescent(adapter.netCfgGuid, false);
        return status;
    });
    if (written) result = written;
    if (!result && options.read_back) result = read_back(adapter.handle, image, options);
    if (!result && paused) result = resume_health_monitoring(adapter.handle);
    end_turn();
    if (!result && options.reset_chip) result = reset(adapter.handle, options);
    tell(options, CNA_FLASH_FINISHED);
    return result;
}
}  // namespace

CNA_STATUS cnaFrLoadFlashImage(Adapter& adapter, ImageSource& image, const UpdateOptions& options,
                               const std::function<void()>& end_turn) {
    AdapterClass kind;
    if (CNA_STATUS status = classify(adapter, kind)) return status;
    if (kind == AdapterClass::R7)
        LOG_DEBUG("Found  R7 adapter for flashing imagePath [%s]", image.path().c_str());
    else if (cnaIsR7VAdapter(adapter.handle) && NicMgr_CheckESXType() == CNA_ESX_OS_TYPE_COS)
        LOG_DEBUG("Found  R7V adapter for flashing in COS mode imagePath [%s]", image.path().c_str());
    else if (CNA_STATUS status = image.need_bytes())
        return status;

    CachedPort cached;
    if (CNA_STATUS status = cached_adapter(kCall, adapter, "load", cached)) return status;
    if (kind != AdapterClass::R7) return update_r7v_generation(adapter, *cached, image, options, end_turn);
    if (NicMgr_CheckESXType() == CNA_ESX_OS_TYPE_VISOR) image.need_bytes();  // the flasher tells of a failure
    return with_interface(Use::Writes, adapter, [&] { return write_r7(adapter.netCfgGuid, image); });
}
