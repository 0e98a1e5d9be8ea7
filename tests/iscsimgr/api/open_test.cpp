// Finding ports, opening them, and what any call does about a bad argument or a bad driver.
#include "base/host.h"
#include "base/host_ipc.h"
#include "base/names.h"
#include "base/text.h"

#include <thread>

#include "tests/iscsimgr/support/multiboot.h"

using namespace std::chrono_literals;

namespace {
// A failed open must set the handle to 0, which the 99 makes visible. After a success the handle
// is the instance itself, and several tests below use the one for the other.
u32 try_open(u32 instance) {
    u32 handle = 99;
    const u32 status = SDOpenDeviceiSCSI(instance, &handle);
    EXPECT_EQ(handle, status ? 0 : instance);
    return status;
}

std::string mac_of(u32 handle) {
    HbaPortalProperty portal;
    if (SDGetHbaDevicePortalPropertyiSCSI(handle, 0, &portal) != ISCSI_OK) return "(none)";
    return base::to_text(base::Mac(portal.MacAddr));
}

// The call by which a port's address is asked on either route, for the tests that make just this
// one fail.
std::string address_query(bool by_library) {
    return by_library ? "TDRGetISCSIHBAPortal" : request(EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_PORTAL);
}

// The first semaphore of the set stands at 1 while nobody holds the lock.
bool is_lock_free() {
    return base::host::semaphore_value(base::host::get_semaphores(0x11016565, 2, 0), 0) == 1;
}
}  // namespace

TEST_F(Iscsi, ThirtyTwoPortsAreFoundByOneScan) {
    machine.only({"card15"});
    // These 31 ports join the one that was left, which makes 32 with the instances 0 to 31.
    for (u32 n = 1; n < 32; ++n) {
        const std::string number = std::to_string(n), card = "more" + number;
        machine.add("card", card,
                    {{"family", machine.get("card15", "family")},
                     {"model", "VKA7610"},
                     {"serial", "S" + number},
                     {"firmware", "3.0.1.49"},
                     {"bios", "1.15.0.0"},
                     {"subvendor", "0xC04A"},
                     {"subdevice", "0x7610"}});
        machine.add("iscsi", "iscsi" + number,
                    {{"card", card},
                     {"node", "cva7xxx"},
                     {"instance", number},
                     {"device", "0x7610"},
                     {"boardid", "2"},
                     {"mac", base::format("B4-C0-4A-77-00-%02X", n)},
                     {"hostno", number}});
    }
    const std::time_t start = base::host::wall_clock();
    std::vector<std::size_t> requests;
    for (u32 instance = 0; instance < 32; ++instance) {
        machine.forget_calls();
        ASSERT_EQ(try_open(instance), ISCSI_OK);
        // Only requests to the driver count here, not the opening of files or other calls.
        requests.push_back(std::ranges::count_if(
            machine.calls(), [](const Machine::Call& call) { return call.name.starts_with("ioctl"); }));
    }
    // A scan is good for five seconds, which a busy host may take over this.
    const auto scans = std::ranges::count_if(requests, [](std::size_t count) { return count > 32; });
    // One scan, and one more for every full five seconds gone: after 12 seconds 1 + 12 / 5 = 3 are
    // allowed.
    EXPECT_LE(scans, 1 + (base::host::wall_clock() - start) / 5);
    // The first open scans everything and has to stay below three requests a port.
    EXPECT_LT(requests[0], 3 * 32);
    EXPECT_EQ(mac_of(31), "B4-C0-4A-77-00-1F");
    EXPECT_EQ(try_open(32), ISCSI_DEVICE_NOT_FOUND);
}

TEST_F(Iscsi, AHandleFollowsItsPortThroughARescan) {
    const std::string second = machine.get("iscsi2", "mac");
    open(1), open(2);
    // Port 1 goes away, port 2 takes its instance and port 10 takes instance 2, so the driver's
    // numbers no longer agree with the handles given out.
    machine.remove("iscsi1");
    machine.set("iscsi2", "instance", "1");
    machine.set("iscsi10", "instance", "2");
    machine.remove("iscsi9");
    // Longer than the five seconds that a scan is good for, so the next open looks again.
    base::host::wait(6s);

    EXPECT_EQ(try_open(9), ISCSI_DEVICE_NOT_FOUND);
    // Handle 2 still reaches the port it was opened for, though the driver calls that one 1 now.
    // Handle 1 has lost its port and must not slip to the new bearer of the number.
    EXPECT_EQ(mac_of(2), second);
    EXPECT_EQ(mac_of(1), "(none)");
    // The port keeps number 10 although its driver now says 2.
    EXPECT_EQ(mac_of(open(10)), machine.get("iscsi10", "mac"));
}

TEST_F(Iscsi, APortThatDoesNotAnswerKeepsItsNumberFree) {
    // Two queries fail: one during the scan for port 5, one when port 3 itself is opened. After
    // that the port answers again.
    fault({{"call", request(EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_PORTAL)},
           {"on", "iscsi3"},
           {"status", "1"},
           {"times", "2"}});
    // The ports behind the silent one must not move down by one.
    EXPECT_EQ(mac_of(open(5)), machine.get("iscsi5", "mac"));
    EXPECT_EQ(try_open(3), ISCSI_DEVICE_NOT_FOUND);
    EXPECT_EQ(mac_of(open(10)), machine.get("iscsi10", "mac"));
    EXPECT_EQ(mac_of(open(3)), machine.get("iscsi3", "mac"));
    EXPECT_EQ(mac_of(open(5)), machine.get("iscsi5", "mac"));
}

TEST_P(BothRoutes, AHandleDoesNotReachAnAdapterThatHasComeInThePlaceOfItsOwn) {
    set_features(0, kAllUpdates);
    const std::string firmware = write("fw", multiboot_file(Family::R7V));
    for (const bool same_model : {true, false}) {
        SCOPED_TRACE(same_model);
        const u32 handle = open(k9320), other = open(k9520);
        ASSERT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
        // Another address at the same place means another adapter. In the second round the model
        // changes with it, in the first the address is the only sign.
        machine.set(k9320.record, "mac", same_model ? "B4-C0-4A-99-00-01" : "B4-C0-4A-99-00-02");
        if (!same_model)
            for (const char* key : {"card", "device", "boardid"})
                machine.set(k9320.record, key, machine.get(k9410.record, key));
        machine.forget_calls();

        EXPECT_EQ(SDSetHBAAlias(handle, "rack 5"), ISCSI_INVALID_HANDLE);
        EXPECT_EQ(SDUpdateiSCSIFW(handle, firmware.c_str(), ISCSI_UPDATE_FIRMWARE), ISCSI_INVALID_HANDLE);
        EXPECT_EQ(SDSetBeaconing(handle, 1), ISCSI_INVALID_HANDLE);
        // A port that is merely silent is still reset, as a later test shows. This handle has
        // already been found to be wrong, and silence must not make it good again.
        machine.fault(address_query(by_library()), k9320.record, EXT_STATUS_MAILBOX);
        EXPECT_EQ(SDResetHBA(handle, nullptr), ISCSI_INVALID_HANDLE);
        EXPECT_TRUE(flash_writes().empty());
        // Only the handle of the exchanged adapter is refused.
        EXPECT_EQ(SDSetHBAAlias(other, "rack 6"), ISCSI_OK);

        SDCloseDeviceiSCSI(handle);
        // Closing and opening binds the same number to the adapter that is there now.
        ASSERT_EQ(try_open(k9320.instance), ISCSI_OK);
        EXPECT_EQ(got(SDGetHBAModel, handle), same_model ? ISCSI_MODEL_9320 : ISCSI_MODEL_9410);
        EXPECT_EQ(SDSetHBAAlias(handle, "rack 5"), ISCSI_OK);
    }
}

TEST_P(BothRoutes, APortThatIsSilentForAMomentIsNoOther) {
    const u32 handle = open(k9320);
    // One failed query fails the call but does not spoil the handle, so the same call succeeds
    // right after it.
    machine.fault(address_query(by_library()), "", 1);
    EXPECT_EQ(SDSetHBAAlias(handle, "rack 4"), by_route(ISCSI_FAILED, 1u));
    EXPECT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
    fault({{"call", request(EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_PORTAL)}, {"short", "23"}});  // half of it
    // The short answer is set for the driver's request only, so the library's route does not
    // notice it.
    EXPECT_EQ(SDSetHBAAlias(handle, "rack 4"), by_route(ISCSI_DATA_UNDERRUN, ISCSI_OK));
    EXPECT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
}

TEST_P(BothRoutes, APortThatStaysSilentDoesWhatItIsAskedButKeepsItsSettings) {
    using Call = u32 (*)(u32);
    // Acts that store no settings: they have to go ahead even if the port's address cannot be
    // confirmed.
    const Call kActs[] = {
        [](u32 handle) { return SDResetHBA(handle, nullptr); },
        SDInternalCmdHbaMiniDump,
        [](u32 handle) { return SDSetBeaconing(handle, 1); },
        [](u32 handle) { return SDPerformLoopBackTest(handle, ISCSI_LOOPBACK_INTERNAL); },
        [](u32 handle) { return SDResetStatisticsGen(handle, 0); },
        [](u32 handle) { return SDResetStatisticsiSCSI(handle, 0); },
        [](u32 handle) {
            // A SCSI INQUIRY (0x12) that asks for 36 bytes.
            const ScsiLunAddress lun = {0, 0, 0};
            u8 cdb[6] = {0x12, 0, 0, 0, 36}, data[36];
            return SDSendScsiPassThruiSCSI(handle, &lun, cdb, 6, nullptr, 0, data, 36, nullptr, 0);
        },
        [](u32 handle) {
            const u8 block[64] = {0x3A};
            u32 length = 0;
            return SDSendIOCB(handle, block, 0, 0, 0, nullptr, &length, nullptr);
        },
        [](u32 handle) {
            const LogoutRequest request{};
            return SDSendiSCSILogout(handle, &request);
        },
        SDDisableACB,
    };
    // Changes of settings are refused while the address cannot be confirmed, even for a running
    // address block or an entry kept in memory only.
    const Call kChanges[] = {
        [](u32 handle) { return SDSetHBAAlias(handle, "rack 4"); },
        [](u32 handle) {
            AddressControlBlock block{};
            return SDSetACB(handle, &block, ISCSI_ACB_RUNNING);
        },
        [](u32 handle) { return SDSet_iSNSDiscoveryConfig(handle, {}); },
        [](u32 handle) {
            IscsiDdbEntry entry{};
            entry.ramOnlyFlag = 1;
            return SDSetDDBEntry(handle, &entry, 0);
        },
    };
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        std::vector<u32> usual, silent;
        // The acts are done once while the port answers, because their results differ by model and
        // route; the silent round is compared with these.
        for (Call act : kActs) usual.push_back(act(handle));
        machine.fault(address_query(by_library()), port.record, EXT_STATUS_MAILBOX, 1, 0);
        for (Call act : kActs) silent.push_back(act(handle));
        EXPECT_EQ(silent, usual);
        // Equal lists could also be equal failures, so the reset at least has to have succeeded.
        EXPECT_EQ(silent.front(), ISCSI_OK);
        for (Call change : kChanges)
            EXPECT_EQ(change(handle), by_route<u32>(ISCSI_MAILBOX_FAILED, EXT_STATUS_MAILBOX));
    }
}

TEST_F(Iscsi, AHandleKeepsItsPortWhenTheAddressChanges) {
    const u32 first = open(k7620), second = open(k7620.instance + 1);
    std::vector<u8> nvram = nvram_of(k7620);
    // The last byte of each port's address. The second port's half of the memory begins 1024 bytes
    // further on.
    nvram[1006 + 5] = 0x71, nvram[1006 + 1024 + 5] = 0x73;
    load_nvram(k7620, nvram);
    // The new content is stored, but this change still comes before the reset that puts it to use.
    ASSERT_EQ(SDSetHBAAlias(first, "rack 4"), ISCSI_OK);
    ASSERT_EQ(SDResetHBA(first, nullptr), ISCSI_OK);
    // The last scan has to be out of date, or the open below would not look at the ports again.
    base::host::wait(6s);
    open(k7630);  // and a scan
    for (u32 handle : {first, second}) {
        EXPECT_EQ(SDSetHBAAlias(handle, "rack 5"), ISCSI_OK);
        // The text is 17 characters long, so position 15 is where the last byte begins: "71" or
        // "73".
        EXPECT_EQ(mac_of(handle).substr(15), handle == first ? "71" : "73");
    }
}

TEST_P(BothRoutes, PortsOfACardWithErasedAddressesStayApart) {
    const u32 ports[] = {open(k7620), open(k7620.instance + 1)};
    // With both halves erased the two ports can no longer be told apart by their addresses.
    load_nvram(k7620, std::vector<u8>(2048, 0xFF));
    ASSERT_EQ(SDResetHBA(ports[0], nullptr), ISCSI_OK);
    base::host::wait(6s);
    open(k7630);  // and a scan
    for (u32 port : ports)
        EXPECT_EQ(got(SDGetInitFW, port).iscsiName, machine.get("iscsi" + std::to_string(port), "name"));
}

TEST_P(BothRoutes, APortThatLosesItsAddressIsNoOther) {
    const u32 handle = open(k9320);
    const std::string address = machine.get(k9320.record, "mac");
    // An address of zeros says nothing about the adapter, so it must not count as a change.
    machine.set(k9320.record, "mac", "00-00-00-00-00-00");
    EXPECT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
    base::host::wait(6s);
    open(k7630);  // and a scan
    // The handle has to outlast the scan without an address as well, and then the return of the
    // old one.
    EXPECT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
    machine.set(k9320.record, "mac", address);
    EXPECT_EQ(SDSetHBAAlias(handle, "rack 5"), ISCSI_OK);
}

TEST_F(Iscsi, PortsWithoutAnAddressAreKnownByTheirNumbers) {
    const std::string ports[] = {"iscsi5", "iscsi6", "iscsi2"};
    for (const std::string& port : ports) machine.set(port, "mac", "00-00-00-00-00-00");
    // Ports 5 and 6 have no address, nor has the one behind record iscsi2; 7 keeps its own.
    for (u32 instance : {5, 6, 7}) {
        EXPECT_EQ(SDSetHBAAlias(open(instance), "rack 4"), ISCSI_OK);
        HbaNodeProperty node{};
        ASSERT_EQ(SDGetHbaDeviceNodePropertyiSCSI(instance, &node), ISCSI_OK);
        // The PCI function shows that two ports without addresses have not been mixed up.
        EXPECT_EQ(node.PciFunction, std::stoul(machine.get("iscsi" + std::to_string(instance), "function")));
    }
    EXPECT_EQ(SDSetAutoNegFlowCntlLinkSpd(open(2), 0x0102), ISCSI_INVALID_INIT_DATA);  // or the other's

    // From no address to some address is accepted. From one address to another, as below, is an
    // exchange and makes the handle invalid.
    machine.set(ports[0], "mac", "B4-C0-4A-99-00-01");  // which the handle learns
    EXPECT_EQ(SDSetHBAAlias(5, "rack 5"), ISCSI_OK);
    machine.set(ports[0], "mac", "B4-C0-4A-99-00-02");
    EXPECT_EQ(SDSetHBAAlias(5, "rack 6"), ISCSI_INVALID_HANDLE);
}

TEST_F(Iscsi, PortsOfSeveralDriversAreCountedThrough) {
    machine.only({"card15", "card16"});
    machine.set("iscsi0", "node", "cvis");
    machine.set("iscsi1", "instance", "0");
    machine.set("iscsi2", "instance", "5");  // a gap
    // Counting closes the gap: instances 0 and 5 of the one driver become 0 and 1, and the port
    // under the other node follows as 2.
    EXPECT_EQ(mac_of(open(1)), machine.get("iscsi2", "mac"));
    EXPECT_EQ(mac_of(open(2)), machine.get("iscsi0", "mac"));
    u32 count = 0;
    EXPECT_EQ(SDGetHBACount(1, &count), ISCSI_OK);
    // Three ports have numbers, but the count asked through this handle is 2.
    EXPECT_EQ(count, 2);
}

TEST_F(Iscsi, AMissingNodeIsMade) {
    // Status 2 is ENOENT. The node is made once and the open is then tried again, since the port
    // does open.
    fault({{"call", "open"}, {"region", "/dev/cva7xxx"}, {"status", "2"}});
    EXPECT_EQ(try_open(0), ISCSI_OK);
    EXPECT_EQ(std::ranges::count(machine.calls("mknod"), "/dev/cva7xxx", &Machine::Call::item), 1);
}

class OldKernel : public Iscsi, public testing::WithParamInterface<std::string> {};
INSTANTIATE_TEST_SUITE_P(Iscsi, OldKernel, testing::Values("x86_64", "i686"));
TEST_P(OldKernel, TakesRequestsInItsOwnForm) {
    machine.set("host", "release", "2.4.21");
    machine.set("host", "machine", GetParam());
    InitFwControlBlock block;
    ASSERT_EQ(SDGetInitFW(open(k7630), &block), ISCSI_OK);
    EXPECT_EQ(block.iscsiName, machine.get(k7630.record, "name"));
    // On this old kernel the driver is first looked for under /proc.
    EXPECT_EQ(machine.calls("open").at(0).item, "/proc/scsi/cva7xxx/HbaApiNode");
}

TEST_F(Iscsi, AVmkernelNamesItsPortsAndHasNoEvents) {
    machine.set("host", "sysname", "VMkernel");
    const u32 handle = open(k9320);
    EXPECT_EQ(SDIsVMwareOS(), 1);
    char name[64];
    fault({{"call", request(EXT_CC_GET_OS_DEVICE_NAME)}, {"status", "1"}, {"times", "3"}});
    EXPECT_EQ(SDGetVMWareOSDevName(handle, name), ISCSI_OK);
    // The name is right although the request for it is refused three times.
    EXPECT_EQ(name, "vmhba" + machine.get(k9320.record, "hostno"));

    SDDisableAENSupport(0);
    machine.forget_calls();
    // Enabling events is answered with success, but nothing is asked of the driver.
    EXPECT_EQ(SDEnableAeniSCSI(handle, 1000), ISCSI_OK);
    EXPECT_TRUE(machine.calls().empty());
}

TEST_P(BothRoutes, ModelsAreAdmittedByFeatureBits) {
    clear_features(ISCSI_FEATURE1_LOW_LEVEL_76XX, ISCSI_FEATURE2_ADMIT_9520);
    EXPECT_EQ(try_open(k9520.instance), ISCSI_INCOMPATIBLE);
    // The cleared bit closes this model only on the library's route; the driver's still opens it.
    EXPECT_EQ(try_open(k7620.instance), by_route(ISCSI_OK, ISCSI_INCOMPATIBLE));
    EXPECT_EQ(try_open(k9410.instance), ISCSI_OK);
    // A port that is not there has another status than one whose model is not admitted.
    EXPECT_EQ(try_open(11), ISCSI_DEVICE_NOT_FOUND);
    set_features(0, ISCSI_FEATURE2_ADMIT_9520);
    EXPECT_EQ(try_open(k9520.instance), ISCSI_OK);
}

TEST_P(BothRoutes, AWrongHandleOrANullPointerGetsItsStatus) {
    // Large enough to stand in for whatever record a call in the table expects, and aligned for
    // 64-bit fields.
    alignas(8) static u8 room[0x10000];
    using Call = u32 (*)(u32, void*);
// Makes a pair of the call's name and a lambda without captures, which can therefore become a
// plain function pointer. The further arguments go behind the handle and may use p.
#define ROW(call, ...)                                                       \
    {                                                                        \
#call, [](u32 handle, void* p) { return call(handle, __VA_ARGS__); } \
    }
#define AS(type) static_cast<type*>(p)
    const std::pair<const char*, Call> kCalls[] = {
        ROW(SDGetHBACount, AS(u32)),
        ROW(SDGetHbaDevicePortalPropertyiSCSI, 0, AS(HbaPortalProperty)),
        ROW(SDGetHbaDeviceChipPropertyiSCSI, AS(HbaChipProperty)),
        ROW(SDGetHbaDeviceNodePropertyiSCSI, AS(HbaNodeProperty)),
        ROW(SDGetiSCSIMac, AS(u8)),
        ROW(SDGetInitFW, AS(InitFwControlBlock)),
        ROW(SDGetACB, AS(AddressControlBlock)),
        ROW(SDSetBootcodeInfo, AS(BootcodeInfo)),
        ROW(SDSetHBAAlias, AS(char)),
        ROW(SDUpdateiSCSIFW, AS(char), 1),
        ROW(SDGetCoreDump, 0, 0, AS(char)),
        ROW(SDDumpNVRAMFlash, AS(char)),
        ROW(SDGetLogs, ISCSI_LOG_ARP, AS(u32), p),
        ROW(SDGetDataPassthru, PASSTHRU_RAW_FLASH, 4, 0, 0, p),
    };
    u32 count = 0;
    // Must stay the first call of the test: before any open the answer is about the lock, later it
    // would be about the handle.
    EXPECT_EQ(SDGetHBACount(0, &count), ISCSI_NO_LOCK);  // before the first open
    EXPECT_EQ(SDOpenDeviceiSCSI(0, nullptr), ISCSI_INVALID_PARAMETER);
    const u32 handle = open(k9410), closed = open(k9320);
    ASSERT_EQ(SDCloseDeviceiSCSI(closed), ISCSI_OK);
    EXPECT_EQ(SDCloseDeviceiSCSI(closed), ISCSI_INVALID_HANDLE);
    for (const auto& [name, call] : kCalls) {
        // A closed handle, one not opened, the first two numbers behind the 32 that exist, and the
        // greatest value there is.
        for (u32 wrong : {closed, 1u, 32u, 33u, ISCSI_MINUS_ONE})
            EXPECT_EQ(call(wrong, room), ISCSI_INVALID_HANDLE) << name << " " << wrong;
        // With a good handle the pointer is what is judged.
        EXPECT_EQ(call(handle, nullptr), ISCSI_INVALID_PARAMETER) << name;
    }
    // None of the refusals above may leave the lock held.
    EXPECT_TRUE(is_lock_free());
    EXPECT_EQ(mac_of(open(k9320)), machine.get(k9320.record, "mac"));
}

TEST_F(Iscsi, ADriverThatIsBusyFailsOrStopsShort) {
    // times is how often the fault strikes, with 0 for without end. The last two columns bound how
    // many requests the call may make.
    const struct {
        const char* key;
        u32 value, times, status;
        std::size_t least_requests, most_requests;
    } kCases[] = {
        {"status", EXT_STATUS_BUSY, 3, ISCSI_OK, 4, 4},
        {"status", EXT_STATUS_BUSY, 0, ISCSI_BUSY, 5, 30},
        {"status", EXT_STATUS_MAILBOX, 0, ISCSI_MAILBOX_FAILED, 1, 1},
        {"status", EXT_STATUS_DEV_NOT_FOUND, 0, ISCSI_DEVICE_NOT_FOUND, 1, 1},
        {"errno", EIO, 0, ISCSI_MINUS_ONE, 1, 1},
        {"short", 100, 0, ISCSI_DATA_UNDERRUN, 1, 1},
    };
    const u32 handle = open(k7630);
    const std::string call = request(INT_CC_GET_DATA, INT_SC_FLASH);
    for (const auto& row : kCases) {
        SCOPED_TRACE(&row - kCases);
        const std::string name = fault(
            {{"call", call}, {row.key, std::to_string(row.value)}, {"times", std::to_string(row.times)}});
        machine.forget_calls();
        InitFwControlBlock block;
        EXPECT_EQ(SDGetInitFWFlash(handle, &block), row.status);
        EXPECT_GE(machine.calls(call).size(), row.least_requests);
        EXPECT_LE(machine.calls(call).size(), row.most_requests);
        // A call that fails or gives up has to release the lock too.
        EXPECT_TRUE(is_lock_free());
        machine.remove(name);
    }
}

// Behind a failed write it is read and written back, three times over.
TEST_F(Iscsi, ADriverThatStaysBusyIsWaitedForOnceInAWrite) {
    const u32 handle = open(k7630);
    const std::string write = request(INT_CC_SET_DATA, INT_SC_FLASH),
                      read = request(INT_CC_GET_DATA, INT_SC_FLASH), busy = std::to_string(EXT_STATUS_BUSY);
    // The first write fails outright; from the second on, writes are busy without end, and so are
    // reads from their second.
    fault({{"call", write}, {"status", std::to_string(EXT_STATUS_MAILBOX)}});
    fault({{"call", write}, {"status", busy}, {"nth", "2"}, {"times", "0"}});
    fault({{"call", read}, {"status", busy}, {"nth", "2"}, {"times", "0"}});
    machine.forget_calls();
    const std::vector<u8> slot(512, 0x5A);
    // The caller learns of the first failure, not of the busy answers met while the old content
    // was being restored.
    EXPECT_EQ(SDSetDataPassthru(handle, PASSTHRU_DDB_FLASH, 512, 3, 9, slot.data()), ISCSI_MAILBOX_FAILED);
    // Writes and reads are bounded together, so the waiting must not begin anew with each of them.
    EXPECT_LE(machine.calls(write).size() + machine.calls(read).size(), 40u);
}

TEST_F(Iscsi, AFirmwareThatRestartsUnderTheThreadOfACutWriteGetsItsOldContentBack) {
    machine.set("host", "scale", "5");
    const u32 handle = open(k7630);
    const std::vector<u8> old = flash_of(k7630), slot(512, 0x5A);
    const std::string write = request(INT_CC_SET_DATA, INT_SC_FLASH), busy = std::to_string(EXT_STATUS_BUSY);
    // The first write is cut off at 100 bytes, which leaves the flash with a mixture of old and
    // new.
    fault({{"call", write}, {"status", "1"}, {"after", "1"}, {"short", "100"}});
    // After that the firmware is away: writes and reads are both busy until these two faults are
    // removed.
    const std::string away[] = {fault({{"call", write}, {"status", busy}, {"nth", "2"}, {"times", "0"}}),
                                fault({{"call", request(INT_CC_GET_DATA, INT_SC_FLASH)},
                                       {"status", busy},
                                       {"nth", "2"},
                                       {"times", "0"}})};
    // The write below does not return while it waits, so the firmware has to come back from
    // another thread.
    std::thread restart([&] {
        base::host::wait(6s);
        for (const std::string& fault : away) machine.remove(fault);
    });
    // The write still counts as failed, although the old content has been put back.
    EXPECT_NE(SDSetDataPassthru(handle, PASSTHRU_DDB_FLASH, 512, 3, 9, slot.data()), ISCSI_OK);
    restart.join();
    EXPECT_TRUE(flash_of(k7630) == old);
}

TEST_P(BothRoutes, TheLayoutTableIsReadOnce) {
    const u32 handle = open(k9410);
    HbaLevelParams params;
    IscsiBootVersions versions;
    // Two different calls need the table, and they run twice; what one has read must serve the
    // other.
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(SDGetHBALevelParams(handle, &params), ISCSI_OK);
        ASSERT_EQ(SDGetiSCSIBootVersions(handle, &versions), ISCSI_OK);
    }
    const auto is_of_table = [](const Machine::Call& read) {
        // The item is the address as hexadecimal text.
        return std::stoul(read.item, nullptr, 16) == 0x3F1000;
    };
    EXPECT_EQ(std::ranges::count_if(machine.calls("item:0x8E"), is_of_table), 1);
}

TEST_P(BothRoutes, ItemsGoThroughAsTheyAre) {
    const u32 handle = open(k9320);
    const u8 data[8] = {1, 2, 3, 4, 5, 6, 7, 8};
    // One byte more than 16 KiB, for the read below that is too long.
    std::vector<u8> back(16385);
    ASSERT_EQ(SDSetDataPassthru(handle, PASSTHRU_RAW_FLASH, sizeof data, 3, 0x7F0000, data), ISCSI_OK);
    // The address may be split between the kind and the offset: 0x7F0000 + 4 is the fifth byte
    // written.
    ASSERT_EQ(SDGetDataPassthru(handle, PASSTHRU_RAW_FLASH + 0x7F0000, 4, 0, 4, back.data()), ISCSI_OK);
    // Bytes 5, 6, 7 and 8 with the lowest first. The upper half stays zero, as only four bytes
    // were asked for.
    EXPECT_EQ(base::load_le64(back, 0), 0x08070605);
    EXPECT_NE(SDGetDataPassthru(handle, PASSTHRU_RAW_FLASH, 16385, 0, 0, back.data()), ISCSI_OK);
    // 0x1000000 is the first address behind 16 MiB.
    EXPECT_NE(SDSetDataPassthru(handle, PASSTHRU_RAW_FLASH, 4, 3, 0x1000000, data), ISCSI_OK);

    const u8 block[64] = {0x3A};
    u8 answer[4] = {};
    u32 length = sizeof answer;
    EXPECT_EQ(SDSendIOCB(handle, block, 0, 0, sizeof data, data, &length, answer),
              by_route(ISCSI_OK, ISCSI_NOT_SUPPORTED));
    EXPECT_EQ(answer[3], by_route(4, 0));
    // 1501 bytes are refused as a bad argument on both routes, before the question of support that
    // decides the call above.
    EXPECT_EQ(SDSendIOCB(handle, block, 0, 0, 1501, back.data(), &length, back.data()),
              ISCSI_INVALID_PARAMETER);
}

TEST_F(Iscsi, TheHostTellsItsDriverAndItsBootTime) {
    char version[80];
    ASSERT_EQ(SDGetDriverVersionNoIoctl(version), 0);
    EXPECT_NE(std::string(version).find("5.04.01-d03"), std::string::npos);
    FwBootTime boot;
    ASSERT_EQ(SDGetSystemBootTime(&boot), ISCSI_OK);
    // The boot time is the clock less the time that has run since; 90 seconds allow for the two
    // being read apart. Doubles keep the difference from wrapping round.
    EXPECT_NEAR(
        boot.seconds,
        static_cast<double>(base::host::wall_clock()) - static_cast<double>(base::host::now_us()) / 1e6, 90);
}

TEST_P(BothRoutes, WhatAPortDidNotTellWhenItWasOpenedItIsAskedAgain) {
    const std::string address_block =
                          by_route(request(EXT_CC_GET_DATA, EXT_SC_GET_ACB), std::string("TDRGetACB")),
                      board = by_route("mbox:0x78", "TDRHBAGetSysInfo");
    for (const IscsiPort& port : kTwoPortCards) {
        SCOPED_TRACE(port.record);
        // Opens the port while its address block cannot be read, so that the handle does not know
        // whether there is one.
        const auto open_half = [&] {
            fault({{"call", address_block}, {"on", port.record}, {"status", "1"}});
            return open(port);
        };
        if (port.converged()) fault({{"call", board}, {"on", port.record}, {"status", "1"}});
        // The port is opened in this way three times, and another call comes first each time,
        // because the first to ask would settle the question for the rest.
        u32 handle = open_half();
        if (port.converged()) {
            // The board's answer failed at the open, so the number of ports has to come from a
            // second request.
            EXPECT_EQ(got(SDGetiDeviceLimits, handle).NumPhysPorts, 2);
        }
        // A port with address blocks takes only the second form of the call; success here would
        // mean that the gap was read as an old driver.
        EXPECT_EQ(SDRestoreDefaults(handle, 1, 0), ISCSI_WRONG_FIRMWARE);
        handle = open_half();
        EXPECT_EQ(SDRestoreDefaultsV2(handle, 1, 0, 0), ISCSI_OK);
        handle = open_half();
        EXPECT_NE(got(SDGetACB, handle).acbByte86, 0);

        machine.set(port.record, "acb", "0");  // an older driver
        EXPECT_EQ(got(SDGetACBNotSupported, open(port)), ISCSI_WRONG_DRIVER);
        // Without address blocks the second form is the wrong one.
        EXPECT_EQ(SDRestoreDefaultsV2(handle, 1, 0, 0), ISCSI_WRONG_FIRMWARE);
    }
}

TEST_F(Iscsi, ADriverWithoutAddressBlocksMayAnswerWithAnyFailureButBusy) {
    const std::string address_block = request(EXT_CC_GET_DATA, EXT_SC_GET_ACB);
    // Drivers that do not know the request refuse it in different ways, and each of these has to
    // lead to the same verdict.
    constexpr std::pair<const char*, u32> kOldAnswers[] = {
        {"status", EXT_STATUS_ERR}, {"status", EXT_STATUS_DEVICE_OFFLINE}, {"errno", EINVAL}};
    for (const auto& [kind, answer] : kOldAnswers) {
        SCOPED_TRACE(answer);
        const std::string old_driver = fault(
            {{"call", address_block}, {"on", k9410.record}, {kind, std::to_string(answer)}, {"times", "0"}});
        const u32 handle = open(k9410);
        EXPECT_EQ(got(SDGetACBNotSupported, handle), ISCSI_WRONG_DRIVER);
        // The verdict decides the form: the first is right for such a driver, the second is
        // refused.
        EXPECT_EQ(SDRestoreDefaults(handle, 1, 0), ISCSI_OK);
        EXPECT_EQ(SDRestoreDefaultsV2(handle, 1, 0, 0), ISCSI_WRONG_FIRMWARE);
        machine.remove(old_driver);
    }
    fault({{"call", address_block},
           {"on", k9410.record},
           {"status", std::to_string(EXT_STATUS_BUSY)},
           {"times", "0"}});
    const u32 handle = open(k9410);
    // Busy says nothing about what the driver can do, so the call reports it and does not guess.
    EXPECT_EQ(SDRestoreDefaults(handle, 1, 0), ISCSI_BUSY);
    AddressControlBlock block{};
    block.ipAddress = {{198, 51, 100, 77}, ISCSI_IPV4, {}};
    // Storing a block works while the driver is still busy for that request.
    EXPECT_EQ(SDSetACB(handle, &block, ISCSI_ACB_STORED), ISCSI_OK);
}

TEST_P(BothRoutes, AFailedSecondOpenLeavesTheFirstOpenerHisHandle) {
    const u32 handle = open(k9410);
    // The fault strikes only after the first open, so it meets the second one.
    machine.fault(by_route(request(0, 8), std::string("TDRGetChipInfo")), "", 11);
    u32 second = 1;
    EXPECT_EQ(SDOpenDeviceiSCSI(k9410.instance, &second), ISCSI_INCOMPATIBLE);
    InitFwControlBlock settings{};
    // Both openers share the number, so the failed open must not close it for the one who has it.
    EXPECT_EQ(SDGetInitFW(handle, &settings), ISCSI_OK);
}
