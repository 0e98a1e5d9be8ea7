// A write goes to the port that was named, or nowhere.
#include <filesystem>

#include "base/file.h"
#include "base/flash_regions.h"
#include "base/host.h"
#include "tests/nicmgr/api/library.h"

namespace {

// Lets a test move interface names between ports behind the library's back. The machine's records
// keep the names they began with, so machine.get("eth8", ...) and address_of("eth8") mean the same
// hardware after a swap.
class RightPort : public WithLibrary {
  protected:
    void swap_names(const char* first, const char* second) {
        machine.set(first, "ifname", second);
        machine.set(second, "ifname", first);
    }
    // The whole description as text, so that a change to any card shows in a comparison. If it
    // cannot be read, the text is empty.
    std::string description() const {
        return base::file::read_text(machine.directory + "/machine.txt").value_or("");
    }
    CNA_HANDLE port_ = 0;
};

// One write to try, and the interface whose port it is meant for.
struct Write {
    const char *name, *ifname;
    CNA_STATUS (*write)(CNA_HANDLE port);
};

// The zeroed record switches waking off, unlike set_wake(), which takes the state and also sets an
// event.
CNA_STATUS wake(CNA_HANDLE port) {
    CNA_WAKEONLAN_CFG config{};
    return cnaSetWOLConfig(port, config);
}

CNA_STATUS set_virtual_functions(CNA_HANDLE port) {
    u32 on = 1, count = 4;
    return cnaSetSRIOVStatus(port, &on, &count, &count, nullptr);
}

CNA_STATUS erase_region(CNA_HANDLE port) {
    std::vector<u8> erased(1024, 0xFF);
    return cnaSDSetOptionRomRegion(port, kRegionDcbx0, 1024, erased.data());
}

// Kallor ports are not in the table. They find their interface again under its new name, as a test
// further down shows, and so are not refused.
const Write kWrites[] = {
    {"Wake", "eth8", wake},
    {"Boot", "eth6", [](CNA_HANDLE port) { return cnaSetPXEEnabled(port, 0); }},
    {"Parity", "eth6", [](CNA_HANDLE port) { return cnaSetParityControl(port, CVTOOLS_PARITY_NONE); }},
    {"Beacon", "eth10", [](CNA_HANDLE port) { return cnaSetPortBeaconStatus(port, CNA_BEACON_ON); }},
    {"VirtualFunctions", "eth8", set_virtual_functions},
    {"Bandwidth", "eth8", [](CNA_HANDLE port) { return cnaSRIOVSetVfBandwidth(port, 2, 10, 40, nullptr); }},
    {"SpoofCheck", "eth8", [](CNA_HANDLE port) { return cnaSRIOVSetVfAntiMacSpoofChk(port, 2, 1, nullptr); }},
    {"Region", "eth6", erase_region},
    {"Defaults", "eth8", cnaSetPortDefaultConfigParameters},
};

// Found by GoogleTest through the argument's type. Failures then show the name of the row instead
// of the bytes of the struct.
void PrintTo(const Write& write, std::ostream* out) { *out << write.name; }

class EachWrite : public RightPort, public testing::WithParamInterface<Write> {};
INSTANTIATE_TEST_SUITE_P(RightPort, EachWrite, testing::ValuesIn(kWrites),
                         [](auto& row) { return std::string(row.param.name); });

// The handle is opened first and the names are swapped afterwards without a refresh, so the name
// that the library remembers now belongs to another port. That port is once the sibling on the
// same card ("eth8" gives 8 + 1, "eth9") and once a port of another card. The write must fail and
// leave no trace on either.
TEST_P(EachWrite, IsRefusedOnceItsInterfaceBelongsToAnotherPort) {
    const std::string first = GetParam().ifname,
                      sibling = "eth" + std::to_string(std::stoi(first.substr(3)) + 1);
    const char* elsewhere = first == "eth6" ? "eth8" : "eth6";
    start();
    const CNA_HANDLE handle = port(first.c_str());
    // Two of the rows address virtual function 2, which is there only after virtual functions have
    // been switched on.
    ASSERT_EQ(set_virtual_functions(port("eth8")), CNA_STATUS_OK);
    for (const std::string& other : {sibling, std::string(elsewhere)}) {
        SCOPED_TRACE(other);
        swap_names(first.c_str(), other.c_str());
        machine.forget_calls();
        // Taken after the swap, so that the swap itself does not count as a change.
        const std::string before = description();
        EXPECT_EQ(GetParam().write(handle), CNA_STATUS_INVALID_HANDLE);
        EXPECT_EQ(flash_writes(), 0u);
        // These two calls are not among those that flash_writes() counts, so they are looked for
        // separately.
        EXPECT_TRUE(machine.calls("nic:0x89F4/5").empty() && machine.calls("nic:0x89F4/6").empty());
        EXPECT_EQ(description(), before);
        // Each record gets its own name back, so the next round starts from the true names.
        machine.set(first, "ifname", first);
        machine.set(other, "ifname", other);
    }
    // With the names restored the same handle works again, which shows that the swap was the
    // reason for the refusals.
    EXPECT_EQ(GetParam().write(handle), CNA_STATUS_OK);
}

TEST_F(RightPort, ANameMeansItsNewPortAfterARefreshAndNoneBefore) {
    start();
    swap_names("eth8", "eth9");
    CNA_HANDLE named = 0;
    // The cache still ties the name to the old port. Opening it must fail, rather than give a port
    // that the name no longer means.
    EXPECT_NE(cnaOpenPortByIfName("eth8", &named), CNA_STATUS_OK);
    cnaRefreshCacheData();
    ASSERT_EQ(cnaOpenPortByIfName("eth8", &named), CNA_STATUS_OK);
    // The machine's record "eth9" now carries the name eth8, so its address is the one expected.
    EXPECT_EQ(cnaMAC_CMP(got(cnaGetPhysicalMACAddress, named), address_of("eth9")), 0);
}

TEST_F(RightPort, AnInterfaceOfABondIsOpenedByItsOwnAddress) {
    // Interfaces in a bond show one common address. The own address of eth8 is saved as the
    // permanent one first, because the next line overwrites it with that of eth9.
    machine.set("eth8", "permanent_mac", machine.get("eth8", "mac"));
    machine.set("eth8", "mac", machine.get("eth9", "mac"));
    start();
    for (auto [ifname, number] : {std::pair{"eth8", 0u}, {"eth9", 1u}}) {
        CNA_HANDLE named = 0;
        ASSERT_EQ(cnaOpenPortByIfName(ifname, &named), CNA_STATUS_OK);
        // The last byte of the address tells the two ports apart: 0 for eth8 and 1 for eth9.
        EXPECT_EQ(got(cnaGetPhysicalMACAddress, named).Data[5], number) << ifname;
    }
}

TEST_F(RightPort, AKallorPortInABondIsNotTakenForTheOther) {
    start();
    port("eth3");  // the flash has its own address by now
    // From here both interfaces show the address of eth2, so the address alone no longer tells
    // which one belongs to the port.
    machine.set("eth3", "mac", machine.get("eth2", "mac"));
    cnaRefreshCacheData();
    CNA_HANDLE first = 0, second = 0;
    ASSERT_EQ(cnaOpenPortByIfName("eth2", &first), CNA_STATUS_OK);
    EXPECT_EQ(cnaSetMTU(first, 9000, false), CNA_STATUS_OK);
    // The two values are joined as text: 9000 on eth2, and 1500 left alone on eth3.
    EXPECT_EQ(machine.get("eth2", "mtu") + machine.get("eth3", "mtu"), "90001500");
    // The interface eth3 no longer shows its port's own address, so opening it by name fails
    // instead of giving the port of eth2.
    EXPECT_NE(cnaOpenPortByIfName("eth3", &second), CNA_STATUS_OK);
}

TEST_F(RightPort, AKallorPortFindsItsInterfaceUnderItsNewName) {
    start();
    const CNA_HANDLE handle = port("eth2");
    // The handle is not reopened and the cache not refreshed, so the library has to find the new
    // name by itself.
    swap_names("eth2", "eth3");
    EXPECT_EQ(cnaSetMTU(handle, 9000, false), CNA_STATUS_OK);
    EXPECT_EQ(wake(handle), CNA_STATUS_OK);
    // The record "eth2" is the port that was opened, though its interface is now called eth3. The
    // change must have gone there.
    EXPECT_EQ(machine.get("eth2", "mtu") + machine.get("eth3", "mtu"), "90001500");
    EXPECT_EQ(machine.get("eth2", "wol"), "0");
}

TEST_F(RightPort, AKallorPortIsTheOneWithTheNameThoughTheFirstFunctionIsSilent) {
    const CNA_WWN second{{0x21, 1, 0xB4, 0xC0, 0x4A, 7, 0, 3}};
    // The function fc9, which belongs to eth2, fails to open. The second port must still be
    // recognised as the second, and not move up to become the first.
    machine.add("fault", "silent",
                {{"call", "SDOpenDevice"}, {"on", "fc9"}, {"status", "0x20000071"}, {"times", "0"}});
    cnaLoadLibrary();
    CNA_HANDLE handle = 0;
    ASSERT_EQ(cnaOpenPortByPortWWN(second, &handle), CNA_STATUS_OK);
    EXPECT_EQ(cnaSetFlowControl(handle, CNA_FLOWCONTROL_ON), CNA_STATUS_OK);
    // The fault has to go before the check, which reads both ports. The setting must be found on
    // eth3 alone.
    machine.remove("silent");
    EXPECT_EQ(got(cnaGetFlowControl, port("eth2"), nullptr), CNA_FLOWCONTROL_OFF);
    EXPECT_EQ(got(cnaGetFlowControl, port("eth3"), nullptr), CNA_FLOWCONTROL_ON);
}

TEST_F(RightPort, AKallorPortIsFoundByTheNameThatItRunsWith) {
    const CNA_WWN other{{0x21, 9, 0xB4, 0xC0, 0x4A, 7, 0, 9}};
    // The running name is changed to one of its own before the load. Opening by that name must
    // lead to the second port, whose address ends in 1.
    machine.set("fc10", "wwpn", "21-09-B4-C0-4A-07-00-09");
    cnaLoadLibrary();
    CNA_HANDLE handle = 0;
    ASSERT_EQ(cnaOpenPortByPortWWN(other, &handle), CNA_STATUS_OK);
    EXPECT_EQ(got(cnaGetPhysicalMACAddress, handle).Data[5], 1);
}

TEST_F(RightPort, APortThatDoesNotTellItsAddressAnswersAndIsNotChanged) {
    start();
    for (const char* ifname : {"eth6", "eth8", "eth10"}) {
        SCOPED_TRACE(ifname);
        // Opened while the address can still be read; the faults come afterwards.
        const CNA_HANDLE handle = port(ifname);
        // Each fault is stored under the name of its call, which is how the last line of the loop
        // removes it.
        for (const char* call : {"nic:0x89F1/1", "nic:0x89F1/10", "nic:0x8946/3"})
            machine.add("fault", call, {{"call", call}, {"on", ifname}, {"errno", "5"}, {"times", "0"}});
        machine.forget_calls();
        EXPECT_STREQ(got(cnaGetPortProperties, handle).IfName, ifname);
        EXPECT_EQ(got(cnaGetPortBandwidth, handle), 10000u);
        // The value does not matter here. got() itself expects the call to succeed.
        got(cnaGetChimneyMode, handle, false);
        CNA_SRIOV_CAPS caps, same;
        EXPECT_EQ(cnaGetSRIOVCapabilities(handle, &caps, &same), CNA_STATUS_OK);
        EXPECT_EQ(caps.MaxVF, cnaIsR7VPort(handle) ? 0u : 64u);
        // Reading goes on without the address, but a write needs proof of the right port and is
        // refused before it reaches the flash.
        EXPECT_NE(cnaSetPXEEnabled(handle, 0), CNA_STATUS_OK);
        EXPECT_NE(cnaSRIOVSetVfBandwidth(handle, 2, 10, 40, nullptr), CNA_STATUS_OK);
        EXPECT_EQ(flash_writes() + machine.calls("nic:0x89F4/5").size(), 0u);
        for (const char* call : {"nic:0x89F1/1", "nic:0x89F1/10", "nic:0x8946/3"}) machine.remove(call);
    }
}

// It shows no address, neither the chip's nor that of its flash.
TEST_F(RightPort, ABoardWithoutItsConfigurationTakesASavedOne) {
    std::vector<u8> saved(0x5000), erased(saved.size(), 0xFF);
    CNA_LINK_PROPERTIES link;
    // Asks for the link while eth9 has changed names with another interface, then puts both names
    // back. The status tells whether the library noticed.
    const auto swap_with = [&](const char* other) {
        swap_names("eth9", other);
        const CNA_STATUS status = cnaGetLinkProperties(port_, &link);
        machine.set("eth9", "ifname", "eth9");
        machine.set(other, "ifname", other);
        return status;
    };
    machine.only({"card12", "card13"});
    start();
    ASSERT_EQ(cnaSDGetOptionRomRegion(port("eth8"), kRegionBoardConfig, 0x5000, saved.data()), 0);
    // The configuration is saved and then overwritten with 0xFF. With the permanent addresses
    // zeroed as well, neither source can identify the ports of this board.
    ASSERT_EQ(cnaSDSetOptionRomRegion(port("eth8"), kRegionBoardConfig, 0x5000, erased.data()), 0);
    for (const char* ifname : {"eth8", "eth9"}) machine.set(ifname, "permanent_mac", "00-00-00-00-00-00");
    cnaRefreshCacheData();
    ASSERT_EQ(cnaOpenPortByIfName("eth9", &port_), CNA_STATUS_OK);
    // Even without an address, a port of another card is not accepted in place of this one.
    EXPECT_EQ(swap_with("eth10"), CNA_STATUS_INVALID_HANDLE);
    // Writing must be allowed in this state, or a blank board could never be repaired.
    ASSERT_EQ(cnaSDSetOptionRomRegion(port_, kRegionBoardConfig, 0x5000, saved.data()), CNA_STATUS_OK);
    EXPECT_EQ(cnaGetLinkProperties(port_, &link), CNA_STATUS_OK);
    // Now that the address is back, even the sibling on the same board is told apart.
    EXPECT_EQ(swap_with("eth8"), CNA_STATUS_INVALID_HANDLE);
    cnaRefreshCacheData();
    EXPECT_EQ(cnaMAC_CMP(got(cnaGetPhysicalMACAddress, port_), address_of("eth9")), 0);
}

TEST_F(RightPort, ABoardThatCannotBeReadIsNotTakenForABlankOne) {
    machine.only({"card11"});
    for (const char* ifname : {"eth6", "eth7"}) machine.set(ifname, "permanent_mac", "00-00-00-00-00-00");
    start();
    const CNA_HANDLE handle = port("eth6");
    swap_names("eth6", "eth7");
    // The number of failing flash reads grows from 10 to 39, so that reading recovers at a
    // different point of the check each time. The write must be refused at each of them.
    for (int failures = 10; failures < 40; ++failures) {  // the address fails, the serial number may not
        const std::string fault = "rom" + std::to_string(failures);
        machine.add(
            "fault", fault,
            {{"call", "nic:rom"}, {"on", "eth7"}, {"times", std::to_string(failures)}, {"errno", "5"}});
        EXPECT_NE(cnaSetPXEEnabled(handle, 0), CNA_STATUS_OK) << failures;
        machine.remove(fault);
    }
}

TEST_F(RightPort, AFailedReadIsNotTakenForAnotherPort) {
    machine.only({"card12"});
    start();
    for (const char* ifname : {"eth8", "eth9"}) {
        got(cnaGetPXEEnabled, port(ifname), true);  // the flash has the old address by now
        // The number is taken from the interface name: eth8 gets an address that ends in 08. It
        // differs from the one in the flash, so the two sources disagree from now on.
        machine.set(ifname, "permanent_mac", "B4-C0-4A-55-55-0" + std::string(ifname + 3));
        cnaRefreshCacheData();
        const CNA_HANDLE handle = port(ifname);
        // Fails one read of the address at a time, from the first to the eleventh. The handle is
        // good throughout, so no single failure may make the library refuse it.
        for (int nth = 1; nth < 12; ++nth) {
            machine.add("fault", "once",
                        {{"call", "nic:0x89F1/1"}, {"nth", std::to_string(nth)}, {"errno", "5"}});
            CNA_LINK_PROPERTIES link;
            EXPECT_EQ(cnaGetLinkProperties(handle, &link), CNA_STATUS_OK) << ifname << " " << nth;
            machine.remove("once");
        }
    }
}

// The board of the second port forbids to wake by it.
TEST_F(RightPort, DefaultsLeaveOutWhatAPortCannotTake) {
    start();
    const CNA_HANDLE r7v = port("eth7");
    // Switched off first, so that finding it on again proves that the defaults were applied. The
    // port's inability to wake must neither stop them nor turn the result into an error.
    ASSERT_EQ(cnaSetPXEEnabled(r7v, 0), CNA_STATUS_OK);
    EXPECT_EQ(cnaSetPortDefaultConfigParameters(r7v), CNA_STATUS_OK);
    EXPECT_TRUE(got(cnaGetPXEEnabled, r7v, true));
}

TEST_F(RightPort, DefaultsThatCannotBeReadAreNotWritten) {
    const std::string file = base::host::path("/etc/agent.properties");
    std::filesystem::remove(file);
    // A directory in place of the property file exists but cannot be read as one. This is not the
    // same as a missing entry, for which a built-in value is used, so nothing may be written.
    std::filesystem::create_directory(file);
    start();
    for (const char* ifname : {"eth3", "eth8"}) {
        const CNA_HANDLE handle = port(ifname);
        machine.forget_calls();
        EXPECT_EQ(cnaSetPortDefaultConfigParameters(handle), CNA_STATUS_FILE_ACCESS) << ifname;
        EXPECT_EQ(flash_writes(), 0u) << ifname;
    }
}

}  // namespace
