#include "nicmgr/ground/fc_library.h"

#include <dlfcn.h>

#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

// One that is missing stays null.
struct FcDevice::Library {
    std::unique_ptr<void, int (*)(void*)> file;

    void* find(const char* name, LogLevel level) const {
        void* entry = dlsym(file.get(), name);
        if (!entry) LOG_AT(level, "cnaOpenCVSDMLibrary dlsym( %s ) failed", name);
        return entry;
    }

#define ENTRY(name, level) \
    decltype(&::name) name = reinterpret_cast<decltype(&::name)>(find(#name, LogLevel::level))
    ENTRY(SDGetVersion, Error);
    ENTRY(SDGetErrorString, Error);
    ENTRY(SDOpenDevice, Error);
    ENTRY(SDCloseDevice, Error);
    ENTRY(SDGetHbaDeviceNodeProperty, Error);
    ENTRY(SDGetHbaDevicePortProperty, Error);
    ENTRY(SDGetHbaDeviceChipProperty, Error);
    ENTRY(SDGetHbaDeviceDriverProperty, Error);
    ENTRY(SDGetNVRam, Error);
    ENTRY(SDGetVariableValue, Error);
    ENTRY(SDGetVpd, Error);
    ENTRY(SDGetBeaconControl, Error);
    ENTRY(SDUpdateOptionRomEx, Error);
    ENTRY(SDUpdateOptionRomEx2, Error);
    ENTRY(SDGetOptionRomEx, Error);
    ENTRY(SDGetOptionRomLayout, Error);
    ENTRY(SDGetOptionRomOffset, Error);
    ENTRY(SDGetSFPData, Error);
    ENTRY(SDGetStatistics, Error);
    ENTRY(SDFindAllInstances, Error);
    ENTRY(SDGetNumberOfAdapters, Debug);  // older libraries lack it
#undef ENTRY
};

namespace {
using Library = FcDevice::Library;

// A call that is under way keeps its library while another thread unloads.
struct Binding {
    base::Guard<> guard;
    std::shared_ptr<const Library> library;
    bool failed = false;
} binding;

std::shared_ptr<const Library> loaded() {
    std::scoped_lock guard(binding.guard);
    return binding.library;
}

template <typename Entry, typename... Arguments>
u32 call(Entry Library::*entry, Arguments... arguments) {
    const auto library = loaded();
    return library && *library.*entry ? (*library.*entry)(arguments...) : u32{SDM_NOT_SUPPORTED};
}

bool sdCanResetIt(u32 device) {
    CHIPPROPERTY chip{};
    return sdSDGetHbaDeviceChipProperty(device, &chip) != SDM_OK || !isKallorDevice(chip.DeviceID);
}

u16 rom_port(u32 device, u16 port) { return sdCanResetIt(device) ? port : 1; }
}  // namespace

u32 sdOpenCVSDMLibrary() {
    LOG_INFO("cnaOpenCVSDMLibrary() called");
    std::scoped_lock guard(binding.guard);
    if (binding.library) {
        LOG_INFO("cnaOpenCVSDMLibrary() already open");
        return SDM_OK;
    }
    if (binding.failed) LOG_INFO("cnaOpenCVSDMLibrary() previously failed - no retry");
    binding.failed |= !has_feature(CNA_API_FEATURE_BM1_LOAD_FC_LIBRARY);
    if (binding.failed) return SDM_NOT_SUPPORTED;

    decltype(Library::file) file(dlopen("libcvsdm_cna_provider.so", RTLD_NOW), dlclose);
    if (!file) {
        LOG_ERROR("cnaOpenCVSDMLibrary dlopen( \"libcvsdm.so\", RTLD_NOW ) failed");
        binding.failed = true;
        return SDM_NOT_SUPPORTED;
    }
    binding.library.reset(new Library{std::move(file)});
    LOG_INFO("cnaOpenCVSDMLibrary() - returns success");
    return SDM_OK;
}

void sdCloseCVSDMLibrary() {
    std::scoped_lock guard(binding.guard);
    binding.library.reset();
}

u32 FcDevice::open(u32 instance) {
    if (!library_ || !library_->SDOpenDevice) return SDM_NOT_SUPPORTED;
    const u32 status = library_->SDOpenDevice(instance, &handle_);
    open_ = status == SDM_OK;
    return status;
}

FcDevice::~FcDevice() {
    if (open_ && library_->SDCloseDevice) library_->SDCloseDevice(handle_);
}

u32 open_fc_device(u32 instance, SharedFcDevice& device) {
    auto fresh = std::make_shared<FcDevice>(loaded());
    const u32 status = fresh->open(instance);
    if (status == SDM_OK) device = std::move(fresh);
    return status;
}

u32 fc_instance_count() {
    const auto library = loaded();
    const i32 count = library && library->SDGetNumberOfAdapters ? library->SDGetNumberOfAdapters() : -1;
    return count < 0 ? kMostFcInstances : std::min<u32>(count, kMostFcInstances);
}

const char* sdSDGetErrorString(u32 status) {
    const auto library = loaded();
    return library && library->SDGetErrorString ? library->SDGetErrorString(status)
                                                : "Unable to Resolve Error String";
}

u32 sdSDGetVersion(char* text, i32 size) { return call(&Library::SDGetVersion, text, size); }
u32 sdSDGetHbaDeviceNodeProperty(u32 device, DEVICENODEPROPERTY* property) {
    return call(&Library::SDGetHbaDeviceNodeProperty, device, property);
}
u32 sdSDGetHbaDevicePortProperty(u32 device, u16 port, DEVICEPORTPROPERTY* property) {
    return call(&Library::SDGetHbaDevicePortProperty, device, port, property);
}
u32 sdSDGetHbaDeviceChipProperty(u32 device, CHIPPROPERTY* property) {
    return call(&Library::SDGetHbaDeviceChipProperty, device, property);
}
u32 sdSDGetHbaDeviceDriverProperty(u32 device, DRIVERPROPERTY* property) {
    return call(&Library::SDGetHbaDeviceDriverProperty, device, property);
}
u32 sdSDGetNVRam(u32 device, u16 port, i32 type, u8* buffer, u32 size) {
    return profiled(__func__, [&] { return call(&Library::SDGetNVRam, device, port, type, buffer, size); });
}
u32 sdSDGetVariableValue(u32 device, const void* image, u32 id) {
    return call(&Library::SDGetVariableValue, device, image, id);
}
u32 sdSDGetVpd(u32 device, u16 port, u8* buffer, u32* size) {
    return call(&Library::SDGetVpd, device, port, buffer, size);
}
u32 sdSDGetBeaconControl(u32 device, u32* state) {
    return profiled(__func__, [&] { return call(&Library::SDGetBeaconControl, device, state); });
}
u32 sdSDGetOptionRomLayout(u32 device, u16 port, SDM_OPT_ROM_LAYOUT* layout) {
    return call(&Library::SDGetOptionRomLayout, device, port, layout);
}
u32 sdSDGetOptionRomOffset(u32 device, u16 port, void* buffer, u32 size, u32 offset) {
    return call(&Library::SDGetOptionRomOffset, device, port, buffer, size, offset);
}
u32 sdSDGetSFPData(u32 device, u16 port, void* buffer, u32 size) {
    return call(&Library::SDGetSFPData, device, port, buffer, size);
}
u32 sdSDGetStatistics(u32 device, u16 port, STATISTICS* statistics) {
    return profiled(__func__, [&] { return call(&Library::SDGetStatistics, device, port, statistics); });
}
u32 sdSDGetOptionRomEx(u32 device, u16 port, void* buffer, u32 size, u32 region) {
    return call(&Library::SDGetOptionRomEx, device, rom_port(device, port), buffer, size, region);
}
u32 sdSDUpdateOptionRomEx(u32 device, u16 port, void* buffer, u32 size, u32 region) {
    return call(&Library::SDUpdateOptionRomEx, device, rom_port(device, port), buffer, size, region);
}
u32 sdSDUpdateOptionRomEx2(u32 device, u16 port, void* buffer, u32 size, u32 region) {
    return call(&Library::SDUpdateOptionRomEx2, device, rom_port(device, port), buffer, size, region);
}
