// Persistent bindings of targets, for host programs that work on them step by step. Results are a command's
// statuses unless said otherwise; what a command would say is printed. A missing port gives 8.
//
// The calls share three lists, which every command empties: the binding list, which is edited and saved; the
// device list, which holds what is stored; and the requests, into which the older merges put what they find.
#ifndef HBACLI_BINDINGS_H
#define HBACLI_BINDINGS_H
#include <stdint.h>

#include "hbacli/ports.h"

// A target and its id. Calls that look for one read only the fields that they compare.
typedef struct TargetBinding {
    uint8_t NodeName[8], PortName[8], PortId[3];
    uint16_t TargetId;
} TargetBinding;

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Adding a port's stored bindings to what the lists hold, and emptying them. 116 when it has none.
int GetTargetItemBindingListfromHBA(SDMDevice* port, int by_port_name);
int GetPersistentDeviceListSpecificHBA(SDMDevice* port, int by_port_name);
void FreeTargetItemList(void);
void FreePersistentDeviceList(void);

// The binding list.
int AddConfiguredTargetItemToList(const TargetBinding* target);  // appends it, unchecked
// The place of the item with the target's id, which gets the new one; or of that with its port id, which
// stays as it is. -1 when there is none.
int UpdateTargetEntryInTargetItemList(const TargetBinding* target, uint16_t new_id, int by_port_name);
int isUniqueID(const TargetBinding* target);                              // 1 when no other target has the id
int FindAndUpdateTargetInTargetItemList(const TargetBinding* target);     // 1 when a stranger has it
int SearchTargetItemList(const TargetBinding* target, int by_port_name);  // 1 when it is bound with this id

// Gives the target its id in the device list, too; the holder takes the old one, as a request. 1 when it did.
int FindTargetInTargetItemList(const TargetBinding* target, int by_port_name);

// Searches: 1, and the entry in `found` unless that is null; or 0.
int SearchPersistentDeviceInPersistentDeviceList(const uint8_t* node_name8, TargetBinding* found);
int SearchDeviceInPersistentDeviceList(const TargetBinding* target, TargetBinding* found);
int SearchPersistentDeviceInTargetItemList(const TargetBinding* target, TargetBinding* found);

// Ids of the device list.
int SearchTargetIDInPersistentDeviceList(const TargetBinding* target);  // 1 when no other target has the id
int AddIDFromFOPortSumary(void);                                        // notes all as used; the last one
int FindNextAvailableIDFromFOPortSumary(void);  // the last one and one more; 0 for an empty list
void PrintUsedTargetIDList(void);               // to the log

// What the binding list lacks becomes a request: of the device list, or of the port's store.
int updateTargetPersistentBindingList(SDMDevice* port);
int updateTargetPersistentList(SDMDevice* port);
// The first of these, and then the binding list becomes the port's bindings: empty and load it
// first.
int saveTargetDataOld(SDMDevice* port);

// The page of `-p ... view`; the second as text always.
int GetTargetPersistentData(SDMDevice* port);
int retrieveTargetPersistentDataSpecificHBAOld(SDMDevice* port);

// Takes a node out of the stores of all adapters; the first only when this port has it bound.
int removeTargetPersistentDataSpecificTarget3(SDMDevice* port, const uint8_t* node_name8);
int unbindSpecificTargetPerHBA(SDMDevice* port, const uint8_t* node_name8);

// Takes all that is stored for a port, or for each, away. The last one says little, and answers with the FC
// library's status.
int UnbindAllTargetsSingleHBA(SDMDevice* port);
int DeleteAllTargetPersistentBindingAllHBAs(void);
int removeAllTargetPersistentDataSpecificHBA(SDMDevice* port);

int DetectFailOverConfigBySBMSpecificHBA(SDMDevice* port);  // 1 when a stored path is hidden for failover

// The id that is stored for a discovered target, else its present one. 119 when the port does not see it.
int GetTargetIdFromFOPortSummaryPerAdapter(SDMDevice* port, const TargetBinding* target, uint16_t* id);

// With selectable boot, binds the target with the boot device's port name to its id. The port must have
// bindings already.
int UpdateBindingEntryWithBootSettings(SDMDevice* port, int selectable_boot,
                                       const TargetBinding* boot_device);

int runDynamicUpdate(void);  // the driver takes no changes while it runs: 0

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
