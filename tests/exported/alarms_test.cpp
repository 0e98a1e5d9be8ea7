/*
 * Registers alarm callbacks, raises alarms and compares the text that two of the callbacks append
 * to one shared string. That text shows both who was called and in what order. The third callback
 * unregisters itself during delivery, and the slot it frees goes to the next registration.
 */
#include <gtest/gtest.h>

#include <string>

#include "core/runtime/alarm.h"
#include "hbacli/alarms.h"

namespace {
std::string heard;
void first(int instance, int type, unsigned status, const char* text) {
    heard += "first " + std::to_string(instance) + " " + std::to_string(type) + " " + std::to_string(status) +
             " " + (text ? text : "-") + "\n";
}
void second(int, int, unsigned, const char*) { heard += "second\n"; }
// Slot 0 is fixed here, so this callback must be the first one registered.
void leaves(int, int, unsigned, const char*) { VEXIL_UnregisterAlarmCallback(0); }
}  // namespace

TEST(Alarms, ReachEveryHostInTheOrderOfSlots) {
    EXPECT_EQ(CoreGenerateHostNotificationAlarm(0, 0, 0, nullptr), 0);
    EXPECT_EQ(VEXIL_RegisterAlarmCallback(leaves), 0);
    EXPECT_EQ(VEXIL_RegisterAlarmCallback(second), 1);
    CoreGenerateHostNotificationAlarm(1, 1, 0, nullptr);
    EXPECT_EQ(VEXIL_RegisterAlarmCallback(first), 0);  // the slot that was left
    CoreGenerateHostNotificationAlarm(3, kPathBecameCurrent, 9, "path");
    EXPECT_EQ(heard, "second\nfirst 3 5 9 path\nsecond\n");

    // Slots 0 and 1 are held by first and second, so filling the table of 32 starts at 2.
    for (int slot = 2; slot < 32; slot++) EXPECT_EQ(VEXIL_RegisterAlarmCallback(second), slot);
    EXPECT_EQ(VEXIL_RegisterAlarmCallback(second), -1);
    for (int slot : {-1, 32}) EXPECT_EQ(VEXIL_UnregisterAlarmCallback(slot), -1);
    for (int slot = 0; slot < 32; slot++) EXPECT_EQ(VEXIL_UnregisterAlarmCallback(slot), 0);
    EXPECT_EQ(VEXIL_UnregisterAlarmCallback(0), -1);
}
