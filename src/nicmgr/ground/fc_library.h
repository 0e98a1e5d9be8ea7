// The FC device library, through which Kallor adapters are reached. It is loaded by name and may be missing:
// then every call here answers SDM_NOT_SUPPORTED.
#pragma once
#include <memory>

#include "base/outside/sdm.h"

u32 sdOpenCVSDMLibrary();  // a failure is final for the process
void sdCloseCVSDMLibrary();

// An open function. It is closed when its last user lets go, and keeps the library in memory until then.
class FcDevice {
  public:
    struct Library;
    explicit FcDevice(std::shared_ptr<const Library> library) : library_(std::move(library)) {}
    ~FcDevice();
    FcDevice(const FcDevice&) = delete;
    FcDevice& operator=(const FcDevice&) = delete;

    u32 open(u32 instance);
    u32 handle() const { return handle_; }

  private:
    std::shared_ptr<const Library> library_;
    u32 handle_ = 0;
    bool open_ = false;
};
using SharedFcDevice = std::shared_ptr<const FcDevice>;

u32 open_fc_device(u32 instance, SharedFcDevice& device);

constexpr u32 kMostFcInstances = 128;
u32 fc_instance_count();  // that many when the library does not tell

// For the "%d:%s" of a line.
#define WITH_FC_TEXT(status) status, sdSDGetErrorString(status)

// The library's own calls.
const char* sdSDGetErrorString(u32 status);
u32 sdSDGetVersion(char* text, i32 size);
u32 sdSDGetHbaDeviceNodeProperty(u32 device, DEVICENODEPROPERTY* property);
u32 sdSDGetHbaDevicePortProperty(u32 device, u16 port, DEVICEPORTPROPERTY* property);
u32 sdSDGetHbaDeviceChipProperty(u32 device, CHIPPROPERTY* property);
u32 sdSDGetHbaDeviceDriverProperty(u32 device, DRIVERPROPERTY* property);
u32 sdSDGetNVRam(u32 device, u16 port, i32 type, u8* buffer, u32 size);
u32 sdSDGetVariableValue(u32 device, const void* image, u32 id);
u32 sdSDGetVpd(u32 device, u16 port, u8* buffer, u32* size);
u32 sdSDGetBeaconControl(u32 device, u32* state);
u32 sdSDGetOptionRomLayout(u32 device, u16 port, SDM_OPT_ROM_LAYOUT* layout);
u32 sdSDGetOptionRomOffset(u32 device, u16 port, void* buffer, u32 size, u32 offset);
u32 sdSDGetSFPData(u32 device, u16 port, void* buffer, u32 size);
u32 sdSDGetStatistics(u32 device, u16 port, STATISTICS* statistics);
// A Kallor adapter gets 1 for `port`, whatever the caller says: it must not be reset.
u32 sdSDGetOptionRomEx(u32 device, u16 port, void* buffer, u32 size, u32 region);
u32 sdSDUpdateOptionRomEx(u32 device, u16 port, void* buffer, u32 size, u32 region);
u32 sdSDUpdateOptionRomEx2(u32 device, u16 port, void* buffer, u32 size, u32 region);
