// The slots: what this process knows of each port. A handle is the index of a slot. All but the Shared fields
// are read and written under the access lock.
#pragma once
#include <array>
#include <atomic>
#include <optional>
#include <span>
#include <string>

#include "base/flash_layout.h"
#include "base/names.h"
#include "iscsimgr/ground/models.h"

namespace iscsi {

// A field that some calls read without the lock.
template <typename T>
class Shared {
  public:
    Shared(T value) : value_(value) {}
    Shared(const Shared& other) : value_(other.get()) {}
    Shared& operator=(const Shared& other) {
        value_ = other.get();
        return *this;
    }
    T get() const { return value_; }
    operator T() const { return value_; }

  private:
    std::atomic<T> value_;
};

constexpr u32 kPorts = 32, kSlots = 34;  // the last two are never filled
constexpr u8 kNoInstance = 255;
constexpr u32 kLayoutRows = 52;

struct Slot {
    u32 device() const;  // its handle
    bool converged() const { return is_converged(hbaModel); }

    // From discovery.
    std::string phys_path;  // the driver's node; empty: the slot is free
    std::string model;      // the driver's name, and once the port was open the adapter's
    base::Mac mac_addr;     // by which a rescan knows the port again; empty: it has not answered yet
    u8 drvr_inst = kNoInstance;
    bool stale = false;  // the rescan has not met it yet
    u8 hbaCount = 0;

    // The way to it.
    Shared<bool> is_open = false;
    int handle = 0;  // the node's descriptor; 0: none
    Shared<bool> isTDRAPIMode = false;
    Shared<u32> TDRHandle = 0xFFFFFFFF;

    // From the open and the property calls; -1 is "not known". What the port has not told then, it is asked
    // again by who needs it.
    Shared<u32> hbaModel = kUnknownModel;
    std::string OSDeviceName, DevicePath, PCI_ID, OEMModelStr, SerialNum, SerialNumV2;
    i32 DriverVersion = -1;
    std::optional<u32> acbNotSupported;  // 0, or the status that says why
    i32 iSNS_V2_Supported = -1;
    Shared<i32> maxFlashDDBs = -1, maxRamDDBs = -1, maxCHAPEntries = -1;
    Shared<i32> PhysPortCount = -1, NumIscsiPciFuncs = -1;
    i32 physicalPortNum = -1, pciFunctionNum = -1;
    i32 DeviceID = -1, VendorID = -1, SubVendorID = -1, SubSystemID = -1, chipVersion = -1;

    std::array<FlashLayoutTableEntry, kLayoutRows> layout = {};  // route/flash_layout.h fills it
};

std::span<Slot> globalDevice();  // the slots that can hold a port
Slot* slot_at(u32 handle);       // null outside the table
Slot* open_slot(u32 handle);     // null unless the port is open

// The slot of a handle of the low-level library.
const Slot* UtilGetISCSIMGRDeviceFromTDRDevice(u32 low_level_handle);

// Traces all fields, and takes DevicePath from OSDeviceName.
void log_slot(Slot& port);
std::string cvutil_ExtractHostDevice(std::string_view os_name);

}  // namespace iscsi
