// The FC device-management library on the default machine.
#include <gtest/gtest.h>

#include <set>

#include "base/names.h"
#include "base/outside/sdm.h"
#include "sim/machine/card/cards.h"
#include "tests/support/machine.h"

namespace {
// A failed open is reported with its instance but does not stop the test, which goes on with
// handle 0.
u32 open(u32 instance) {
    u32 handle = 0;
    EXPECT_EQ(SDOpenDevice(instance, &handle), SDM_OK) << instance;
    return handle;
}
// The name is taken as a reference to exactly eight bytes, so a shorter array does not compile and
// the copy cannot run past its end.
DESTINATIONADDRESS port_address(const u8 (&name)[8], u16 lun = 0) {
    DESTINATIONADDRESS address = {2, {}, lun};
    std::copy(name, name + 8, address.AddressUsing.PortWWN);
    return address;
}
}  // namespace

TEST(Ports, TheDefaultMachineOpensWhole) {
    Machine m;
    std::set<u32> handles;
    u32 instance = 0, handle = 0, status = 0;
    // Stops at the first instance that does not open, and status keeps the reason. Instances 0 to
    // 26 open, so instance ends at 27, which is also their number. The set shows that no two share
    // a handle.
    for (; (status = SDOpenDevice(instance, &handle)) == SDM_OK; ++instance) {
        handles.insert(handle);
        DEVICENODEPROPERTY node;
        DEVICEPORTPROPERTY port;
        CHIPPROPERTY chip;
        ASSERT_EQ(SDGetHbaDeviceNodeProperty(handle, &node), SDM_OK);
        ASSERT_EQ(SDGetHbaDevicePortProperty(handle, 0, &port), SDM_OK);
        ASSERT_EQ(SDGetHbaDeviceChipProperty(handle, &chip), SDM_OK);
        EXPECT_EQ(node.InterfaceType, instance < 24 ? 1 : 3);
        EXPECT_EQ(base::field_text(node.SerialNumber).size(), 13u);
    }
    EXPECT_EQ(status, SDM_NOT_FOUND);
    EXPECT_EQ(instance, 27u);
    EXPECT_EQ(handles.size(), 27u);
}

TEST(Ports, TargetsAnswerScsiCommands) {
    Machine m;
    u32 handle = open(4);
    DISCTARGETPROPERTY target;
    ASSERT_EQ(SDGetDiscTargetProperty(handle, 0, 2, 0, &target), SDM_OK);
    EXPECT_EQ(SDGetDiscTargetProperty(handle, 0, 4, 0, &target), SDM_NOT_FOUND);
    // Asked again because the addresses below need the first target's name, and target still holds
    // the answer for index 2.
    ASSERT_EQ(SDGetDiscTargetProperty(handle, 0, 0, 0, &target), SDM_OK);

    // Room for the 8-byte header of a LUN list and 4095 entries of 8 bytes.
    std::vector<u8> data(4095 * 8 + 8), sense(80);
    DESTINATIONADDRESS lun0 = port_address(target.PortWWN), lun2 = port_address(target.PortWWN, 2);
    ASSERT_EQ(SDSendScsiReportLunsCmdFC(handle, &lun0, data.data(), data.size(), sense.data(), 80), SDM_OK);
    // The length counts the entries only, not the header: four LUNs make 32.
    EXPECT_EQ(base::load_be32(data, 0), 4u * 8);
    // The fourth entry begins at 8 + 3 * 8 = 32. A LUN above 255 does not fit the simple one-byte
    // form, so 300 is told in flat addressing, which sets 0x4000: 0x412C.
    EXPECT_EQ(base::load_be16(data, 8 + 3 * 8), 0x4000 + 300);

    // 2560 GiB do not fit the short command.
    ASSERT_EQ(SDSendScsiReadCapacityCmdFC(handle, &lun2, data.data(), 16, sense.data(), 80), SDM_OK);
    // All ones means that the last block does not fit 32 bits and the 16-byte command has to be
    // asked.
    EXPECT_EQ(base::load_be32(data, 0), 0xFFFFFFFFu);
    const u8 capacity16[16] = {0x9E, 0x10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 32};
    ASSERT_EQ(
        SDSendScsiPassThruFC(handle, &lun2, capacity16, 16, nullptr, 0, data.data(), 32, sense.data(), 80),
        SDM_OK);
    // 2560 GiB in blocks of 512 bytes are 5368709120 blocks. The command tells the last block's
    // address, hence one less.
    EXPECT_EQ(base::load_be64(data, 0), 5368709120u - 1);

    DESTINATIONADDRESS missing = port_address(target.PortWWN, 9);
    // Six zero bytes are TEST UNIT READY, which moves no data, so both data buffers may be null.
    const u8 ready[6] = {};
    EXPECT_EQ(SDSendScsiPassThruFC(handle, &missing, ready, 6, nullptr, 0, nullptr, 0, sense.data(), 80),
              SDM_CHECK_CONDITION);
    // Sense key 5 is an illegal request, and the additional code 0x25 below says that the logical
    // unit is not supported.
    EXPECT_EQ(sense[2], 5);
    EXPECT_EQ(sense[12], 0x25);
}

TEST(Ports, TargetsTradePlacesOnOnePort) {
    Machine m;
    u32 handle = open(4);
    // Reads the targets by index, which stays put in a swap: only the ids they report change
    // places.
    auto ids = [](u32 port) {
        DISCTARGETPROPERTY first, second;
        SDGetDiscTargetProperty(port, 0, 0, 0, &first);
        SDGetDiscTargetProperty(port, 0, 1, 0, &second);
        return std::pair(first.TargetID, second.TargetID);
    };
    // DEVICEINFO ends in a list of open length, so the buffer is measured from where EntryList
    // begins, plus four entries.
    std::vector<u8> list(offsetof(DEVICEINFO, EntryList) + 4 * sizeof(DEVICEINFOENTRY));
    auto* database = reinterpret_cast<DEVICEINFO*>(list.data());
    ASSERT_EQ(SDGetPortDatabase(handle, 8, database, static_cast<u32>(list.size())), SDM_OK);
    ASSERT_EQ(SDSwapTargetDevice(handle, database->EntryList, database->EntryList + 1), SDM_OK);
    EXPECT_EQ(ids(handle), std::pair(u16{1}, u16{0}));
    EXPECT_EQ(ids(open(5)), std::pair(u16{0}, u16{1}));
    // The entries were not read again, so the same pair swapped once more must restore the first
    // order.
    ASSERT_EQ(SDSwapTargetDevice(handle, database->EntryList, database->EntryList + 1), SDM_OK);
    EXPECT_EQ(ids(handle), std::pair(u16{0}, u16{1}));
}

TEST(Ports, SettingsOutliveTheProcess) {
    Machine m;
    u32 handle = open(11), sibling = open(12);
    std::vector<u8> image(512), other(512), initial(512);
    ASSERT_EQ(SDGetNVRam(handle, 0, 1, image.data(), 512), SDM_OK);
    ASSERT_EQ(SDGetNVRam(sibling, 0, 1, other.data(), 512), SDM_OK);

    constexpr u32 kThrottle = 21;
    EXPECT_EQ(SDGetVariableValue(handle, image.data(), kThrottle), 32u);
    // Changes the image in memory only. The port learns of it with SDUpdateNVRam.
    SDSetVariableValue(handle, image.data(), kThrottle, 64);
    EXPECT_TRUE(m.calls("SDSetVariableValue").empty()) << "there are too many";
    // Must come before the read below, since calls on single variables are not logged without it.
    // The logged 0x40 is 64.
    m.set("host", "logregs", "1");
    EXPECT_EQ(SDGetVariableValue(handle, image.data(), kThrottle), 64u);
    EXPECT_EQ(m.calls("SDGetVariableValue").at(0).result, "0x40");
    EXPECT_EQ(SDUpdateNVRam(handle, 1, 3, image.data(), 512), SDM_OK);
    // The changed value left the image's sum as it was. The log remarks on it, but the write is
    // accepted.
    EXPECT_EQ(m.calls("SDUpdateNVRam").at(0).remark, "sum=bad");

    m.restart();
    EXPECT_EQ(SDGetNVRam(handle, 0, 1, image.data(), 512), SDM_INVALID_HANDLE);
    handle = open(11);
    std::vector<u8> now(512);
    SDGetNVRam(handle, 0, 1, now.data(), 512);
    // With 1 as the third argument the call reads what was stored, with 2 what the adapter runs
    // with. After the write the first gives 64 and the second still 32, until the card is reset.
    SDGetNVRam(handle, 0, 2, initial.data(), 512);
    EXPECT_EQ(now, image);
    EXPECT_EQ(SDGetVariableValue(handle, initial.data(), kThrottle), 32u)
        << "without a reset the old settings rule";
    sim_reboot("card8");
    SDGetNVRam(handle, 0, 2, initial.data(), 512);
    EXPECT_EQ(initial, image);
    SDGetNVRam(open(12), 0, 1, now.data(), 512);
    EXPECT_EQ(now, other);
}

TEST(Ports, AVirtualPortLivesFromItsCreationToItsEnd) {
    Machine m;
    u32 physical = open(11), id = 0;
    const u8 name[8] = {0x21, 0xA2, 0xB4, 0xC0, 0x4A, 8, 0, 0};
    ASSERT_EQ(SDCreateVport(physical, name, name, 0, &id), SDM_OK);
    EXPECT_EQ(id, 2u) << "the first is taken";
    EXPECT_EQ(SDCreateVport(physical, name, name, 0, &id), SDM_INVALID_PARAMETER) << "the name is in use";

    // Instances 0 to 26 are taken by the default machine, so the new port gets the next one.
    u32 handle = open(27);
    DEVICENODEPROPERTY node;
    DEVICEPORTPROPERTY port;
    ASSERT_EQ(SDGetHbaDeviceNodeProperty(handle, &node), SDM_OK);
    ASSERT_EQ(SDGetHbaDevicePortProperty(handle, 0, &port), SDM_OK);
    EXPECT_EQ(node.InterfaceType, 3);
    EXPECT_EQ(node.NumberOfPorts, 2);
    // The last byte of the port id is the virtual port's own id, 2.
    EXPECT_EQ(base::hex_pairs(port.PortID), "01-0C-02");

    ASSERT_EQ(SDDeleteVport(physical, 2), SDM_OK);
    // The handle of a deleted port fails like a port that does not answer, not with
    // SDM_INVALID_HANDLE.
    EXPECT_EQ(SDGetHbaDeviceNodeProperty(handle, &node), SDM_MAILBOX_FAILED) << "its handle outlives it";
    EXPECT_EQ(SDDeleteVport(physical, 2), SDM_NOT_FOUND);
    ASSERT_EQ(SDCreateVport(physical, name, name, 0, &id), SDM_OK);
    EXPECT_EQ(SDGetHbaDeviceNodeProperty(handle, &node), SDM_MAILBOX_FAILED) << "and knows no other port";
    ASSERT_EQ(SDDeleteVport(physical, id), SDM_OK);
    EXPECT_EQ(SDOpenDevice(27, &handle), SDM_NOT_FOUND);
}

TEST(Ports, NewFirmwareRunsAfterTheReset) {
    Machine m;
    m.set("card8", "noreset_status", "1");
    u32 handle = open(11);
    constexpr u32 kFirmware = 1, kSize = 0x80000;
    std::vector<u8> image(kSize);
    ASSERT_EQ(SDGetOptionRomEx(handle, 0, image.data(), kSize, kFirmware), SDM_OK);
    // Another version in the header; the segment's sum stays right.
    u32 minor = base::load_be32(image, 5 * 4), spare = base::load_be32(image, 7 * 4);
    base::store_be32(image, 5 * 4, minor + 1);
    base::store_be32(image, 7 * 4, spare - 1);

    // Puts the running version beside the minor number from flash. The write moves only the
    // second, from "8.05.44 5" to "8.05.44 6", and the reset brings the first after it.
    auto versions = [&] {
        DEVICENODEPROPERTY node;
        SDGetHbaDeviceNodeProperty(handle, &node);
        return base::field_text(node.FirmwareVersion) + " " + std::to_string(node.BIFwVersion[1]);
    };
    EXPECT_EQ(versions(), "8.05.44 5");
    EXPECT_EQ(SDUpdateOptionRomEx(handle, 1, image.data(), kSize, kFirmware), SDM_WRITTEN_NOT_RESET);
    EXPECT_EQ(versions(), "8.05.44 6");
    sim_reboot("card8");
    EXPECT_EQ(versions(), "8.06.44 6");

    std::vector<u8> too_long(kSize + 1);
    EXPECT_EQ(SDUpdateOptionRomEx(handle, 0, too_long.data(), kSize + 1, kFirmware), SDM_DATA_OVERRUN);
    EXPECT_EQ(SDUpdateOptionRomEx(handle, 0, image.data(), kSize, 0x99), SDM_INVALID_PARAMETER);
}

TEST(Ports, OldAdaptersTellTheBootCodeThatWasWritten) {
    Machine m;
    u32 handle = open(0);
    std::vector<u8> code(0x20000);
    ASSERT_EQ(SDGetOptionRom(handle, 0, code.data(), 0x20000), SDM_OK);
    ++code[0x58 + 18];  // the BIOS image's minor version
    // The new version shows at once, with no reset in between.
    ASSERT_EQ(SDUpdateOptionRom(handle, 0, code.data(), 0x20000), SDM_OK);
    DEVICENODEPROPERTY node;
    SDGetHbaDeviceNodeProperty(handle, &node);
    EXPECT_EQ(base::field_text(node.OptionRomVersion), "1.55");
}

TEST(Ports, ChipsKeepACopyOfTheirVersionMark) {
    Machine m;
    u32 handle = open(4);
    // The mark lies 64 bytes before the end of the 0x40000-byte image.
    constexpr u32 kFirmware = 1, kSize = 0x40000, kMark = 0x3FFC0;
    std::vector<u8> firmware(kSize), copy(8);
    ASSERT_EQ(SDGetOptionRomEx(handle, 0, firmware.data(), kSize, kFirmware), SDM_OK);
    firmware[kMark + 5] = 99;
    ASSERT_EQ(SDUpdateOptionRomEx(handle, 1, firmware.data(), kSize, kFirmware), SDM_OK);
    EXPECT_EQ(m.calls("SDUpdateOptionRomEx").at(0).remark, "sum=ok");
    // Written by region and read back by offset, so the new byte has to show through the other way
    // of access too.
    ASSERT_EQ(SDGetOptionRomOffset(handle, 0, copy.data(), 8, kMark), SDM_OK);
    EXPECT_EQ(base::text_at(copy, 0, 4), "VMBV");
    EXPECT_EQ(copy[5], 99);
}

// The network side of a converged card, and a card that has nothing else.
TEST(Ports, NetworkInterfacesRunNewFirmwareAfterTheReset) {
    Machine m;
    m.add("nic", "told", {{"card", "card12"}, {"firmware", "5.8.11"}});
    u32 handle = open(20);
    constexpr u32 kFirmware = 0x97;
    std::vector<u8> head(4096);
    ASSERT_EQ(SDGetOptionRomEx(handle, 0, head.data(), 4096, kFirmware), SDM_OK);
    // Byte 5 is the middle number of the version: 5.8.11 becomes 5.9.11.
    head[5] = 9;
    ASSERT_EQ(SDUpdateOptionRomEx(handle, 1, head.data(), 4096, kFirmware), SDM_OK);
    EXPECT_EQ(m.get("card12", "nicfirmware"), "5.8.11");
    sim_reboot("card12");
    EXPECT_EQ(m.get("card12", "nicfirmware"), "5.9.11");
    // An interface that states its own version follows its card at the reset.
    EXPECT_EQ(m.get("told", "firmware"), "5.9.11");

    // This card was given no new firmware, so its reset must not invent a version.
    sim_reboot("card14");
    EXPECT_EQ(m.get("card14", "nicfirmware"), "") << "as before";
}

TEST(Ports, OneFlashSessionForEachCard) {
    Machine m;
    u32 first = open(13), sibling = open(14), session = 0, other = 0;
    ASSERT_EQ(SDStartFlashUpdate(first, 0, &session), SDM_OK);
    EXPECT_EQ(SDStartFlashUpdate(sibling, 0, &other), SDM_FLASH_SESSION_BUSY);
    // A wrong session number is refused and leaves the session open, as the next line shows by
    // ending it.
    EXPECT_EQ(SDEndFlashUpdate(sibling, 0, session + 1), SDM_INVALID_PARAMETER);
    EXPECT_EQ(SDEndFlashUpdate(first, 0, session), SDM_OK);
    EXPECT_EQ(SDStartFlashUpdate(sibling, 0, &other), SDM_OK);
}

TEST(Ports, LunNamesFitTheirBuffer) {
    Machine m;
    u32 handle = open(4);
    // 252 characters and the closing zero. The names of 125 and 126 with the ";" between them fill
    // it exactly. With one letter more the second name is refused.
    char names[253];
    EXPECT_EQ(SDGetLunUdevName(handle, 0, 0, 1, names), SDM_FILE_ERROR);
    std::string half(125, 'a'), more = "b", rest(126, 'c');
    EXPECT_EQ(SDSetLunUdevName(handle, 0, 0, 1, half.data()), SDM_OK);
    EXPECT_EQ(SDSetLunUdevName(handle, 0, 0, 1, (rest + more).data()), SDM_DATA_OVERRUN);
    EXPECT_EQ(SDSetLunUdevName(handle, 0, 0, 1, rest.data()), SDM_OK);
    ASSERT_EQ(SDGetLunUdevName(handle, 0, 0, 1, names), SDM_OK);
    EXPECT_EQ(names, half + ";" + rest);
    EXPECT_EQ(SDDeleteLunUdevName(handle, 0, 0, 1, half.data()), SDM_OK);
    ASSERT_EQ(SDGetLunUdevName(handle, 0, 0, 1, names), SDM_OK);
    EXPECT_EQ(names, rest);
}

TEST(Ports, TheLayoutIsAskedTwice) {
    Machine m;
    u32 handle = open(13);
    SDM_OPT_ROM_LAYOUT head = {};
    // With no regions announced, the first call only tells how many there are.
    ASSERT_EQ(SDGetOptionRomLayout(handle, 0, &head), SDM_OK);
    // Two words of header and two for each region. The count in rows[1] tells the second call how
    // many rows it may fill.
    std::vector<u32> rows(2 + 2 * head.NoOfRegions);
    rows[1] = head.NoOfRegions;
    ASSERT_EQ(SDGetOptionRomLayout(handle, 0, reinterpret_cast<SDM_OPT_ROM_LAYOUT*>(rows.data())), SDM_OK);
    EXPECT_EQ(rows[2], 7u);
    EXPECT_EQ(rows[rows.size() - 2], 0xFFu);
    EXPECT_EQ(rows.back(), 0x1000000u);
}
