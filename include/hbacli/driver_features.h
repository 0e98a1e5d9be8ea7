// Two options of the FC driver, shown as a list of features that are on or off: which targets it presents,
// and whether it knows them by port name or by port id. The driver reads them when it is loaded.
//
// Results are status words of the FC library; `handle` is an open adapter's.
#ifndef HBACLI_DRIVER_FEATURES_H
#define HBACLI_DRIVER_FEATURES_H
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

enum DriverFeature {
    kFeaturePersistentOnly = 1,
    kFeaturePersistentPlusNew = 2,
    kFeatureBindByPortName = 4,
    kFeatureBindByPortId = 8,
    kFeatureNewOnly = 16,
};

typedef struct FEATURE_GET_ENTRY {
    uint32_t Version, Size;
    uint32_t Feature;  // DriverFeature
    uint32_t Group;    // 1 binding, 2 persistence
    uint32_t Minimum, Maximum, Default, Current;
    uint32_t Attribute;  // 0x10: Current is what the administrator chose
    uint32_t Operation;
    char BriefDesc[16];
    uint8_t Reserved[32];
} FEATURE_GET_ENTRY;
static_assert(sizeof(FEATURE_GET_ENTRY) == 88, "layout");

typedef struct FEATURE_GET_LIST {  // followed by further entries
    uint32_t NoOfEntries;          // in: how many fit; out: how many there are
    FEATURE_GET_ENTRY Entry[1];
} FEATURE_GET_LIST;
static_assert(offsetof(FEATURE_GET_LIST, Entry) == 4, "layout");

typedef struct FEATURE_SET_ENTRY {
    uint32_t Feature;
    uint32_t Current;    // 1 chooses it, 0 changes nothing
    uint32_t Operation;  // 0; 1 changes nothing
    uint32_t Reserved;
} FEATURE_SET_ENTRY;
typedef struct FEATURE_SET_LIST {
    uint32_t NoOfEntries;
    FEATURE_SET_ENTRY Entry[1];
} FEATURE_SET_LIST;

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

uint32_t SDGetHbaFeature(uint32_t handle, uint32_t feature, FEATURE_GET_ENTRY* entry);
// A list that is too short gets the needed number of entries, and 0x20000072 is the answer.
uint32_t SDGetHbaSupportedFeatureList(uint32_t handle, FEATURE_GET_LIST* list);

uint32_t SDSetHbaFeature(uint32_t handle, uint32_t feature, uint32_t current, uint32_t operation);
// An option that the driver's line has and the list does not choose becomes 0.
uint32_t SDSetHbaFeatureList(uint32_t handle, const FEATURE_SET_LIST* list);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
