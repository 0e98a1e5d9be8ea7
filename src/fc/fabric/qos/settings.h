// Changing the quality of service of virtual ports. These only answer; commands and pages do the talking.
#pragma once
#include "core/model/qos.h"
#include "core/model/qos_flags.h"
#include "hbacli/qos.h"

constexpr i16 kNotGiven = -1;
constexpr i16 QOS_BW_SPEED_GBPS = 0, QOS_BW_SPEED_MBPS = 1;

// Checks a request and gives the port its type and value; a speed becomes a percentage in the request.
int ValidateQoSvPortUpdateOptions(UservPortQoSParameters& request);

// Any of the four may be kNotGiven; -1 when all are.
int SetvPortQoS(SDMDevice& port, i16 type, i16 lock, i16 enable, i16 value);

// For the pages: a priority, or a percentage.
int AutoAdjustAndUpdateQoS(const SDMDevice& port, i16 type, i16 value);

// Where the settings would go to the adapter. No driver has a request for them, so they end here.
inline int UpdatevPortQoSTypeAndValue(const SDMDevice&, i16 /*type*/, i16 /*value*/) { return 0; }
inline int UpdateQoSForVPortsPerHBA(const SDMDevice&, i16 /*type*/) { return 0; }

// The types of a physical port's virtual ports.
i16 GetCurrentAdapterQoSType(const SDMDevice& port);  // that of the first
bool IsQoSTypeChanged(const SDMDevice& port, i16 new_type);
bool DetectQoSTypeInconsistenciesPerHBA(const SDMDevice& port);

// What command and pages say of a failure.
std::string qos_failure(int status, const base::Wwn& name);
