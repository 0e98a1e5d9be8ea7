// The ports of this host, for calls that take one.
//
// Ports are known after initialize(), and after a command that looked at adapters. A pointer holds until
// cleanup() or the next command; a refresh ends it, too, which pages of the menus offer (hbacli/menus.h).
#ifndef HBACLI_PORTS_H
#define HBACLI_PORTS_H
#include <stdint.h>

typedef struct SDMDevice SDMDevice;  // its content is the engine's own

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Null when there is no such port, and when it told nothing about itself: nothing may be changed on it.
SDMDevice* FindDeviceInDeviceListByDeviceNumber(uint32_t instance);
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const uint8_t* port_name8);

// Numbers a listed port by its place among the FC ports of its board, from 1, and returns the number.
int SetHBAHardwarePortNumber(SDMDevice* port);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
