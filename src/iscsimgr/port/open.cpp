/*
 * Opens a port by the low-level library or, when that does not have it, by the driver's device
 * node, and makes its slot ready for use. open_port opens by a route, has the model admitted,
 * completes the slot and marks it open as the last step; if it ends earlier, an Attempt closes
 * what was opened. set_up_once has to come first, or the library's route stays shut. check_owner
 * ties a slot to a MAC address, so that a replaced port is not served under the old handle.
 */
#include "iscsimgr/port/open.h"

#include <fcntl.h>

#include <cerrno>
#include <utility>

#include "base/guard.h"
#include "base/host.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/address_block.h"
#include "iscsimgr/port/chip.h"
#include "iscsimgr/port/discovery.h"
#include "iscsimgr/port/portal.h"
#include "iscsimgr/route/route.h"
#include "iscsimgr/route/tdr_library.h"

namespace iscsi {

namespace {
// Starts as "disabled", so open_by_library leaves the port to the driver as long as the library
// has not been started.
Status g_RC_IFTDRInit = ISCSI_FEATURE_DISABLED;

void start_low_level_library() {
    TdrInitRecord record{};
    g_RC_IFTDRInit = tdr::initialise(record);
    if (g_RC_IFTDRInit != ISCSI_OK) {
        TRACE(kDetails, "IFTDRInit() returned failed status = 0x%x\n", g_RC_IFTDRInit);
        return;
    }
    char version[50] = {};
    tdr::GetVersion(version, sizeof version);
    TRACE(kDetails, "TDRAPI Library Version=%.50s\n", version);
}

// A slot that is of no use any more is free for a scan to fill.
void give_up(Slot& port) {
    // Clearing the slot drops its descriptor too, so that must be closed or taken out before.
    // Forgetting the scan lets the next OSD_LoadLib look again, even within its five seconds.
    port = {};
    forget_scan();
}

// Nothing when the library does not have the port: then the driver is asked.
std::optional<Status> open_by_library(u32 instance, Slot*& opened) {
    if (g_RC_IFTDRInit != ISCSI_OK || !feature1(ISCSI_FEATURE1_LOW_LEVEL)) {
        TRACE(kDetails,
              "SDOpenDeviceiSCSI()-TDRAPI Mode Disabled: RC_TDRInit=0x%x, ISDApiFeatures.bitmask1=0x%x, \n",
              g_RC_IFTDRInit, g_ISDApiFeatures.FeatureMask1.load());
        return std::nullopt;
    }
    u32 handle = 0;
    TdrDeviceInfo info{};
    if (Status status = tdr::OpenDeviceiSCSI(instance, &handle, &info)) {
        TRACE(kDetails, "SDOpenDeviceiSCSI() Before the OSD_OpenDevice Call with test on ret: ret=0x%x\n",
              status);
        return std::nullopt;
    }
    // The handle doubles as the slot's index, so a larger one has no slot. It is closed right here
    // because Attempt has not been given a slot to close. The driver is not tried after this.
    if (handle >= kPorts) {
        tdr::CloseDeviceiSCSI(handle);
        return ISCSI_INVALID_HANDLE;
    }

    // `opened` is set ahead of the checks below, so that Attempt can close the handle when one of
    // them fails.
    Slot& port = *(opened = slot_at(handle));
    const base::Mac mac(info.mac);
    // A descriptor left from the driver's route is closed while the slot is still marked for that
    // route; after isTDRAPIMode is set, close_port would turn to the library instead.
    if (port.handle != 0) close_port(port);
    if (port.mac_addr != mac) port = {};  // nothing of another adapter stays, least of all its flash layout
    port.isTDRAPIMode = true;
    port.TDRHandle = handle;
    port.drvr_inst = info.instance;
    port.stale = info.stale;
    port.DriverVersion = static_cast<i32>(info.driver_version);
    // A missing MAC address is refused like an unknown model, because the address is what a slot
    // is recognised by.
    if (const Status status = cvutil_GetHbaModel(port); status != ISCSI_OK || mac.empty())
        return FAIL(ISCSI_INCOMPATIBLE, kDetails,
                    "SDOpenDeviceiSCSI Exit - Failed TDRAPI Device Discovery Model_RC=0x%x, testMAC=0x%x,\n",
                    status, !mac.empty());
    port.model = base::field_text(info.model);
    port.mac_addr = mac;
    port.SerialNum = base::field_text(info.serial);
    port.phys_path = base::field_text(info.path);
    if (info.os_name[0]) port.OSDeviceName = base::field_text(info.os_name);
    return ISCSI_OK;
}

Status OSD_OpenDevice(u32 instance, Slot*& opened) {
    TRACE(kDetails, "Enter: OSD_OpenDevice, dwInstance=%d\n", instance);
    if (instance >= kPorts) return ISCSI_DEVICE_NOT_FOUND;
    Slot& port = *slot_at(instance);
    if (port.isTDRAPIMode && port.is_open) return ISCSI_BUSY;  // by the other route, and in use
    // A closed slot left over from the library's route is emptied, so that the scan in OSD_LoadLib
    // can fill it for the driver.
    if (port.isTDRAPIMode) give_up(port);
    if (OSD_LoadLib() != ISCSI_OK) return ISCSI_FAILED;
    // The scan fills in the path; a slot still without one has no port.
    if (port.phys_path.empty()) return ISCSI_DEVICE_NOT_FOUND;

    // A descriptor that the slot already has is used again.
    if (port.handle == 0) {
        const int descriptor = base::host::open_node(port.phys_path, O_RDWR);
        // open() can return 0 when standard input is closed. In a slot that would read as "not
        // open", so it is given back and reported as EBADF. A negative result returns errno.
        if (descriptor == 0) base::host::close_node(descriptor);  // 0 stands for "none"
        if (descriptor < 1) return descriptor == 0 ? EBADF : static_cast<Status>(errno);
        port.handle = descriptor;
    }
    // The returns above leave Attempt without a slot, as they leave nothing to close. From here on
    // a failure closes the descriptor.
    opened = &port;
    // A failed reading is tolerated if the slot has an address. If another port has taken the
    // place, check_owner has just set drvr_inst to kNoInstance, so the next line must come after
    // it.
    const bool is_known = check_owner(port) == ISCSI_OK || !port.mac_addr.empty();
    if (!is_known || port.drvr_inst == kNoInstance) return ISCSI_DEVICE_NOT_FOUND;
    if (const Status status = cvutil_GetHbaModel(port))
        return FAIL(ISCSI_INCOMPATIBLE, kDetails,
                    "SDOpenDeviceiSCSI - ****SDOpenDeviceiSCSI()-Unix Discovered Model=0x%x, RC=0x%x\n",
                    port.hbaModel.get(), status);

    learn_names(port);
    TRACE(kDetails, "Exit: OSD_OpenDevice, dwInstance=%d\n", instance);
    return ISCSI_OK;
}

Status admit(const Slot& port) {
    const u32 model = port.hbaModel;
    const bool is_76xx = is_first_generation(model);
    // Both bars depend on feature bits. A first-generation card is barred on the library's route
    // alone: the same card opened through the driver passes. Generation 0 means that the model is
    // not in the traits.
    const bool barred_9520 = model == ISCSI_MODEL_9520 && !feature2(ISCSI_FEATURE2_ADMIT_9520);
    const bool barred_76xx = is_76xx && port.isTDRAPIMode && !feature1(ISCSI_FEATURE1_LOW_LEVEL_76XX);
    const bool unknown = traits_of(model).generation == 0;
    TRACE(kDetails,
          "SDOpenDeviceiSCSI - is7xxxModel=%d, isDisabledBreska=%d, isDisabled7xxxTDRAPI=%d, "
          "isNonValidLowerModelNum=%d\n",
          is_76xx, barred_9520, barred_76xx, unknown);
    if (!barred_9520 && !barred_76xx && !unknown) return ISCSI_OK;
    return FAIL(ISCSI_INCOMPATIBLE, kDetails,
                "SDOpenDeviceiSCSI - ****SDOpenDeviceiSCSI()-Either bad model or Feature set to Disable HBA "
                "Model=0x%x, instance=%d\n",
                model, port.device());
}

void complete_slot(Slot& port, u32 instance) {
    // What an earlier open found out is dropped before learn_address_block runs. If
    // acbNotSupported has no value afterwards, the trace shows ISCSI_MINUS_ONE.
    port.iSNS_V2_Supported = -1;
    port.acbNotSupported.reset();
    learn_address_block(port);
    TRACE(kDetails, "SDOpenDeviceiSCSI - isACBNotSupported=%d\n",
          port.acbNotSupported.value_or(ISCSI_MINUS_ONE));
    learn_long_serial_number(port);

    // The table sizes follow from the model alone, which both ways of opening have set through
    // cvutil_GetHbaModel.
    const ModelTraits traits = traits_of(port.hbaModel);
    port.maxFlashDDBs = traits.flash_entries;
    port.maxRamDDBs = traits.ram_entries;
    port.maxCHAPEntries = traits.chap_entries;
    TRACE(kDetails,
          "SDOpenDeviceiSCSI - instance=%d, Handle=%d, MaxFlashDDB=%d, MaxRamDDBs=%d, MaxCHAPEntries=%d\n",
          instance, port.device(), traits.flash_entries, traits.ram_entries, traits.chap_entries);

    TRACE(kDetails, "SDOpenDeviceiSCSI(), dwInstance=%x, DeviceHandle=%x, Ret=0x%x\n", instance,
          port.device(), 0);
    TRACE(kDetails, "   *** OSDevName=%s, MAC_ADDR=%s, SN=%s, Model=%s, HBAModel=0x%x, DriverVersion=%d\n",
          port.OSDeviceName.c_str(), base::hex_pairs(port.mac_addr.bytes, ":").c_str(),
          port.SerialNum.c_str(), port.model.c_str(), traits.code, port.DriverVersion);
    TRACE(kDetails, "   *** physPath=%s, unixInternalHandle=%d\n", port.phys_path.c_str(), port.handle);
    TRACE(kDetails, "   *** driver_inst=%d, maxFlashDDB=%d, maxRamDDBs=%d, maxCHAPEntries=%d\n",
          port.drvr_inst, traits.flash_entries, traits.ram_entries, traits.chap_entries);
    log_slot(port);
}

// Leaves nothing half open, also when an exception ends it.
struct Attempt {
    Slot* port = nullptr;
    // Runs when open_port ends. A slot that is not marked open by then belongs to a failed
    // attempt; a null pointer means that no slot was reached.
    ~Attempt() {
        if (!port || port->is_open) return;  // an earlier opener has the same handle, and keeps it
        // An exception must not leave a destructor: during unwinding it would end the process.
        base::guarded([&] {
            close_port(*port);
            // A slot of the library's route is emptied, which lets a scan use it for the driver.
            // One of the driver's route keeps what the scan found.
            if (port->isTDRAPIMode) give_up(*port);
        });
    }
};
}  // namespace

void set_up_once() {
    static bool done = false;
    // `done` is set before anything is tried, so there is one chance per process: neither a failed
    // start nor a feature bit that was off is looked at again.
    if (!std::exchange(done, true) && feature1(ISCSI_FEATURE1_LOW_LEVEL)) start_low_level_library();
}

Status open_port(u32 instance, u32& handle) {
    Attempt attempt;
    // A reference to the Attempt's own pointer: the slot that the open functions store here is the
    // one that gets cleaned up.
    Slot*& port = attempt.port;
    const auto by_library = open_by_library(instance, port);
    // A result from the library is final even when it is a failure; the driver is asked just when
    // there is none.
    Status status = by_library ? *by_library : OSD_OpenDevice(instance, port);
    if (status == ISCSI_OK) status = admit(*port);
    if (status != ISCSI_OK)
        return FAIL(status, kDetails, "SDOpenDeviceiSCSI() failed, ret=0x%x (%s)\n", status,
                    status_text(status));
    complete_slot(*port, instance);
    port->is_open = true;
    handle = port->device();
    return ISCSI_OK;
}

Status check_owner(Slot& port) {
    base::Mac present;
    const Status status = read_address(port, present);
    if (status == ISCSI_LOW_LEVEL_NOT_SUPPORTED) return ISCSI_OK;  // nobody can tell
    // A successful call can still bring an empty address, which says nothing about who is there.
    const bool has_told = status == ISCSI_OK && !present.empty();
    if (!has_told && port.drvr_inst == kNoInstance) return ISCSI_INVALID_HANDLE;  // last time it was another
    if (status != ISCSI_OK) return status;
    if (present.empty()) return ISCSI_OK;  // a lost configuration, which the host may be about to bring back
    if (port.mac_addr.empty()) port.mac_addr = present;
    if (port.mac_addr == present) return ISCSI_OK;
    // The mark outlasts this call: OSD_OpenDevice refuses the slot, later checks fail until an
    // address can be read, and close_port empties it.
    port.drvr_inst = kNoInstance;  // it is the other port's
    forget_scan();
    return FAIL(ISCSI_INVALID_HANDLE, kErrors,
                "Port %s has gone, and %s has come in its place: open it anew.\n",
                base::to_text(port.mac_addr).c_str(), base::to_text(present).c_str());
}

Status close_port(Slot& port) {
    port.is_open = false;
    return by_route(
        port,
        [&] {
            // The descriptor is taken out first because give_up clears the slot. give_up in turn
            // comes before the close, so that nothing runs between a failing close and the reading
            // of errno.
            const int descriptor = std::exchange(port.handle, 0);
            if (port.drvr_inst == kNoInstance) give_up(port);
            if (base::host::close_node(descriptor) == 0) return ISCSI_OK;
            return FAIL(errno, kDetails, "Error: SDCloseDeviceiSCSI, errno = %d\n", errno);
        },
        [&] {
            const Status status = tdr::CloseDeviceiSCSI(port);
            if (status == ISCSI_OK) return ISCSI_OK;
            // The library's own code appears just in the log; callers get ISCSI_FAILED.
            return FAIL(ISCSI_FAILED, kDetails,
                        "Error: SDCloseDeviceiSCSI.TDRCloseDeviceiSCSI(), err = 0x%x\n", status);
        });
}

}  // namespace iscsi
