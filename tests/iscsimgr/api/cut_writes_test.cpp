// Each call that changes what an adapter keeps, with each of its writes broken off half way.
#include "base/checksum.h"

#include "tests/iscsimgr/support/targets.h"

namespace {
constexpr u32 kSlot = 9;

// One row for each kind of change. `make` runs many times on the same handle, so it must lead to
// the same content each time: it sets fixed values and does not count up or toggle.
struct Change {
    const char* name;
    u32 (*make)(u32 handle);
    bool in_steps = false;  // each setting is a write of its own, and may fail alone
};
constexpr Change kChanges[] = {
    {"SDSetInitFW",
     [](u32 handle) {
         auto block = got(SDGetInitFW, handle);
         block.ipAddress.address[3] = 77;
         return SDSetInitFW(handle, &block);
     }},
    {"SDSetFWDefaults",
     [](u32 handle) {
         auto block = got(SDGetInitFW, handle);
         base::set_field(block.ifwText144, "alias");
         return SDSetFWDefaults(handle, &block);
     }},
    {"SDSetACB",
     [](u32 handle) {
         AddressControlBlock block{};
         // A port that does not offer the setting ends here with an error. expect_old_or_new()
         // accepts that as long as nothing that is kept has changed.
         if (u32 status = SDGetACB(handle, &block)) return status;
         block.ipAddress.address[3] = 77;
         return SDSetACB(handle, &block, ISCSI_ACB_STORED);
     }},
    {"SDSetBootcodeDhcp",
     [](u32 handle) {
         BootcodeDhcpSettings dhcp = {"vendor-id", "client", 9, 0, 0x0300, 6, 0, 0x0040, {}};
         return SDSetBootcodeDhcp(handle, &dhcp);
     }},
    {"SDSetBootcodeInfo",
     [](u32 handle) {
         auto info = got(SDGetBootcodeInfo, handle);
         info.PrimaryTargetId = 0x81;
         info.SecondaryLun[7] = 9;
         return SDSetBootcodeInfo(handle, &info);
     }},
    {"SDSetHBAAlias", [](u32 handle) { return SDSetHBAAlias(handle, "rack 4"); }},
    {"SDSetHBALevelParams",
     [](u32 handle) {
         const HbaLevelParams params = {0x4321, 0x0506, 0x01020304, "rack 5", {}};
         return SDSetHBALevelParams(handle, &params);
     },
     true},
    {"SDSetTCPMaxWindowSize", [](u32 handle) { return SDSetTCPMaxWindowSize(handle, 0x1234); }},
    {"SDSetAutoNegFlowCntlLinkSpd", [](u32 handle) { return SDSetAutoNegFlowCntlLinkSpd(handle, 0x0F0E); }},
    {"SDSetCHAPTable",
     [](u32 handle) {
         const std::vector<ChapTableEntry> table(100, chap(kUser, kSecret));
         const u32 count = 100;
         return SDSetCHAPTable(handle, table.data(), &count);
     }},
    {"SDSetCHAPTableEntry", [](u32 handle) { return store(handle, chap(kUser, kSecret), 5); }},
    {"SDSetDDBEntry", [](u32 handle) { return store(handle, new_entry(handle, kArray1), kSlot); }},
    {"SDSetDDBEntry, cleared", [](u32 handle) { return store(handle, IscsiDdbEntry{}, 0); }},
    {"cvutil_SetFLASHDDB",
     [](u32 handle) {
         // Covers 64 slots of 512 bytes, 32'768 in all. The uniform filling makes a half-written
         // table easy to tell from the old one.
         std::vector<u8> slots(64 * 512, 0x5A);
         return cvutil_SetFLASHDDB(handle, nullptr, slots.data());
     }},
    {"SDSetiDCBXConfig",
     [](u32 handle) {
         DcbxConfig config{};
         if (u32 status = SDGetiDCBXConfig(handle, &config)) return status;
         config.Port_Pause_Type = 1;
         return SDSetiDCBXConfig(handle, &config);
     }},
    {"SDSetDataPassthru",
     [](u32 handle) {
         const std::vector<u8> slot(512, 0x5A);
         return SDSetDataPassthru(handle, PASSTHRU_DDB_FLASH, 512, 3, kSlot, slot.data());
     }},
};

// Cut lets half of the bytes arrive and reports an error. CutThenBusy does the same and makes the
// next readings fail as well, so that finding out what arrived is hindered too. AnswerLost lets
// the whole write arrive and still reports an error.
enum class Break { Cut, CutThenBusy, AnswerLost };

// What a card keeps over a power cut.
struct Kept {
    std::vector<u8> flash, nvram;
    bool operator==(const Kept&) const = default;
};

// Picks the calls of the log that are worth breaking off. Two are known by name, others by the
// log's remark, and item 0x83 is left out in spite of that remark.
bool is_write(const Machine::Call& call) {
    if (call.name == "mbox:0x79" || call.name == "TDRSet7xxxNVRamData") return true;
    return call.remark == "write" && call.name != "item:0x83";
}

// How often the log has a call like this one, up to it.
std::string count_of(const std::vector<Machine::Call>& log, std::size_t at) {
    // Includes the call at `at` itself, hence the + 1. In a log of A, B, A the last one gives "2",
    // which tells the fault to let the first A pass.
    return std::to_string(std::count_if(
        log.begin(), log.begin() + static_cast<long>(at) + 1,
        [&](const auto& call) { return call.name == log[at].name && call.item == log[at].item; }));
}

// Settings that are written one by one: some are new, and the checksum fits.
bool is_between(base::Bytes nvram, base::Bytes old, base::Bytes fresh) {
    // The bytes before this place must each be the old or the new one. The checksum behind them
    // belongs to the mixture and may match neither image, so it is tested by the sum of the whole,
    // which must be 0.
    constexpr std::size_t kChecksum = 2046;
    for (std::size_t at = 0; at < kChecksum; ++at)
        if (nvram[at] != old[at] && nvram[at] != fresh[at]) return false;
    return base::sum16(nvram) == 0;
}

class CutWrites : public Iscsi, public testing::WithParamInterface<std::tuple<IscsiPort, Route>> {
  protected:
    // port and by_library stand at the end of the class, but members are initialised before this
    // body runs, so the route is already known here.
    CutWrites() {
        if (by_library) use_low_level_library();
    }

    // Converged ports give an empty vector. Two such contents compare equal here, and the flash
    // alone decides.
    std::vector<u8> nvram() const { return port.converged() ? std::vector<u8>() : nvram_of(port); }
    bool has(const Kept& content) const { return has_flash(port, content.flash) && nvram() == content.nvram; }
    void restore(const Kept& old) const {
        load_flash(port, old.flash);
        if (!port.converged()) load_nvram(port, old.nvram);
    }

    // Breaks off the write at a place of the log, when the same call is made again.
    std::vector<std::string> break_off(const std::vector<Machine::Call>& log, std::size_t at, Break kind) {
        // The log keeps the size as text: "512" becomes "256", and an odd size is rounded down.
        const std::string half = std::to_string(std::stoul(log[at].size) / 2);
        std::vector<std::string> faults = {fault({{"call", log[at].name},
                                                  {"region", log[at].item},
                                                  {"nth", count_of(log, at)},
                                                  {"status", "1"},
                                                  {"after", "1"},
                                                  {"short", kind == Break::AnswerLost ? "" : half}})};
        if (kind != Break::CutThenBusy) return faults;
        const std::string busy = by_library ? "0x40000067" : std::to_string(EXT_STATUS_BUSY);
        for (const std::string& read :
             {request(INT_CC_GET_DATA, INT_SC_FLASH), std::string("TDRGetRawFlashData"),
              std::string("TDRGet7xxxNVRamData")}) {
            // Counts the readings of this kind before the write, so that the busy answer starts
            // with the first one after it. With three before, nth is 4 and the readings 4, 5 and 6
            // fail. This relies on the repeated call making the same calls as the logged one.
            const auto before = std::count_if(log.begin(), log.begin() + static_cast<long>(at),
                                              [&](const auto& call) { return call.name == read; });
            faults.push_back(fault(
                {{"call", read}, {"nth", std::to_string(before + 1)}, {"times", "3"}, {"status", busy}}));
        }
        return faults;
    }

    // Records one undisturbed run of the change, then replays it once for each write and each way
    // to break it. Every replay starts from the old content, must end in the state that its status
    // announces, and must succeed when tried again.
    void expect_old_or_new(const Change& change) {
        const u32 handle = open(port);
        const Kept old = {flash_of(port), nvram()};
        // A trial run whose status does not matter. Without it the log would hold readings that
        // the replays no longer make, and the counted places would be off.
        std::ignore = change.make(handle);  // some is read only once
        restore(old);
        machine.forget_calls();
        const bool is_offered = change.make(handle) == ISCSI_OK;
        const std::vector<Machine::Call> log = machine.calls();
        const Kept fresh = {flash_of(port), nvram()};
        // Ties the status to the content: a change that reports success must alter something, and
        // one that is not offered must alter nothing.
        EXPECT_EQ(fresh != old, is_offered);
        for (std::size_t at = 0; at < log.size(); ++at)
            for (Break kind : {Break::Cut, Break::CutThenBusy, Break::AnswerLost}) {
                if (!is_write(log[at])) continue;
                SCOPED_TRACE(log[at].name + " " + log[at].item + ", way " +
                             std::to_string(static_cast<int>(kind)));
                restore(old);
                const auto faults = break_off(log, at, kind);
                const u32 status = change.make(handle);
                // Taken away before the second try below. A fault that was not used up would
                // otherwise hit that try.
                for (const std::string& name : faults) machine.remove(name);
                // A status of 0 demands the new content in full, even after a lost answer. An
                // error demands the old one, except for changes made in steps, which may stop
                // between two settings.
                EXPECT_TRUE(has(status ? old : fresh) ||
                            (status && change.in_steps && is_between(nvram(), old.nvram, fresh.nvram)))
                    << status;
                // Not restored in between: the same call must complete the change from whatever
                // the broken one left behind.
                EXPECT_EQ(change.make(handle), ISCSI_OK);
                EXPECT_TRUE(has(fresh));
            }
        // The changes share one machine, so the next one has to find the original content again.
        restore(old);
    }

    const IscsiPort port = std::get<0>(GetParam());
    const bool by_library = std::get<1>(GetParam()) == Route::Library;
};
INSTANTIATE_TEST_SUITE_P(Iscsi, CutWrites,
                         testing::Combine(testing::ValuesIn(kOneOfEachModel),
                                          testing::Values(Route::Driver, Route::Library)));
}  // namespace

TEST_P(CutWrites, LeaveTheOldContentOrTheNewOneAndTellWhich) {
    for (const Change& change : kChanges) {
        SCOPED_TRACE(change.name);
        expect_old_or_new(change);
    }
}
