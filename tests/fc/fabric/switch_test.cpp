/*
 * Drives the switch functions against a simulated switch, mostly through one login that the
 * fixture holds. Changes to firmware, domain, name or beacon are read back through a separate
 * call, so the status alone never proves them. The last two tests work on topology lists instead:
 * one hands over a hand-built list to be released, the other follows a scanned switch until an
 * entry in the local list hides it.
 */
#include "base/outside/cvsw.h"
#include "fc/fabric/switch/commands.h"
#include "fc/fabric/topology/lists.h"
#include "fc/fabric/topology/report.h"
#include "hbacli/fabric.h"
#include "tests/support/host_with_ports.h"

namespace {

struct Switch : HostWithPorts {
    SwitchAttributeRecord attributes() const {
        SwitchAttributeRecord record;
        EXPECT_EQ(SwitchGetAttributes(login, &record), kSwitchOk);
        return record;
    }
    SwitchLoginInfo login = switch_login("192.0.2.10", "admin", "zivuduva");
};

TEST_F(Switch, StartsNewFirmwareByTheGentlestResetThatWorks) {
    // The rows build on one another: V8 does not load, so the V7 of the row before still runs.
    // With flags 0 the image is loaded but the old version keeps running. A switch that needs 59
    // polls comes back without a post reset, while 61 polls lead to one and to the status that
    // asks for a manual reset.
    const struct {
        const char* image;
        u32 flags;
        const char *failing, *polls;
        int status;
        std::size_t post_resets;
        const char* running;
    } cases[] = {
        {"V2", 0, "", "0", kSwitchOk, 0, "V9.1.4.2.0"},
        {"V3", 1, "", "0", kSwitchOk, 0, "V3"},
        {"V4", 1, "", "59", kSwitchOk, 0, "V4"},
        {"V5", 1, "", "61", kSwitchNeedsManualReset, 1, "V5"},
        {"V6", 1, "cvsw_swSwitchForceHotReset", "0", kSwitchOk, 1, "V6"},
        {"V7", 1, "cvsw_swSwitchGetAttributes", "0", kSwitchOk, 1, "V7"},
        {"V8", 1, "cvsw_swFirmwareLoadImage", "0", kSwitchLoadFailed, 0, "V7"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.image);
        machine.set("switch1", "reset_polls", row.polls);
        if (*row.failing) machine.fault(row.failing, "", CVSW_FAILED);
        // The counts below are exact, so the resets and disconnects of earlier rows must not be
        // among them.
        machine.forget_calls();
        login.load_flags = row.flags;
        EXPECT_EQ(LoadFirmwareImage(login, row.image), row.status);
        EXPECT_EQ(machine.calls("cvsw_swSwitchForcePostReset").size(), row.post_resets);
        EXPECT_EQ(machine.calls("cvsw_Disconnect").size(), 1u);
        EXPECT_STREQ(attributes().firmware_version, row.running);
    }
}

TEST_F(Switch, KnowsItsOwnDomainFromThatOfAnother) {
    machine.set("switch1", "links", "10-00-7C-E5-1A-00-00-01:1,10-00-7C-E5-1A-00-00-02:7");
    EXPECT_EQ(SwitchVerifyDomainID(login, 1), kSwitchOk);
    EXPECT_EQ(SwitchVerifyDomainID(login, 7), kSwitchDomainInUse);
    // When the links cannot be read, even the unused domain 10 must not be reported as free.
    machine.fault("cvsw_rtGetLinkStateDB", "", CVSW_FAILED);
    EXPECT_EQ(SwitchVerifyDomainID(login, 10), kSwitchLinksNotRead);

    // The domain is given as 10 and must come back as 0xA in the listing below.
    EXPECT_EQ(SwitchSetDomainID(login, 10), kSwitchOk);
    EXPECT_EQ(SwitchSetSymbolicName(login, "core"), kSwitchOk);
    const std::string listing =
        printed_by([] { DisplaySwitchAttributes("192.0.2.10", "admin", "zivuduva"); });
    EXPECT_TRUE(listing.starts_with("Symbolic Name:core\n")) << listing;
    EXPECT_NE(listing.find("Domain ID: 0xA\n"), listing.npos);
    EXPECT_NE(listing.find("R_A_TOV: 10000\n"), listing.npos) << "the rest of the configuration stays";
}

TEST_F(Switch, TellsWhatItCanAndTakesNewUsers) {
    // attributes() still expects kSwitchOk: one failed query leaves the model empty, while the
    // gateway address is filled in all the same.
    machine.fault("cvsw_swSwitchGetAttributes", "", CVSW_FAILED);
    const SwitchAttributeRecord part = attributes();
    EXPECT_STREQ(part.model, "");
    EXPECT_STREQ(part.gateway_address, "192.0.2.1");

    const SwitchLoginInfo guest = switch_login("192.0.2.10", "guest", "secret");
    const CvswAccount account = {"guest", "secret", 0, 0};
    // The same login is rejected before the account exists and accepted after it was added. Adding
    // the account a second time must fail.
    EXPECT_EQ(SwitchSetBeacon(&guest, CVSW_BEACON_ON), CVSW_LOGIN_REJECTED);
    EXPECT_EQ(SwitchAddNewUser(login, &account), kSwitchOk);
    EXPECT_EQ(SwitchAddNewUser(login, &account), kSwitchUserNotAdded);
    EXPECT_EQ(SwitchSetBeacon(&guest, MapSwitchBeaconState(kElementBeaconOn)), CVSW_OK);
    u32 state = 0;
    EXPECT_EQ(SwitchGetBeacon(&login, &state), CVSW_OK);
    EXPECT_EQ(MapBeaconState(state), kElementBeaconOn);
}

// calloc leaves each pointer that is not set here null, which ends the lists. A nested call makes
// a chain of two, with the inner record second.
template <typename Record>
Record* allocated(Record* next = nullptr) {
    auto* record = static_cast<Record*>(std::calloc(1, sizeof(Record)));
    record->next = next;
    return record;
}

// The sanitizers see what is left, or released twice.
TEST_F(Switch, AScanReleasesTheTopologyOfAHostProgram) {
    machine.only({"card5"});
    port();
    // Elements, addresses, ports and attached ports each come in twos, so a release that forgets a
    // next pointer or a nested list leaves something behind.
    auto* element = allocated(allocated<InterConnectElementRecord>());
    element->management_addresses = allocated(allocated<InterConnectMgmtAddressRecord>());
    std::memset(element->management_addresses, 0xFF, 256);  // an address that fills its field
    element->ports = allocated(allocated<InterConnectPortRecord>());
    element->ports->attached_ports = allocated(allocated<InterConnectAttachedPortRecord>());
    // The size is that of one pointer, not of a record: the list is an array with a single entry.
    g_ptrTopologyList = static_cast<InterConnectElementRecord**>(std::malloc(sizeof element));
    *g_ptrTopologyList = element;
    EXPECT_EQ(SwitchScan().status, 0);
    EXPECT_EQ(g_ptrTopologyList, nullptr);
}

TEST_F(Switch, IsListedUntilTheHostProgramKnowsIt) {
    machine.only({"card5"});
    port();
    const SwitchScan scan;
    const base::Wwn name = scan.switches.at(0).name;
    EXPECT_EQ(FindCVSWAPISwitchIPByWWN(name), "192.0.2.10");
    OSSUpdateBeaconTopo(name, kElementBeaconOn);
    EXPECT_EQ(BuildSwitchOnlyTopology().at(0).beacon, kElementBeaconOn);

    // Each call prints from the same scan, so a change in the output can only come from the local
    // list.
    auto listing = [&] { return printed_by([&] { GetConnectedSwitch(scan.switches); }); };
    EXPECT_NE(listing().find("1 - Switch\n    World Wide Name          : 10-00-7C"), std::string::npos);
    const u8 first[8] = {1};
    InsertInterConnectElementToLocalList(first, name.bytes.data(), 0);
    EXPECT_EQ(listing(), "");
    // Both names must match the entry, so the switch paired with itself finds nothing.
    EXPECT_EQ(DeleteEntryFromInterConnectElementLocalList(name.bytes.data(), name.bytes.data(), 0), -1);
    EXPECT_EQ(DeleteEntryFromInterConnectElementLocalList(first, name.bytes.data(), 0), 0);
}

}  // namespace
