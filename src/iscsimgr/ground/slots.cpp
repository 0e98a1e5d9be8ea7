#include "iscsimgr/ground/slots.h"

#include "base/text.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
std::array<Slot, kSlots>& table() {
    static std::array<Slot, kSlots> slots;
    return slots;
}

void log_field(const char* name, const std::string& value) {
    TRACE(kDetails, "globalDevice[].%s=%s    \n", name, value.c_str());
}
void log_field(const char* name, i64 value) { log_field(name, std::to_string(value)); }
std::string hex(i64 value) { return base::format("0x%x", static_cast<u32>(value)); }
}  // namespace

u32 Slot::device() const { return static_cast<u32>(this - table().data()); }

std::span<Slot> globalDevice() { return std::span(table()).first(kPorts); }
Slot* slot_at(u32 handle) { return handle < kSlots ? &table()[handle] : nullptr; }

Slot* open_slot(u32 handle) {
    Slot* slot = slot_at(handle);
    return slot && slot->is_open ? slot : nullptr;
}

const Slot* UtilGetISCSIMGRDeviceFromTDRDevice(u32 low_level_handle) {
    for (const Slot& slot : globalDevice())
        if (slot.isTDRAPIMode && slot.TDRHandle == low_level_handle) return &slot;
    return nullptr;
}

std::string cvutil_ExtractHostDevice(std::string_view os_name) {
    const auto pieces = base::tokens(os_name.substr(0, 63), "/");
    for (std::size_t i = 0; i < pieces.size(); ++i)
        TRACE(kDetails, "ExtractHostDevice-String[%zu]=%s\n", i, std::string(pieces[i]).c_str());
    const std::string host(pieces.size() < 3 ? "" : pieces[2].substr(0, 29));
    TRACE(kDetails, "ExtractHostDevice-HostDevice=%s\n", host.c_str());
    return host;
}

void log_slot(Slot& port) {
    // Only the low-level library names the device; else the node property has told the SCSI host.
    if (!port.OSDeviceName.empty()) port.DevicePath = cvutil_ExtractHostDevice(port.OSDeviceName);
    if (!trace::wanted(kDetails)) return;

    log_field("phys_path[MAX_PATH]", port.phys_path);
    log_field("handle", port.handle);
    log_field("OSDeviceName", port.OSDeviceName);
    TRACE(kDetails, "ExtractHostDevice=%s\n", port.DevicePath.c_str());
    log_field("DevicePath", port.DevicePath);
    log_field("DriverVersion", port.DriverVersion);
    log_field("DeviceInstance", port.device());
    log_field("model", port.model);
    log_field("OEMModelStr", port.OEMModelStr);
    log_field("SerialNum", port.SerialNum);
    log_field("SerialNumV2", port.SerialNumV2);
    log_field("mac_addr", base::lower(base::hex_pairs(port.mac_addr.bytes, ":")));
    log_field("drvr_inst", port.drvr_inst);
    log_field("stale", port.stale);
    log_field("hbaModel", hex(port.hbaModel));
    log_field("acbNotSupported", port.acbNotSupported.value_or(ISCSI_MINUS_ONE));
    log_field("iSNS_V2_Supported", port.iSNS_V2_Supported);
    log_field("hbaCount", port.hbaCount);
    log_field("maxFlashDDBs", port.maxFlashDDBs);
    log_field("maxRamDDBs", port.maxRamDDBs);
    log_field("maxCHAPEntries", port.maxCHAPEntries);
    log_field("physicalPortNum", port.physicalPortNum);
    log_field("pciFunctionNum", port.pciFunctionNum);
    log_field("DeviceID", hex(port.DeviceID));
    log_field("VendorID", hex(port.VendorID));
    log_field("SubVendorID", hex(port.SubVendorID));
    log_field("SubSystemID", hex(port.SubSystemID));
    log_field("chipVersion", port.chipVersion);
    log_field("PhysPortCount", port.PhysPortCount);
    log_field("NumIscsiPciFuncs", port.NumIscsiPciFuncs);
    log_field("maxReserved", -1);  // no model has either; readers of traces expect the lines
    log_field("isHybridMode", 0);
    log_field("isTDRAPIMode", port.isTDRAPIMode);
    log_field("TDRHandle", static_cast<i32>(port.TDRHandle));
}

}  // namespace iscsi
