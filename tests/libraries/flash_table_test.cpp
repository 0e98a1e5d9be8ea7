// The flash-update library stands in all three libraries. In a process that has them all, the engine and the
// iSCSI library share one table of hosts, and libnicmgr has one of its own that nobody else sees.
#include <dlfcn.h>
#include <elf.h>
#include <gtest/gtest.h>
#include <link.h>

#include <string_view>

#include "flash_update.h"

namespace {

// The program links all three, the engine first.
void* loaded(const char* library) {
    void* handle = dlopen(library, RTLD_LAZY | RTLD_NOLOAD);
    EXPECT_NE(handle, nullptr) << library;
    return handle;
}

template <typename T>
T* symbol(void* library, const char* name) {
    return reinterpret_cast<T*>(dlsym(library, name));
}

// Names that a library exports or asks others for.
std::string_view dynamic_names(void* library) {
    link_map* map = nullptr;
    EXPECT_EQ(dlinfo(library, RTLD_DI_LINKMAP, &map), 0);
    const char* names = nullptr;
    std::size_t size = 0;
    for (const ElfW(Dyn)* entry = map->l_ld; entry->d_tag != DT_NULL; ++entry) {
        if (entry->d_tag == DT_STRTAB) names = reinterpret_cast<const char*>(entry->d_un.d_ptr);
        if (entry->d_tag == DT_STRSZ) size = entry->d_un.d_val;
    }
    return {names, size};
}

std::string logged;

}  // namespace

TEST(Libraries, ShareOneTableOfHostsButForTheNicLibrary) {
    void* engine = loaded("libhbacli.so");
    void* iscsi = loaded("libiscsimgr.so");
    void* nic = loaded("libnicmgr.so");

    // A host registers with the engine's table ...
    auto rows = symbol<DEVICE_UPDATE_FUNCTIONS>(engine, "gDeviceUpdateFunctions");
    auto count = symbol<int>(engine, "gDeviceUpdateFunctionCount");
    ASSERT_TRUE(rows && count);
    rows[0] = {0x9125,
               nullptr,
               nullptr,
               [](void*, CVFU_FLASH_LAYOUT_TABLE**, uint32_t*) { return 77; },
               [](int, const char* text) { logged = text; },
               nullptr};
    *count = 1;

    // ... and code that only the iSCSI library has finds it there, and logs through it.
    auto read_back = symbol<decltype(cvfuPostValidateFirmwareImage)>(iscsi, "cvfuPostValidateFirmwareImage");
    ASSERT_NE(read_back, nullptr);
    EXPECT_EQ(symbol<void>(engine, "cvfuPostValidateFirmwareImage"),
              symbol<void>(iscsi, "cvfuPostValidateFirmwareImage"));
    const uint8_t file = 0;
    EXPECT_EQ(read_back(nullptr, 0x9125, 0, 0, 0, "", 1, &file), CVFU_FAILED);
    EXPECT_EQ(logged, "cvfuPostValidateFlash: exit response=1");
    EXPECT_EQ(read_back(nullptr, 0x9140, 0, 0, 0, "", 1, &file), CVFU_UNKNOWN_DEVICE);

    // libnicmgr neither shows its copy nor looks for another.
    for (const char* name : {"cvfuUpdateFirmwareImage2", "gDeviceUpdateFunctions", "g_cvfuLogMsg"}) {
        EXPECT_NE(dynamic_names(iscsi).find(name), std::string_view::npos) << name;
        EXPECT_EQ(dynamic_names(nic).find(name), std::string_view::npos) << name;
    }
}

// Stands before all libraries, as the engine stands before the iSCSI library.
constexpr CVFU_STATUS kDoneByTheFirstCopy = 99;
CVFU_STATUS cvfuFlashUpdateBreska(void*, uint32_t, uint32_t, uint32_t, uint32_t, uint16_t, const char*,
                                  uint32_t, const uint8_t*, CVFU_UPDATE_STATUS_HANDLER) {
    return kDoneByTheFirstCopy;
}

TEST(Libraries, TheFirstCopyOfADriverDoesTheIscsiLibrarysUpdates) {
    gDeviceUpdateFunctions[gDeviceUpdateFunctionCount++].deviceID = 0x9155;
    uint8_t file[104] = {'V', 'F', 'I', 'M'};
    file[offsetof(ILT_Header_t, numOfEntries)] = 2;
    file[sizeof(ILT_Header_t)] = 0x97;  // firmware
    auto update =
        symbol<decltype(cvfuUpdateFirmwareImage2)>(loaded("libiscsimgr.so"), "cvfuUpdateFirmwareImage2");
    EXPECT_EQ(update(nullptr, 0x9155, 1, 0, 0, "", sizeof file, file, nullptr), kDoneByTheFirstCopy);
}
