/*
 * Builds the list of ports, targets and LUNs from a simulated machine and checks what lands in it,
 * how often a fact is asked for and how long the build takes. A test narrows the machine to some
 * cards, sets faults or sense data on its records, calls build() and then reads GetDeviceList().
 * The order matters, as the answers are gathered during the build. The list is shared by the whole
 * program, so the fixture empties it before each build and after each test.
 */
#include "core/model/database.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "base/host.h"
#include "base/text.h"
#include "core/board/device.h"
#include "core/driver/failover.h"
#include "core/driver/features.h"
#include "tests/support/machine.h"

namespace {

class Database : public testing::Test {
  protected:
    Machine m;
    // This runs before m is destroyed, so the ports go while their machine still stands.
    ~Database() override { RemoveAllDevicesFromDeviceList(); }

    // Starts from an empty list, so pointers that target() or lun() gave before are not to be used
    // afterwards.
    void build() {
        RemoveAllDevicesFromDeviceList();
        CoreInitializeDevices();
    }
    // The only port's target with this name in the machine.
    SDMTarget* target(const char* record) {
        // The record must have a valid wwpn, as the parsed name is used without a test.
        auto name = base::parse_name<base::Wwn>(m.get(record, "wwpn"));
        return GetDeviceList().empty() ? nullptr : GetDeviceList()[0]->Targets->find(*name);
    }
    // Looks for the LUN's number and not its place: LUN 300 can stand fourth in its list. Null
    // means that either the target or the LUN is not listed.
    const SDMLun* lun(const char* record, u16 number) {
        SDMTarget* found = target(record);
        if (found)
            for (const SDMLun& lun : found->LunList)
                if (lun.LunID == number) return &lun;
        return nullptr;
    }
    // A machine with one port that sees one target, T1.
    void use_one_port() {
        m.only({"card5"});
        build();
    }
};

// Rounds down: 1,999,999 microseconds count as 1, so an expected 0 means less than a second.
u64 seconds_of(const std::function<void()>& act) {
    u64 since = base::host::now_us();
    act();
    return (base::host::now_us() - since) / 1'000'000;
}

}  // namespace

TEST_F(Database, HoldsTheWholeMachine) {
    build();
    ASSERT_EQ(GetDeviceList().size(), 27u);
    // With no port left out, the place in the list is also the device number.
    const SDMDevice& port = *GetDeviceList()[4];
    EXPECT_EQ(port.DeviceNumber, 4u);
    EXPECT_EQ(base::to_text(port.port()), "21-00-B4-C0-4A-04-00-00");
    EXPECT_EQ(port.DeviceChipProperty.DeviceID, 0x6620);
    EXPECT_NE(port.DeviceCurrentNVRAM[0], 0);
    EXPECT_EQ(port.DeviceStateFlags, kEventsEnabled | kLunFailover);

    ASSERT_EQ(port.Targets->size(), 4u);
    const SDMTarget& disks = *(*port.Targets)[0];
    EXPECT_EQ(base::to_text(disks.port()), "22-00-C4-E5-1A-01-00-00");
    EXPECT_EQ(disks.TargetAgentFlags, kTargetConfigured | kTargetLunFlagsApplied);
    EXPECT_TRUE(disks.TargetFlags & kTargetOnline);
    EXPECT_EQ(base::field_text(disks.TargetVendorID), "SIMSTOR ");
    EXPECT_EQ(disks.SerialNumber, "SIM100000");

    const struct {
        u16 number;
        u64 gibibytes;
        const char* name;
    } luns[] = {{0, 100, "/dev/sdaa"}, {1, 500, "/dev/sdab"}, {2, 2560, "/dev/sdac"}, {300, 10, "/dev/sdad"}};
    ASSERT_EQ(disks.LunList.size(), std::size(luns));
    for (std::size_t i = 0; i < std::size(luns); ++i) {
        const SDMLun& lun = disks.LunList[i];
        EXPECT_EQ(lun.LunID, luns[i].number);
        // The size is the last block's address plus one, times the block length; 100 << 30 is
        // 107,374,182,400 bytes.
        EXPECT_EQ((lun.LunMaxLogicalBlockAddress + 1) * lun.LunBytesPerBlock, luns[i].gibibytes << 30);
        EXPECT_EQ(lun.LunOSSDeviceName, luns[i].name);
        EXPECT_EQ(lun.LunData, 0xC0);
        // The LUN's decimal number fills the last 16 hex digits: LUN 300 ends in 0300, and the
        // whole name is 16 bytes long.
        EXPECT_EQ(base::hex_pairs(base::Bytes(lun.WWULN).first(lun.LunWWULNSize), ""),
                  base::format("6C4E51A000000001%016d", luns[i].number));
    }

    const SDMTarget &tape = *(*port.Targets)[2], &changer = *(*port.Targets)[3];
    // SCSI device types: 1 is a tape, 8 a medium changer.
    EXPECT_EQ(tape.TargetType, 1u);
    EXPECT_FALSE(tape.LunList.at(0).has_capacity());
    EXPECT_EQ(changer.TargetType, 8u);
}

// Both ports of the array lead to the same LUNs; the first of them carries the work of each adapter port.
TEST_F(Database, KnowsThePathInUse) {
    build();
    for (std::size_t instance : {1, 4, 11}) {
        const TargetList& targets = *GetDeviceList()[instance]->Targets;
        for (const SDMLun& lun : targets[0]->LunList) EXPECT_TRUE(lun.LunIsCurrentPath) << instance;
        for (const SDMLun& lun : targets[1]->LunList) EXPECT_FALSE(lun.LunIsCurrentPath) << instance;
    }
}

// One port with one array: four disks, the third beyond 2 TiB, from where on sizes are asked for in the long
// form.
TEST_F(Database, AsksForEachFactOnce) {
    m.only({"card5"});
    build();
    // Counts by function and item; a call that never came reads as 0.
    std::map<std::string, int> calls;
    for (const Machine::Call& call : m.calls()) ++calls[call.name + " " + call.item];
    // Three of the four disks are asked for their size in the short form. The third does not fit
    // into it and is asked again in the long form, with which the fourth starts: 3 short and 2
    // long. Five names are four of LUNs and one serial number. Calls without a row here are not
    // checked.
    const struct {
        const char* call;
        int count;
    } expected[] = {
        {"SDGetHbaDeviceNodeProperty -", 1},
        {"SDGetHbaDevicePortProperty -", 1},
        {"SDGetDiscTargetProperty 0x0", 1},
        {"SDGetPortDatabase 0x7", 1},
        {"SDSendScsiPassThruFC 0x0", 4},  // ready
        {"SDSendScsiInquiryCmdFC 0x12", 4},
        {"SDSendScsiReportLunsCmdFC 0xa0", 1},
        {"SDSendScsiReadCapacityCmdFC 0x25", 3},
        {"SDSendScsiPassThruFC 0x9e", 2},  // long sizes
        {"SDSendScsiPassThruFC 0x12", 5},  // names, and the array's serial number
        {"cva_get_os_device_name_by_handle 0x0", 4},
        {"path /etc/modprobe.conf", 1},  // how targets are bound
        {"sdm_ioctl 0xc07479ca", 1},     // paths
        {"sdm_ioctl 0xc07479ce", 1},     // LUNs
        {"sdm_ioctl 0xc07479d0", 1},     // targets
    };
    for (const auto& row : expected) EXPECT_EQ(calls[row.call], row.count) << row.call;
}

// How targets are bound is a setting of the driver, whatever the number of its ports.
TEST_F(Database, ReadsTheSettingsOfADriverOnce) {
    // These are five ports, four on card4 and one on card5, and still the file is read once.
    m.only({"card4", "card5"});
    build();
    auto calls = m.calls("path");
    EXPECT_EQ(std::count_if(calls.begin(), calls.end(),
                            [](const Machine::Call& call) { return call.item == "/etc/modprobe.conf"; }),
              1);
}

TEST_F(Database, WaitsForAnAdapterThatIsNotReady) {
    m.only({"card3", "card5"});
    // Each refusal costs five seconds, so 2 make 10 and 6 make 30. The seventh ends the waiting,
    // and the port is left out.
    const struct {
        u32 refusals;
        std::size_t ports;
        u64 seconds;
    } cases[] = {{0, 2, 0}, {2, 2, 10}, {6, 2, 30}, {7, 1, 30}};
    for (const auto& row : cases) {
        // A count of 0 makes a fault endless, as the next test uses it, so the first row must set
        // none.
        if (row.refusals) m.fault("SDOpenDevice", "fc3", SDM_NOT_READY, 1, row.refusals);
        EXPECT_EQ(seconds_of([&] { build(); }), row.seconds) << row.refusals;
        EXPECT_EQ(GetDeviceList().size(), row.ports) << row.refusals;
    }
}

TEST_F(Database, PassesOverAPortThatCannotBeOpened) {
    m.only({"card4"});
    // Without a count the fault strikes once, and a further try opens the port.
    m.fault("SDOpenDevice", "fc4", SDM_MAILBOX_FAILED);
    build();
    EXPECT_EQ(GetDeviceList().size(), 4u) << "it was busy for a moment";
    m.fault("SDOpenDevice", "fc4", SDM_MAILBOX_FAILED, 1, 0);
    build();
    ASSERT_EQ(GetDeviceList().size(), 3u);
    // Ports keep their number in the machine: the gap that number 0 leaves is not closed.
    EXPECT_EQ(GetDeviceList()[0]->DeviceNumber, 1u);
}

// What TEST UNIT READY answers before it is satisfied, and what becomes of the LUN.
TEST_F(Database, RepeatsTheReadyTestAsTheSenseDataSay) {
    // Ten answers in all, more than the test is repeated for one LUN.
    std::string attentions = "06-29-00";
    for (int i = 1; i < 10; ++i) attentions += ",06-29-00";
    const struct {
        const char* what;
        std::string sense;  // of LUN 1, which is asked only as a LUN
        bool listed, passive;
    } cases[] = {
        {"ready", "", true, false},
        {"reset", "06-29-00,06-29-00", true, false},
        {"reset without end", attentions, false, false},
        {"passive path", "02-04-03", true, true},
        {"passive path, told otherwise", "05-04-00", true, true},
        {"no medium", "02-3A-00", true, false},
        {"not supported", "05-25-00", false, false},
        {"broken", "04-00-00", false, false},
        {"no sense data", "00-00-00", false, false},
    };
    m.only({"card5"});
    for (const auto& row : cases) {
        m.set("T1.1", "ready", row.sense);
        // The repeats for a LUN follow without a pause, unlike those for a whole target in the
        // next test.
        EXPECT_EQ(seconds_of([&] { build(); }), 0u) << row.what;
        const SDMLun* found = lun("T1", 1);
        EXPECT_EQ(found != nullptr, row.listed) << row.what;
        EXPECT_EQ(found && found->LunOnPassivePath, row.passive) << row.what;
        // A LUN that fails does not cost the next one its place.
        EXPECT_NE(lun("T1", 2), nullptr) << row.what;
    }
}

TEST_F(Database, ATargetIsReadyWhenAnyLunShowsIt) {
    std::string denied = "02-20-00", attentions = "06-29-00";
    for (int i = 1; i < 10; ++i) denied += ",02-20-00", attentions += ",06-29-00";
    // Each repeated attention takes a second: two make 2, while ten make 10 and leave the target
    // offline. Where LUN 0 is denied for good, the other LUNs still show that the target is there.
    // The last two rows differ only in the final byte of the sense data, and that decides.
    const struct {
        const char* what;
        std::string sense;  // of LUN 0
        bool online;
        u64 seconds;
    } cases[] = {
        {"reset", "06-29-00,06-29-00", true, 2}, {"reset without end", attentions, false, 10},
        {"starting", "02-04-01", true, 0},       {"access denied on LUN 0 alone", denied, true, 0},
        {"not supported", "05-25-00", true, 0},  {"not supported in another way", "05-25-01", false, 0},
    };
    m.only({"card5"});
    for (const auto& row : cases) {
        m.set("T1.0", "ready", row.sense);
        EXPECT_EQ(seconds_of([&] { build(); }), row.seconds) << row.what;
        ASSERT_NE(target("T1"), nullptr) << row.what;
        EXPECT_EQ(target("T1")->TargetFlags & kTargetOnline, row.online) << row.what;
        // An offline target stays in the list, but without LUNs.
        EXPECT_EQ(target("T1")->LunList.empty(), !row.online) << row.what;
    }
}

TEST_F(Database, ADiskThatHidesItsSizeIsListed) {
    m.only({"card5"});
    // A reservation conflict hides the size but shows that the disk is there. After an underrun
    // the size still counts, and a failed mailbox drops the LUN.
    const struct {
        u32 status;
        bool listed, sized;
    } cases[] = {{SDM_RESERVATION_CONFLICT, true, false},
                 {SDM_DATA_UNDERRUN, true, true},
                 {SDM_MAILBOX_FAILED, false, false}};
    for (const auto& row : cases) {
        m.fault("SDSendScsiReadCapacityCmdFC", "fc6", row.status);
        build();
        const SDMLun* found = lun("T1", 0);
        ASSERT_EQ(found != nullptr, row.listed) << row.status;
        EXPECT_EQ(found && found->has_capacity(), row.sized) << row.status;
    }
}

TEST_F(Database, ARebuildKeepsTheLinkStateAndFindsWhatIsNew) {
    m.only({"card4"});
    build();
    ASSERT_EQ(GetDeviceList().size(), 4u);
    // Of the bits set here, 0 and 12 are left after the rebuild: 0x1F00F becomes 0x1001.
    for (const auto& port : GetDeviceList()) port->PolledStatus = 0x1F00F;
    // A copy of the name, to find the port again after the rebuild.
    base::Wwn first = GetDeviceList()[0]->port();
    m.remove("fc5");
    m.remove("T3");
    EXPECT_EQ(CoreReinitializeDevices(1), 0);
    ASSERT_EQ(GetDeviceList().size(), 3u);
    for (const auto& port : GetDeviceList()) EXPECT_EQ(port->PolledStatus, 0x1001u);
    EXPECT_EQ(FindSDMAPIAdapterByWWPN(first), GetDeviceList()[0].get());
    EXPECT_EQ(GetDeviceList()[0]->Targets->size(), 3u);
}

// The driver's stored targets count where targets are known by their port id.
TEST_F(Database, ListsStoredTargetsOfADriverThatBindsByPortId) {
    m.only({"card5"});
    build();
    const SDMDevice& port = *GetDeviceList()[0];
    FOHBADATA adapter = failover_key(port);
    auto stored = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    stored->EntryCount = 2;
    const u8 ids[][4] = {{0x01, 0x20, 0x00}, {0x01, 0x77, 0x00}};  // that of T1, and one that is gone
    for (int i = 0; i < 2; ++i) {
        // Entry 0 shares its port id with T1 but not its name, and must not show up as a second
        // target.
        FOPORTSUMMARYENTRY& entry = stored->Entry[i];
        base::parse_name<base::Wwn>("20-00-C4-E5-1A-09-00-00")->store(entry.NodeName);
        base::parse_name<base::Wwn>("22-00-C4-E5-1A-09-00-00")->store(entry.PortName);
        std::copy(ids[i], ids[i] + 4, entry.PortId);
        entry.TargetId = entry.PortName[7] = static_cast<u8>(i + 5);
    }
    ASSERT_EQ(SDSetHbaFeature(port.DeviceHandle, kFeatureBindByPortId, 1, 0), SDM_OK);
    ASSERT_EQ(ISDFoSetTargetData(port.DeviceHandle, 0, &adapter, stored.get(), 1), SDM_OK);

    build();
    const TargetList& targets = *GetDeviceList()[0]->Targets;
    ASSERT_EQ(targets.size(), 2u);
    EXPECT_EQ(targets[0].get(), target("T1"));
    EXPECT_EQ(base::to_text(targets[1]->port_id()), "01-77-00");
    // The id of the stored entry: its index 1 plus 5.
    EXPECT_EQ(targets[1]->DiscTargetProperty.TargetID, 6);
    EXPECT_FALSE(targets[1]->TargetFlags & kTargetOnline);
    EXPECT_EQ(base::field_text(targets[1]->TargetVendorID), "N/A");
}
