// The kind of FC driver that runs a port, by marks in its version text. Several commands need a certain one.
#pragma once
#include "core/board/device.h"

// Whether the version text holds a mark such as "-vm" or "-fo".
bool isCurrDriverType(const SDMDevice* port, const char* mark);
bool isCVXDriver(const SDMDevice* port);
bool isVKADriver(const SDMDevice* port);

// Over the ports of the host.
bool DetectLinuxIOCTLModuleDriver();
bool DetectLinuxSysFSDriver();
bool DetectLinuxVmWareDriver();

int _IsESX5OrAbove();  // 0 no, 1 release 5.0 to 5.4, 2 release 5.5 to 5.9, 3 later
