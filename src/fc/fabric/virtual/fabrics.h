// The user's virtual fabrics: the engine's own record, which lasts as long as the device model. The library's
// fabrics are others (hbacli/virtual_ports.h).
#pragma once
#include "core/model/virtual_ports.h"
#include "report/xml.h"

constexpr int kLastFabric = 127, kHighestFabricPriority = 7;
constexpr i16 kNoFabric = -1;

constexpr int kFabricValueInvalid = -1;  // a number or a priority; no status of a command
std::optional<int> parse_fabric_number(const std::string& text);

UserVSAN* find_fabric(int id);
inline bool DoesVSANExist(int id) { return find_fabric(id); }

// A fabric that does not exist is made, except to unbind from it; only the first id is unbound. 0; -1 for a
// number or priority out of range, kVfabricBindFailed, kVfabricAlreadyBound, kVfabricNotBound.
enum FabricCommand : int { kAddFabric = 1, kSetFabricPriority = 2, kBindToFabric = 4, kUnbindFromFabric = 5 };
int AddUserVSANParameters(int id, int priority, std::span<const VirtualPortKey> virtual_ports,
                          FabricCommand command);

// The same for one port, whose record follows.
int bind_to_fabric(SDMDevice& port, const UserVSAN& fabric);
int unbind_from_fabric(SDMDevice& port);

void DisplayUservSANInfo(const UserVSAN& fabric);  // what is bound to it
void PrintVSANInfo(const UserVSAN& fabric);        // with its number and priority; or as an XML element
void ListAllvSANs();
struct XmlVirtualFabric : XmlElement {  // with the number at its head
    explicit XmlVirtualFabric(int id);
};
