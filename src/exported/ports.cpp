#include "hbacli/ports.h"

#include "base/guard.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/port_state.h"

int SetHBAHardwarePortNumber(SDMDevice* port) {
    return base::guarded(0, [&] {
        u32 count = 0;
        for (SDMDevice* other : ports_of_board(port)) {
            if (isVirtualPortHBA(*other))
                other->HardwarePortNumber = GetVirtualPortID(*other);
            else
                count += other->DeviceNodeProperty.InterfaceType == kPhysicalInterface;
            if (other->node() != port->node() || other->port() != port->port()) continue;
            other->HardwarePortNumber = count;
            break;
        }
        return static_cast<int>(count);
    });
}
