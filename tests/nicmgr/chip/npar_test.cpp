/*
 * Exercises the calls that read and change a card's partitions, eswitch settings, mirroring,
 * counters and partition blocks in flash. The tests take the simulated machine and its interfaces
 * from the Network fixture, call the library, then read the values back or look at the requests
 * the machine recorded. Replies with a variable number of rows go through Rows, which first asks
 * for the size and then hands one buffer to getters and setters alike, so what a getter filled in
 * is what the next setter sends. Where a test restarts the machine between a write and a read, the
 * value has to come from the device.
 */
#include "nicmgr/chip/npar.h"

#include "base/checksum.h"
#include "tests/nicmgr/driver/network.h"

using namespace nic;

namespace {

using Partitions = Network;

// A caller's buffer of the second form, sized as the library asks.
template <typename Head, typename Row>
struct Rows {
    // The size query has to come first: with a null buffer the call fails, but leaves in count and
    // size what operator() passes on later. The buffer is made of u64 to align the structures to
    // eight bytes, and starts zeroed, so no row is selected until a test sets its map. The
    // division relies on sizes that are multiples of eight, such as 552 / 8 = 69.
    explicit Rows(SecondForm call) {
        EXPECT_EQ(call("eth6", &count, &size, nullptr), CV_BUFFER_TOO_SMALL);
        buffer.resize(size / sizeof(u64));
    }
    CV_STATUS operator()(SecondForm call, Interface ifname) {
        return call(ifname, &count, &size, buffer.data());
    }
    Head& head() { return *reinterpret_cast<Head*>(buffer.data()); }
    // Head already ends with the first row, so the row array begins one Row before the end of
    // Head. Row 0 is therefore inside Head and row 1 is the first one behind it.
    Row& operator[](u32 row) { return (reinterpret_cast<Row*>(&head() + 1) - 1)[row]; }

    u32 count = 0, size = 0;
    std::vector<u64> buffer;
};

TEST_F(Partitions, OnlyAManagementFunctionIsAsked) {
    cvcnic_npar_ifvers_t version = {};
    cvcnic_pci_cfg_t functions = {};
    EXPECT_EQ(cv_get_interface_version(r7, &version), CV_NOT_ON_R7);
    EXPECT_EQ(cv_get_pci_function_config(r7, &functions), CV_NOT_MANAGEMENT);
    EXPECT_EQ(cv_get_interface_version(r7v_b, &version), CV_NOT_MANAGEMENT);
    EXPECT_EQ(cv_get_interface_version(r7v, nullptr), CV_NULL_ARGUMENT);
    // A failure of this request is reported as not being a management function, while a failure of
    // the next one, 0x89F3/6, is a device error.
    fail("nic:0x89F2");
    EXPECT_EQ(cv_get_interface_version(r7v, &version), CV_NOT_MANAGEMENT);
    fail("nic:0x89F3/6");
    EXPECT_EQ(cv_get_interface_version(r7v, &version), CV_DEVICE_FAILED);
    ASSERT_EQ(cv_get_interface_version(breska, &version), CV_OK);
    EXPECT_EQ(version.version, 1u);
}

TEST_F(Partitions, BandwidthsAreCheckedWrittenAndReadByTheNextProcess) {
    Rows<cvcnic_npar_cfg_v2, cvcnic_npar_func_cfg_v2> rows(cv_set_npar_config_v2);
    EXPECT_EQ(rows.size, 552u);
    rows[0].max_bw = 500;  // not selected
    rows[1].map = 1;
    // A minimum of 50 above a maximum of 40 and a maximum of 101 percent are refused; 20 to 60 is
    // accepted. The check at the top of each round proves that the refused rounds before it sent
    // no write, so the accepted case must stay last.
    for (auto [least, most, status] : {std::array<u32, 3>{50, 40, 1}, {0, 101, 1}, {20, 60, 0}}) {
        EXPECT_TRUE(machine.calls("nic:0x89F3/2").empty());
        rows[1].min_bw = least;
        rows[1].max_bw = most;
        EXPECT_EQ(rows(cv_set_npar_config_v2, orvell), status);
    }
    machine.restart();
    // Cleared so that the 20 below can only come from the read. Row 0 is still not selected, and
    // its 500 must survive the read untouched.
    rows[1].min_bw = 0;
    ASSERT_EQ(rows(cv_get_npar_config_v2, orvell), CV_OK);
    EXPECT_EQ(rows[1].min_bw, 20u);
    EXPECT_EQ(rows[0].max_bw, 500u);

    Rows<cvcnic_pci_cfg_v2, cvcnic_pci_func_cfg_t> functions(cv_get_pci_function_config_v2);
    ASSERT_EQ(functions(cv_get_pci_function_config_v2, orvell), CV_OK);
    EXPECT_EQ(functions.head().struct_size, 416);
    // The 500 of the row that was not selected never reached the device, which still reports 100.
    EXPECT_EQ(functions[0].max_bw, 100u);
    EXPECT_EQ(functions[1].max_bw, 60u);
    EXPECT_EQ(functions[7].func_type, kFcoeFunction);
}

TEST_F(Partitions, AnEswitchWriteReachesEveryFunctionOfItsPort) {
    // A third function on the card, so that the write below has more than one other function to
    // reach.
    machine.add("nic", "eth12",
                {{"card", "card11"},
                 {"ifname", "eth12"},
                 {"driver", "cvcnic"},
                 {"function", "3"},
                 {"port", "1"},
                 {"device", "0x9115"}});
    Rows<cvcnic_esw_cfg_v2, cvcnic_esw_prop_policy_v2> rows(cv_get_eswitch_config_v2);
    EXPECT_EQ(rows.size, 1136u);
    // Reading first fills the rows with the present settings, so the write below sends back
    // unchanged whatever the test does not touch.
    ASSERT_EQ(rows(cv_get_eswitch_config_v2, r7v), CV_OK);
    rows.head().port_num = 1;
    rows[0].port_prop.ivlan_id = 7;  // of the other port
    rows[3].port_prop = {.map = 1,
                         .ivlan_id = 300,
                         .ovlan_id = 0,
                         .anti_spoof_chk = 1,
                         .prop_data1 = 0,
                         .rsvd0 = 0,
                         .prop_datap = 0,
                         .rsvd1 = 0,
                         .rsvd2 = 0,
                         .rsvd3 = 0};
    // Drops the requests of the read, so that only those of the write are compared.
    machine.forget_calls();
    ASSERT_EQ(rows(cv_set_eswitch_config_v2, r7v), CV_OK);
    std::vector<std::string> told;
    for (const auto& call : machine.calls("nic:0x89F3/3")) told.push_back(call.on);
    EXPECT_EQ(told, (std::vector<std::string>{r7v, r7v_b, "eth12"}));

    machine.restart();
    cvcnic_esw_cfg_t fixed = {};
    fixed.port_num = kBothEswitches;
    fixed.port_map = kAllFunctions;
    ASSERT_EQ(cv_get_eswitch_config(r7v, &fixed), CV_OK);
    EXPECT_EQ(fixed.port_prop[3].ivlan_id, 300u);
    // The 7 put into row 0 belonged to the port that was not being written, so it is still 0 here.
    EXPECT_EQ(fixed.port_prop[0].ivlan_id, 0u);
    EXPECT_EQ(fixed.port_policy[1].promisc_mode, 1u);

    fail("nic:0x89F3/3", {}, 2, 1, "status", 77);  // not the last of the three
    EXPECT_EQ(rows(cv_set_eswitch_config_v2, r7v), 77u);
}

TEST_F(Partitions, MirroringNeedsTwoFunctions) {
    // Source and destination are both function 2, which is refused; with source 0 the same request
    // passes.
    cvcnic_npar_pm_t mirror = {0, 1, 2, 2, 0, 0, 0, 0}, read = {};
    EXPECT_EQ(cv_set_port_mirror_config(r7v, &mirror), CV_BAD_ARGUMENT);
    mirror.src_npar = 0;
    ASSERT_EQ(cv_set_port_mirror_config(r7v, &mirror), CV_OK);
    machine.restart();
    ASSERT_EQ(cv_get_port_mirror_config(r7v, &read), CV_OK);
    EXPECT_EQ(read.dest_npar, 2u);
}

TEST_F(Partitions, CountersGoToTheRowsThatWereAskedFor) {
    Rows<cvcnic_esw_pstats_v2, cvcnic_esw_mib_v2> functions(cv_get_eswitch_vport_stats_v2),
        switches(cv_get_eswitch_glb_stats_v2);
    EXPECT_EQ(std::pair(functions.size, switches.size), std::pair(1320u, 360u));
    // Only row 1 is asked for: row 0 keeps its zero counters although the call succeeds, and the
    // map of row 1 is still set afterwards.
    functions[1].map = 1;
    ASSERT_EQ(functions(cv_get_eswitch_vport_stats_v2, r7v), CV_OK);
    EXPECT_EQ(functions[0].rx_ucast_frames, 0u);
    EXPECT_EQ(functions[1].fp_id, 1);
    EXPECT_EQ(functions[1].map, 1u);
    EXPECT_EQ(functions[1].rx_ucast_frames, 7000u);
    // No map is set here, yet both rows are filled.
    ASSERT_EQ(switches(cv_get_eswitch_glb_stats_v2, r7v), CV_OK);
    EXPECT_EQ(switches[0].tx_byte_count, 2'100'000u);
    EXPECT_EQ(switches[1].rx_drop, 7u);
}

TEST_F(Partitions, BlocksInFlashGetTheirChecksumsOrAreRefused) {
    std::array<cv_npar_rom_settings_s, 8> blocks;
    u32 count = 0, size = sizeof blocks;
    ASSERT_EQ(cv_r7v_read_active_npar_region_v2(orvell, &count, &size, blocks.data()), CV_OK);
    blocks[7].max_bw = 101;
    EXPECT_EQ(cv_r7v_write_active_npar_region_v2(orvell, &count, &size, blocks.data()), CV_BAD_ARGUMENT);
    // 0xFFFF is accepted as a maximum although 101 is not.
    blocks[7].max_bw = 0xFFFF;
    blocks[7].min_bw = 10;
    EXPECT_EQ(cv_r7v_write_active_npar_region(r7, size, blocks.data()), CV_NOT_ON_R7);
    // The same blocks pass with their full size on the next line, so it is the length of 300 that
    // is refused.
    EXPECT_EQ(cv_r7v_write_active_npar_region(orvell, 300, blocks.data()), CV_BAD_ARGUMENT);
    ASSERT_EQ(cv_r7v_write_active_npar_region(orvell, size, blocks.data()), CV_OK);

    // Switching on with no functions at all is refused, and so is a first value of 2.
    EXPECT_EQ(cv_change_sriov_status(orvell, {1, {0, 0}}), CV_BAD_ARGUMENT);
    EXPECT_EQ(cv_change_sriov_status(orvell, {2, {1, 1}}), CV_BAD_ARGUMENT);
    ASSERT_EQ(cv_change_sriov_status(orvell, {1, {8, 3}}), CV_OK);
    SriovSettings settings = {};
    ASSERT_EQ(cv_get_sriov_status(orvell, settings), CV_OK);
    EXPECT_EQ(settings.counts[1], 3u);
    ASSERT_EQ(cv_r7v_read_active_npar_region(orvell, size, blocks.data()), CV_OK);
    EXPECT_EQ(blocks[7].min_bw, 10);
    // The test changed bandwidths without touching a checksum, so a sum of 0 over each block shows
    // that the library renewed it.
    for (const auto& block : blocks) EXPECT_EQ(base::sum16(base::bytes_of_record(block)), 0);
    ASSERT_EQ(cv_change_sriov_status(orvell, {0, {8, 3}}), CV_OK);
    EXPECT_EQ(answer<bool>(cv_check_sriov_status, orvell), "0");
}

}  // namespace
