#include "base/transceiver.h"

#include <gtest/gtest.h>

using namespace base;
using namespace base::transceiver;

TEST(Transceiver, CountsBecomeUnitsWithTheModulesCalibration) {
    const struct {
        Quantity quantity;
        std::vector<std::pair<u16, u16>> words;
        float plain, calibrated;
    } cases[] = {
        {Quantity::Temperature, {{352, 0xFF80}, {340, 0x0180}, {342, 0xFF00}}, -0.5f, -1.75f},
        {Quantity::Voltage, {{354, 33000}, {344, 0x0100}, {346, 1000}}, 3.3f, 3.4f},
        {Quantity::TxBias, {{356, 7000}, {332, 0x0080}}, 14, 7},
        {Quantity::TxPower, {{358, 0xFFFF}, {336, 0x0200}}, 6.5535f, 13.107f},
        {Quantity::RxPower, {{360, 5000}, {324, 0x3F80}, {328, 0x4120}}, 0.5f, 0.501f},  // count + 10
        {Quantity::RxPower, {{360, 100}, {320, 0x4000}}, 0.01f, 2},                      // 2 count^2
        {Quantity::RxPower, {{360, 100}, {312, 0xFFFF}}, 0.01f, -3.4028235e38f},         // erased
    };
    for (const auto& c : cases) {
        Image image{};
        for (auto [offset, word] : c.words) store_be16(image, offset, word);
        EXPECT_FLOAT_EQ(read_sensor(image, c.quantity, kUncalibrated).value, c.plain);
        EXPECT_FLOAT_EQ(read_sensor(image, c.quantity, external_calibration(image, c.quantity)).value,
                        c.calibrated);
    }
}

TEST(Transceiver, AValueOnAThresholdIsBeyondIt) {
    Image image{};
    for (auto [offset, count] : {std::pair{272, 90}, {274, 10}, {276, 80}, {278, 20}})
        store_be16(image, offset, count);
    for (auto [count, level] : {std::pair{90, Level::HighAlarm},
                                {80, Level::HighWarning},
                                {79, Level::Normal},
                                {20, Level::LowWarning},
                                {10, Level::LowAlarm}}) {
        store_be16(image, 356, count);
        EXPECT_EQ(level_of(read_sensor(image, Quantity::TxBias, kUncalibrated)), level) << count;
    }
}

TEST(Transceiver, AlarmFlagsGoBeforeWarnings) {
    Image image{};
    store_be16(image, 368, 0x4080);
    store_be16(image, 372, 0x9240);
    std::vector<Level> levels;
    for (Quantity quantity : kQuantities) levels.push_back(flagged_level(image, quantity));
    EXPECT_EQ(levels, (std::vector{Level::LowAlarm, Level::LowWarning, Level::Normal, Level::HighWarning,
                                   Level::HighAlarm}));
}
