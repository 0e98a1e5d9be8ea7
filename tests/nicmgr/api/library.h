// libnicmgr as a host program uses it, on a machine that has the converged and network cards:
//
//     card7   Kallor  eth2 eth3 (fc9 fc10)      card12  Orvell  eth8 eth9
//     card14  R7      eth4 eth5                 card13  Breska  eth10 eth11 (no link)
//     card11  R7V     eth6 eth7
#pragma once
#include <gtest/gtest.h>

#include <functional>

#include "nicmgr.h"
#include "tests/support/machine.h"

class WithLibrary : public testing::Test {
  protected:
    WithLibrary();
    ~WithLibrary() override;

    static void start();  // the cache on, the load, a refresh
    static void stop();

    static CNA_HANDLE port(const char* ifname);
    static CNA_HANDLE adapter(const char* model);
    static std::vector<std::string> models();  // of all adapters, in their order
    CNA_MACADDR address_of(const char* ifname) const;

    // The work runs in a process of its own between start() and stop(). Only before this process's start().
    static void in_another_process(const std::function<void()>& work);

    // System files of the machine.
    static std::string file(const char* path);
    static void write_file(const char* path, std::string_view text);

    std::size_t flash_writes() const;  // by either back end, since forget_calls()

    Machine machine;
};

CNA_STATUS set_wake(CNA_HANDLE port, u32 on);

extern bool fc_library_is_installed;

// What a getter answers, which must succeed.
template <typename T, typename... Rest>
T got(CNA_STATUS (*getter)(CNA_HANDLE, T*, Rest...), CNA_HANDLE handle, std::type_identity_t<Rest>... rest) {
    T value{};
    EXPECT_EQ(getter(handle, &value, rest...), CNA_STATUS_OK);
    return value;
}

inline std::string text_from(CNA_STATUS (*getter)(CNA_HANDLE, char*, CNA_UINT32), CNA_HANDLE handle) {
    char text[64] = "";
    EXPECT_EQ(getter(handle, text, sizeof text), CNA_STATUS_OK);
    return text;
}
