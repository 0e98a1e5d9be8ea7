/*
 * Changes settings through the API and checks what reaches the flash, the drivers and the property
 * file. Small setters and getters give differing API calls one shape, so that a table of settings
 * can drive a single test that writes in one process and reads in another. The tests after it take
 * up damage and faults, requests that a port cannot meet, defaults, virtual functions, aliases and
 * an adapter described only by a file. Before flash writes are counted, forget_calls() drops what
 * the setup has caused.
 */
#include <sys/resource.h>

#include <fstream>

#include "base/file.h"
#include "base/flash_regions.h"
#include "sim/machine/card/cards.h"
#include "tests/nicmgr/api/library.h"
#include "tests/support/child.h"

namespace {

// Reads the whole record, changes one field and writes it back, so the port's other bandwidth
// settings stay as they are.
CNA_STATUS set_share(CNA_HANDLE port, u32 percent) {
    auto config = got(cnaGetBandwidthConfig, port);
    config.FCoEBandwidthPercent = percent;
    return cnaSetBandwidthConfig(port, config);
}

CNA_STATUS set_virtual_functions(CNA_HANDLE port, u32 count) {
    u32 on = 1;
    return cnaSetSRIOVStatus(port, &on, &count, &count, nullptr);
}

u32 wake(CNA_HANDLE port) { return got(cnaGetWOLConfig, port).Enabled; }
u32 link_pause(CNA_HANDLE port) { return got(cnaGetFlowControl, port, nullptr); }
u32 priority_pause(CNA_HANDLE port) { return got(cnaGetPriorityFlowControl, port, nullptr); }
u32 boots(CNA_HANDLE port) { return got(cnaGetPXEEnabled, port, false); }
// Gives 0 when the functions are off, whatever count is reported with that, so one number covers
// both facts.
u32 virtual_functions(CNA_HANDLE port) {
    u32 on = 0, first = 0, second = 0;
    EXPECT_EQ(cnaGetSRIOVStatus_v2(port, &on, &first, &second, nullptr), CNA_STATUS_OK);
    return on ? second : 0;
}

// One row of the table: how to set a value on an interface, how to read it back, and two values to
// go through in turn.
struct Change {
    const char *name, *ifname;
    // A std::function, since the API setters differ in the type of their second argument and the
    // table passes them all a u32.
    std::function<CNA_STATUS(CNA_HANDLE, u32)> set;
    u32 (*get)(CNA_HANDLE);
    // The two must differ, as the step from the first to the second is the change whose flash
    // writes are judged.
    u32 values[2];
    // False for a setting that is expected to cause no flash write at all.
    bool in_flash = true;
};

// Where one setting appears for several cards, the place it is kept can differ: waking is in the
// flash for R7V and Orvell, but not for Kallor. In the KallorNoClass row the value 0 is sent as 9,
// which must read back as 0, so the row ends with no class set.
const Change kChanges[] = {
    {"KallorLinkPause", "eth3", cnaSetFlowControl, link_pause, {CNA_FLOWCONTROL_OFF, CNA_FLOWCONTROL_ON}},
    {"KallorPriorityPause",
     "eth2",
     cnaSetPriorityFlowControl,
     priority_pause,
     {CNA_FLOWCONTROL_ON, CNA_FLOWCONTROL_OFF}},
    {"KallorDcbx",
     "eth3",
     cnaSetDCBXEnabled,
     [](CNA_HANDLE port) -> u32 { return got(cnaGetDCBXEnabled, port); },
     {1, 0}},
    {"KallorClass",
     "eth3",
     cnaSetFCTrafficCOS,
     [](CNA_HANDLE port) -> u32 { return got(cnaGetFCTrafficCOS, port); },
     {0, 7}},
    {"KallorNoClass",
     "eth2",
     [](CNA_HANDLE port, u32 cos) { return cnaSetFCTrafficCOS(port, cos ? cos : 9); },
     [](CNA_HANDLE port) -> u32 { return got(cnaGetFCTrafficCOS, port); },
     {1, 0}},
    {"KallorShare",
     "eth2",
     set_share,
     [](CNA_HANDLE port) -> u32 { return got(cnaGetBandwidthConfig, port).FCoEBandwidthPercent; },
     {0, 100}},
    {"KallorWake", "eth2", set_wake, wake, {1, 0}, false},
    {"KallorMtu",
     "eth3",
     [](CNA_HANDLE port, u32 mtu) { return cnaSetMTU(port, mtu, false); },
     [](CNA_HANDLE port) { return got(cnaGetJumboFramesConfig, port).rxMaxSize; },
     {1500, 9000},
     false},
    {"R7vWake", "eth6", set_wake, wake, {0, 1}},
    {"R7vBoot", "eth7", cnaSetPXEEnabled, boots, {1, 0}},
    {"R7vParity",
     "eth6",
     cnaSetParityControl,
     [](CNA_HANDLE port) { return got(cnaGetParityInfo, port).ControlSetting; },
     {CVTOOLS_PARITY_NONE, CVTOOLS_PARITY_DATA}},
    {"OrvellWake", "eth8", set_wake, wake, {0, 1}},
    {"OrvellBoot", "eth9", cnaSetPXEEnabled, boots, {1, 0}},
    {"OrvellVirtualFunctions", "eth8", set_virtual_functions, virtual_functions, {4, 16}},
    {"BreskaBoot", "eth10", cnaSetPXEEnabled, boots, {1, 0}},
    {"BreskaBeacon",
     "eth10",
     cnaSetPortBeaconStatus,
     [](CNA_HANDLE port) { return got(cnaGetPortBeaconStatus, port); },
     {CNA_BEACON_OFF, CNA_BEACON_ON},
     false},
};

void PrintTo(const Change& change, std::ostream* out) { *out << change.ifname; }

class Setting : public WithLibrary, public testing::WithParamInterface<Change> {};
INSTANTIATE_TEST_SUITE_P(Each, Setting, testing::ValuesIn(kChanges),
                         [](auto& row) { return std::string(row.param.name); });

TEST_P(Setting, IsReadByANewProcessAndWrittenOnlyOnAChange) {
    const Change& change = GetParam();
    const std::string card = machine.get(change.ifname, "card");
    // The other cards are left out, so the calls counted below belong to the card under test.
    machine.only({card});
    // A setting that takes effect only after a reboot is a success as well.
    auto set = [&](u32 value) {
        const CNA_STATUS status = change.set(port(change.ifname), value);
        EXPECT_TRUE(status == CNA_STATUS_OK || status == CNA_STATUS_OK_REBOOT) << status;
    };
    for (u32 value : change.values) {
        // Forgotten in each round, so what remains after the loop comes from the second value. The
        // first may be what the card had from the start and then writes nothing.
        machine.forget_calls();
        in_another_process([&] { set(value); });
        // A process of its own has nothing of the writer's memory, so the value must have been
        // stored outside it.
        in_another_process([&] { EXPECT_EQ(change.get(port(change.ifname)), value); });
    }
    EXPECT_EQ(flash_writes() > 0, change.in_flash);
    for (const Machine::Call& call : machine.calls())
        if (call.name.starts_with("SDUpdate")) {
            // Applies to the cards that are written through these calls. For the others there is
            // nothing to check here.
            EXPECT_EQ(call.remark, "sum=ok");
        }
    // The library is loaded in this process only now, because in_another_process() may be used
    // only before that.
    start();
    machine.forget_calls();
    set(change.values[1]);
    // The value is already in force, so setting it once more must leave the flash alone.
    EXPECT_EQ(flash_writes(), 0u);
}

using Settings = WithLibrary;

// Both ports belong to one card and start with priority pause on. Turning on link pause for the
// second must switch off its priority pause and leave that of the first.
TEST_F(Settings, OneKindOfPauseDisplacesTheOtherOnItsPortAlone) {
    start();
    const CNA_HANDLE first = port("eth2"), second = port("eth3");
    for (CNA_HANDLE handle : {first, second}) cnaSetPriorityFlowControl(handle, CNA_FLOWCONTROL_ON);
    cnaSetFlowControl(second, CNA_FLOWCONTROL_ON);
    EXPECT_EQ(priority_pause(first), CNA_FLOWCONTROL_ON);
    EXPECT_EQ(priority_pause(second), CNA_FLOWCONTROL_OFF);
}

TEST_F(Settings, TwoProcessesChangeOneRegionAndLoseNothing) {
    // The inner function copies the interface name, because it runs after the outer one has
    // returned.
    auto writer = [](const char* ifname) {
        return [=](Child&) {
            start();
            const CNA_HANDLE handle = port(ifname);
            for (u32 share = 1; share <= 10; ++share) {
                set_share(handle, share);
                // Both ports keep their share in the same region. If one process wrote back an old
                // copy of it, the other would read a share that it had not just set, and end with
                // 1.
                if (got(cnaGetBandwidthConfig, handle).FCoEBandwidthPercent != share) return 1;
            }
            return 0;
        };
    };
    machine.only({"card7"});
    // Both children are started before either result is awaited, so that their writes overlap. The
    // test's own process does not load the library.
    Child first(writer("eth2")), second(writer("eth3"));
    EXPECT_EQ(first.result(), 0);
    EXPECT_EQ(second.result(), 0);
}

// Link pause is on before the damage. Turning it off would need a write and must report the
// damage, while turning it on asks for what is already in force and succeeds. The status depends
// on the place: 12 gives a read error, 40 a data error.
TEST_F(Settings, ADamagedRegionTellsWhatIsWrongUnlessTheSettingIsInForce) {
    machine.only({"card7"});
    start();
    const CNA_HANDLE kallor = port("eth2");
    ASSERT_EQ(cnaSetFlowControl(kallor, CNA_FLOWCONTROL_ON), CNA_STATUS_OK);
    constexpr u32 kDataSize = 12, kUnused = 40;
    for (const auto& [place, status] :
         {std::pair{kDataSize, CNA_STATUS_FLASH_READ}, {kUnused, CNA_STATUS_FLASH_DATA}}) {
        // Changes the lowest bit of the byte at place + 3, so byte 15 or 43 of the region. A
        // second call restores it, which leaves the region whole for the next round.
        const auto flip_bit = [&, at = place + 3] {
            // The session ends with this function, before the library is called again.
            sim::Session session;
            const sim::PortChip chip = sim::chip_of(session, *session->description.find("nic", "eth2"));
            chip.chip.bytes()[sim::region_of(chip.chip.facts, kRegionMpiConfig)->offset + at] ^= 1;
        };
        flip_bit();
        machine.forget_calls();
        EXPECT_EQ(cnaSetFlowControl(kallor, CNA_FLOWCONTROL_OFF), status);
        EXPECT_EQ(cnaSetFlowControl(kallor, CNA_FLOWCONTROL_ON), CNA_STATUS_OK);
        EXPECT_EQ(flash_writes(), 0u);
        flip_bit();
    }
}

TEST_F(Settings, WhatAPortLacksIsRefused) {
    start();
    const CNA_HANDLE kallor = port("eth2"), orvell = port("eth8");
    machine.forget_calls();
    EXPECT_EQ(cnaSetPXEEnabled(kallor, 1), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaSetDCBXEnabled(orvell, 0), CNA_STATUS_NOT_SUPPORTED);
    // This refusal is a bad handle and not "not supported", although the handle is open.
    EXPECT_EQ(cnaSetPortVLANID(orvell, 7), CNA_STATUS_INVALID_HANDLE);
    // One more than the largest share, 100, which the table above sets with success.
    EXPECT_EQ(set_share(kallor, 101), CNA_STATUS_OUT_OF_RANGE);
    EXPECT_EQ(set_wake(port("eth7"), 1), CNA_STATUS_NOT_SUPPORTED);  // its board forbids it
    EXPECT_EQ(set_virtual_functions(orvell, 256), CNA_STATUS_BAD_PARAMETER);
    // The refusals must come before the flash is touched.
    EXPECT_EQ(flash_writes(), 0u);
}

TEST_F(Settings, AKallorDriverWithoutWakeOnLanHasFailedButIsOffInTheCache) {
    // Added before start(), so that the refresh already meets a driver that refuses the call.
    machine.add("fault", "lacks", {{"call", "nic:0x8946/5"}, {"errno", "95"}, {"times", "0"}});
    start();
    const CNA_HANDLE kallor = port("eth2");
    CNA_WAKEONLAN_CFG config;
    // The plain getter succeeds and says off. The two calls below report the driver's failure.
    EXPECT_EQ(wake(kallor), 0u);
    EXPECT_EQ(cnaGetWOLConfigV2(kallor, &config, true), CNA_STATUS_SYSTEM_CALL);
    EXPECT_EQ(set_wake(kallor, 1), CNA_STATUS_SYSTEM_CALL);
}

TEST_F(Settings, OnlyTheCacheTellsWhichFunctionsAreTheFirstOfTheirPort) {
    start();
    for (auto [ifname, can_be_set] : {std::pair{"eth6", 0x6u}, {"eth8", 0x2u}, {"eth10", 0x2u}}) {
        const CNA_HANDLE handle = port(ifname);
        for (u32 cached : {1, 0}) {
            // The mode decides bit 0 of both masks. For eth6 the second one is 0x6 | 1 = 0x7 with
            // the cache and 0x6 without it.
            cnaSetCacheDataMode(cached);
            const auto support = got(cnaGetCNAParamSupportInfo, handle);
            EXPECT_EQ(support.GetSupportedMask2, 0x2 | cached) << ifname;
            EXPECT_EQ(support.SetSupportedMask2, can_be_set | cached) << ifname;
        }
        // The mode holds for the whole process, so it is put back before the next port is opened.
        cnaSetCacheDataMode(1);
    }
}

TEST_F(Settings, WhatAnAdapterDoesNotHaveIsOffAndNeverTheCallersOwnValue) {
    start();
    for (const char* ifname : {"eth4", "eth6"}) {
        // Starts at 1, so that a call which succeeds without writing its answer is found out.
        u32 on = 1;
        EXPECT_EQ(cnaGetSRIOVStatus(ifname, &on, nullptr), CNA_STATUS_OK);
        EXPECT_EQ(on, 0u) << ifname;
    }
    // The first three entries are not 0 beforehand, so eight zeros at the end mean that the call
    // has cleared them.
    u32 masks[8] = {1, 2, 3}, size = sizeof masks;
    EXPECT_EQ(cnaNparGetPCIFunctionCapabilityMasks("eth4", masks, &size), CNA_STATUS_OK);
    EXPECT_EQ(std::ranges::count(masks, 0u), 8);
    CNA_HANDLE r7 = 0;
    ASSERT_EQ(cnaOpenPortByPhysMACAddr(address_of("eth4"), &r7), CNA_STATUS_OK);
    EXPECT_FALSE(got(cnaGetDCBXCapabilities, r7).GetDCBXConfig);

    std::vector<u8> erased(1024, 0xFF);
    // An erased region must read as shares of 0, not as the 0xFF bytes that it holds.
    ASSERT_EQ(cnaSDSetOptionRomRegion(port("eth6"), kRegionDcbx0, 1024, erased.data()), CNA_STATUS_OK);
    const auto config = got(cnaGetDCBXConfig, port("eth6"));
    EXPECT_EQ(std::pair(config.SAN_Bandwidth_Percentage, config.LAN_Bandwidth_Percentage), std::pair(0u, 0u));

    // This call fills what it can read, and leaves the rest of the record.
    CNA_PORT_PROPERTIES properties{};
    properties.GSOEnabled = properties.HeaderDataSplitEnabled = 1;
    EXPECT_EQ(cnaGetPortPropertiesV2(port("eth2"), &properties, true), CNA_STATUS_NOT_SUPPORTED);
    // The sum is 2 only if both fields still have the 1 that was put there, although the call has
    // failed.
    EXPECT_EQ(properties.GSOEnabled + properties.HeaderDataSplitEnabled, 2u);
}

TEST_F(Settings, DefaultsComeFromThePropertyFileOrAreBuiltIn) {
    // Names a single setting. The Orvell port must take its value from here, while the pause of
    // the Kallor port has no entry and needs a built-in one.
    write_file("/etc/agent.properties", "host.cna.ethernet.default.linux.bPXEEnabled=false\n");
    start();
    const CNA_HANDLE kallor = port("eth3"), orvell = port("eth8");
    // Both ports are first moved away from their defaults, so that the return to them can be seen.
    cnaSetFlowControl(kallor, CNA_FLOWCONTROL_ON);
    cnaSetPXEEnabled(orvell, 1);
    EXPECT_EQ(cnaSetPortDefaultConfigParameters(kallor), CNA_STATUS_OK);
    cnaSetPortDefaultConfigParameters(orvell);
    EXPECT_EQ(priority_pause(kallor), CNA_FLOWCONTROL_ON);
    EXPECT_FALSE(got(cnaGetPXEEnabled, orvell, true));
}

TEST_F(Settings, DefaultsThatDoNotReachTheFlashAreAFailure) {
    start();
    const CNA_HANDLE kallor = port("eth3"), orvell = port("eth8");
    // Leaves the port away from its defaults. Without a difference nothing would be written and
    // the fault below would not be met.
    ASSERT_EQ(cnaSetFlowControl(kallor, CNA_FLOWCONTROL_ON), CNA_STATUS_OK);
    machine.fault("SDUpdateOptionRomEx2", "", 0x2000006F);
    EXPECT_EQ(cnaSetPortDefaultConfigParameters(kallor), CNA_STATUS_FLASH_WRITE);
    ASSERT_EQ(set_wake(orvell, 0), CNA_STATUS_OK);
    machine.fault("nic:0x89F1/12", "", 77);
    EXPECT_EQ(cnaSetPortDefaultConfigParameters(orvell), CNA_STATUS_SYSTEM_CALL);
    // The fault has struck once and is gone, so the same request now goes through.
    EXPECT_EQ(cnaSetPortDefaultConfigParameters(orvell), CNA_STATUS_OK);
}

TEST_F(Settings, BridgingIsReadFromFlashAndFromTheSwitch) {
    start();
    for (const char* ifname : {"eth6", "eth8", "eth10"}) {
        SCOPED_TRACE(ifname);
        const auto config = got(cnaGetDCBXConfig, port(ifname));
        EXPECT_TRUE(config.IsDCBXEnabled);
        EXPECT_EQ(config.SAN_Priority_CoS, 3u);
        EXPECT_EQ(config.SAN_Bandwidth_Percentage + config.LAN_Bandwidth_Percentage, 100u);
        // The parameters agreed with the switch are checked for Orvell and Breska only.
        if (cnaIsR7VPort(port(ifname))) continue;
        const CNA_TLV_PARAMS agreed = got(cnaGetDCBXTLVParams, port(ifname)).Current;
        u32 shares = 0;
        for (const auto& group : agreed.Groups) shares += group.Bandwidth;
        // The shares of the groups must make up the whole link, and priority 3 is the one named as
        // the storage class above.
        EXPECT_EQ(shares, 100u);
        EXPECT_TRUE(agreed.Priorities[3].EnablePFC);
    }
}

TEST_F(Settings, AVirtualFunctionKeepsItsBandwidth) {
    start();
    const CNA_HANDLE breska = port("eth11");
    ASSERT_EQ(set_virtual_functions(breska, 4), CNA_STATUS_OK);
    EXPECT_EQ(got(cnaSRIOVGetPfInfo, breska, nullptr).num_active_vfs, 4u);
    // The 40 given here is what comes back as max_bw below.
    EXPECT_EQ(cnaSRIOVSetVfBandwidth(breska, 2, 10, 40, nullptr), CNA_STATUS_OK);
    CNA_SRIOV_GET_VPORT_INFO ports{};
    ports.vf_id = 2;
    ASSERT_EQ(cnaSRIOVGetVPortInfo(breska, &ports, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(ports.vport_info[0].bw.max_bw, 40u);
    EXPECT_EQ(cnaSRIOVSetVfBandwidth(port("eth2"), 2, 10, 40, nullptr), CNA_STATUS_NOT_SUPPORTED);
}

TEST_F(Settings, VirtualFunctionsAreAskedThroughTheirPort) {
    start();
    const CNA_HANDLE orvell = port("eth8"), r7v = port("eth6");
    CNA_SRIOV_CAPS caps, same;
    for (auto [handle, most] : {std::pair{orvell, 64u}, {r7v, 0u}, {port("eth2"), 0u}}) {
        // The call succeeds on each of the cards. One without virtual functions answers with a
        // maximum of 0 instead of an error.
        EXPECT_EQ(cnaGetSRIOVCapabilities(handle, &caps, &same), CNA_STATUS_OK);
        EXPECT_EQ(caps.MaxVF, most);
    }
    ASSERT_EQ(set_virtual_functions(orvell, 2), CNA_STATUS_OK);
    u32 on = 0;
    EXPECT_EQ(cnaGetSRIOVStatus("eth8", &on, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(on, 1u);

    CNA_SRIOV_VF_INFO function{};
    ASSERT_EQ(cnaSRIOVGetVfInfo(orvell, 1, &function, nullptr), CNA_STATUS_OK);
    // Functions are numbered from 0, so two of them are 0 and 1, and 2 is already out of range.
    EXPECT_NE(cnaSRIOVGetVfInfo(orvell, 2, &function, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(std::tuple(function.vf_id, function.num_vf_active_vports), std::tuple(1u, 1u));
    for (u32 check : {1, 0}) {
        CNA_SRIOV_GET_VPORT_INFO ports{};
        ports.vf_id = 1;
        EXPECT_EQ(cnaSRIOVSetVfAntiMacSpoofChk(orvell, 1, check, nullptr), CNA_STATUS_OK);
        EXPECT_EQ(cnaSRIOVGetVPortInfo(orvell, &ports, nullptr), CNA_STATUS_OK);
        // The state of the check is visible as the number of address filters: 1 when it is on and
        // 0 when it is off.
        EXPECT_EQ(ports.vport_info[0].num_mac_filter, check);
    }
    // The driver layer's "not supported" keeps its number.
    for (CNA_STATUS status :
         {cnaSRIOVCreateVfs(orvell, 4, nullptr), cnaSRIOVSetVfMacAddress(orvell, 1, {}, nullptr),
          cnaSRIOVSetVfPortVlanId(orvell, 1, 7, nullptr), cnaSRIOVGetVfInfo(r7v, 0, &function, nullptr)})
        EXPECT_EQ(status, CNA_STATUS_INVALID_HANDLE);
}

// ---- Aliases ----

using Aliases = WithLibrary;
// A path as the library knows it. file() and write_file() turn it into the place within the
// machine.
constexpr const char* kProperties = "/etc/agent.properties";

TEST_F(Aliases, AreKeptForEachAdapterPortAndAddress) {
    // Written in a process of its own, so that the reads below can only be answered from what was
    // stored.
    in_another_process([&] {
        EXPECT_EQ(cnaSetPortAlias(port("eth3"), "uplink"), CNA_STATUS_OK);
        EXPECT_EQ(cnaSetAdapterAlias(adapter("VKE9410"), "left slot"), CNA_STATUS_OK);
        EXPECT_EQ(cnaSetAliasByMACAddr(adapter("VKE9410"), CNA_ADDRESS_PHYSICAL, address_of("eth9"), "mine"),
                  CNA_STATUS_OK);
    });
    start();
    EXPECT_EQ(text_from(cnaGetPortAlias, port("eth3")), "uplink");
    EXPECT_EQ(text_from(cnaGetPortAlias, port("eth2")), "");
    EXPECT_EQ(text_from(cnaGetAdapterAlias, adapter("VKE9410")), "left slot");
    // Exactly enough for "mine" and its terminator. The adapter's alias "left slot" needs 10 bytes
    // and must be refused, not cut off.
    char text[5] = "";
    EXPECT_EQ(
        cnaGetAliasByMACAddr(adapter("VKE9410"), CNA_ADDRESS_PHYSICAL, address_of("eth9"), text, sizeof text),
        CNA_STATUS_OK);
    EXPECT_STREQ(text, "mine");
    EXPECT_EQ(cnaGetAdapterAlias(adapter("VKE9410"), text, sizeof text), CNA_STATUS_BUFFER_TOO_SMALL);
    // An equals sign or a line break would spoil the lines of the property file; the second text
    // would even add a key of its own. The third has 34 characters.
    for (const char* bad : {"a=b", "a\nhost.demomode", "thirty-two characters are too long"})
        EXPECT_EQ(cnaSetPortAlias(port("eth3"), bad), CNA_STATUS_OUT_OF_RANGE) << bad;
}

TEST_F(Aliases, EachPartitionOfAPortHasItsOwn) {
    machine.only({"card12"});
    // A second partition on port 0 of the card, the port that eth8 is on.
    machine.add("nic", "eth20",
                {{"card", "card12"},
                 {"ifname", "eth20"},
                 {"driver", "cvcnic"},
                 {"function", "2"},
                 {"port", "0"},
                 {"device", "0x9130"},
                 {"mac", "B4-C0-4A-0C-00-02"},
                 {"link", "up"},
                 {"driver_version", "5.3.41"}});
    // From when the partitions of a port took turns in one entry.
    const std::string entry = "host.cna.ethernet.hba.0.port.";
    // The old entry carries the address of eth20, yet its alias must go to eth8, the first
    // partition, and eth20 starts without one. After that the two are set independently of each
    // other.
    write_file(kProperties, "host.cna.ethernet.hba.count=1\n" + entry + "count=1\n" + entry +
                                "0.serial=" + machine.get("card12", "serial") + "\n" + entry +
                                "0.mac.address=b4c04a0c0002\n" + entry + "0.port.alias=old\n");
    start();
    EXPECT_EQ(text_from(cnaGetPortAlias, port("eth20")), "");
    EXPECT_EQ(cnaSetPortAlias(port("eth20"), "new"), CNA_STATUS_OK);
    EXPECT_EQ(text_from(cnaGetPortAlias, port("eth8")), "old");
    EXPECT_EQ(cnaSetPortAlias(port("eth8"), "first"), CNA_STATUS_OK);
    EXPECT_EQ(text_from(cnaGetPortAlias, port("eth20")), "new");
}

TEST_F(Aliases, AFullDiskLeavesTheFileAsItWas) {
    write_file(kProperties,
               "filler=" + std::string(1 << 20, 'x') + "\n");  // more than the machine writes meanwhile
    machine.only({"card7"});
    start();
    const CNA_HANDLE handle = port("eth2");
    ASSERT_EQ(cnaSetPortAlias(handle, "old"), CNA_STATUS_OK);
    const std::string before = file(kProperties);
    // By default this signal ends the process when a file grows past the limit. Ignored, it lets
    // the write fail with an error that the library can report.
    std::signal(SIGXFSZ, SIG_IGN);
    // Ten bytes less than the file has now, so a complete new copy cannot be written. An
    // unprivileged process cannot raise the limit again, as the hard one is lowered too.
    const rlimit room{before.size() - 10, before.size() - 10};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &room), 0);
    EXPECT_EQ(cnaSetPortAlias(handle, "new"), CNA_STATUS_NO_PROPERTY);
    // Compared inside EXPECT_TRUE, so that a failure does not print a megabyte of text twice.
    EXPECT_TRUE(file(kProperties) == before);
}

TEST_F(Aliases, TwoWritersLoseNothing) {
    constexpr u8 kEach = 15;
    // The two writers use separate addresses, ending in 0 to 14 and in 15 to 29. Both change the
    // same file, so an alias is lost if one writes back a copy that lacks the other's. The
    // statuses are joined with |=, so one failure is enough for a result other than 0.
    auto writer = [](u8 first) {
        return [=](Child&) {
            start();
            const CNA_HANDLE handle = adapter("VKE9242");
            CNA_STATUS failed = 0;
            for (u8 last = first; last < first + kEach; ++last)
                failed |=
                    cnaSetAliasByMACAddr(handle, CNA_ADDRESS_PHYSICAL, {{2, 0, 0, 0, 0, last}, {}}, "#");
            return failed;
        };
    };
    machine.only({"card7"});
    Child first(writer(0)), second(writer(kEach));
    EXPECT_EQ(first.result(), 0);
    EXPECT_EQ(second.result(), 0);
    // Each alias is a single "#", so 2 * 15 = 30 of them must be in the file.
    EXPECT_EQ(std::ranges::count(file(kProperties), '#'), 2 * kEach);
}

// ---- Demo mode ----

using Demo = WithLibrary;

TEST_F(Demo, AFileInTheWorkingDirectoryIsTheAdapter) {
    // The fixture has made the machine's directory the working one, so the file lands there. It
    // must exist before start().
    std::ofstream("agent.properties") << "host.demomode=1\n"
                                         "host.cna.ethernet.hba.count=1\n"  // its ports are not counted
                                         "host.cna.ethernet.hba.0.port.0.serial=DEMO1\n"
                                         "host.cna.ethernet.hba.0.port.0.Name=Showpiece\n"
                                         "host.cna.ethernet.hba.0.port.0.mac.address=020000000001\n"
                                         "host.cna.ethernet.hba.0.port.0.flowControl=1\n"
                                         "host.cna.fc.hba.0.port.0.wwpn=2100000000000001\n";
    start();
    // From here on no call may reach the machine, which the last line checks. What start() did is
    // left out.
    machine.forget_calls();
    EXPECT_EQ(models(), std::vector<std::string>{"Showpiece"});
    CNA_HANDLE ports[3] = {};
    // Opens the one port in three ways: by its place on the adapter, by its MAC address and by its
    // port name. The last two match the keys in the file.
    EXPECT_EQ(cnaOpenPortByAdapter(adapter("Showpiece"), 0, &ports[0]), CNA_STATUS_OK);
    EXPECT_EQ(cnaOpenPortByPhysMACAddr({{2, 0, 0, 0, 0, 1}, {}}, &ports[1]), CNA_STATUS_OK);
    EXPECT_EQ(cnaOpenPortByPortWWN({{0x21, 0, 0, 0, 0, 0, 0, 1}}, &ports[2]), CNA_STATUS_OK);
    EXPECT_EQ(cnaSetFlowControl(ports[0], CNA_FLOWCONTROL_ON), CNA_STATUS_OK);
    // The change was made through the first handle, and the others must see it too.
    for (CNA_HANDLE handle : ports) EXPECT_EQ(link_pause(handle), CNA_FLOWCONTROL_ON);
    // The setting is stored in the file itself, where the line began with the value 1.
    EXPECT_NE(base::file::read_text("agent.properties")->find(".flowControl=5\n"), std::string::npos);
    EXPECT_EQ(cnaSetTxWorkQueueSize(ports[0], 64), CNA_STATUS_NO_PROPERTY);  // only keys that it has
    CNA_BOOLEAN is_of_family;
    EXPECT_EQ(cnaGetIsKallorAdapter(adapter("Showpiece"), &is_of_family), CNA_STATUS_NOT_FOUND);  // no chip
    EXPECT_TRUE(machine.calls().empty());
}

}  // namespace
