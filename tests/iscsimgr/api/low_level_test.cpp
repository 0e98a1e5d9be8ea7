// The low-level driver library: absent, incomplete or masked; and its wrappers.
#include <dlfcn.h>

#include <filesystem>
#include <regex>

#include "base/file.h"

#include "tests/iscsimgr/support/host.h"

namespace {
class LowLevel : public Iscsi {
  protected:
    LowLevel() { use_low_level_library(); }

    // The groups are a bit mask written as text: "0x3" announces bits 0 and 1 and nothing else.
    void announce(const char* groups) {
        machine.set("host", "tdr_mask", "1");
        machine.set("host", "tdr_features", groups);
    }
    // The record starts zeroed, so a failed query reads as false besides failing the test.
    static bool uses_library(u32 handle) {
        HbaDriverProperty driver{};
        EXPECT_EQ(SDGetHbaDeviceDriverPropertyiSCSI(handle, &driver), ISCSI_OK);
        return driver.isLowLevel;
    }
};
}  // namespace

TEST_F(LowLevel, WhenItIsAbsentTheDriverServes) {
    std::filesystem::remove(file("libtdrapi.so"));
    EXPECT_FALSE(uses_library(open(k9320)));
    char version[50];
    EXPECT_EQ(IFTDRGetVersion(version, sizeof version), ISCSI_LOW_LEVEL_NOT_SUPPORTED);
}

TEST_F(LowLevel, APortThatItDoesNotOpenGoesToTheDriver) {
    // The fault is tied to one port, so the other still opens through the library. Events are then
    // refused there, because they belong to the driver's route.
    fault({{"call", "TDROpenDeviceiSCSI"}, {"on", k9320.record}, {"status", "0x4000006D"}});
    EXPECT_FALSE(uses_library(open(k9320)));
    EXPECT_TRUE(uses_library(open(k9410)));
    EXPECT_EQ(SDEnableAeniSCSI(k9410.instance, 1000), ISCSI_WRONG_DRIVER);
}

TEST_F(LowLevel, WhatTheDriverDoesNotAnnounceIsNotCalled) {
    announce("0x3");
    const u32 handle = open(k9320);
    // Opening makes calls of its own; they are dropped so that the check for no calls below covers
    // the wrappers alone.
    machine.forget_calls();
    std::array<u8, 768> record;
    // The filling tells bytes that a wrapper clears from bytes that it leaves alone.
    record.fill(0xEE);
    EXPECT_EQ(IFTDRSetACB(handle, 0, record.data()), ISCSI_LOW_LEVEL_NOT_SUPPORTED);
    EXPECT_EQ(IFTDRGetRamDDB(handle, 0, record.data()), ISCSI_OK);
    // The read reports success without a call: 552 of the 768 bytes are now zero and the other 216
    // are not. The next read fails, yet clears all 768.
    EXPECT_EQ(std::ranges::count(record, 0), 552);
    EXPECT_EQ(IFTDRGetACB(handle, 0, record.data()), ISCSI_WRONG_DRIVER);
    EXPECT_EQ(std::ranges::count(record, 0), 768);
    EXPECT_TRUE(machine.calls().empty());
    EXPECT_EQ(LocalGetCoreDump(handle, 0, 0, file("dump").c_str()), ISCSI_FAILED);
    FwBootTime time;
    EXPECT_EQ(SDGetFWBootTime(handle, &time), ISCSI_LOW_LEVEL_NOT_SUPPORTED);
}

// Nothing can be written back there, so the stored boot options are not missed.
TEST_F(LowLevel, WithoutFlashTheRunningSettingsAreShownAllTheSame) {
    // Of the low twenty bits only bit 1 is missing: 0xFFFFF - 0x2 = 0xFFFFD.
    announce("0xFFFFD");
    for (const IscsiPort& port : kConverged) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        InitFwControlBlock block = got(SDGetInitFW, handle);
        EXPECT_EQ(block.iscsiName, machine.get(port.record, "name"));
        EXPECT_EQ(block.settings.v4Word12 & ISCSI_OPTIONS_BOOT_DHCP, 0);
        EXPECT_EQ(SDSetInitFW(handle, &block), ISCSI_LOW_LEVEL_NOT_SUPPORTED);

        IsnsServerConfig server{};
        server.options[0] = 1;
        server.address = {{198, 51, 100, 201}, ISCSI_IPV4, {}};
        // Only the write of the settings above is refused; this one gets through with the same
        // mask.
        EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server), ISCSI_OK);
    }
}

TEST_F(LowLevel, TheHostMayOverruleTheMask) {
    announce("0x3");
    // With the same mask as in the test before last, a group that was not announced is now called.
    set_features(ISCSI_FEATURE1_IGNORE_DRIVER_MASK, 0);
    AddressControlBlock block;
    EXPECT_EQ(SDGetACB(open(k9320), &block), ISCSI_OK);
    u32 features[5];
    ASSERT_EQ(SDTDRGetAPIFeatures(features), ISCSI_OK);
    // Overruling does not alter what is reported: the fourth word still holds the announced 3.
    EXPECT_EQ(std::pair(features[0], features[3]), std::pair(0u, 3u));
}

TEST_F(LowLevel, ExtrasAreAskedOnlyWithTheirBit) {
    const u32 handle = open(k9320);
    MiniDumpConfig config = {{7, 8}, {}};
    ASSERT_EQ(SDISetMiniDumpConfig(handle, &config), ISCSI_OK);
    clear_features(ISCSI_FEATURE1_LOW_LEVEL_EXTRAS, 0);
    EXPECT_EQ(SDISetMiniDumpConfig(handle, &config), ISCSI_LOW_LEVEL_NOT_SUPPORTED);
    // Reading without the bit is no error but gives zeros, so the 7 set above comes back as 0.
    EXPECT_EQ(SDIGetMiniDumpConfig(handle, &config), ISCSI_OK);
    EXPECT_EQ(config.words[0], 0);

    IsnsServerConfig server{};
    server.options[0] = 1;
    server.address = {{198, 51, 100, 201}, ISCSI_IPV4, {}};
    EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server), ISCSI_LOW_LEVEL_NOT_SUPPORTED);
    // The refused request must not have reached the port.
    EXPECT_EQ(machine.get(k9320.record, "isns"), "off");
}

// Each entry point is made to fail with a status of its own, so that it never looks at its arguments.
TEST_F(LowLevel, EachWrapperReachesTheEntryPointOfItsName) {
    const u32 converged = open(k9320), first = open(k7620);
    // RTLD_NOLOAD finds the library only if it is loaded already, so the ports have to be opened
    // first. The handle adds a reference, which dlclose gives back below.
    void* const library = dlopen(file("libtdrapi.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
    ASSERT_NE(library, nullptr);
    const std::string header = base::file::read_text(LOW_LEVEL_HEADER).value();
    // The group leaves out the leading IF: the whole name is the wrapper's, the group is the entry
    // point's.
    const std::regex declaration("IF(TDR\\w+)\\(uint32_t handle");
    alignas(8) static u8 room[0x8000];
    u32 wrappers = 0, lacking = 0;
    for (std::sregex_iterator match(header.begin(), header.end(), declaration), end; match != end; ++match) {
        const std::string name = (*match)[1];
        if (name == "TDRSetInteractiveSendTarget") continue;  // it takes its arguments apart
        const bool present = dlsym(library, name.c_str());
        // The first wrapper gets 0x40001001, the second 0x40001002, so a status left from an
        // earlier one cannot pass.
        const u32 status = 0x40001000 + ++wrappers;
        // An entry point that the library does not export must give a status of its own instead of
        // a crash.
        lacking += !present;
        const std::string failing = fault({{"call", name}, {"status", std::to_string(status)}});
        // All arguments travel in registers, and a pointer will do for a number.
        const auto wrapper = reinterpret_cast<u32 (*)(u32, void*, void*, void*, void*, void*)>(
            dlsym(RTLD_DEFAULT, ("IF" + name).c_str()));
        // These serve the 7xxx models. On a converged port they must answer with the wrong model,
        // whether or not the entry point is there, so the model is judged before the library is
        // asked.
        const bool of_first = name.find("7xxx") != name.npos || name == "TDRGetFWSysInfo";
        EXPECT_EQ(wrapper(of_first ? first : converged, room, room, room, room, room),
                  present ? status : ISCSI_LOW_LEVEL_NOT_SUPPORTED)
            << name;
        if (of_first) {
            EXPECT_EQ(wrapper(converged, room, room, room, room, room), ISCSI_WRONG_MODEL) << name;
        }
        machine.remove(failing);
    }
    // Without these two bounds the loop would also pass if the pattern matched nothing, or if no
    // entry point were lacking.
    EXPECT_GT(wrappers, 50);
    EXPECT_GT(lacking, 0);

    u32 bytes = 1, state = 0;
    // Left out of the loop, so it is tried here with real counters in place of the shared room.
    EXPECT_EQ(IFTDRSetInteractiveSendTarget(converged, room, 64, &bytes, &state, nullptr),
              ISCSI_LOW_LEVEL_INVALID_PARAMETER);
    dlclose(library);
    // After the cleaning up the old handle serves no longer. A new start alone does not bring it
    // back: the port is opened again and the new handle is used.
    EXPECT_EQ(IFTDRCleanUp(nullptr), ISCSI_OK);
    EXPECT_EQ(IFTDRGetFWState(converged, room), ISCSI_LOW_LEVEL_NOT_SUPPORTED);
    TdrInitRecord record{};
    EXPECT_EQ(IFTDRInit(&record), ISCSI_OK);
    u32 handle = 0;
    EXPECT_EQ(IFTDROpenDeviceiSCSI(k9410.instance, &handle, room), ISCSI_OK);
    EXPECT_EQ(IFTDRGetFWState(handle, room), ISCSI_OK);
}
