// The option text of the FC driver: which targets each adapter has, under which ids, and which of their LUNs
// it may use. The driver reads it when it is loaded. Current drivers find it in their configuration, older
// ones as the value of cv2xopts= on their line in the module options.
//
//   scsi-cva0-adapter-port=2100b4c04a010000\;scsi-cva0-tgt-3-di-0-node=5000...\; ...
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/names.h"

constexpr std::size_t kStoreTextLimit = 300000;  // the driver's own, with the last line end and NUL

struct StoredTarget {
    base::Wwn node, port;  // a target without a port name is a free place
    base::PortId id;       // all zero: not known
    u8 target = 0;         // the id under which the driver presents it
    u8 path = 0;
    u8 control = 0;               // MultipathControl
    std::array<u8, 4096> luns{};  // flag bytes
};

struct HbaListEntry {
    base::Wwn name;  // the adapter's port name
    std::vector<StoredTarget> targets;
    std::string damaged;   // all items of an adapter that has one which cannot be read: written as they came
    std::string nameless;  // those of targets for which the text has named no adapter: likewise

    bool is_damaged() const { return !damaged.empty(); }
    bool is_free() const { return name.empty() && !is_damaged() && nameless.empty(); }
    StoredTarget* find(const base::Wwn& port);
};

struct DriverPersistentConfigText {
    std::array<HbaListEntry, 32> adapters;  // the place is the adapter's number in the text
    std::vector<std::string> load_balance;  // items that belong to no adapter, kept as they are
    u8 new_luns = 0;                        // LUN bytes of a target about which the text says nothing

    HbaListEntry* find(const base::Wwn& adapter);
    HbaListEntry* free_place();
};

// How the driver of the text takes preferred paths.
struct PreferredPaths {
    bool by_default = true;  // a LUN of which nothing is said is preferred
    bool stored = true;      // the driver is capable of failover: the text names them
};

// Reads a text, or the whole options line of an older driver. 0; 0x20000076 for the form of very old drivers,
// of which nothing is read; 0x20000078 when an item is damaged: the targets of its adapter end before it.
u32 cvapi_get_data_from_line(std::string_view text, PreferredPaths paths, DriverPersistentConfigText& store);

// The items of all adapters, without a line end.
std::string cvapi_set_data_to_line(const DriverPersistentConfigText& store, PreferredPaths paths);

// Numbers the paths to each target anew where adapters do not agree on them.
void cvapi_validate_portsummary_data(DriverPersistentConfigText& store);
