#include <array>
#include <set>

#include "base/blowfish.h"
#include "base/host.h"
#include "tests/nicmgr/api/library.h"

namespace {

using Discovery = WithLibrary;
using Names = std::vector<std::string>;

struct Card {
    const char *record, *first, *second;
    CNA_BOOLEAN (*is_of_its_family)(CNA_HANDLE);
};
constexpr Card kCards[] = {{"card7", "eth2", "eth3", cnaIsKallorPort},
                           {"card14", "eth4", "eth5", cnaIsR7VPort},  // R7 counts as R7V
                           {"card11", "eth6", "eth7", cnaIsR7VPort},
                           {"card12", "eth8", "eth9", cnaIsOrvellPort},
                           {"card13", "eth10", "eth11", cnaIsBreskaPort}};

Names ports_of(CNA_HANDLE adapter) {
    u32 count = 0;
    CNA_PORT_PROPERTIES* ports = nullptr;
    EXPECT_EQ(cnaGetAdapterPorts(adapter, &count, &ports), CNA_STATUS_OK);
    Names names;
    for (u32 i = 0; i < count; ++i) names.push_back(ports[i].IfName);
    cnaFreeMem(ports);
    return names;
}

class OnEachSystem : public WithLibrary, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Discovery, OnEachSystem, testing::Values("Linux", "VMkernel"),
                         [](auto& row) { return std::string(row.param); });

TEST_P(OnEachSystem, EveryFamilyIsFoundWithItsPorts) {
    machine.set("host", "sysname", GetParam());
    start();
    EXPECT_EQ(models().size(), std::size(kCards));
    for (const Card& card : kCards) {
        SCOPED_TRACE(card.record);
        const CNA_HANDLE handle = adapter(machine.get(card.record, "model").c_str());
        const auto properties = got(cnaGetAdapterProperties, handle);
        EXPECT_EQ(properties.SerialNumber, machine.get(card.record, "serial"));
        EXPECT_EQ(properties.DriverVersion, machine.get(card.first, "driver_version"));
        EXPECT_EQ(ports_of(handle), (Names{card.first, card.second}));

        CNA_HANDLE second = 0;
        ASSERT_EQ(cnaOpenPortByAdapter(handle, 1, &second), CNA_STATUS_OK);
        EXPECT_EQ(cnaMAC_CMP(got(cnaGetPhysicalMACAddress, second), address_of(card.second)), 0);
        EXPECT_EQ(got(cnaGetLinkProperties, second).Status,
                  machine.get(card.second, "link") == "up" ? 1u : 2u);
        for (const Card& other : kCards)
            EXPECT_EQ(other.is_of_its_family(second), other.is_of_its_family == card.is_of_its_family)
                << other.record;
        EXPECT_NE(cnaOpenPortByAdapter(handle, 2, &second), CNA_STATUS_OK);
    }
}

TEST_F(Discovery, KallorOpensInEveryWayWithAndWithoutTheCache) {
    const CNA_WWN port_name{{0x21, 1, 0xB4, 0xC0, 0x4A, 7, 0, 3}},
        node_name{{0x20, 0, 0xB4, 0xC0, 0x4A, 7, 0, 2}};
    cnaLoadLibrary();
    EXPECT_EQ(models(), Names{"VKE9242"});
    for (bool cached : {false, true}) {
        SCOPED_TRACE(cached);
        if (cached) start();
        CNA_HANDLE adapters[2] = {}, ports[4] = {};
        u32 index;
        EXPECT_EQ(cnaOpenAdapterByWWN(node_name, &adapters[0]), CNA_STATUS_OK);
        EXPECT_EQ(cnaOpenAdapterByMACAddr(address_of("eth3"), &adapters[1], &index), CNA_STATUS_OK);
        for (CNA_HANDLE handle : adapters) EXPECT_EQ(ports_of(handle), (Names{"eth2", "eth3"}));
        EXPECT_EQ(cnaOpenPortByIfName("eth3", &ports[0]), CNA_STATUS_OK);
        EXPECT_EQ(cnaOpenPortByPhysMACAddr(address_of("eth3"), &ports[1]), CNA_STATUS_OK);
        EXPECT_EQ(cnaOpenPortByPortWWN(port_name, &ports[2]), CNA_STATUS_OK);
        EXPECT_EQ(cnaOpenPortByAdapter(adapters[0], 1, &ports[3]), CNA_STATUS_OK);
        for (CNA_HANDLE handle : ports) EXPECT_EQ(got(cnaGetPortNo, handle), 1u);
        EXPECT_NE(cnaOpenPortByIfName("eth99", &ports[0]), CNA_STATUS_OK);
        EXPECT_NE(cnaOpenAdapterByWWN({}, &adapters[0]), CNA_STATUS_OK);
    }
}

TEST_F(Discovery, OneFailingPortHidesNoOther) {
    machine.fault("SDOpenDevice", "fc9", 0x20000071, 1, 0);
    machine.add("fault", "gone", {{"call", "nic:open"}, {"on", "eth8"}, {"errno", "19"}, {"times", "0"}});
    start();
    EXPECT_EQ(models().size(), std::size(kCards));
    for (const char* ifname : {"eth3", "eth7", "eth9", "eth10"})
        EXPECT_STREQ(got(cnaGetPortProperties, port(ifname)).IfName, ifname);
}

TEST_F(Discovery, AHandleOfAnAdapterThatHasGoneSaysSo) {
    start();
    const CNA_HANDLE kallor = port("eth2");
    machine.remove("card7");
    CNA_LINK_PROPERTIES link;
    EXPECT_NE(cnaGetLinkProperties(kallor, &link), CNA_STATUS_OK);
    cnaRefreshCacheData();
    EXPECT_EQ(models().size(), std::size(kCards) - 1);
}

TEST_F(Discovery, CachedAnswersCostNoMoreThanTheHandleCheck) {
    start();
    for (const char* ifname : {"eth2", "eth8"}) {
        const CNA_HANDLE handle = port(ifname);
        machine.forget_calls();
        got(cnaGetPortBandwidth, handle);  // a constant
        const std::size_t check = machine.calls().size();
        machine.set(ifname, "mtu", "9000");
        EXPECT_NE(got(cnaGetJumboFramesConfig, handle).rxMaxSize, 9000u);
        got(cnaGetWOLConfig, handle);
        got(cnaGetPortProperties, handle);
        EXPECT_LE(machine.calls().size(), 4 * check) << ifname;
    }
    EXPECT_EQ(got(cnaGetJumboFramesConfigV2, port("eth2"), true).rxMaxSize, 9000u);
}

TEST_F(Discovery, VpdAndBootVersionsComeFromTheFlash) {
    start();
    for (const Card& card : kCards) {
        SCOPED_TRACE(card.record);
        if (card.record == std::string("card14")) continue;  // no layout table leads to it
        const auto vpd = got(cnaGetAdapterVPDInfo, adapter(machine.get(card.record, "model").c_str()));
        const std::span entries(vpd.Entries, vpd.NumEntries);
        const auto serial =
            std::ranges::find_if(entries, [](auto& entry) { return entry.Tag == std::string("SN"); });
        ASSERT_NE(serial, entries.end());
        EXPECT_EQ(reinterpret_cast<const char*>(serial->FieldData), machine.get(card.record, "serial"));
    }
    char pxe[32], fcode[32], efi[32];
    ASSERT_EQ(cnaGetNicBootVersions(port("eth2"), pxe, fcode, efi, 32), CNA_STATUS_OK);
    EXPECT_EQ((Names{pxe, fcode, efi}), (Names{"02.21", "02.08", "02.28"}));
    for (const char* model : {"VKE9320", "VKE9410", "VKE9520"})
        EXPECT_STRNE(got(cnaGetAdapterProperties, adapter(model)).PXEVersion, "N/A") << model;
    machine.forget_calls();
    ASSERT_EQ(cnaGetNicBootVersions(port("eth10"), pxe, fcode, efi, 32), CNA_STATUS_OK);
    EXPECT_EQ((Names{pxe, fcode, efi}), (Names{"0.0.3.2b", "04.11", "0.0.6.25"}));
    u32 bytes_read = 0;  // the others that read flash wait meanwhile
    for (const auto& call : machine.calls("nic:0x89F1/10"))
        bytes_read += static_cast<u32>(std::stoul(call.size));
    EXPECT_LT(bytes_read, 0x4000u);
}

TEST_F(Discovery, KallorTellsItsTransceiverAndItsFcPort) {
    machine.set("fc10", "function", "0");  // as a guest sees it
    cnaLoadLibrary();
    CNA_DMI_MEDIA media;
    CNA_DMI_ENVIRONMENT sensors;
    ASSERT_EQ(cnaGetParsedTransceiverDMIData(port("eth3"), &media, &sensors), CNA_STATUS_OK);
    EXPECT_TRUE(media.IsCorvaneSFP);
    EXPECT_EQ(sensors.VoltageStatus, CNA_DMI_NORMAL);
    EXPECT_NEAR(sensors.Voltage, 3.3, 0.1);

    u8 pages[511];
    CNA_SIZE size = sizeof pages;
    EXPECT_EQ(cnaGetTransceiverDMIData(port("eth3"), &size, pages), CNA_STATUS_BUFFER_TOO_SMALL);

    for (bool cached : {false, true}) {
        SCOPED_TRACE(cached);
        if (cached) start();
        CNA_FCOE_LINKAGE* linkage = nullptr;
        u32 count = 0;
        ASSERT_EQ(cnaGetFCoELinkage(port("eth3"), &linkage, &count), CNA_STATUS_OK);
        EXPECT_EQ(count, 1u);
        EXPECT_STREQ(cnaWWNToStr(linkage->FCPortWWN), "21:01:b4:c0:4a:07:00:03");
        EXPECT_STREQ(cnaWWNToStr(linkage->FCNodeWWN), "20:01:b4:c0:4a:07:00:03");
        EXPECT_STREQ(cnaFCADDRToStr(linkage->FCAddr), "010B00");
        cnaFreeMem(linkage);
    }
}

// Each row has requests of which every single one is tried. One that fails may leave a gap in the cache,
// which the getters then fill. A silent function of the FC library is no answer at all.
TEST_F(Discovery, AFailedRequestOfARefreshIsTakenForNoAnswer) {
    using Answers = std::vector<std::string>;
    const auto add = [](Answers& answers, CNA_STATUS status, const auto& value) {
        const auto* bytes = reinterpret_cast<const char*>(&value);
        answers.push_back(status ? "" : std::string(bytes, sizeof value));
    };
    const auto ask = [&](CNA_HANDLE port, CNA_HANDLE adapter) {
        Answers answers;
        CNA_BOOLEAN on{};
        CNA_DCBX_PORT_CONFIG bridging{};
        CNA_WAKEONLAN_CFG wake{};
        CNA_BOOTINFO boot{};
        CNA_JUMBOFRAMES_CFG frames{};
        CNA_PORT_PROPERTIES properties{};
        u32 chimney{};
        std::array<char, 32> name{};
        std::array<u8, 512> transceiver{};
        CNA_SIZE size = transceiver.size();
        add(answers, cnaGetDCBXEnabled(port, &on), on);
        add(answers, cnaGetDCBXConfig(port, &bridging), bridging);
        add(answers, cnaGetWOLConfig(port, &wake), wake);
        add(answers, cnaGetAdapterBootInfo(adapter, &boot), boot);
        add(answers, cnaGetJumboFramesConfig(port, &frames), frames);
        add(answers, cnaGetIfName(port, name.data(), name.size(), false), name);
        add(answers, cnaGetPortProperties(port, &properties), properties.IfName);
        add(answers, cnaGetChimneyMode(port, &chimney, false), chimney);
        add(answers, cnaGetTransceiverDMIData(port, &size, transceiver.data()), transceiver);
        return answers;
    };
    const struct {
        const char *ifname, *model, *call, *on, *item;
        int requests;
    } rows[] = {{"eth8", "VKE9410", "nic:0x89F1/5", "eth8", "0x0", 26},
                {"eth8", "VKE9410", "nic:0x89F1/10", "eth8", "", 12},
                {"eth8", "VKE9410", "nic:0x8946/1", "eth8", "", 1},
                {"eth8", "VKE9410", "nic:0x8946/3", "eth8", "", 1},
                {"eth2", "VKE9242", "SDOpenDevice", "fc9", "", 1},
                {"eth2", "VKE9242", "nic:0x8921", "eth2", "", 1}};
    machine.only({"card7", "card12"});
    start();
    for (const auto& row : rows) {
        const Answers right = ask(port(row.ifname), adapter(row.model));
        for (int nth = 1; nth <= row.requests; ++nth) {
            SCOPED_TRACE(std::string(row.call) + " " + std::to_string(nth));
            const std::string fault = row.call + std::to_string(nth);
            machine.add("fault", fault,
                        {{"call", row.call},
                         {"on", row.on},
                         {"region", row.item},
                         {"nth", std::to_string(nth)},
                         {"times", "1"},
                         {row.call[0] == 'S' ? "status" : "errno", "5"}});
            cnaRefreshCacheData();
            machine.remove(fault);
            CNA_HANDLE handle = 0;
            if (cnaOpenPortByPhysMACAddr(address_of(row.ifname), &handle)) {
                EXPECT_STREQ(row.ifname, "eth2");
                continue;
            }
            const Answers now = ask(handle, adapter(row.model));
            for (std::size_t i = 0; i < now.size(); ++i)
                EXPECT_TRUE(now[i] == right[i] || (now[i].empty() && row.call[0] == 'S')) << i;
            cnaRefreshCacheData();
            EXPECT_TRUE(ask(handle, adapter(row.model)) == right);
        }
    }
}

TEST_F(Discovery, APortIsListedWithItsChipOrNotAtAll) {
    machine.only({"card12"});
    start();
    int listed = 0;
    for (int nth = 1; nth <= 8; ++nth) {
        const std::string fault = "busy" + std::to_string(nth);
        machine.add("fault", fault,
                    {{"call", "nic:0x89F1/5"},
                     {"on", "eth8"},
                     {"region", "0x0"},
                     {"nth", std::to_string(nth)},
                     {"times", "4"},
                     {"errno", "16"}});
        cnaRefreshCacheData();
        machine.remove(fault);
        CNA_HANDLE handle = 0;
        if (cnaOpenPortByPhysMACAddr(address_of("eth8"), &handle)) continue;
        ++listed;
        EXPECT_TRUE(cnaIsOrvellPort(handle)) << nth;
    }
    EXPECT_GT(listed, 0);
}

TEST_F(Discovery, APartitionWithoutAnAddressAnswersForItself) {
    machine.only({"card12"});
    for (const char* function : {"8", "10"})
        machine.add("nic", "eth2" + std::string(function),
                    {{"card", "card12"},
                     {"ifname", "eth2" + std::string(function)},
                     {"driver", "cvcnic"},
                     {"function", function},
                     {"port", "0"},
                     {"device", "0x9130"},
                     {"mac", "B4-C0-4A-0C-01-0" + std::string(function).substr(0, 1)},
                     {"permanent_mac", "00-00-00-00-00-00"},
                     {"link", "up"},
                     {"driver_version", "5.3.41"}});
    const std::string entry = "host.cna.ethernet.hba.0.port.";  // of another board
    write_file("/etc/agent.properties", "host.cna.ethernet.hba.count=1\n" + entry + "count=9\n" + entry +
                                            "8.serial=OTHER\n" + entry + "8.mac.address=000000000000\n" +
                                            entry + "8.port.alias=other\n");
    start();
    std::set<u32> ids;
    for (const char* ifname : {"eth8", "eth28", "eth210"}) {
        CNA_HANDLE handle = 0;
        ASSERT_EQ(cnaOpenPortByIfName(ifname, &handle), CNA_STATUS_OK);
        const auto properties = got(cnaGetPortProperties, handle);
        EXPECT_STREQ(properties.IfName, ifname);
        EXPECT_EQ(cnaMAC_CMP(got(cnaGetCurrentAddress, handle, false), address_of(ifname)), 0) << ifname;
        EXPECT_EQ(text_from(cnaGetPortAlias, handle), "") << ifname;
        ids.insert(properties.PortID);
    }
    EXPECT_EQ(ids.size(), 3u);
}

TEST_F(Discovery, EachDriversCountersReachTheSameMembers) {
    start();
    for (auto [ifname, sent] : {std::pair{"eth2", 700000u}, {"eth4", 1400000u}, {"eth8", 2800000u}})
        EXPECT_EQ(got(cnaGetNICStatistics, port(ifname)).txs.txBytes + 0, sent) << ifname;
    EXPECT_EQ(got(cnaGetXGMACStatistics, port("eth3")).rxPktsOK, 2997u);
}

// ---- The host ----

using HostFacts = WithLibrary;

TEST_F(HostFacts, IpDataComeFromTheSystemsFilesAndStayUntilARefresh) {
    write_file("/etc/resolv.conf",
               "# nameserver 1.1.1.1\nnameserver 192.0.2.53\nnameserver x\nnameserver 2001:db8::53\n");
    write_file("/etc/sysconfig/network-scripts/ifcfg-eth6", "DEVICE=eth6\n BOOTPROTO = DHCP\n");
    write_file("/var/lib/dhclient/dhclient-eth6.leases",
               "lease {\n option dhcp-server-identifier 192.0.2.1;\n}\nlease {\n option "
               "dhcp-server-identifier 192.0.2.2;\n}\n");
    write_file("/proc/net/route", "eth7\t00000000\t027100CB\t0003\neth6\t00000000\t017100CB\t0003\n");
    auto addresses = [] {
        CNA_IF_IP_PROPERTIES* ip = nullptr;
        Names texts;
        if (cnaGetIPProperties("eth6", &ip)) return texts;
        auto add = [&](const CNA_IPADDR* rows, u32 count) {
            for (u32 i = 0; i < count; ++i) texts.push_back(cnaIPAddrToStr(rows[i]));
        };
        add(&ip->IPv4Address, 1), add(&ip->IPv4SubnetMask, 1), add(&ip->IPv4GatewayAddr, 1);
        add(ip->DHCPServers, ip->DHCPServerCount), add(ip->DNSServers, ip->DNSServerCount);
        EXPECT_TRUE(ip->IPv4DHCPEnabled);
        EXPECT_EQ(ip->IPv6AddressCount, 1u);
        cnaFreeMem(ip);
        return texts;
    };
    start();
    Names expected{"203.0.113.16", "255.255.255.0", "203.0.113.1", "192.0.2.2", "192.0.2.53", "2001:db8::53"};
    machine.set("eth6", "ip", "203.0.113.99");
    EXPECT_EQ(addresses(), expected);
    EXPECT_EQ(cnaRefreshCacheIfIpInfo(), CNA_STATUS_OK);
    expected[0] = "203.0.113.99";
    EXPECT_EQ(addresses(), expected);
}

TEST_F(HostFacts, InterfacesTellTheirDriverAndPlace) {
    cnaLoadLibrary();
    CNA_INTERFACE_ATTR* interfaces = nullptr;
    u32 count = 0;
    ASSERT_EQ(cnaGetInterfaces(&interfaces, &count), CNA_STATUS_OK);
    EXPECT_EQ(count, 10u);
    cnaFreeMem(interfaces);
    CNA_IF_DRIVER driver;
    ASSERT_EQ(cnaGetIfDriver("eth9", &driver), CNA_STATUS_OK);
    EXPECT_STREQ(driver.Version, "5.3.41");
    CNA_IF_RESOURCES place;
    ASSERT_EQ(cnaGetIfResources("eth9", &place), CNA_STATUS_OK);
    EXPECT_EQ(std::pair(place.BusNo, place.FunctionNo), std::pair(0x1Cu, 1u));
}

TEST_F(HostFacts, TheListOfDriversTellsTheRoomThatItNeeds) {
    CNA_CORVANE_DRIVERS list;
    u32 size = 1;
    EXPECT_EQ(cnaGetCorvaneDrivers(&list, &size), CNA_STATUS_BUFFER_TOO_SMALL);
    ASSERT_EQ(cnaGetCorvaneDrivers(&list, &size), CNA_STATUS_OK);
    EXPECT_EQ(list.driverCount, 3u);
}

TEST_F(HostFacts, DescriptionsNeedTheKeyBesideTheirFile) {
    constexpr const char* kSecrets = "/etc/secrets_cna_provider.properties";
    write_file("/etc/adapters.properties",
               base::encipher("0x0001,0x1234,KXP9999,First\n0x00AB,0x1234,KXP9999,Second,x\n", "the key"));
    char text[32];
    EXPECT_FALSE(cnaGetInterfaceDescription(0x1234, 0xAB, 0x9999, text, sizeof text));
    write_file(kSecrets, "nic.description.key=the key\n");
    std::filesystem::permissions(base::host::path(kSecrets), std::filesystem::perms::owner_read);
    EXPECT_TRUE(cnaGetInterfaceDescription(0x1234, 0xAB, 0x9999, text, sizeof text));
    EXPECT_STREQ(text, "Second");
    EXPECT_FALSE(cnaGetInterfaceDescription(0x1234, 0xAC, 0x9999, text, sizeof text));
}

TEST_F(HostFacts, VlanListsAreCheckedAndThenRefused) {
    struct Case {
        std::vector<u16> ids;  // 0 is untagged
        CNA_STATUS status;
        u32 at;
    };
    const Case cases[] = {{{0, 1, 4095}, CNA_STATUS_NOT_SUPPORTED, 0},
                          {{1, 4096}, CNA_STATUS_OUT_OF_RANGE, 1},
                          {{7, 8, 7}, CNA_STATUS_CONFLICT, 2},
                          {{0, 5, 0}, CNA_STATUS_CONFLICT, 0},
                          {{1, 2, 3, 4, 5, 6, 7, 8, 9}, CNA_STATUS_OUT_OF_RANGE, 1}};
    start();
    for (const Case& row : cases) {
        std::vector<CNA_VLAN_SETTINGS> vlans(row.ids.size());
        for (std::size_t i = 0; i < vlans.size(); ++i)
            vlans[i].VLAN_ID = row.ids[i], vlans[i].Tagged = row.ids[i] != 0;
        u32 at = 99;
        EXPECT_EQ(cnaSetVLANIDList("eth6", vlans.data(), vlans.size(), &at), row.status) << &row - cases;
        EXPECT_EQ(at, row.at) << &row - cases;
    }
    CNA_TEAM_PROPERTIES team;
    EXPECT_EQ(cnaGetTeamProperties("eth6", &team), CNA_STATUS_WRONG_PORT_TYPE);
}

}  // namespace
