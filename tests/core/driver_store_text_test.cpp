#include "core/driver/store_text.h"

#include <gtest/gtest.h>

#include "base/outside/sdm.h"

namespace {
const std::string kAdapter = "scsi-cva0-adapter-port=2100b4c04a010000\\;";

// The items of a target with all its LUNs and no paths stored.
std::string target(const std::string& key, const std::string& port, const std::string& more = "") {
    std::string prefix = "scsi-cva" + key + "-";
    return prefix + "node=5000000000000001\\;" + prefix + "port=" + port + "\\;" + more + prefix +
           "control=00\\;";
}
const std::string kTarget = target("0-tgt-3-di-1", "5000000000000011");

std::string bits(std::size_t lun) {  // the bitmap in which this LUN of a group alone is set
    std::string digits(64, '0');
    digits[63 - lun / 4] = "1248"[lun % 4];
    return digits;
}

DriverPersistentConfigText read(const std::string& text, PreferredPaths paths = {}, u32 status = SDM_OK) {
    DriverPersistentConfigText store;
    EXPECT_EQ(cvapi_get_data_from_line(text, paths, store), status) << text;
    return store;
}
}  // namespace

TEST(OptionText, SurvivesARoundTrip) {
    const PreferredPaths none_stored{true, false}, named{false, true};
    const struct {
        const char* what;
        std::string text;
        PreferredPaths paths;
    } cases[] = {
        {"nothing", "", none_stored},
        {"an adapter without targets", kAdapter, none_stored},
        {"a target", kAdapter + kTarget, none_stored},
        {"its port id",
         kAdapter + target("0-tgt-3-di-1", "5000000000000011", "scsi-cva0-tgt-3-di-1-pid=0a0b0c\\;"),
         none_stored},
        {"disabled LUNs 0, 255, 300 and 4095",
         kAdapter + target("0-tgt-255-di-0", "5000000000000011",
                           "scsi-cva0-tgt-255-di-0-lun-disabled=8" + bits(0).substr(1) +
                               "\\;scsi-cva0-tgt-255-di-0-lun_disabled-256=" + bits(44) +
                               "\\;scsi-cva0-tgt-255-di-0-lun_disabled-3840=" + bits(255) + "\\;"),
         none_stored},
        {"preferred LUNs 1 and 257",
         kAdapter + target("0-tgt-3-di-1", "5000000000000011",
                           "scsi-cva0-tgt-3-di-1-preferred=" + bits(1) +
                               "\\;scsi-cva0-tgt-3-di-1-lun_preferred-256=" + bits(1) + "\\;"),
         named},
        {"adapters with gaps between their numbers, and load balancing",
         kAdapter + kTarget + "scsi-cva31-adapter-port=2100b4c04a020000\\;" +
             target("31-tgt-0-di-0", "5000000000000012") + "scsi-lbtype-2-key0-tgtname=5000000000000001\\;",
         none_stored},
        {"a foreign item of load balancing alone", "scsi-lbtype-2-cv2xopts=1\\;", none_stored},
        {"targets whose adapter is not named", kTarget + "scsi-cva1-adapter-port=2100b4c04a020000\\;",
         none_stored},
    };
    for (const auto& [what, text, paths] : cases) {
        EXPECT_EQ(cvapi_set_data_to_line(read(text, paths), paths), text) << what;
        EXPECT_EQ(cvapi_set_data_to_line(read(text + "\n", paths), paths), text)
            << what << ", with a line end";
    }
}

TEST(OptionText, LunsThatItDoesNotNameAreEnabled) {
    EXPECT_EQ(read(kAdapter + kTarget).adapters[0].targets[0].luns[4095], 0xC0);
    EXPECT_EQ(read(kAdapter + kTarget, {false, true}).adapters[0].targets[0].luns[0], 0x80);
    // Where LUNs are preferred by default, a text that names paths must name them all.
    std::string text = cvapi_set_data_to_line(read(kAdapter + kTarget), {});
    EXPECT_NE(text.find("-preferred=" + std::string(64, 'f')), text.npos);
    EXPECT_NE(text.find("-lun_preferred-3840=" + std::string(64, 'f')), text.npos);
}

TEST(OptionText, ReadsTheLineOfAnOlderDriver) {
    auto store = read("options cva6410 Bind=1 cv2xopts=" + kAdapter +
                          target("0-tgt-3-di-0", "5000000000000011",
                                 "scsi-cva0-tgt-3-di-0-lun_preferred=3,7,9000,\\;"
                                 "scsi-cva0-tgt-3-di-0-lun_disabled=5,\\;") +
                          " debug=1\n",
                      {false, true});
    ASSERT_EQ(store.adapters[0].targets.size(), 1u);
    const auto& luns = store.adapters[0].targets[0].luns;
    EXPECT_EQ(luns[3], 0xC0);
    EXPECT_EQ(luns[4], 0x80);
    EXPECT_EQ(luns[5], 0x00);
    EXPECT_EQ(luns[7], 0xC0);

    EXPECT_TRUE(read("options cva6410 cv2xopts=0123", {}, SDM_INVALID_STORE).adapters[0].name.empty());
    read("0123", {}, SDM_INVALID_STORE);
}

TEST(OptionText, DamageStaysWithItsAdapter) {
    const std::string other =
        "scsi-cva1-adapter-port=2100b4c04a020000\\;" + target("1-tgt-0-di-0", "5000000000000012");
    const std::string prefix = "scsi-cva0-tgt-4-di-0-";
    for (const std::string& damaged : {
             prefix + "node",                                     // no value
             prefix + "node=50000000000000",                      // cut short
             prefix + "preferred=ffff",                           //
             prefix + "lun_disabled-0=" + bits(0),                // no such group
             prefix + "lun_disabled-3841=" + bits(0),             // beyond the last LUN
             prefix + "lun_preferred-4294967296=" + bits(0),      //
             std::string("scsi-cva0-tgt-4-di=5000000000000001"),  //
             prefix + "node=cv2xopts=1",                          // not a very old driver's
         }) {
        auto store = read(kAdapter + kTarget + damaged + "\\;" + kTarget + other, {}, SDM_FILE_ERROR);
        ASSERT_GE(store.adapters[0].targets.size(), 1u) << damaged;
        EXPECT_EQ(store.adapters[0].targets[0].target, 3) << damaged;
        EXPECT_LE(store.adapters[0].targets.size(), 2u) << damaged;
        EXPECT_EQ(store.adapters[1].targets.size(), 1u) << damaged;
        const std::string all_items = kAdapter + kTarget + damaged + "\\;" + kTarget;
        EXPECT_EQ(cvapi_set_data_to_line(store, {true, false}), other + all_items);
    }
    const std::string damaged_name = kTarget + "scsi-cva0-adapter-port=21\\;";
    EXPECT_EQ(cvapi_set_data_to_line(read(damaged_name, {}, SDM_FILE_ERROR), {}), damaged_name);
    read("scsi-cva32-adapter-port=2100b4c04a010000\\;scsi-cva");  // no such adapter, no number

    std::string many = kAdapter;
    for (int i = 0; i < 300; ++i) many += kTarget;
    EXPECT_EQ(read(many).adapters[0].targets.size(), 256u);
}

TEST(OptionText, PathsToATargetAreNumbered) {
    const struct {
        u8 control, first, second;
        u8 first_after, second_after;
    } cases[] = {
        {1, 0, 1, 0, 1}, {1, 1, 0, 1, 0}, {1, 0, 0, 0, 1},
        {1, 1, 2, 0, 1}, {0, 1, 2, 0, 0},  // without control there is one path
    };
    for (const auto& row : cases) {
        DriverPersistentConfigText store;
        for (std::size_t i : {0, 1}) {
            StoredTarget& path = store.adapters[i].targets.emplace_back();
            path.node.bytes[0] = 5;
            path.port.bytes[0] = static_cast<u8>(1 + i);
            path.control = row.control;
            path.path = i ? row.second : row.first;
        }
        cvapi_validate_portsummary_data(store);
        EXPECT_EQ(store.adapters[0].targets[0].path, row.first_after);
        EXPECT_EQ(store.adapters[1].targets[0].path, row.second_after);
    }
}
