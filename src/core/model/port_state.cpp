/*
 * Turns a port's link properties into flags in DeviceStatus, and those flags into words. Both text
 * functions first run update_status(), one with properties fresh from the library, the other with
 * those in the record, then pass the state number to status_text(). The words take LinkState2 and
 * LinkState3 from the record in both cases. Asking for the text can change DeviceStatus.
 */
#include "core/model/port_state.h"

#include "core/board/board.h"
#include "core/model/version_gates.h"
#include "core/runtime/log.h"

namespace {
constexpr u32 kFecOff = 0x10000;
constexpr u16 kFecActive = 0x8000;  // in LinkState3

int update_status(SDMDevice& port, const DEVICEPORTPROPERTY& now) {
    bool up = now.PortState == 1, down = now.PortState == 2 || now.PortState == 3;
    u32& status = port.DeviceStatus;
    // Another state than 1, 2 or 3 is passed on without touching the flags.
    if (!up && !down) return now.PortState;
    if (up && (status & kLinkDown)) status &= ~(kLinkDown | kLinkDownNotified);
    if (up && (now.LinkState3 & kFecActive)) status &= ~kFecOff;
    if (down) status |= kLinkDown;
    update_link_reasons(status, now);
    return now.PortState;
}

// Events that the library reported since the last query.
constexpr struct {
    // Compared with the whole of DeviceStatus, so an event is named only when it stands alone: 4
    // gives "Lip occurred", but 6 matches no row and falls through to the link wording.
    u32 status;
    const char *text, *loop_text;
} kEvents[] = {
    {2, "System Error", "System Error"},
    {4, "Lip occurred", "Lip occurred"},
    {8, "Link Up", "Loop Up"},
    {16, "Port update", "Port update"},
    {4096, "Send link down update", "Send loop down update"},
    {8192, "Alt WWN sctive", "Alt WWN sctive"},  // misspelt since ever
    {16384, "Disable", "Disable"},
    {32768, "Currently Up", "Currently Up"},
};

const char* quiet_port_text(const SDMDevice& port, int state) {
    const Chip& chip = chip_of(port);
    // The firmware is looked at last, only for a chip that can do FEC and has it active.
    bool fec = chip.fec && (port.DevicePortProperty.LinkState3 & kFecActive) &&
               isFirmwareWithFECSupport(running_firmware(port));
    switch (state) {
        case 1:
            return fec ? "Online (FEC)" : "Online";
        case 2:
            return isJesmontHBA(port) || isFCoECNA(port) ? "Link Down" : "Loop Down";
        case 3:
            return chip.loop_era ? "Loop Down" : "Link Down";
        default:
            return "Unknown";
    }
}

const char* status_text(SDMDevice& port, int state) {
    const std::pair<const char*, u32> inputs[] = {{"DeviceStatus", port.DeviceStatus},
                                                  {"PortState", state},
                                                  {"LinkState2", port.DevicePortProperty.LinkState2},
                                                  {"LinkState3", port.DevicePortProperty.LinkState3}};
    for (auto [name, value] : inputs)
        VTCXLogMessage(kDebug, "GetAdapterStatus: HBA instance %d %s=0x%x", port.DeviceNumber, name, value);
    if (port.DeviceStatus == 0) return quiet_port_text(port, state);
    bool loop_era = chip_of(port).loop_era;
    for (const auto& event : kEvents)
        if (event.status == port.DeviceStatus) return loop_era ? event.loop_text : event.text;

    // Taken before the next line sets kLinkDown, after which a status of that flag alone could not
    // be told from one with others.
    bool only_down = port.DeviceStatus == kLinkDown;
    // Stays in the record until update_status() sees the port up.
    port.DeviceStatus |= kLinkDown;
    if (loop_era) return "Loop Down";
    switch (port.DevicePortProperty.LinkState2) {
        case 1:
            return "SFP not installed";
        case 6:
            return "SFP Invalid";
        case 2:
        case 3:
        case 7:
            if (only_down) return "Link Down";
            // As kLinkDown was just added, this matches a status of 0x200 with or without it
            // beforehand.
            if (port.DeviceStatus == (kLinkDown | kDportDiagnosis))
                return isMelvaneFeatureUnSupportedAdapters(port) ? "Link Down" : "Loop Down, Diagnostic Mode";
            return state == 1 ? "Online" : "Link Down";
        default:
            return "Link Down";
    }
}
}  // namespace

int GetHBADevicePortStatus(SDMDevice& port) {
    DEVICEPORTPROPERTY now{};
    u32 status = SDGetHbaDevicePortProperty(port.DeviceHandle, 0, &now);
    if (status == SDM_OK) return update_status(port, now);
    VTCXLogMessage(kDebug, "SDGetHbaDevicePortProperty on HBA %u failed (%x - %s)", port.DeviceNumber, status,
                   SDGetErrorString(status));
    // A failed query counts as down and leaves DeviceStatus as it was.
    return 2;
}

std::string GetAdapterStatus(SDMDevice& port) { return status_text(port, GetHBADevicePortStatus(port)); }
std::string adapter_status_as_read(SDMDevice& port) {
    return status_text(port, update_status(port, port.DevicePortProperty));
}

void update_link_reasons(u32& notification, const DEVICEPORTPROPERTY& link) {
    // By LinkState2, the transceiver's state.
    constexpr std::pair<u16, u32> kReasons[] = {{1, 0x20}, {4, 0x40}, {5, 0x80}, {6, 0x100}};
    constexpr u32 kAllReasons = 0x1E0 | kDportDiagnosis;
    u32 reasons = link.LinkState1 == 2 ? kDportDiagnosis : 0;
    for (auto [state, bit] : kReasons)
        if (link.LinkState2 == state) reasons |= bit;
    // Keeps the bits that are no reasons, and of the reasons those that still hold. With 0x60
    // noted and LinkState2 now 1, 0x20 stays and 0x40 goes. The next line adds new reasons, unless
    // the port is up.
    notification &= ~kAllReasons | reasons;
    if (link.PortState != 1) notification |= reasons;
}

u16 GetVirtualPortID(const SDMDevice& port) { return port.DeviceNodeProperty.NumberOfPorts; }

base::Mac GetDeviceMacAddress(const SDMDevice& port) {
    base::Mac address;
    // The address starts at byte 64 of the NVRAM image, which must reach beyond it by the
    // address's length.
    std::copy_n(port.DeviceCurrentNVRAM.begin() + 64, address.bytes.size(), address.bytes.begin());
    VTCXLogMessage(kDebug, "GetDeviceMacAddress: MAC Address=%s", base::hex_pairs(address.bytes, "").c_str());
    return address;
}
