/*
 * Runs the driver-level queries against the simulated default machine and compares their answers
 * and failure statuses. A typical test asks by interface name, then changes a machine value or
 * adds a fault with fail() and asks again. Limited faults are meant for the query right after
 * them, so the order of lines within a test matters. Results of counters, dumps and virtual
 * functions come back through records or files, which are preset or reread to show what a call
 * really wrote.
 */
#include "base/host.h"
#include "tests/nicmgr/driver/network.h"

using namespace nic;

namespace {

using Driver = Network;

TEST_F(Driver, TellsOfAnInterfaceWhateverItsChip) {
    EXPECT_EQ(answer<std::string>(cv_get_driver_version, r7v), "5.3.41");
    EXPECT_EQ(answer<std::string>(cv_get_active_fw_version, orvell), "5.8.11");
    EXPECT_EQ(answer<std::string>(cv_get_pci_location, r7v_b), "PCI bus 1b, device 00, function 1");
    EXPECT_EQ(answer<std::string>(cv_get_current_mac, breska_b), "B4:C0:4A:0D:00:01");
    EXPECT_EQ(answer<std::string>(cv_get_mtu, kallor), "Max Ethernet Frame Size    [1500] { 576 - 9600 }");
    EXPECT_EQ(answer<u32>(cv_get_link_speed, r7), "100000000");
    machine.set(r7_b, "speed", "65535");  // unknown
    EXPECT_EQ(answer<u32>(cv_get_link_speed, r7_b), "0");
    EXPECT_EQ(answer<u32>(cv_get_link_status, breska), "0");
    EXPECT_EQ(answer<u32>(cv_get_link_status, breska_b), "1");
    EXPECT_EQ(answer<u32>(cv_link_test, breska_b), "15");
    EXPECT_EQ(answer<u32>(cv_get_port_number, orvell_b), "1");
    EXPECT_EQ(answer<u32>(cv_get_duplex_settings, orvell), "1");
    // answer() prints decimal, so the hexadecimal id is converted as well: 0x07024076 is
    // "117588086".
    EXPECT_EQ(answer<u32>(cv_get_ssys_id, r7), std::to_string(0x07024076));
    // An unknown name, an empty one and one with path parts end in the same status.
    for (const char* missing : {"eth99", "", "../vmkdriver/eth6"})
        EXPECT_EQ(answer<u32>(cv_get_chip_model, missing), "status 14");
}

TEST_F(Driver, AFailedRequestIsNeverSuccess) {
    // A fault with the key "status" reaches the caller unchanged as 77, while the errno fault on
    // the same request below ends in 14.
    fail("nic:0x89F1/5", {}, 1, 2, "status", 77);  // the chip's ids are asked for twice
    EXPECT_EQ(answer<u32>(cv_get_chip_model, r7v), "status 77");
    fail("nic:0x89F1/5", {}, 1, 2);  // and the driver leaves its own result 0
    EXPECT_EQ(answer<u32>(cv_get_chip_model, r7v), "status 14");
    fail("nic:0x8927");
    EXPECT_EQ(answer<std::string>(cv_get_current_mac, r7v), "status 97");
    fail("nic:0x8946/1");
    EXPECT_EQ(answer<u32>(cv_get_port_number, r7v_b), "status 14");
    // EOPNOTSUPP counts as an answer here: the port number becomes 0, whereas EIO on the same
    // request gave status 14.
    fail("nic:0x8946/1", {}, 1, 1, "errno", EOPNOTSUPP);
    EXPECT_EQ(answer<u32>(cv_get_port_number, r7v_b), "0");
}

TEST_F(Driver, AnOpenInterfaceServesOnlyItsOwnRegistersAndSurvivesAFailure) {
    CV_ADAPTER_HANDLE handle;
    EXPECT_EQ(cv_open_handle("", handle), CV_BAD_ARGUMENT);
    EXPECT_EQ(cv_open_handle("eth99", handle), CV_DEVICE_FAILED);
    // One read fails, the third that matches. The open handle and r7v still give their models, the
    // query for r7 by name gets status 14, and the next query on r7 works again.
    fail(kReads, kPcieIds, 3);
    const OpenInterface open(r7);
    ASSERT_EQ(open.status(), CV_OK);
    EXPECT_EQ(answer<u32>(cv_r7_get_chip_model, open.handle()), std::to_string(0x0100));
    EXPECT_EQ(answer<u32>(cv_r7_get_chip_model, r7v), std::to_string(0x9115));
    EXPECT_EQ(answer<u32>(cv_r7_get_chip_model, r7), "status 14");
    EXPECT_EQ(answer<std::string>(cv_r7_get_active_fw_version, r7), "4.0.596");
}

TEST_F(Driver, CountersAreFoundUnderBothSpellings) {
    // The simulated counters grow with the interface number, so a mixed-up port or field shows:
    // for eth4, rxOk is 4000, rxErrorResource 4 and txBytes 700 * 500 * 4 = 1400000.
    for (auto [ifname, number] : {std::pair{r7, 4u}, {r7v, 6u}}) {
        CNA_CV_NIC_STATISTICS stats = {};
        // Preset to show that the call leaves this field as it found it instead of clearing it: it
        // must still be 99 afterwards.
        stats.txs.xmitOn = 99;
        ASSERT_EQ(cv_statistics_info(ifname, stats), CV_OK);
        EXPECT_EQ(stats.rxs.rxOk, 1000 * number);
        EXPECT_EQ(stats.rxs.rxErrorResource, number);
        EXPECT_EQ(stats.txs.txBytes, 700 * 500 * number);
        EXPECT_EQ(stats.txs.xmitOn, 99u);
    }
    CNA_CV_NIC_STATISTICS stats = {};
    fail("nic:0x8946/3", {}, 1, 2);  // is asked for twice
    EXPECT_EQ(cv_statistics_info(r7v, stats), 71u);
    // Each fault strikes once, so a round sees its own failure alone and the status tells which
    // request it was.
    for (auto [call, status] : {std::pair{"nic:0x8946/27", 96u}, {"nic:0x8946/29", 97}, {"nic:open", 14}}) {
        fail(call);
        EXPECT_EQ(cv_statistics_info(r7v, stats), status);
    }
    machine.set(r7v, "stats", "");
    EXPECT_EQ(cv_statistics_info(r7v, stats), CV_NO_COUNTERS);
}

TEST_F(Driver, DcbxDataHaveTheSizeOfTheFamily) {
    std::array<u8, 200> data = {};
    for (auto [ifname, needed] : {std::pair{r7v, 192u}, {orvell, 196}, {breska, 196}}) {
        // Too small for these families: the refused call puts the needed size into `length`, and
        // the second call passes just that.
        u32 length = 100;
        EXPECT_EQ(cv_get_dcbx_tlv_v2(ifname, data.data(), length), CV_BUFFER_TOO_SMALL);
        EXPECT_EQ(length, needed);
        data.fill(0xEE);
        EXPECT_EQ(cv_get_dcbx_tlv_v2(ifname, data.data(), length), CV_OK);
        // Counts the bytes left untouched, which shows that nothing is written past the reported
        // size: 200 - 192 = 8 for r7v and 4 for the other two.
        EXPECT_EQ(std::ranges::count(data, 0xEE), 200 - needed);
    }
    u32 length = data.size();
    EXPECT_EQ(cv_get_dcbx_tlv_v2(r7, data.data(), length), CV_UNKNOWN_VALUE);
}

TEST_F(Driver, AMinidumpIsSavedWholeOrReported) {
    const std::string path = machine.directory + "/dump";
    u64 size = 0;
    for (const std::string& ifname : {r7, r7v, breska}) {
        // Without a stored dump, the call with false finds nothing, while the one with true has a
        // dump made first.
        machine.set(ifname, "dump", "none");
        EXPECT_EQ(cv_get_fw_mini_dump(ifname, path, size, false), CV_NOT_FOUND);
        const u64 start = base::host::now_us();
        ASSERT_EQ(cv_get_fw_mini_dump(ifname, path, size, true), CV_OK);
        // Making the dump must let at least 40 seconds pass on the host's clock, which counts
        // microseconds.
        EXPECT_GE(base::host::now_us() - start, 40'000'000u);
        const auto dump = base::file::read(path).value();
        EXPECT_EQ(dump.size(), size);
        // The word at offset 9996 holds its own offset, so a piece lost or misplaced there would
        // show.
        EXPECT_EQ(base::load_le32(dump, 9996), 9996u);
    }
    // The last request asks for the remainder and not for a full piece: 10000 - 2 * 4096 = 1808.
    EXPECT_EQ(machine.calls("nic:0x89F1/56").back().size, "1808");
    // /dev/full can be opened but refuses writes for lack of space, so this failure comes from
    // saving and not from the card.
    EXPECT_EQ(cv_get_fw_mini_dump(r7v, "/dev/full", size, false), CV_DEVICE_FAILED);
    // The item narrows the fault to region 1000, which is 4096 in hexadecimal.
    fail("nic:0x89F1/8", 4096);
    EXPECT_EQ(cv_get_fw_mini_dump(r7v, path, size, false), CV_DEVICE_FAILED);
    // A failed save must leave the file of the previous one in place, with its size unchanged.
    EXPECT_EQ(base::file::read(path)->size(), size);  // the earlier one
}

TEST_F(Driver, ATestThatFindsSomethingHasRunAndOneThatDiesHasNot) {
    EXPECT_EQ(answer<u32>(cv_elb_test, breska_b), "10");
    machine.set(orvell, "selftest", "3");
    // What a self test finds is its result, not a failure: the answer is "3" and not "status 3".
    for (const SelfTest& test : {cv_cr_test, cv_hw_test, cv_int_test, cv_led_test, cv_ilb_test})
        EXPECT_EQ(answer<u32>(test, orvell), "3");
    fail("nic:0x89F1/16");
    EXPECT_EQ(answer<u32>(cv_hw_test, breska), "status 14");
    fail("nic:0x89F1/16", {}, 1, 1, "status", 1);
    EXPECT_EQ(cv_beacon_test(breska, true), CV_DEVICE_FAILED);

    // The beacon belongs to one port: after the restart it is still on for orvell and off for the
    // second port of the same card.
    EXPECT_EQ(cv_beacon_test(orvell, true), CV_OK);
    machine.restart();
    EXPECT_EQ(answer<u32>(cv_get_beacon_state, orvell), "1");
    EXPECT_EQ(answer<u32>(cv_get_beacon_state, orvell_b), "0");
}

TEST_F(Driver, InterfacesAreListedOnBothKindsOfHost) {
    for (const char* system : {"Linux", "VMkernel"}) {
        Machine host;
        host.set("host", "sysname", system);
        InterfaceList names;
        // Comparing sets leaves the order of the list open, but would also hide a name listed
        // twice.
        auto sorted = [&] { return std::set(names.begin(), names.end()); };
        int port = -1;
        ASSERT_EQ(cv_npar_get_mgmt_func(names, &port), CV_OK);
        EXPECT_EQ(sorted(), (std::set{r7v, orvell, breska})) << system;
        EXPECT_NE(port, -1);

        // The features are set for no particular interface and stay in force, so they go back to 0
        // below before the next round and later tests.
        cv_nic_set_api_features(kHideOrvellPorts);
        ASSERT_EQ(cv_get_adapter_ports(names), CV_OK);
        EXPECT_EQ(sorted(), (std::set{r7, r7_b, r7v, r7v_b, breska, breska_b})) << system;
        cv_nic_set_api_features(0);
        host.fault("path", "", 1);
        EXPECT_EQ(cv_get_adapter_ports(names), CV_DEVICE_FAILED);
    }
}

TEST_F(Driver, VirtualFunctionsComeWithTheSettingInFlash) {
    CNA_SRIOV_PF_INFO function = {};
    EXPECT_EQ(cv_get_sriov_pf_info(r7v, function), CV_NOT_SUPPORTED);
    EXPECT_EQ(cv_get_sriov_pf_info(r7, function), CV_DEVICE_FAILED);
    // Refused while virtual functions are off. The same call succeeds below, once breska_b has 4
    // of them.
    EXPECT_NE(cv_set_sriov_vf_bw(breska_b, 2, 10, 40), CV_OK);
    // The two numbers are the counts for the first and the second port: breska gets 0, breska_b
    // gets 4.
    ASSERT_EQ(cv_change_sriov_status(breska, {1, {0, 4}}), CV_OK);
    // 256 and 300 would slip through as 0 and 44 if the count were cut to a byte before the check.
    // The refusals must also leave the 4 set above.
    for (u32 too_many : {65, 256, 300})
        EXPECT_EQ(cv_change_sriov_status(breska, {1, {too_many, 4}}), CV_BAD_ARGUMENT);
    ASSERT_EQ(cv_get_sriov_pf_info(breska_b, function), CV_OK);
    EXPECT_EQ(function.swCapability.sriov_support, 1);
    EXPECT_EQ(function.num_active_vfs, 4u);

    EXPECT_EQ(cv_set_sriov_vf_bw(breska_b, 2, 10, 40), CV_OK);
    EXPECT_EQ(cv_set_sriov_vf_anti_mac_spoof_chk(breska_b, 2, 1), CV_OK);
    CNA_SRIOV_VF_INFO vf = {};
    ASSERT_EQ(cv_get_sriov_vf_info(breska_b, 2, vf), CV_OK);
    EXPECT_EQ(base::field_text(vf.vf_drv_version), "5.3.41");
    CNA_SRIOV_GET_VPORT_INFO ports = {};
    // This field is input: it picks the virtual function whose bandwidth was set to 10 and 40
    // above.
    ports.vf_id = 2;
    ASSERT_EQ(cv_get_sriov_vport_info(breska_b, ports), CV_OK);
    EXPECT_EQ(ports.vport_info[0].bw.max_bw, 40u);
    EXPECT_EQ(ports.vport_info[0].num_mac_filter, 1u);
}

}  // namespace
