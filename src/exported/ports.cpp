#include "hbacli/ports.h"

#include "base/guard.h"
#include "core/model/board_ports.h"
#include "core/runtime/at_work.h"

int SetHBAHardwarePortNumber(SDMDevice* port) {
    const BackgroundTurn turn;
    return base::guarded(0, [&] {
        u32 count = 0;
        for (SDMDevice* other : ports_of_board(port)) {
            count += other->DeviceNodeProperty.InterfaceType == kPhysicalInterface;
            if (other->node() == port->node() && other->port() == port->port()) break;
        }
        return static_cast<int>(count);
    });
}
