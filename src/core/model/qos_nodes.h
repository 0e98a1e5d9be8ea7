// Single steps on the model of core/model/qos.h. They change the model alone: the records get them with
// CommitChangesToAdapterList(), the alias file never.
#pragma once
#include "core/model/qos.h"

// Whether it is the model's own, and no copy.
bool IsVirtualListValid(const vPortList* list);
bool IsVirtualPortValid(const QoSvPortEntry* port);

// Places, from 0; -1 for a port that the model does not have.
int GetVirtualPortListIndex(const base::Wwn& port_name);  // of its list in the model
int GetVirtualPortIndex(const base::Wwn& port_name);      // in its list
int FindTargetVirtualList(const QoSvPortEntry& port);     // of the list that has its name under its id

// 0, kQosTypeInvalid; for a level that there is not, kQosPriorityInvalid.
int SetQosType(QoSvPortEntry& port, i16 type);
int SetBwType(QoSvPortEntry& port, i16 bandwidth_type);
int SetPriority(QoSvPortEntry& port, i16 level);
int SetMaxPercentageBW(vPortList& list, i16 most);  // 0, kQosPercentInvalid

// With kQosLimitExceeded the flags are set all the same, and the locked shares are too large. The first two
// answer kNoSuchQosPort for what is not the model's, the others kQosUpdateFailed for a port without QoS.
int LockVirtualPort(QoSvPortEntry* port, const vPortList* list);
int UnlockVirtualPort(QoSvPortEntry* port, const vPortList* list);
int LockAndEnableVirtualPort(QoSvPortEntry* port, const vPortList* list);
int UnlockAndEnableVirtualPort(QoSvPortEntry* port, const vPortList* list);

// A value that no longer fits becomes the lowest. 0, kNoSuchQosPort, kQosDisabled, kQosTypeInvalid.
int EnableVirtualPort(QoSvPortEntry* port, const vPortList* list);
int DisableVirtualPort(QoSvPortEntry* port, const vPortList* list);

// A port whose id is too high for QoS counts as locked and disabled.
bool IsVirtualPortLocked(const QoSvPortEntry* port);
bool IsVirtualPortEnabled(const QoSvPortEntry* port);

int GetNumOfLockedPorts(const vPortList& list);
int GetNumOfUnlockedPorts(const vPortList& list);
int GetUnlockedReservedPercentBw(const QoSvPortEntry& port, const vPortList& list);  // 1 for each other one

// What the locked, enabled shares of a physical port leave, by the records; 8 without a port.
int GetRemainingPercentageBW(const SDMDevice* port);

void PrintQoSList();  // into the debug log
