// SCSI commands and answers. `handle` is the FC library's handle of an open adapter.
#ifndef HBACLI_SCSI_H
#define HBACLI_SCSI_H
#include <stdint.h>

#include "hbacli/address.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// READ CAPACITY(16), which the library lacks.
uint32_t SDSendScsiReadCapacityLargeCmdFC(uint32_t handle, DESTINATIONADDRESS* target, void* data,
                                          uint32_t length, void* sense, uint32_t sense_length);
const char* GetSCSIPeripheralType(uint8_t inquiry_byte_0);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
