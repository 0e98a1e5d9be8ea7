// Two options of the FC driver, shown as a list of features that are on or off: which targets it presents,
// and whether it knows them by port name or by port id. The driver reads them when it is loaded.
//
// Results are status words of the FC library; `handle` is an open adapter's.
#pragma once
#include <cstddef>
#include <optional>
#include <string>

#include "base/types.h"

enum DriverFeature : u32 {
    kPersistentOnly = 1,
    kPersistentPlusNew = 2,
    kBindByPortName = 4,
    kBindByPortId = 8,
    kNewOnly = 16,
};

struct FEATURE_GET_ENTRY {
    u32 Version, Size;
    u32 Feature;  // DriverFeature
    u32 Group;    // 1 binding, 2 persistence
    u32 Minimum, Maximum, Default, Current;
    u32 Attribute;  // 0x10: Current is what the administrator chose
    u32 Operation;
    char BriefDesc[16];
    u8 Reserved[32];
};
static_assert(sizeof(FEATURE_GET_ENTRY) == 88);

struct FEATURE_GET_LIST {  // followed by further entries
    u32 NoOfEntries;       // in: how many fit; out: how many there are
    FEATURE_GET_ENTRY Entry[1];
};
static_assert(offsetof(FEATURE_GET_LIST, Entry) == 4);

struct FEATURE_SET_ENTRY {
    u32 Feature;
    u32 Current;    // 1 chooses it, 0 changes nothing
    u32 Operation;  // 0; 1 changes nothing
    u32 Reserved;
};
struct FEATURE_SET_LIST {
    u32 NoOfEntries;
    FEATURE_SET_ENTRY Entry[1];
};

// The module name of an adapter's driver; all its adapters share the options.
std::optional<std::string> driver_of(u32 handle);

#pragma GCC visibility push(default)
extern "C" {
u32 SDGetHbaFeature(u32 handle, u32 feature, FEATURE_GET_ENTRY* entry);
// A list that is too short gets the needed number of entries, and 0x20000072 is the answer.
u32 SDGetHbaSupportedFeatureList(u32 handle, FEATURE_GET_LIST* list);

u32 SDSetHbaFeature(u32 handle, u32 feature, u32 current, u32 operation);
// An option that the driver's line has and the list does not choose becomes 0.
u32 SDSetHbaFeatureList(u32 handle, const FEATURE_SET_LIST* list);
}
#pragma GCC visibility pop
