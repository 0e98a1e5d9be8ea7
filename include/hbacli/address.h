// How the FC device-management library names a target or a LUN.
#ifndef HBACLI_ADDRESS_H
#define HBACLI_ADDRESS_H
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

typedef struct DESTINATIONADDRESS {
    uint16_t AddressType;  // 1 node name, 2 port name, 3 port id, 4 bus and target
    union {
        uint8_t NodeWWN[8];
        uint8_t PortWWN[8];
        uint8_t PortID[3];
        struct {
            uint16_t BusNumber, TargetID;
        } ScsiTarget;
    } AddressUsing;
    uint16_t LunNumber;
} DESTINATIONADDRESS;
static_assert(sizeof(DESTINATIONADDRESS) == 12 && offsetof(DESTINATIONADDRESS, LunNumber) == 10, "layout");

#endif
