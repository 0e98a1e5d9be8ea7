/*
 * Asks a port's driver whether it binds targets by port name, and looks a target up in the way the
 * answer calls for. The lookup here asks the driver each time, while find_target takes the answer
 * as an argument.
 */
#include "core/driver/binding.h"

#include "core/driver/features.h"
#include "core/runtime/log.h"

u32 isBindByPortName(const SDMDevice* port, u32& by_port_name) {
    if (!port) {
        CoreLogMessage(kError, "GetFeatures: Adapter not found.\n");
        return SDM_INVALID_PARAMETER;
    }
    FEATURE_GET_ENTRY feature{};
    u32 status = SDGetHbaFeature(port->DeviceHandle, kFeatureBindByPortName, &feature);
    // Written only on success, so callers set a default first.
    if (status == SDM_OK)
        by_port_name = feature.Current;
    else
        VTCXLogMessage(kDebug, "GetFeatures: SDGetHbaSupportedFeatureList failed with error:  %d.\n", status);
    return status;
}

bool binds_by_port_name(const SDMDevice& port) {
    u32 by_port_name = 0;
    return isBindByPortName(&port, by_port_name) != SDM_OK || by_port_name == 1;
}

SDMTarget* FindTargetByWWNNAndWWPNOrPortIdInTargetList(const SDMDevice& port, const base::Wwn& node_name,
                                                       const base::Wwn& port_name, const base::PortId& id) {
    return find_target(port, binds_by_port_name(port), node_name, port_name, id);
}
