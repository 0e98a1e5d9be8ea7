// Answers of targets, library and driver whose counts and lengths point outside. The sanitizers watch.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <functional>

#include "base/bytes.h"
#include "core/database.h"
#include "core/device.h"
#include "core/failover.h"
#include "tests/support/machine.h"

namespace {
// Changes what a call answered; `kind` is the page, the query or the request that was asked for.
using Spoil = std::function<void(u32 kind, base::MutableBytes answer)>;
// An empty hook leaves the answer as it came. The hooks are globals, because the wrappers below
// have the library's fixed signatures and take no extra argument; the fixture's destructor empties
// them for the next test.
Spoil spoil_luns, spoil_page, spoil_database, spoil_driver;
std::function<void(base::MutableBytes block)> spoil_block;

// Finds the library's own function: RTLD_NEXT searches behind the object this code is in, so a
// wrapper does not call itself. The first argument is used only for its type, which gives the
// result the right signature.
template <typename Call>
Call real(Call, const char* name) {
    return reinterpret_cast<Call>(dlsym(RTLD_NEXT, name));
}
base::MutableBytes view(void* data, u32 length) { return {static_cast<u8*>(data), length}; }
}  // namespace

u32 SDSendScsiReportLunsCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                              u32 sense_length) {
    u32 status = real(&SDSendScsiReportLunsCmdFC, "SDSendScsiReportLunsCmdFC")(handle, target, data, length,
                                                                               sense, sense_length);
    if (spoil_luns) spoil_luns(0, view(data, length));
    return status;
}

u32 SDSendScsiPassThruFC(u32 handle, DESTINATIONADDRESS* target, const void* cdb, u32 cdb_length, void* out,
                         u32 out_length, void* in, u32 in_length, void* sense, u32 sense_length) {
    u32 status = real(&SDSendScsiPassThruFC, "SDSendScsiPassThruFC")(
        handle, target, cdb, cdb_length, out, out_length, in, in_length, sense, sense_length);
    // Byte 2 of an INQUIRY is the page code. Commands without incoming data, such as TEST UNIT
    // READY, have nothing to spoil.
    if (spoil_page && in_length) spoil_page(static_cast<const u8*>(cdb)[2], view(in, in_length));
    return status;
}

u32 SDGetPortDatabase(u32 handle, u32 type, DEVICEINFO* list, u32 length) {
    u32 status = real(&SDGetPortDatabase, "SDGetPortDatabase")(handle, type, list, length);
    if (!spoil_database) return status;
    spoil_database(type, view(list, length));
    // The status is made anew from the spoiled count: 65 gives SDM_BUFFER_TOO_SMALL and 1 gives
    // SDM_OK, whatever the real call said.
    return list->TotalDevices > 64 ? SDM_BUFFER_TOO_SMALL : SDM_OK;
}

int sdm_ioctl(int descriptor, u32 code, void* block, int instance) {
    int error = real(&sdm_ioctl, "sdm_ioctl")(descriptor, code, block, instance);
    base::MutableBytes request = view(block, 116);
    // The block holds the address of the caller's buffer as 64 bits at offset 44 and its length as
    // 32 bits at offset 32.
    if (spoil_driver)
        spoil_driver(
            code, view(reinterpret_cast<void*>(base::load_le64(request, 44)), base::load_le32(request, 32)));
    if (spoil_block) spoil_block(request);
    return error;
}

namespace {

class BadAnswers : public testing::Test {
  protected:
    Machine m;
    BadAnswers() { m.only({"card5"}); }
    // Hooks may hold references to a test's locals, which are gone by now, so they are cleared
    // before the devices are removed.
    ~BadAnswers() override {
        spoil_luns = spoil_page = spoil_database = spoil_driver = nullptr;
        spoil_block = nullptr;
        RemoveAllDevicesFromDeviceList();
    }
    const SDMTarget& build() {
        CoreInitializeDevices();
        return *(*GetDeviceList().begin()->get()->Targets)[0];
    }
};

}  // namespace

TEST_F(BadAnswers, LunListThatIsLongerThanItsBuffer) {
    // The length counts bytes and is big-endian, so this claims 536,870,911 entries of eight
    // bytes.
    spoil_luns = [](u32, base::MutableBytes list) { base::store_be32(list, 0, 0xFFFFFFFF); };
    EXPECT_EQ(build().LunList.size(), 4u);  // the rest repeats LUN 0
}

TEST_F(BadAnswers, PagesThatClaimMoreThanTheyHold) {
    // Byte 3 is the length of page 0x80, byte 7 that of the first name in page 0x83. Both now
    // claim 255 bytes, yet the serial number stays as it is and the name's size stops at 32.
    spoil_page = [](u32 page, base::MutableBytes data) {
        if (page == 0x80) data[3] = 0xFF;
        if (page == 0x83) data[7] = 0xFF;
    };
    const SDMTarget& target = build();
    EXPECT_EQ(target.SerialNumber, "SIM100000");
    EXPECT_EQ(target.LunList.at(0).LunWWULNSize, 32);
}

TEST_F(BadAnswers, PortDatabaseWithWrongCounts) {
    // 1 is within the wrapper's limit of 64, 65 is the first number beyond it, and the last is the
    // largest a u32 holds.
    for (u32 total : {1u, 65u, 0xFFFFFFFFu}) {
        spoil_database = [&](u32, base::MutableBytes list) {
            base::store_le32(list, 0, total);
            base::store_le32(list, 4, 0xFFFFFFFF);
        };
        build();
        EXPECT_EQ(GetDeviceList()[0]->Targets->size(), 1u) << total;
        RemoveAllDevicesFromDeviceList();
    }
}

TEST_F(BadAnswers, DriverTablesWithWrongCounts) {
    constexpr u32 kLunTable = 0xC07479CE;
    spoil_driver = [&](u32 code, base::MutableBytes table) {
        // 300 is more than the 256 entries at which the count handed out below must stop.
        if (code == kLunTable) base::store_le16(table, 2, 300);
    };
    EXPECT_EQ(build().LunList.at(3).LunData, 0xC0);
    auto luns = std::make_unique<FOLUNDATALIST>();
    ASSERT_EQ(ISDFoGetLunData(GetDeviceList()[0]->DeviceHandle, 0, nullptr, luns.get(), 0), SDM_OK);
    EXPECT_EQ(luns->EntryCount, 256);
}

TEST_F(BadAnswers, DriverStatusesBecomeThoseOfTheLibrary) {
    build();
    const struct {
        u32 driver, detail, status;
    } cases[] = {{0, 9, SDM_OK},         {1, 0, SDM_NOT_SUPPORTED},    {6, 0, SDM_INVALID_PARAMETER},
                 {13, 0, SDM_NOT_READY}, {15, 0x1234, 0x1234},         {16, 0, SDM_BUFFER_TOO_SMALL},
                 {18, 0, SDM_OK},        {20, 0, SDM_INVALID_REQUEST}, {21, 0, SDM_OK}};
    for (const auto& row : cases) {
        // Offsets 16 and 20 hold the driver's status and its detail. Status 15 hands the detail
        // through, so 0x1234 comes out as it is, while the 9 beside status 0 is dropped.
        spoil_block = [&](base::MutableBytes block) {
            base::store_le32(block, 16, row.driver);
            base::store_le32(block, 20, row.detail);
        };
        EXPECT_EQ(ISDFoGetStatistics(GetDeviceList()[0]->DeviceHandle, 0), row.status) << row.driver;
    }
    EXPECT_EQ(ISDFoGetStatistics(12345, 0), SDM_NOT_FOUND);
    u32 capability = 0;
    EXPECT_EQ(ISDFoGetFoCapability(12345, &capability), SDM_INVALID_HANDLE);
    EXPECT_EQ(capability, kNoFailover);
}
