// The failover driver behind the library's private entries.
#include <gtest/gtest.h>

#include "base/names.h"
#include "base/outside/sdm.h"
#include "tests/support/machine.h"

namespace {
// error is what the ioctl itself returned and status is the driver's word from the block, so a
// test has to check both. data keeps the full size that was asked for, however much was filled.
struct Answer {
    int error;
    u32 status;
    std::vector<u8> data;
};

// The command number carries the block's size: in 0xC0747900 the 0x74 is 116, so the two must
// change together. The tests run SDFindAllInstances before the first call and again after a
// restart, because the descriptor comes from api_priv_data.
Answer ask(u32 code, u32 instance, const std::vector<u8>& request, std::size_t room) {
    std::vector<u8> block(116), data(room);
    EXPECT_EQ(cvapi_init_ext_ioctl_n(0, request.data(), static_cast<u32>(request.size()), data.data(),
                                     static_cast<u32>(room), block.data(), static_cast<u16>(instance)),
              SDM_OK);
    int error = sdm_ioctl(api_priv_data[instance].Descriptor, 0xC0747900 | code, block.data(),
                          static_cast<int>(instance));
    return {error, base::load_le32(block, 16), data};
}

std::vector<u8> head(u32 instance) {
    std::vector<u8> request(32);
    request[0] = static_cast<u8>(api_priv_data[instance].DriverInstance);
    return request;
}
// kLunData is a 32-byte header and 256 entries of kLunEntry: 32 + 256 * 4128 = 1056800. An entry
// is 32 bytes of its own and then one byte for each of 4096 LUNs.
constexpr std::size_t kLunData = 256 * 4096 + 8224, kLunEntry = 4096 + 32, kPaths = 4096 + 7228;
}  // namespace

TEST(Failover, TheInstanceTableFollowsOpenHandles) {
    Machine m;
    ASSERT_EQ(SDFindAllInstances(), SDM_OK);
    int in_use = 0, instance = -1;
    while (api_priv_data[in_use].InUse) ++in_use;
    EXPECT_EQ(in_use, 27);
    // Finding the instances fills the table but leaves no handle open.
    EXPECT_EQ(api_priv_data[4].Handle, 0u);
    u32 handle = 0;
    SDOpenDevice(4, &handle);
    EXPECT_EQ(api_priv_data[4].Handle, handle);
    EXPECT_EQ(check_handle(handle, &instance), 0);
    EXPECT_EQ(instance, 4);
    SDCloseDevice(handle);
    EXPECT_EQ(api_priv_data[4].Handle, 0u);
    EXPECT_EQ(check_handle(handle, &instance), 1);
}

TEST(Failover, LunSelectionsComeBackAsTheyWereSet) {
    Machine m;
    SDFindAllInstances();
    Answer lun_data = ask(0xCE, 4, head(4), kLunData);
    ASSERT_EQ(lun_data.error, 0);
    ASSERT_EQ(lun_data.status, 0u);
    EXPECT_EQ(base::load_le16(lun_data.data, 2), 4) << "one entry for each target";
    EXPECT_EQ(lun_data.data[32 + kLunEntry + 18], 1) << "target id";
    // Header, the first entry's own 32 bytes, then LUN 300.
    EXPECT_EQ(lun_data.data[32 + 32 + 300], 0xC0);

    lun_data.data[32 + 32 + 300] = 0;
    lun_data.data[32 + kLunEntry + 18] = 0;  // callers do not tell ids
    std::vector<u8> request = head(4);
    request.insert(request.end(), lun_data.data.begin(), lun_data.data.end());
    ASSERT_EQ(ask(0xCF, 4, request, 0).status, 0u);
    m.restart();
    SDFindAllInstances();
    lun_data = ask(0xCE, 4, head(4), kLunData);
    EXPECT_EQ(lun_data.data[32 + 32 + 300], 0);
    EXPECT_EQ(lun_data.data[32 + 32 + 299], 0xC0);
    // Sent as 0 and read back as 1, so the id does not come from the caller.
    EXPECT_EQ(lun_data.data[32 + kLunEntry + 18], 1);
    EXPECT_EQ(ask(0xCE, 5, head(5), kLunData).data[32 + 32 + 300], 0xC0) << "another port";
    EXPECT_EQ(ask(0xCE, 4, head(4), 100).status, 16u) << "too little room";
}

TEST(Failover, PathsNameThePortsThatReachADisk) {
    Machine m;
    m.only({"card2", "card4"});  // instances 0, 1 and 2, 3
    SDFindAllInstances();
    std::vector<u8> request(40);
    request[0] = 4;
    auto node = base::parse_name<base::Wwn>("20-00-C4-E5-1A-01-00-00");
    std::copy(node->bytes.begin(), node->bytes.end(), request.begin() + 2);
    request[10] = 1;
    Answer paths = ask(0xCA, 2, request, kPaths);
    ASSERT_EQ(paths.status, 0u);
    EXPECT_EQ(paths.data[40], 6) << "two target ports, seen by three ports";
    // The byte at 44 + LUN is the index of that LUN's current path. The paths follow the 4096 LUN
    // bytes, 28 bytes each: index 1 lies at 44 + 4096 + 28 = 4168.
    u8 current = paths.data[44];
    EXPECT_EQ(paths.data[44 + 4096 + 28 * current + 4], 2) << "the port that asks";

    std::vector<u8> choice(request.begin(), request.begin() + 32);
    choice[12] = 3;  // LUN
    // Six paths have the indexes 0 to 5, so this picks the last.
    choice[18] = 5;
    ASSERT_EQ(ask(0xCB, 2, choice, 0).status, 0u);
    paths = ask(0xCA, 2, request, kPaths);
    EXPECT_EQ(paths.data[44 + 3], 5);
    EXPECT_EQ(paths.data[44 + 4], current) << "another LUN";

    // Byte 9 is the last of the node name copied to bytes 2 to 9, so the request now names an
    // unknown disk.
    request[9] ^= 1;
    EXPECT_EQ(ask(0xCA, 2, request, kPaths).status, 9u);
}
