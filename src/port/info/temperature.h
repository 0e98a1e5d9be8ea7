// The temperature of a port's board.
#pragma once
#include "core/board/device.h"

struct ThermalTemperatureInfo {
    i16 temperature = 0, fraction = 0;  // degrees Celsius, and what stands behind the dot
    i16 status = 0;  // 0 good, 1 too low, 2 too high, 3 mailbox unsupported, 4 mailbox failed, 5 buffer too
                     // small, 6 unreadable, 7 board without a reading
    i16 code = 0;    // as the result below; 605 not read yet
    char time[16] = {};
    u8 WWPN[8] = {};
};
static_assert(sizeof(ThermalTemperatureInfo) == 32);

// One reading; fills the first four fields. 0; 8 a chip without any; 121 not on this board; 600
// buffer too small, 603 firmware mailbox failed or too old, 604 unsupported, 601 any other failure.
int GetAdapterAsicBoardTemperature(const SDMDevice& port, ThermalTemperatureInfo& reading);

// The same without a look at board and firmware. The library's status.
u32 read_board_temperature(const SDMDevice& port, ThermalTemperatureInfo& reading);
