// A host program that has loaded the built library, in cache mode, on the converged cards of the default
// machine.
#pragma once
#include <gtest/gtest.h>

#include <utility>

#include "base/file.h"
#include "nicmgr.h"
#include "tests/support/machine.h"

// Opens cards and ports for a test and keeps their handles, so tests need not close them. At the
// end ports are closed before adapters, and the library is freed last, after its cache.
class FlashHost : public testing::Test {
  protected:
    static constexpr const char *kKallor = "card7", *kR7v = "card11", *kOrvell = "card12",
                                *kBreska = "card13", *kR7 = "card14";

    FlashHost() { machine.only({kKallor, kR7v, kOrvell, kBreska, kR7}); }
    ~FlashHost() override {
        for (CNA_HANDLE handle : ports_) cnaClosePort(handle);
        for (CNA_HANDLE handle : adapters_) cnaCloseAdapter(handle);
        cnaDeleteCacheData();
        cnaFreeLibrary();
    }

    // The first of these loads the library: the machine is changed before.
    CNA_HANDLE adapter(const char* card) {
        load();
        // Opens adapters by index until the serial number fits. Those passed on the way are kept
        // too, for the destructor to close.
        for (CNA_HANDLE handle = 0, index = 0; cnaOpenAdapter(index, &handle) == CNA_STATUS_OK; ++index) {
            adapters_.push_back(handle);
            CNA_ADAPTER_PROPERTIES properties = {};
            cnaGetAdapterProperties(handle, &properties);
            if (properties.SerialNumber == machine.get(card, "serial")) return handle;
        }
        throw std::runtime_error(std::string("no adapter for ") + card);
    }
    CNA_HANDLE port(const char* ifname) {
        load();
        // The slot is made before the call, which writes the handle straight into it.
        EXPECT_EQ(cnaOpenPortByIfName(ifname, &ports_.emplace_back()), CNA_STATUS_OK);
        return ports_.back();
    }

    std::string file_with(base::Bytes content) const {
        // The name would fall apart or run as a command if it reached a shell unquoted. A second
        // call overwrites the first file.
        const std::string path = machine.directory + "/a file; $(with) 'odd' name";
        EXPECT_TRUE(base::file::replace(path, content));
        return path;
    }
    // Erases and writes of flash, over any road.
    std::vector<Machine::Call> writes() const {
        std::vector<Machine::Call> found = machine.calls();
        std::erase_if(found, [](const Machine::Call& call) {
            return call.name != "nic:0x89F1/11" && call.name != "nic:0x89F1/12" && call.name != "nic:rom" &&
                   !call.name.starts_with("SDUpdateOptionRom");
        });
        return found;
    }

    Machine machine;

  private:
    void load() {
        // The steps run once per fixture: cache mode is chosen before the library loads, and the
        // cache is filled after.
        if (std::exchange(loaded_, true)) return;
        cnaSetCacheDataMode(1);
        cnaLoadLibrary();
        cnaRefreshCacheData();
    }
    bool loaded_ = false;
    std::vector<CNA_HANDLE> adapters_, ports_;
};
