// The exported calls about the host: IP data, drivers and their utilities, and what other platforms have.
#include <unistd.h>

#include "nicmgr/backend/port_cache.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/teams.h"

namespace {
constexpr std::size_t kLongestIfName = 15;

CNA_STATUS find_utility(const std::string& path) {
    for (const char* attempt : {"1st", "2nd"}) {
        LOG_DEBUG("testPath: %s", path.c_str());
        if (::access(path.c_str(), R_OK) == 0) return CNA_STATUS_OK;
        LOG_ERROR("getDriverUtilPath: %s attempt - unable to open driver I/F app:", attempt);
    }
    return CNA_STATUS_NOT_FOUND;
}

// In cache mode two utilities are looked for only until they have been found.
CNA_STATUS utility_path(const std::string& name, std::string& path) {
    static std::atomic<bool> has_cvnic, has_cvvt;
    std::atomic<bool>* found = name == "cvnic.exe" ? &has_cvnic : name == "cvvt.exe" ? &has_cvvt : nullptr;
    path = "\\" + name;  // both directories are empty on this platform, and the separator is another one's
    if (found && *found && cnaIsCacheDataMode()) return CNA_STATUS_OK;
    const CNA_STATUS status = find_utility(path);
    if (found && !status) *found = true;
    return status;
}
}  // namespace

CNA_STATUS cnaGetIPProperties(const char* ifName, CNA_IF_IP_PROPERTIES** properties) {
    return cnaGetIPPropertiesV2(ifName, properties, false);
}

CNA_STATUS cnaGetIPPropertiesV2(const char* ifName, CNA_IF_IP_PROPERTIES** properties, int forceNonCache) {
    Profile profile(__func__);
    if (!cleared(properties)) return profile.leave(CNA_STATUS_BAD_PARAMETER);
    return profile.leave(when_loaded(ifName, [&] {
        const std::string name(ifName, strnlen(ifName, kLongestIfName));
        IpData data;
        if (gDemoEnabled) {
            if (CNA_STATUS status = read_demo_ip_data(name, data)) return status;
        } else {
            const CachedPort record =
                cnaIsCacheDataMode() && !forceNonCache ? FindCacheCNAPortByIFGuid(name) : nullptr;
            data = record && record->ip_data ? *record->ip_data : read_ip_data(name);
        }
        *properties = data.hand_out();
        return CNA_STATUS_OK;
    }));
}

CNA_STATUS cnaGetVTDriverInfo(CNA_VTDRIVER_PROPERTIES* info, CNA_BOOLEAN) {
    return when_loaded(cleared(info), [] { return CNA_STATUS_OK; });
}

CNA_STATUS cnaGetCorvaneDrivers(CNA_CORVANE_DRIVERS* drivers, CNA_UINT32* size) {
    return profiled(__func__, [&] {
        if (!drivers || !size) return CNA_STATUS_BAD_PARAMETER;
        if (*size < sizeof *drivers) {
            *size = sizeof *drivers;
            return CNA_STATUS_BUFFER_TOO_SMALL;
        }
        constexpr CNA_CORVANE_DRIVERINFO kDrivers[] = {{CNA_DRIVER_NIC, "NIC DRIVER", " "},
                                                       {CNA_DRIVER_ISCSI, "ISCSI DRIVER", " "},
                                                       {CNA_DRIVER_FC, "FC DRIVER", " "}};
        std::memset(drivers, 0, *size);
        std::ranges::copy(kDrivers, drivers->drivers);
        drivers->driverCount = std::size(kDrivers);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetDriverUtilPath(const char* name, char* path, CNA_UINT32 size) {
    Profile profile(__func__);
    if (!name || !path) return profile.leave(CNA_STATUS_BAD_PARAMETER);
    return profile.leave(exported([&] {
        std::string found;
        if (CNA_STATUS status = utility_path(name, found)) return status;
        if (found.size() < size) return hand_out_text(found, path, size);
        LOG_ERROR("getDriverUtilPath: utilPath buffer too small, %d", size);
        return CNA_STATUS_BUFFER_TOO_SMALL;
    }));
}

CNA_STATUS cnaSaveConfigToFile(const char*) { return Profile(__func__).leave(CNA_STATUS_NOT_SUPPORTED); }
CNA_STATUS cnaRestoreConfigFromFile(const char*, void*) {
    return Profile(__func__).leave(CNA_STATUS_NOT_SUPPORTED);
}
CNA_STATUS cnaSetInterfaceIPSettings() { return CNA_STATUS_NOT_SUPPORTED; }
CNA_STATUS cnaGetHyperVStatus() { return CNA_STATUS_NOT_SUPPORTED; }
CNA_STATUS cnaGetIfPropertyList() { return CNA_STATUS_NOT_SUPPORTED; }
CNA_STATUS cnaGetDefaultIfPropertyList() { return CNA_STATUS_NOT_SUPPORTED; }
CNA_STATUS cnaSetIfPropertyList() { return CNA_STATUS_NOT_SUPPORTED; }
const char* cnaGetIfPropertyDescription() { return "Not Supported"; }
const char* cnaGetIfPropertyOptionDescription() { return "Not Supported"; }
