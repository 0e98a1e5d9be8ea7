// What passes between the engine and the FC library, seen and changed on its way: requests to the driver, and
// answers whose counts and lengths point outside. The sanitizers watch.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <functional>

#include "base/bytes.h"
#include "core/board/device.h"
#include "core/driver/failover.h"
#include "core/model/database.h"
#include "core/model/ports.h"
#include "tests/support/machine.h"

namespace {
// Changes what a call answered; `kind` is the page, the query or the request that was asked for.
using Spoil = std::function<void(u32 kind, base::MutableBytes answer)>;
Spoil spoil_luns, spoil_page, spoil_database, spoil_driver, spoil_vpd;
std::function<void(base::MutableBytes block)> see_request;
std::array<u8, 4> driver_version;  // when it is not empty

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
    if (spoil_page && in_length) spoil_page(static_cast<const u8*>(cdb)[2], view(in, in_length));
    return status;
}

u32 SDGetPortDatabase(u32 handle, u32 type, DEVICEINFO* list, u32 length) {
    u32 status = real(&SDGetPortDatabase, "SDGetPortDatabase")(handle, type, list, length);
    if (!spoil_database) return status;
    spoil_database(type, view(list, length));
    return list->TotalDevices > 64 ? SDM_BUFFER_TOO_SMALL : SDM_OK;
}

u32 SDGetVpd(u32 handle, u16 port, u8* image, u32* size) {
    u32 status = real(&SDGetVpd, "SDGetVpd")(handle, port, image, size);
    if (spoil_vpd) spoil_vpd(0, view(image, *size));
    return status;
}

int sdm_ioctl(int descriptor, u32 code, void* block, int instance) {
    int error = real(&sdm_ioctl, "sdm_ioctl")(descriptor, code, block, instance);
    base::MutableBytes request = view(block, 116);
    if (spoil_driver)
        spoil_driver(
            code, view(reinterpret_cast<void*>(base::load_le64(request, 44)), base::load_le32(request, 32)));
    if (see_request) see_request(request);
    return error;
}

int cvapi_get_driver_specifics(int instance, u8* block, u32 size, u32* noanswer) {
    if (driver_version == std::array<u8, 4>{})
        return real(&cvapi_get_driver_specifics, "cvapi_get_driver_specifics")(instance, block, size,
                                                                               noanswer);
    std::copy(driver_version.begin(), driver_version.end(), block);
    return 0;
}

namespace {

class LibraryAnswers : public testing::Test {
  protected:
    Machine m;
    LibraryAnswers() { m.only({"card5"}); }
    ~LibraryAnswers() override {
        spoil_luns = spoil_page = spoil_database = spoil_driver = spoil_vpd = nullptr;
        see_request = nullptr;
        driver_version = {};
        RemoveAllDevicesFromDeviceList();
    }
    const SDMTarget& build() {
        CoreInitializeDevices();
        return *(*GetDeviceList().begin()->get()->Targets)[0];
    }
};

}  // namespace

TEST_F(LibraryAnswers, ALunListMayClaimMoreThanItsBufferHolds) {
    spoil_luns = [](u32, base::MutableBytes list) { base::store_be32(list, 0, 0xFFFFFFFF); };
    m.set("T1.0", "ready", "05-25-00,05-25-00,05-25-00");  // the target is there, its LUN 0 is not
    m.forget_calls();
    EXPECT_EQ(build().LunList.size(), 3u);  // the rest repeats LUN 0
    EXPECT_LT(m.calls("SDSendScsiPassThruFC").size(), 20u) << "which is asked once";
}

// The serial number, by which the ports of a board are known, then comes from the library.
TEST_F(LibraryAnswers, ProductDataMayPointOutside) {
    build();
    for (int broken_from : {1, 49}) {  // the identifier's length, the first keyword's
        spoil_vpd = [&](u32, base::MutableBytes image) {
            std::fill(image.begin() + broken_from, image.end() - 1, u8{0xFF});
            image.back() = 0x78;  // the end tag
        };
        EXPECT_EQ(GetSerialNo(GetDeviceList()[0].get()), m.get("card5", "serial")) << broken_from;
    }
}

TEST_F(LibraryAnswers, PagesMayClaimMoreThanTheyHold) {
    spoil_page = [](u32 page, base::MutableBytes data) {
        if (page == 0x80) data[3] = 0xFF;
        if (page == 0x83) data[7] = 0xFF;
    };
    const SDMTarget& target = build();
    EXPECT_EQ(target.SerialNumber, "SIM100000");
    EXPECT_EQ(target.LunList.at(0).LunWWULNSize, 32);
}

TEST_F(LibraryAnswers, ThePortDatabaseMayMiscount) {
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

TEST_F(LibraryAnswers, DriverTablesMayMiscount) {
    constexpr u32 kLunTable = 0xC07479CE;
    spoil_driver = [&](u32 code, base::MutableBytes table) {
        if (code == kLunTable) base::store_le16(table, 2, 300);
    };
    EXPECT_EQ(build().LunList.at(3).LunData, 0xC0);
    auto luns = std::make_unique<FOLUNDATALIST>();
    ASSERT_EQ(ISDFoGetLunData(GetDeviceList()[0]->DeviceHandle, 0, nullptr, luns.get(), 0), SDM_OK);
    EXPECT_EQ(luns->EntryCount, 256);
}

TEST_F(LibraryAnswers, TheDriverCountsAddressTypesInItsOwnWay) {
    build();
    const struct {
        u16 type, driver_type;
        std::vector<u8> address;
    } cases[] = {{1, 1, {1, 2, 3, 4, 5, 6, 7, 8}},
                 {3, 3, {1, 2, 3, 0, 0, 0, 0, 0}},
                 {4, 5, {1, 2, 3, 4, 0, 0, 0, 0}},
                 {9, 0, {0, 0, 0, 0, 0, 0, 0, 0}}};
    for (const auto& row : cases) {
        std::vector<u8> sent;
        see_request = [&](base::MutableBytes block) {
            auto request = reinterpret_cast<const u8*>(base::load_le64(block, 36));
            sent.assign(request, request + base::load_le32(block, 28));
        };
        FOCURRENTPATH path = {0, {row.type, {{1, 2, 3, 4, 5, 6, 7, 8}}, 0}, 7, 0, {}};
        ISDFoSetCurrentPath(GetDeviceList()[0]->DeviceHandle, &path, 0);
        ASSERT_EQ(sent.size(), 32u);
        EXPECT_EQ(std::vector<u8>(sent.begin() + 2, sent.begin() + 10), row.address) << row.type;
        EXPECT_EQ(base::load_le16(sent, 10), row.driver_type);
        EXPECT_EQ(sent[18], 7);
    }
}

TEST_F(LibraryAnswers, TheStoreFollowsTheDriversVersion) {
    build();
    const struct {
        std::array<u8, 4> version;
        int newer;
    } cases[] = {{{6, 6, 0, 8}, 0}, {{5, 9, 0, 0}, 0}, {{6, 5, 9, 0}, 0},
                 {{6, 6, 0, 0}, 1}, {{6, 6, 0, 9}, 1}, {{6, 7, 0, 1}, 1}};
    for (const auto& row : cases) {
        driver_version = row.version;
        RemoveAllDevicesFromDeviceList();  // no driver is replaced while its adapters are open
        build();
        EXPECT_EQ(cvapi_hba_support_new_cfg_store(GetDeviceList()[0]->DeviceHandle, 0), row.newer)
            << testing::PrintToString(row.version);
    }
}

TEST_F(LibraryAnswers, DriverStatusesBecomeThoseOfTheLibrary) {
    build();
    const struct {
        u32 driver, detail, status;
    } cases[] = {{0, 9, SDM_OK},         {1, 0, SDM_NOT_SUPPORTED},    {6, 0, SDM_INVALID_PARAMETER},
                 {13, 0, SDM_NOT_READY}, {15, 0x1234, 0x1234},         {16, 0, SDM_BUFFER_TOO_SMALL},
                 {18, 0, SDM_OK},        {20, 0, SDM_INVALID_REQUEST}, {21, 0, SDM_OK}};
    for (const auto& row : cases) {
        see_request = [&](base::MutableBytes block) {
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
