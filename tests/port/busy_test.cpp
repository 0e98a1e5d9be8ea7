// An adapter that stays busy behind a failed write holds up all that want to write, and Ctrl-C.
#include "base/host.h"
#include "port/nvram/write.h"
#include "port/regions/replace.h"
#include "tests/support/ports.h"

namespace {

constexpr u32 kRegion = kRegionPreloadTable;

struct Road {
    const char *write, *read;
    u32 reads;  // before the write
    u32 (*change)(SDMDevice& port);
};

template <typename Replace>
u32 change_region(SDMDevice& port, Replace replace) {
    std::vector<u8> old;
    GetOptionROMRegionData(port, old, kRegion);
    std::vector<u8> fresh = old;
    for (u8& byte : fresh) byte ^= 0x5A;
    return replace(old, fresh);
}
constexpr Road kRoads[] = {
    {"SDUpdateNVRam", "SDGetNVRam", 0,
     [](SDMDevice& port) {
         NvramImage image = held_nvram(port);
         image.set(NvramVariable::FrameSize, 1024);
         return write_nvram(port, image);
     }},
    {"SDUpdateOptionRomEx2", "SDGetOptionRomEx", 1,
     [](SDMDevice& port) {
         return change_region(port, [&](base::Bytes old, base::Bytes fresh) {
             return replace_flash_region(port, kRegion, old, fresh);
         });
     }},
    {"SDUpdateOptionRomEx2", "SDGetOptionRomEx", 1,
     [](SDMDevice& port) {
         return change_region(port, [&](base::Bytes old, base::Bytes fresh) {
             return write_flash_region(port, kRegion, old, fresh, true);
         });
     }},
};

class BusyAdapter : public WithPorts {
  protected:
    BusyAdapter() {
        machine.only({"card4"});
        machine.set("host", "scale", "100000");
    }

    void fail(const char* call, u32 nth, u32 times, u32 status, const char* size = "") {
        faults_.push_back("busy" + std::to_string(++count_));
        machine.add("fault", faults_.back(),
                    {{"call", call},
                     {"nth", std::to_string(nth)},
                     {"times", std::to_string(times)},
                     {"status", std::to_string(status)},
                     {"after", *size ? "1" : ""},
                     {"short", size}});
    }
    void heal() {
        for (const std::string& fault : std::exchange(faults_, {})) machine.remove(fault);
    }
    std::vector<u8> content() {
        std::vector<u8> all;
        SDMDevice& fc = port(0);
        GetOptionROMRegionData(fc, all, kRegion);
        const NvramImage nvram = held_nvram(fc);
        all.insert(all.end(), nvram.bytes().begin(), nvram.bytes().end());
        return all;
    }

  private:
    std::vector<std::string> faults_;
    int count_ = 0;
};

}  // namespace

TEST_F(BusyAdapter, IsWaitedForAsLongAsInOneWriteWhateverIsTried) {
    constexpr u64 kOneWriteUs = 300'000'000;
    for (const Road& road : kRoads)
        for (u32 status : {SDM_MAILBOX_FAILED, SDM_BUSY}) {
            SCOPED_TRACE(road.write + std::to_string(status));
            SDMDevice& fc = port(0);
            fail(road.write, 1, 1, status);
            fail(road.write, 2, 0, SDM_BUSY);
            fail(road.read, road.reads + 1, 0, SDM_BUSY);
            const u64 since = base::host::now_us();
            EXPECT_EQ(road.change(fc), status);
            EXPECT_LE(base::host::now_us() - since, kOneWriteUs);
            heal();
        }
}

TEST_F(BusyAdapter, KeepsNoHalfOfAWriteOnceItIsReady) {
    const std::vector<u8> old = content();
    for (const Road& road : kRoads) {
        SCOPED_TRACE(road.write);
        SDMDevice& fc = port(0);
        fail(road.write, 1, 1, SDM_MAILBOX_FAILED, "100");
        fail(road.read, road.reads + 1, 28, SDM_BUSY);
        EXPECT_EQ(road.change(fc), SDM_MAILBOX_FAILED);
        heal();
        EXPECT_TRUE(content() == old);
    }
}
