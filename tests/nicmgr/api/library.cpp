/*
 * Replaces dlopen for the test program and implements the fixture that the library tests share.
 * The constructor narrows the machine to five cards and moves into its directory. A test then
 * calls start() and opens ports and adapters by interface or model name, and the destructor calls
 * stop(). The lookups report a failure as a failed expectation and still return, so a caller can
 * be handed a handle of 0.
 */
#include "tests/nicmgr/api/library.h"

#include <dlfcn.h>

#include <fstream>

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "tests/support/child.h"

bool fc_library_is_installed = true;

// A name that begins with "libcvsdm" becomes "/missing" while the flag above is false. Other
// names, null included, go unchanged to the next dlopen in the search order. The null test must
// come before the string_view, which cannot be made from a null pointer.
extern "C" [[gnu::visibility("default")]] void* dlopen(const char* name, int flags) noexcept {
    const bool missing = !fc_library_is_installed && name && std::string_view(name).starts_with("libcvsdm");
    return reinterpret_cast<decltype(&dlopen)>(dlsym(RTLD_NEXT, "dlopen"))(missing ? "/missing" : name,
                                                                           flags);
}

WithLibrary::WithLibrary() {
    machine.only({"card7", "card11", "card12", "card13", "card14"});
    std::filesystem::current_path(machine.directory);
}

// Runs also after a test that never called start(), or that freed the library itself, so stop()
// must bear both.
WithLibrary::~WithLibrary() { stop(); }

void WithLibrary::start() {
    cnaSetCacheDataMode(1);
    cnaLoadLibrary();
    cnaRefreshCacheData();
}

void WithLibrary::stop() {
    cnaDeleteCacheData();
    cnaFreeLibrary();
}

// Goes by address: the interface name gives the MAC address, and the port is opened by that.
CNA_HANDLE WithLibrary::port(const char* ifname) {
    CNA_INTERFACE_ATTR interface {};
    CNA_HANDLE handle = 0;
    EXPECT_EQ(cnaGetInterface(ifname, &interface), CNA_STATUS_OK) << ifname;
    EXPECT_EQ(cnaOpenPortByPhysMACAddr(interface.MacAddr, &handle), CNA_STATUS_OK) << ifname;
    return handle;
}

// The position in models() is the adapter's number. A model that is not there gives the number of
// adapters, 5 for five of them, and the failed open then names the model.
CNA_HANDLE WithLibrary::adapter(const char* model) {
    const auto all = models();
    CNA_HANDLE handle = 0;
    EXPECT_EQ(cnaOpenAdapter(std::ranges::find(all, model) - all.begin(), &handle), CNA_STATUS_OK) << model;
    return handle;
}

std::vector<std::string> WithLibrary::models() {
    std::vector<std::string> models;
    u32 count = 0;
    cnaGetNumberOfAdapters(&count);
    for (u32 index = 0; index < count; ++index) {
        CNA_HANDLE handle = 0;
        EXPECT_EQ(cnaOpenAdapter(index, &handle), CNA_STATUS_OK);
        models.emplace_back(
            base::trim(got(cnaGetAdapterProperties, handle).Model));  // the FC library pads them
        EXPECT_EQ(cnaCloseAdapter(handle), CNA_STATUS_OK);
    }
    return models;
}

// Takes the address from the machine's description, where the "mac" entry must exist and parse.
// The other fields of the result stay zero.
CNA_MACADDR WithLibrary::address_of(const char* ifname) const {
    CNA_MACADDR address{};
    std::ranges::copy(base::parse_name<base::Mac>(machine.get(ifname, "mac"))->bytes, address.Data);
    return address;
}

void WithLibrary::in_another_process(const std::function<void()>& work) {
    Child other([&](Child&) {
        start();
        work();
        stop();
        // Failed expectations are counted in the child's own memory, so the parent learns of them
        // by the exit code alone. Their text is flushed here so that it is not lost with the
        // child.
        std::fflush(stdout);
        return HasFailure() ? 1 : 0;
    });
    EXPECT_EQ(other.result(), 0);
}

std::string WithLibrary::file(const char* path) {
    return base::file::read_text(base::host::path(path)).value_or("");
}

void WithLibrary::write_file(const char* path, std::string_view text) {
    const std::filesystem::path place = base::host::path(path);
    std::filesystem::create_directories(place.parent_path());
    std::ofstream(place) << text;
}

std::size_t WithLibrary::flash_writes() const {
    return std::ranges::count_if(machine.calls(), [](const Machine::Call& call) {
        return call.name.starts_with("SDUpdate") || call.name == "nic:rom" || call.name == "nic:0x89F1/12";
    });
}

CNA_STATUS set_wake(CNA_HANDLE port, u32 on) {
    CNA_WAKEONLAN_CFG config{};
    config.Enabled = on;
    config.WakeUpEvents = 1;
    return cnaSetWOLConfig(port, config);
}
