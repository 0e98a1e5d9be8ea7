// Firmware dumps, the dump of the whole flash, and the firmware's logs.
#include <sys/resource.h>

#include <filesystem>

#include "base/host.h"

#include "tests/iscsimgr/support/host.h"
#include "tests/support/child.h"

namespace fs = std::filesystem;

namespace {
// Plants a dump in the simulated machine's record of a port, asks the API to write it to a file,
// and compares that file with what was planted. The flash tests compare with the machine's own
// flash and NVRAM instead, and the last ones read logs and the start time straight from the
// firmware. Ports are opened first, as later calls take the handle or the bare instance number.
// Where the two routes answer differently, by_route gives the driver's value first and the
// library's second.
class Dumps : public BothRoutes {
  protected:
    // The bytes run from 1 to 253 and start over, so none is zero. As 16384 is 64 * 253 + 192, the
    // second block starts with 193 and not with 1, and a block that is lost, repeated or out of
    // order shows up in the comparison.
    std::vector<u8> give_dump(const char* record, u32 size) {
        std::vector<u8> dump(size);
        for (u32 at = 0; at < size; ++at) dump[at] = static_cast<u8>(at % 253 + 1);
        machine.set(record, "dump", write(record, dump));
        return dump;
    }
    void expect_flash_dump(const IscsiPort& port, std::size_t size);

    // The same file that write("out", ...) makes, so a test can put something in the way of the
    // dump beforehand.
    const std::string out = file("out");
};
INSTANTIATE_TEST_SUITE_P(Iscsi, Dumps, testing::Values(Route::Driver, Route::Library));
}  // namespace

TEST_P(Dumps, TheFirmwareGivesItsDumpBlockByBlock) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        // Without a dump the call must not even create the file.
        EXPECT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_NO_DUMP);
        EXPECT_FALSE(fs::exists(out));

        // Both sizes are whole blocks of 16384 bytes, three for a converged port and ten (0x28000)
        // for the others, so the file equals the planted bytes without any filling at its end.
        const std::vector<u8> dump = give_dump(port.record, port.converged() ? 3 * 16384 : 0x28000);
        ASSERT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);
        EXPECT_TRUE(content_of(out) == dump);
        EXPECT_EQ(LocalGetCoreDump(handle, 0, 1, out.c_str()),
                  port.converged() ? ISCSI_OK : ISCSI_DUMP_TOO_OLD);
        // /dev/full can be opened but fails each write, while the empty name cannot be opened at
        // all. Both must end in the same status.
        for (const char* unusable : {"/dev/full", ""}) {
            EXPECT_EQ(SDGetCoreDump(handle, 0, 0, unusable), ISCSI_FILE_ERROR);
        }
        // The next port's check that no file exists depends on this.
        fs::remove(out);
    }
}

TEST_P(Dumps, AnEarlierFileGivesWayOnlyToAWholeDump) {
    const u32 handle = open(k9410);
    const std::vector<u8> earlier = {1, 2, 3};
    write("out", earlier);
    EXPECT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_NO_DUMP);
    give_dump(k9410.record, 0x40000);
    // The limit on file size holds for a whole process and could not be raised again without
    // privilege, so a child takes it on. Its result is 0 only if both calls report the file error.
    Child on_a_full_disk([&](Child&) {
        // 0x20000 is half of the planted 0x40000 bytes, so writing fails midway. SIGXFSZ has to be
        // ignored, as it would otherwise end the child before the call could return an error.
        const rlimit room = {0x20000, 0x20000};
        ::signal(SIGXFSZ, SIG_IGN);
        ::setrlimit(RLIMIT_FSIZE, &room);
        return SDGetCoreDump(handle, 0, 0, out.c_str()) != ISCSI_FILE_ERROR ||
               SDDumpNVRAMFlash(handle, out.c_str()) != ISCSI_FILE_ERROR;
    });
    EXPECT_EQ(on_a_full_disk.result(), 0);

    // Lets the transfer fail after two blocks have come, and returns what the file then holds.
    auto break_off = [&] {
        machine.fault(by_route(request(0x10, 2), std::string("TDRGetCoreDump")), "", 11, 4);
        EXPECT_NE(LocalGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);
        return content_of(out);
    };
    // Also shows that the child's two failed calls have left the earlier file alone.
    EXPECT_EQ(break_off(), earlier);
    fs::remove(out);
    // With no earlier file to protect, the part that did arrive is kept: 2 * 16384 = 32768 bytes.
    EXPECT_EQ(break_off().size(), 2 * 16384);
}

TEST_P(Dumps, TheCardsOtherPortMayHaveTheDump) {
    const std::vector<u8> dump = give_dump("iscsi8", 16384);
    const u32 handle = open(k9410);
    EXPECT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_NO_DUMP);
    // It tells its serial number neither when it is opened nor when it is first looked for.
    const auto silent = [&](const char* times) {
        return fault(
            {{"call", by_route(request(INT_CC_GET_DATA, INT_SC_FLASH), std::string("TDRGetRawFlashData"))},
             {"on", "iscsi8"},
             {"region", "0x8E"},
             {"status", "1"},
             {"times", times}});
    };
    const std::string at_first = silent("0");
    open(8);
    machine.remove(at_first);
    silent("1");
    // The local call answers for the port itself, so it finds nothing although the card's other
    // port has a dump. The call after it also looks there.
    EXPECT_EQ(LocalGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_NO_DUMP);
    ASSERT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);
    EXPECT_TRUE(content_of(out) == dump);
    EXPECT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);  // now it is found at once
}

TEST_P(Dumps, ADumpThatTheDriverHasSavedComesFirst) {
    const u32 handle = open(k9320);
    // 100001 is no multiple of 16384, which tells the sources apart: a saved dump has exactly this
    // length, while the firmware's blocks would make it longer.
    const std::vector<u8> dump = give_dump(k9320.record, 100001);
    ASSERT_EQ(SDInternalCmdHbaMiniDump(handle), ISCSI_OK);
    ASSERT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);
    EXPECT_TRUE(content_of(out) == dump);
    EXPECT_EQ(SDGetCoreDump(handle, 0, 0, "/dev/full"), ISCSI_FILE_ERROR);

    // One that is cut off gives way to the firmware's, which comes in whole blocks.
    const fs::path saved = *fs::directory_iterator(base::host::path("/opt/Corvane_Corporation/FW_Dumps"));
    // Half the length makes the saved file incomplete, and the call must notice that and turn to
    // the firmware.
    fs::resize_file(saved, fs::file_size(saved) / 2);
    ASSERT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);
    // 100001 bytes fill six blocks (98304) and part of a seventh, so the firmware's dump is 114688
    // bytes long.
    EXPECT_EQ(fs::file_size(out), 7 * 16384);
    EXPECT_EQ(SDInternalCmdHbaMiniDump(open(k7630)), ISCSI_WRONG_MODEL);
}

TEST_P(Dumps, APortThatDoesNotTellItsNodeWholeIsDumpedAllTheSame) {
    machine.fault(by_route("mbox:0x78", "TDRHBAGetSysInfo"), "", 1, 1, 0);
    for (const IscsiPort& port : kConverged) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::vector<u8> dump = give_dump(port.record, 100001);
        // The status reports a failure, yet the dump has been saved: the comparison below holds
        // for exactly 100001 bytes, which the firmware's whole blocks could not give.
        EXPECT_EQ(SDInternalCmdHbaMiniDump(handle), by_route(ISCSI_FAILED, 1u));
        ASSERT_EQ(SDGetCoreDump(handle, 0, 0, out.c_str()), ISCSI_OK);
        EXPECT_TRUE(content_of(out) == dump);
    }
}

TEST_P(Dumps, NoOtherPortThatNowHasItsHostNumberIsDumped) {
    const u32 handle = open(k9410);
    ASSERT_EQ(SDInternalCmdHbaMiniDump(handle), ISCSI_OK);
    // The two ports swap host numbers, so the number under which k9410 was opened now leads to
    // iscsi8.
    const std::string number = machine.get(k9410.record, "hostno");
    machine.set(k9410.record, "hostno", machine.get("iscsi8", "hostno"));
    machine.set("iscsi8", "hostno", number);
    machine.fault(
        by_route(request(EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_NODE), std::string("TDRGetISCSIHBANode")), "",
        1);
    // Only paths touched by the second dump may count, since the first one rightly used this
    // number.
    machine.forget_calls();
    EXPECT_EQ(SDInternalCmdHbaMiniDump(handle), by_route(ISCSI_FAILED, 1u));
    for (const Machine::Call& call : machine.calls("path"))
        EXPECT_EQ(call.item.find("host" + number), std::string::npos) << call.item;
}

TEST_P(Dumps, TheDumpConfigurationIsKept) {
    MiniDumpConfig config = {{0x1F, 1}, {}}, back{};
    EXPECT_EQ(SDISetMiniDumpConfig(open(k7630), &config), ISCSI_WRONG_MODEL);
    ASSERT_EQ(SDISetMiniDumpConfig(open(k9520), &config), ISCSI_OK);
    // Set through the handle and read back through the instance number, which reaches the same
    // open port.
    ASSERT_EQ(SDIGetMiniDumpConfig(k9520.instance, &back), ISCSI_OK);
    EXPECT_EQ(std::memcmp(&back, &config, sizeof back), 0);
}

TEST_P(Dumps, OnlyThe7610HasACrashRecord) {
    EXPECT_EQ(SDGetCrashRecord(open(k7610), out.c_str()), ISCSI_NO_CRASH_RECORD);
    const std::vector<u8> record = give_dump(k7610.record, 4096);
    ASSERT_EQ(SDGetCrashRecord(k7610.instance, out.c_str()), ISCSI_OK);
    EXPECT_TRUE(content_of(out) == record);
    EXPECT_EQ(SDGetCrashRecord(k7610.instance, "/dev/full"), ISCSI_FILE_ERROR);
    EXPECT_EQ(SDGetCrashRecord(open(k7620), out.c_str()), ISCSI_NO_CRASH_RECORD);
}

void Dumps::expect_flash_dump(const IscsiPort& port, std::size_t size) {
    // A file that others may read lies there already. The dump must narrow its permissions to
    // 0600, and not merely create new files that way.
    write("out", {});
    fs::permissions(out, fs::perms(0644));
    const u32 handle = open(port);
    // The dump of the 7620 is later repeated through this second port, which must be open by then.
    open(port.instance + 1);
    ASSERT_EQ(SDDumpNVRAMFlash(handle, out.c_str()), ISCSI_OK);
    EXPECT_EQ(fs::status(out).permissions(), fs::perms(0600));

    const std::vector<u8> dump = content_of(out), flash = flash_of(port);
    ASSERT_EQ(dump.size(), size);
    std::vector<u8> nvram = port.converged() ? std::vector<u8>() : nvram_of(port);
    // NVRAM comes before the flash, and the flash is whole blocks, so the remainder is the NVRAM's
    // part: 2097664 leaves 512 bytes, 2099200 leaves 2048 and 8388608 leaves none.
    nvram.resize(size % 0x4000);  // the 7610 has less
    EXPECT_TRUE(std::equal(nvram.begin(), nvram.end(), dump.begin()));
    // Where no item reaches, the file has zeros.
    const base::Bytes dumped = std::span(dump).subspan(nvram.size());
    for (std::size_t at = 0; at < dumped.size(); at += 0x4000) {
        // Only models up to the 7620 may have gaps, and there a block may be zero if the flash
        // block starts with 0xFF or the library made the dump.
        const bool may_lack = port.model <= ISCSI_MODEL_7620 && (flash[at] == 0xFF || by_library());
        EXPECT_TRUE(std::memcmp(&dumped[at], &flash[at], 0x4000) == 0 || (may_lack && dumped[at] == 0))
            << std::hex << at;
    }
    EXPECT_EQ(SDDumpNVRAMFlash(handle, "/dev/full"), ISCSI_FILE_ERROR);
}
TEST_P(Dumps, NvramAndFlashOf7610) { expect_flash_dump(k7610, 2097664); }
TEST_P(Dumps, NvramAndFlashOf7620) {
    fault({{"call", "item:0x02"}, {"on", k7620.record}, {"status", "1"}});  // its card, when it is opened
    expect_flash_dump(k7620, 2099200);
    const std::vector<u8> by_first_port = content_of(out);
    ASSERT_EQ(SDDumpNVRAMFlash(k7620.instance + 1, out.c_str()), ISCSI_OK);
    EXPECT_TRUE(content_of(out) == by_first_port);
}
TEST_P(Dumps, NvramAndFlashOf7630) { expect_flash_dump(k7630, 2099200); }
TEST_P(Dumps, FlashOf9410) { expect_flash_dump(k9410, 8388608); }

TEST_P(Dumps, BootCodeGoesToItsFixedPath) {
    const u32 handle = open(k7620);
    // On this platform "c:" is an ordinary directory name, so the fixed path is relative and lands
    // in the machine's directory. The first call fails because c:/temp does not exist yet.
    fs::current_path(machine.directory);
    EXPECT_EQ(SDdumpBootcode(handle), 1);
    fs::create_directories("c:/temp");
    ASSERT_EQ(SDdumpBootcode(handle), ISCSI_OK);
    const std::vector<u8> flash = flash_of(k7620);
    EXPECT_TRUE(differences(content_of("c:/temp/bootcode.dl0.dl"), std::span(flash).first(0x20000)).empty());
}

TEST_P(Dumps, LogsComeOldestFirst) {
    const u32 handle = open(k9320);
    std::vector<ConnErrorEntry> errors(100);
    u32 count = 0;
    // The log holds 100 entries. After 250 errors the oldest one left is 250 - 100 + 1 = 151, and
    // it must come first.
    for (u32 written : {0u, 3u, 100u, 250u}) {
        machine.set(k9320.record, "errors", std::to_string(written));
        ASSERT_EQ(SDGetLogs(handle, ISCSI_LOG_CONNECTION_ERRORS, &count, errors.data()), ISCSI_OK);
        ASSERT_EQ(count, std::min(written, 100u));
        for (u32 i = 0; i < count; ++i) ASSERT_EQ(errors[i].word0, written - count + 1 + i);
    }

    std::vector<ArpTableEntry> arp(512);
    machine.set(k9320.record, "arp", "2,300");
    ASSERT_EQ(SDGetLogs(handle, ISCSI_LOG_ARP, &count, arp.data()), ISCSI_OK);
    ASSERT_EQ(count, 2);
    // The second entry's address is 0x0A00012C in network order, that is 10.0.1.44.
    EXPECT_EQ(base::load_be32(arp[1].address.address, 0), 0x0A000000 + 300);
    EXPECT_EQ(SDGetLogs(handle, 3, &count, arp.data()), ISCSI_INVALID_PARAMETER);
}

TEST_P(Dumps, TheFirmwareTellsWhenItStarted) {
    for (const IscsiPort& port : {k7620, k9520}) {
        machine.set(port.record, "uptime", "3600");
        const u32 handle = open(port);
        FwBootTime time;
        const std::time_t before = base::host::wall_clock();
        ASSERT_EQ(SDGetFWBootTime(handle, &time), ISCSI_OK);
        // The clock may tick during the call, so the start time plus the 3600 seconds of uptime
        // has to lie between a reading before and one after.
        EXPECT_TRUE(time.seconds + 3600 >= before && time.seconds + 3600 <= base::host::wall_clock());
    }
}
