// The bindings of one port while they are shown or changed: which target the driver presents under which id.
#pragma once
#include <optional>
#include <vector>

#include "core/board/device.h"

constexpr u16 kLastTargetId = 254;

struct TargetItem {
    base::Wwn node, port;
    base::PortId port_id;
    u16 id = 0;

    bool has_names_of(const TargetItem& other) const { return node == other.node && port == other.port; }
    bool is_same_target(const TargetItem& other) const {
        return has_names_of(other) && port_id == other.port_id;
    }
    bool shares_no_name(const TargetItem& other) const {
        return node != other.node && port != other.port && port_id != other.port_id;
    }
};
using TargetItems = std::vector<TargetItem>;

TargetItem item_of(const SDMTarget& target, u16 id = 0);
TargetItem item_of(const FOPORTSUMMARYENTRY& entry);

struct BindingList {
    bool by_port_name = true;  // how the driver tells targets apart: by both names, or by port id
    TargetItems items;
};

// Appends what is stored for the port. By port id, bindings whose target is away are left out. 0;
// kTargetNotFound when nothing is stored; kPersistentDataReadFailed.
int append_bindings(const SDMDevice& port, BindingList& list);
// The same into a fresh list, in the way that the port binds. False when the store cannot be read: saving
// such a list would take all bindings away.
bool load_bindings(const SDMDevice& port, BindingList& list);

// The node names of the targets that any adapter has bound, numbered as they come. Stores that cannot be read
// are left out, and then the result is false.
bool read_persistent_devices(TargetItems& items);
TargetItems GetPersistentDeviceList();

// Whether the port sees the target of a binding, and an answer of it.
enum class Presence { kAway, kSilent, kThere };
Presence presence_of(const SDMDevice& port, const BindingList& list, const TargetItem& item);
// The words behind a refused id: who has it, when the port's tables do not show him. Else an empty text.
std::string away_holder(const SDMDevice& port, const BindingList& list, u16 id);

// The target's binding; null when it has none.
const TargetItem* SearchTargetInTargetItemList(const BindingList& list, const TargetItem& target);
int FindLocationInTargetItemList(const BindingList& list, const TargetItem& target);  // or -1

// Binds a target, or gives a bound one the id, whose holder gets its old one, unless that is away and none of
// those that get another id with it. 0, or kTargetIdDuplicate.
int AddNewEntryToTargetItemList(const SDMDevice& port, BindingList& list, const TargetItem& wanted,
                                const TargetItems& others = {});
int DeleteEntryInTargetItemList(BindingList& list, const TargetItem& target);  // 0, or kTargetNotBound

std::optional<u16> free_id(const BindingList& list);  // the lowest

// Gives each discovered target without a binding the lowest free id. 0, kNoDevices, or kTargetIdDuplicate
// when no id is left.
int AddDevicesToHBABindingList(const SDMDevice& port, BindingList& list);

int checkForInvalidAndDuplicateID(const BindingList& list);  // 0, kTargetIdInvalid or kTargetIdDuplicate

// What a user asks for. A target that is named again gets the later id, unless `keep_id`. 0, or
// kTargetIdDuplicate.
int AddTargetItemToList(TargetItems& requests, const TargetItem& wanted, bool keep_id = false);

void PrintTargetItemList(const TargetItems& items, const char* caller = "PrintTargetItemList");  // to the log
