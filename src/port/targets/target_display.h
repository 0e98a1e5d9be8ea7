// The targets of a port, of all ports, or one of them: `-t`, and in the link-speed form `-q`.
#pragma once
#include "port/info/port_display.h"
#include "port/targets/lookup.h"
#include "port/targets/target_section.h"

// Whole reports, text or XML. Lists return what their last target or port gave.
int DisplayAllHBATargetInfo(TargetForm form);
int display_targets(SDMDevice& port, TargetForm form);
int DisplaySpecificTargetInfo(SDMDevice& port, const TargetKey& target, TargetForm form);
int PrintATarget(SDMDevice& port, const SDMTarget& target, TargetForm form);

// The port's header and its targets, as text.
int PrintTargetInformation(SDMDevice& port, TargetForm form);

// The same as XML: documents, or sections of one that is open. Each target has an element of its own.
int XML_EmitDeviceTargetInfo(const SDMDevice& port, TargetForm form);
void XML_EmitSingleTargetInfo(const SDMDevice& port, const SDMTarget& target, TargetForm form);
// The port's element, in which the targets stand as they are, one behind the other.
void XML_EmitTargetInfo(const SDMDevice& port, TargetForm form);

// For callers that know the port by its instance or name.
int display_targets(const PortKey& port, TargetForm form);
int display_target(const PortKey& port, const TargetKey& target);

inline int DisplayHBATargetInfoByDevNum(u32 instance, TargetForm form) {
    return display_targets(instance, form);
}
inline int DisplayHBATargetInfoByDevWWPN(const base::Wwn& port, TargetForm form) {
    return display_targets(port, form);
}
inline int DisplaySingleTargetInformationByDevNumAndTargetPortID(u32 instance, const base::PortId& target) {
    return display_target(instance, target);
}
inline int DisplaySingleTargetInformationByDevNumAndTargetWWPN(u32 instance, const base::Wwn& target) {
    return display_target(instance, target);
}
inline int DisplaySingleTargetInformationByDevWWPNAndTargetPortID(const base::Wwn& port,
                                                                  const base::PortId& target) {
    return display_target(port, target);
}
inline int DisplaySingleTargetInformationByDevWWPNAndTargetWWPN(const base::Wwn& port,
                                                                const base::Wwn& target) {
    return display_target(port, target);
}
