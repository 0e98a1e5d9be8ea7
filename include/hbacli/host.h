// The host, its drivers, and the hooks of the polling loop.
#ifndef HBACLI_HOST_H
#define HBACLI_HOST_H
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Statistics of the failover driver.
int CoreFOSetParameters(int mode);
int CoreFOStartStatistics(void);
int CoreFOStopStatistics(void);

// The host: texts of up to `size` bytes, each may be null. 0, or a status.
int GetHostInfo(char* name, char* type, char* version, int size);
int CoreIsOnlineFlashUpdateSupportedSDMAPI(void);  // asks the FC library's version

// Kinds of drivers that other platforms have: -1 or 0, none of them runs here.
int isStorPortDriverSpecificHBA(void);
int GetHBADriverType(void);
int DetectMiniPortDriverType(void);
int DetectMiniPortDriverTypeForSingleAdapter(void);
int isSolarisVKADriverWithNPIV(void);
int DetectSolarisVKADriverWithNPIV(void);

// Hooks of the polling loop around the adapters.
int OSSPostInitializeDevices(void);
void OSSInitCorePollingLoop(void);
int OSSInnerCorePollingLoop(void);
int OSSOuterCorePollingLoop(void);
int OSSPostCorePollingLoop(void);
int OSSGenerateHostNotificationAlarm(void);
int OSSRebootHost(void);  // not offered: -1

// Straight to the FC library.
uint32_t CoreGetElsEchoPath(uint32_t handle, uint16_t port, uint32_t a, uint32_t b, uint32_t c, uint32_t d,
                            uint32_t* response_size);
// Notes the flash version on the board's own memory; only for type 20.
uint32_t CoreHandleVersionInI2cVpdOverAll(uint32_t handle, int type, const char* version, const char* date);
uint32_t CoreUpdateVersionInI2cVpdOverAll(uint32_t handle, uint16_t port, const char* version,
                                          const char* date, int type);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
