// The pages on which the settings of a monitor are changed. They answer kStay, or kToMainMenu.
#pragma once
#include "menus/frame/menu.h"
#include "port/worker/settings.h"

namespace menus {

int AutoPollSettings(const MonitorSettings& settings, const char* title = "Statisctics Poll Menu");
int SamplingRateSettings(const MonitorSettings& settings);
int LowAlarmTriggerSettings();
int HighAlarmTriggerSettings();
int LogFileSettings(const MonitorSettings& settings);

}  // namespace menus
