// Changes of flash that are cut by a kill, a power cut or a failing driver. Beside the setting, the same
// sectors hold what nobody could restore.
#include "base/cut_writes.h"
#include "base/file.h"
#include "base/text.h"
#include "sim/machine/card/cards.h"
#include "tests/nicmgr/api/library.h"
#include "tests/support/child.h"

namespace {

CNA_STATUS set_virtual_functions(CNA_HANDLE port) {
    u32 on = 1, count = 4;
    return cnaSetSRIOVStatus(port, &on, &count, &count, nullptr);
}
CNA_STATUS save_bandwidths(const char* ifname) {
    CNA_NPAR_CFG_T data = {};
    data.npar_map = 0x10;
    data.np_cfg[1].max_bw = 40;
    return cnaSaveNparSettings(ifname, &data);
}
CNA_STATUS change_board(const std::string& device, const std::string& subsystem) {
    base::file::replace("board.dat",
                        base::bytes_of("DEVICE_ID_0 [0-FFFFFFFFh] = " + device +
                                       "\nSUBVEND_SUBDEV_0 [0-FFFFFFFFh] = " + subsystem +
                                       "\nBOARD_TYPE [0-FFFFFFFFh] = 2A\nCHECKSUM [0-FFFFFFFFh] = 0\n"));
    CNA_HANDLE adapter = 0;
    cnaOpenAdapter(0, &adapter);
    return cnaUpdateBoardConfig(adapter, "board.dat");
}

struct Change {
    const char* ifname;
    CNA_STATUS (*make)(CNA_HANDLE port);
};
const Change kR7v[] = {
    {"eth7", [](CNA_HANDLE port) { return cnaSetPXEEnabled(port, false); }},
    {"eth6", [](CNA_HANDLE port) { return set_wake(port, false); }},
    {"eth6", [](CNA_HANDLE port) { return cnaSetParityControl(port, CVTOOLS_PARITY_DATA); }},
    {"eth6", [](CNA_HANDLE) { return save_bandwidths("eth6"); }},
    {"eth6", [](CNA_HANDLE) { return change_board("9115", "0140C04A"); }},
};
const Change kOrvell[] = {
    {"eth9", [](CNA_HANDLE port) { return cnaSetPXEEnabled(port, true); }},
    {"eth8", [](CNA_HANDLE port) { return set_wake(port, false); }},
    {"eth8", set_virtual_functions},
    {"eth8", [](CNA_HANDLE) { return cnaNparEnableOrChangePersonality("eth8", CNA_NPAR_ENABLE, 0, 0); }},
};
const Change kBreska[] = {
    {"eth10", [](CNA_HANDLE port) { return cnaSetPXEEnabled(port, true); }},
    {"eth11", [](CNA_HANDLE port) { return set_wake(port, true); }},
    {"eth10", [](CNA_HANDLE) { return cnaNparEnableOrChangePersonality("eth10", CNA_NPAR_ENABLE, 5, 1); }},
};
const Change kKallor[] = {
    {"eth3", [](CNA_HANDLE port) { return cnaSetFlowControl(port, CNA_FLOWCONTROL_ON); }},
    {"eth2", [](CNA_HANDLE port) { return cnaSetDCBXEnabled(port, false); }},
};

// The keys of a fault record. Without a call it counts all that the log tells of.
struct Cut {
    std::string call, nth = "1", times = "1", region = {}, limit = {}, after = {}, status = {}, kill = {};
};

struct Road {
    const char *name, *card;
    std::span<const Change> changes;
    const char *write = "nic:0x89F1/11", *read = "nic:0x89F1/10", *failure = "5", *busy = "16";
};
void PrintTo(const Road& road, std::ostream* out) { *out << road.card; }

class CutWrites : public WithLibrary, public testing::WithParamInterface<Road> {
  protected:
    CutWrites() {
        machine.only({road.card});
        if (road.card == std::string_view("card11"))  // else its flash is driven word by word
            for (const char* ifname : {"eth6", "eth7"}) machine.set(ifname, "version", "1");
        start();
        old_ = flash();
    }

    // In a process of its own, which may be killed.
    int make(const Change& change) {
        const CNA_HANDLE handle = port(change.ifname);
        return Child([&](Child&) { return static_cast<int>(change.make(handle)); }).result();
    }
    // What the change does when nothing cuts it.
    void learn(const Change& change) {
        restore();
        machine.forget_calls();
        EXPECT_EQ(make(change), 0);
        calls_ = machine.calls();
        fresh_ = flash();
        restore();
        EXPECT_TRUE(fresh_ != old_);
    }

    std::vector<u8> flash() const {
        sim::Session session;
        const base::Bytes bytes = chip(session);
        return {bytes.begin(), bytes.end()};
    }
    bool holds(const std::vector<u8>& content) const {
        sim::Session session;
        return std::memcmp(chip(session).data(), content.data(), content.size()) == 0;
    }
    void restore() const {  // by sectors: most are as they were
        sim::Session session;
        const base::MutableBytes now = chip(session);
        for (std::size_t at = 0, size; at < old_.size(); at += size) {
            size = std::min<std::size_t>(1 << 16, old_.size() - at);
            if (std::memcmp(&now[at], &old_[at], size) != 0) std::memcpy(&now[at], &old_[at], size);
        }
    }

    void fail(const Cut& cut) {
        faults_.push_back("cut" + std::to_string(++count_));
        machine.add("fault", faults_.back(),
                    {{"call", cut.call},
                     {"nth", cut.nth},
                     {"times", cut.times},
                     {"region", cut.region},
                     {"short", cut.limit},
                     {"after", cut.after},
                     {"status", cut.status},
                     {"kill", cut.kill}});
    }
    void heal() {
        for (const std::string& fault : std::exchange(faults_, {})) machine.remove(fault);
    }

    const Road road = GetParam();
    std::vector<Machine::Call> calls_;
    std::vector<u8> old_, fresh_;

  private:
    base::MutableBytes chip(sim::Session& session) const {
        return chip_of(session, *session->description.find("nic", road.changes[0].ifname)).chip.bytes();
    }
    std::vector<std::string> faults_;
    int count_ = 0;
};

TEST_P(CutWrites, AFailingDriverLeavesTheOldOrTheNewFlashAndTheStatusTellsWhich) {
    for (const Change& change : road.changes) {
        SCOPED_TRACE(&change - road.changes.data());
        learn(change);
        const auto first = std::ranges::find(calls_, road.write, &Machine::Call::name);
        const auto reads =
            std::count_if(calls_.begin(), first, [&](auto& call) { return call.name == road.read; });
        const Cut half = {.call = road.write, .limit = "900", .after = "1", .status = road.failure},
                  half_twice = {.call = road.write,
                                .times = "2",
                                .limit = "900",
                                .after = "1",
                                .status = road.failure},
                  arrived = {.call = road.write, .after = "1", .status = road.failure},
                  busy = {.call = road.read, .nth = std::to_string(reads + 1), .status = road.busy};
        for (const std::vector<Cut>& cuts :
             {std::vector{half}, {half, busy}, {half_twice}, {arrived}, {arrived, busy}}) {
            for (const Cut& cut : cuts) fail(cut);
            const bool done = make(change) == CNA_STATUS_OK;
            heal();
            EXPECT_TRUE(holds(done ? fresh_ : old_)) << done;
            EXPECT_EQ(make(change), 0);
            EXPECT_TRUE(holds(fresh_));
            restore();
        }
    }
}

// Whoever asks anything next finds the old content or the new.
using KilledWrites = CutWrites;
TEST_P(KilledWrites, LeaveTheOldOrTheNewFlash) {
    for (const Change& change : road.changes) {
        learn(change);
        const auto erase = std::ranges::find(calls_, "nic:0x89F1/12", &Machine::Call::name) - calls_.begin();
        const auto kill = [&](const Cut& cut) {  // whether something was left to be undone
            SCOPED_TRACE(std::to_string(&change - road.changes.data()) + " " + cut.nth);
            fail(cut);
            make(change);
            heal();
            const bool was_cut = !base::cut_writes().empty();
            got(cnaGetPXEEnabled, port(change.ifname), true);
            EXPECT_TRUE(holds(fresh_) || (was_cut && holds(old_)));
            EXPECT_TRUE(base::cut_writes().empty());
            restore();
            return was_cut;
        };
        EXPECT_TRUE(kill({.call = road.write, .limit = "9000", .kill = "1"}));
        auto nth = erase + 1;
        while (kill({.call = "", .nth = std::to_string(nth), .kill = "1"})) ++nth;
        EXPECT_GT(nth, erase + 2);
    }
}

const Road kRoads[] = {{"R7v", "card11", kR7v}, {"Orvell", "card12", kOrvell}, {"Breska", "card13", kBreska}};
const Road kLibrary = {"Kallor",           "card7",      kKallor,     "SDUpdateOptionRomEx2",
                       "SDGetOptionRomEx", "0x2000006F", "0x20000067"};
constexpr auto name_of = [](const auto& row) { return std::string(row.param.name); };
INSTANTIATE_TEST_SUITE_P(Over, CutWrites, testing::ValuesIn(kRoads), name_of);
INSTANTIATE_TEST_SUITE_P(Over, KilledWrites, testing::ValuesIn(kRoads), name_of);
INSTANTIATE_TEST_SUITE_P(OverFcLibrary, CutWrites, testing::Values(kLibrary), name_of);

}  // namespace
