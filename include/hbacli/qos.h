// Quality of service of virtual ports and fabrics. Whether it is enabled or locked is kept in the alias file;
// type and value last as long as the ports do. Types: 0 priority (1, 3, 5), 1 bandwidth (percent).
#ifndef HBACLI_QOS_H
#define HBACLI_QOS_H
#include <stdint.h>

#include "virtual_ports.h"
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// What is wanted for one virtual port; -1 leaves a setting alone.
typedef struct UservPortQoSParameters {
    uint8_t WWPN[8];
    int16_t lock, enable, type;
    int16_t bandwidth_type;  // the value is 1 percent, 2 a speed
    float value;
    int16_t speed_unit;  // 0 Gb/s, 1 Mb/s
} UservPortQoSParameters;

// Requests are collected, then carried out with their messages as by -qos.
int BuildUservPortQoSParameters(const UservPortQoSParameters* request);
int UpdateVirtualPorts(SDMDevice* port);
int ParseVSANQoSParameters(const char* vf, const char* number, const char* pri,
                           const char* priority);  // "--vf", "--pri"
int UpdateVirtualFabrics(SDMDevice* port);

// For all virtual ports of a physical port. 0; 10 without a name, 374 for no such type.
int SetAdapterListQoSType(const uint8_t* port_name8, int type);
int SetAdapterListQoSBwType(const uint8_t* port_name8, int bandwidth_type);

// A dialogue about one virtual port: the n-th, from 0, of the slot-th physical port that is capable of QoS. 1
// when it came to a good end, else 0.
int SelectAndSetBandwidth(int slot, int position);

// Repairs. The first two answer a status, the last null when the port has no entry.
int DetectAndReAdjustQoSSettings(void);
int ValidateAndAdjustQoSList(const AdapterEntry* entry, int type, int value);
AdapterEntry* ModifyAdapterEntryQoSAdapterEntryQoS(const SDMDevice* port, int type, int value);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
