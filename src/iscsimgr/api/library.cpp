// Opening ports, the feature bits, and the small questions that need no adapter.
#include "iscsimgr/library.h"

#include <mutex>

#include "base/host.h"
#include "iscsimgr/api/frame.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/host_queries.h"
#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/record.h"
#include "iscsimgr/port/chip.h"
#include "iscsimgr/port/discovery.h"
#include "iscsimgr/port/open.h"
#include "iscsimgr/route/nvram.h"
#include "iscsimgr/route/tdr_calls.h"
#include "iscsimgr/route/tdr_library.h"

using namespace iscsi;

namespace {
Status null_input(const char* name) {
    return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "Exit: %s - INVALID PARAM, Null Input\n", name);
}

Status open_under_lock(u32 instance, u32* handle) {
    if (!CreateiscsiMgrAccessMutex()) return ISCSI_NO_LOCK;
    TRACE(kDetails, "SDOpenDeviceiSCSI - Entered\n");
    static std::once_flag checked;
    std::call_once(checked, OSD_InitialOSCheck, "cva7xxx");

    return with_access([&]() -> Status {
               set_up_once();
               if (!handle)
                   return FAIL(ISCSI_INVALID_PARAMETER, kDetails,
                               "SDOpenDeviceiSCSI Exit - Null Device Handle\n");
               const Status status = open_port(instance, *handle);
               TRACE(kDetails, " Exit SDOpenDeviceiSCSI(),  dwInstance=%d\n", instance);
               return status;
           })
        .value_or(ISCSI_NO_LOCK);
}
}  // namespace

u32 SDOpenDeviceiSCSI(u32 instance, u32* handle) {
    if (handle) *handle = 0;
    return unlocked([&] { return open_under_lock(instance, handle); });
}

u32 SDCloseDeviceiSCSI(u32 handle) { return call({__func__}, handle, close_port); }

const char* SDGetErrorStringiSCSI(u32 status) { return status_text(status); }

u32 SDGetVersioniSCSI(char* buffer, u32 length) {
    if (buffer) give_text(buffer, length, "00.06.03.30 CVSDM.DLL 06 IOCTL");
    return kLibraryVersion;
}

u32 SDGetHBAModel(u32 handle, u32* model) {
    TRACE(kDetails, "Enter: SDGetHBAModel\n");
    const Slot* port = slot_at(handle);
    const u32 known = port ? port->hbaModel.get() : kUnknownModel;
    if (known == kUnknownModel)
        return FAIL(ISCSI_INVALID_HANDLE, kChecks, "SDGetHBAModel: iscsiMgrAPI not initialized.\n");
    if (!model) return null_input(__func__);
    *model = known;
    TRACE(kDetails, "Exit: SDGetHBAModel (Board Base Type/Chip type: 0x%x\n", known);
    return ISCSI_OK;
}

u32 SDGetHBACount(u32 handle, u32* count) {
    if (count) *count = ISCSI_MINUS_ONE;
    return call({__func__, kExitRc, {count}}, handle, [&](Slot& port) { return count_ports(port, *count); });
}
u32 OSD_GetHBACount(u32 handle, u32* count) { return SDGetHBACount(handle, count); }

int cvutil_IsiSCSIGen2ChipSupported(u32 model) { return is_converged(model); }
int cvutil_IsiSCSIGen3ChipSupported(u32 model) { return is_third_generation(model); }
int cvutil_IsiSCSIGen4ChipSupported(u32 model) { return traits_of(model).generation >= 4; }

u32 cvutil_GetHbaType(u32 handle, u32* type) {
    return call({__func__, kExitRc, {type}}, handle, [&](Slot& port) { return get_type(port, *type); });
}

u32 SDISCSIMGRAPIInit(const TdrInitRecord* record) {
    TRACE(kDetails, "Enter: SDISCSIMGRAPIInit: \n");
    if (!record) return null_input(__func__);
    // A longer name may run on beyond the record's field.
    const char* text = reinterpret_cast<const char*>(record) + offsetof(TdrInitRecord, installDirectory);
    tdr::set_install_directory({text, strnlen(text, 255)});
    TRACE(kDetails, "Exit: SDISCSIMGRAPIInit: ret = %x\n", ISCSI_OK);
    return ISCSI_OK;
}

u32 SDIGetAPIFeatures(u32 masks[2]) {
    TRACE(kDetails, "Enter: SDTDRGetAPIFeatures\n");  // so it reads in all traces
    if (!masks) return null_input(__func__);
    masks[0] = g_ISDApiFeatures.FeatureMask1;
    masks[1] = g_ISDApiFeatures.FeatureMask2;
    TRACE(kDetails, "Exit: SDIGetAPIFeatures mask1=0x%x, mask2=0x%x\n", masks[0], masks[1]);
    return ISCSI_OK;
}

u32 SDISetAPIFeatures(const u32 masks[2]) {
    if (!masks) return null_input(__func__);
    TRACE(kDetails, "Exit: SDISetAPIFeatures mask1=0x%x, mask2=0x%x\n", masks[0], masks[1]);
    g_ISDApiFeatures.FeatureMask1 = masks[0];
    g_ISDApiFeatures.FeatureMask2 = masks[1];
    TRACE(kDetails, "Exit: SDISetAPIFeatures\n");
    return ISCSI_OK;
}

u32 SDTDRGetAPIFeatures(u32 features[5]) {
    TRACE(kDetails, "Enter: SDTDRGetAPIFeatures\n");
    if (!features) return null_input(__func__);
    TdrFeatures answer{};
    const Status status = unlocked([&] { return tdr::read_features(answer); });
    std::memcpy(features, &answer, sizeof answer);
    TRACE(kDetails, "Exit: SDTDRGetAPIFeatures supportedDriverMask1=0x%x, supportedDriverMask2=0x%x\n",
          answer.DriverSupported1, answer.DriverSupported2);
    return status;
}

u32 SDTDRSetAPIFeatures(const u32 features[5]) {
    if (!features) return null_input(__func__);
    TRACE(kDetails, "Enter: SDTDRSetAPIFeatures mask1=0x%x, mask2=0x%x\n", features[3], features[4]);
    const Status status = unlocked([&] { return tdr::SetAPIFeatures(features); });
    TRACE(kDetails, "Exit: SDTDRSetAPIFeatures\n");
    return status;
}

u32 SDGetiDeviceLimits(u32 handle, IscsiDeviceLimits* limits) {
    TRACE(kDetails, "SDGetiDeviceLimits - Entered\n");
    Status status = ISCSI_INVALID_PARAMETER;
    if (!limits) {
        TRACE(kChecks, "SDGetiDeviceLimits: Null Input Buffer\n");
    } else if (handle > kPorts) {
        TRACE(kChecks, "SDGetiDeviceLimits: NonValid Device Handle = 0x%x\n", handle);
    } else {
        Slot& port = *slot_at(handle);
        if (port.is_open && port.converged() && port.PhysPortCount < 0)
            call({__func__}, handle, learn_place_on_board);
        auto tell = [](const char* name, i32 value) {
            TRACE(kDetails, "SDGetiDeviceLimits-%s=%d\n", name, value);
            return static_cast<u32>(value);
        };
        limits->MaxFlashDDBsPerPort = tell("MaxFlashDDBsPerPort", port.maxFlashDDBs);
        limits->MaxRAMDDBsPerPort = tell("MaxRAMDDBsPerPort", port.maxRamDDBs);
        limits->MaxCHAPPerPort = tell("MaxCHAPPerPort", port.maxCHAPEntries);
        limits->NumIscsiPciFunctions = tell("NumIscsiPciFunctions", port.NumIscsiPciFuncs);
        limits->NumPhysPorts = tell("NumPhysPorts", port.PhysPortCount);
        status = ISCSI_OK;
    }
    TRACE(kDetails, "SDGetiDeviceLimits: rc=x0%x\n", status);
    return status;
}

i32 SDGetMaxDDBsCHAP(u32 handle, u32* maxRamDDBs, u32* maxFlashDDBs, u32* maxCHAPEntries, u32* reserved) {
    const Slot* port = slot_at(handle);
    if (!port) return ISCSI_INVALID_HANDLE;
    if (maxRamDDBs) *maxRamDDBs = port->maxRamDDBs;
    if (maxFlashDDBs) *maxFlashDDBs = port->maxFlashDDBs;
    if (maxCHAPEntries) *maxCHAPEntries = port->maxCHAPEntries;
    if (reserved) *reserved = 0;
    return ISCSI_OK;
}

u32 SDIsVMwareOS() { return g_IsVMwareOS; }
u32 SDSetIsVMwareOS(u32 flag) {
    g_IsVMwareOS = flag;
    return ISCSI_OK;
}

u32 SDGetVMWareOSDevName(u32 handle, char name[64]) {
    if (!g_IsVMwareOS) return ISCSI_OK;
    return call({__func__, kExitRc, {name}}, handle, [&](Slot& port) {
        std::string found;
        const Status status = OSD_GetVMWareOSDevName(port, found);
        give_text(name, found.size() + 1, found);
        return status;
    });
}

u32 SDGetSystemBootTime(FwBootTime* time) {
    return time ? unlocked([&] { return OSD_GetSystemBootTime(*time); }) : null_input(__func__);
}

i32 SDGetDriverVersionNoIoctl(char text[80]) {
    return base::guarded(-1, [&] {
        const auto version = text ? OSD_GetDriverVersionNoIoctl() : std::nullopt;
        if (version) give_text(text, version->size() + 1, *version);
        return version ? 0 : -1;
    });
}

i32 GetLocalTimeStrAndAbsTime(char* text, i32 length, i64* seconds) {
    base::guarded([&] {
        const std::time_t now = base::host::wall_clock();
        if (seconds) *seconds = now;
        if (text && length > 0) give_text(text, length, trace::local_time_text(now));
    });
    return 0;
}
