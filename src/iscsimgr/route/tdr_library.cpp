#include "iscsimgr/route/tdr_library.h"

#include <dlfcn.h>

#include "base/host.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/tdr_calls.h"

namespace iscsi::tdr {

namespace {
char g_ISCSIMGRInstallDirectory[256];

// Written at the first open, under the access lock, and only read from then on.
void* g_TDRLibHandle = nullptr;
std::array<void*, kEntryCount> g_TDRAPILIB_ptrs = {};
TdrFeatures g_TDRAPIFeatures = {};

// With a slash at its end, unless there is none.
std::string install_directory() {
    std::string directory = g_ISCSIMGRInstallDirectory;
    return directory.empty() || directory.ends_with('/') ? directory : directory + "/";
}

std::string GetLastErrorStr() {
    const char* reason = dlerror();
    return "Error Message Returned: " + std::string(reason ? reason : "").substr(0, 102);
}

void trace_api_features() {
    TRACE(kDetails, "ISDApiFeatures.bitmask1=0x%x, ISDApiFeatures.bitmask2=0x%x\n",
          g_ISDApiFeatures.FeatureMask1.load(), g_ISDApiFeatures.FeatureMask2.load());
}

void closeTDRAPILibrary() {
    if (g_TDRLibHandle) dlclose(g_TDRLibHandle);
    g_TDRLibHandle = nullptr;
    g_TDRAPILIB_ptrs = {};
}

// Never from the current directory: the process is root.
Status openTDRAPILibrary() {
    TRACE(kDetails, "Enter: openTDRAPILibrary() %s\n", XtdrApiRevision);
    trace_api_features();
    closeTDRAPILibrary();
    for (const std::string& directory : {install_directory(), std::string("/usr/lib/")}) {
        if (directory.empty() || g_TDRLibHandle) continue;
        g_TDRLibHandle = dlopen((directory + "libtdrapi.so").c_str(), RTLD_NOW);
        TRACE(kDetails, "openTDRAPILibrary: %slibtdrapi.so %s\n", directory.c_str(),
              g_TDRLibHandle ? "loaded" : "not loaded");
    }
    if (!g_TDRLibHandle)
        return FAIL(ISCSI_NOT_SUPPORTED, kErrors, "openTDRAPILibrary failed: %s\n",
                    GetLastErrorStr().c_str());

    for (std::size_t i = 0; i < kEntryCount; ++i) {
        g_TDRAPILIB_ptrs[i] = dlsym(g_TDRLibHandle, kEntries[i].name);
        if (!g_TDRAPILIB_ptrs[i])
            TRACE(kErrors, "openTDRAPILibrary dlsym-GetProcAddress( %s ) failed:  %s\n", kEntries[i].name,
                  GetLastErrorStr().c_str());
    }
    TRACE(kDetails, "Exit: openTDRAPILibrary() rc=0x%x\n", ISCSI_OK);
    return ISCSI_OK;
}
}  // namespace

void set_install_directory(std::string_view directory) {
    base::set_field(g_ISCSIMGRInstallDirectory, directory);
}

Status initialise(TdrInitRecord& record) {
    base::set_field(record.installDirectory, install_directory());
    TRACE(kDetails, "IFTDRInit() install directory: %s\n", record.installDirectory);
    Status status = openTDRAPILibrary();
    if (status == ISCSI_OK) status = Init(&record);
    g_TDRAPIFeatures = {};
    read_features(g_TDRAPIFeatures);  // what it leaves there counts, whatever its status
    return status;
}

Status clean_up(void* argument) {
    const bool reached = !is_masked(kEntries[kCleanUp].group) && entry_point(kCleanUp);
    const Status status = CleanUp(argument);
    if (reached) closeTDRAPILibrary();
    return status;
}

Status read_features(TdrFeatures& features) {
    if (Status status = GetAPIFeatures(&features.DriverFeatureMaskActive)) return status;
    TRACE(
        kDetails,
        "DriverFeatureMaskActive=%d, DriverSupported1=0x%x, DriverSupported2=0x%x, CommandedFeatures1=0x%x, "
        "CommandedFeatures2=0x%x\n",
        features.DriverFeatureMaskActive, features.DriverSupported1, features.DriverSupported2,
        features.CommandedFeatures1, features.CommandedFeatures2);
    if (feature1(ISCSI_FEATURE1_IGNORE_DRIVER_MASK)) {
        TRACE(kDetails,
              "IFTDRGetAPIFeatures()-FORCING DriverFeatureMaskActive to FALSE, flag "
              "ISCSIMGRAPI_FEATURE_M1_DISABLE_TDRAPI_DRIVER_FEATURE_MASK is set.\n");
        trace_api_features();
        features.DriverFeatureMaskActive = 0;
    }
    return ISCSI_OK;
}

void* entry_point(Number entry) { return g_TDRAPILIB_ptrs[entry]; }

bool is_masked(Group group) {
    return group != kAlways && g_TDRAPIFeatures.DriverFeatureMaskActive && !(supported_groups() & group);
}
u32 supported_groups() { return g_TDRAPIFeatures.DriverSupported1; }

}  // namespace iscsi::tdr
