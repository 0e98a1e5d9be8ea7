// Loading the library and letting it go.
#include "nicmgr/backend/npar_call.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/fc_library.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/property_file.h"
#include "nicmgr/ground/state.h"

namespace {
constexpr std::string_view NicMgrVersion = "02.00.25";

base::Renewed<std::recursive_mutex> cvStaticLock;

// One function stays open while the library is loaded, so that the FC library keeps what it knows of the
// host.
SharedFcDevice gStoredHandle;

void load() {
    gLibLoaded = true;
    create_npar_mutex();
    nic::InterfaceList functions;
    gNPAREnabled = !get_management_functions(functions) && !functions.empty();
    cnaInitDemo();
    sdOpenCVSDMLibrary();
    for (u32 instance = 0, count = fc_instance_count(); instance < count && !gStoredHandle; ++instance)
        open_fc_device(instance, gStoredHandle);
}
}  // namespace

CNA_STATUS cnaLoadLibrary() {
    LOG_DEBUG("cnaLoadLibrary()");
    return exported([] {
        if (std::scoped_lock lock(cvStaticLock); gLibLoaded) return CNA_STATUS_OK;
        const NparLock turn;  // which loading asks for, and others may have while they load the library, too
        std::scoped_lock lock(cvStaticLock);
        if (!gLibLoaded) load();
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaFreeLibrary() {
    return exported([] {
        std::scoped_lock lock(cvStaticLock);
        nic::cv_module_cleanup();
        gLibLoaded = false;
        gStoredHandle.reset();
        sdCloseCVSDMLibrary();
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetVersion(char* version, CNA_UINT32 size) {
    return version && size > 0 ? hand_out_text(NicMgrVersion, version, size) : CNA_STATUS_BAD_PARAMETER;
}

CNA_STATUS cnaCVToolsGetAPIFeatures(CNA_CVTOOLS_API_FEATURES* mask) {
    Profile profile(__func__);
    if (mask) mask->bitmask1 = nic::cv_nic_get_api_features();
    return profile.leave(mask ? CNA_STATUS_OK : CNA_STATUS_BAD_PARAMETER);
}

CNA_STATUS cnaCVToolsSetAPIFeatures(CNA_CVTOOLS_API_FEATURES mask) {
    Profile profile(__func__);
    nic::cv_nic_set_api_features(mask.bitmask1);
    return profile.leave(CNA_STATUS_OK);
}
