// Questions to the fabric's configuration server about its elements (switches, hubs, bridges) and their
// ports, through an open adapter of the HBA API library. Each gives the accepted answer; the core log says
// why there is none. Lists are read with Answer::entries(ct::kPayload, size).
#pragma once
#include "port/fabric/ct.h"

using ElementAnswer = std::optional<ct::Answer>;
constexpr std::size_t kNameEntrySize = 12;      // a name; of a port also module 9, transmitter 10, type 11
constexpr std::size_t kAddressEntrySize = 256;  // a length byte and a text

ElementAnswer GetInterconnectElementList(u32 handle);  // names

// About an element.
ElementAnswer GetInterconnectElementType(u32 handle, const base::Wwn& element);                   // byte 19
ElementAnswer GetInterconnectElementDomainID(u32 handle, const base::Wwn& element);               // byte 17
ElementAnswer GetInterconnectElementManagementAddress(u32 handle, const base::Wwn& element);      // id at 16
ElementAnswer GetInterconnectElementFabricName(u32 handle, const base::Wwn& element);             // at 16
ElementAnswer GetInterconnectElementManagementAddressList(u32 handle, const base::Wwn& element);  // addresses
ElementAnswer GetInterconnectElementPortType(u32 handle, const base::Wwn& element);               // its ports

// About one of its ports.
ElementAnswer GetInterconnectElementPhyscalPortNumber(u32 handle, const base::Wwn& port);  // word at 16
ElementAnswer GetInterconnectElementAttachedPorts(u32 handle, const base::Wwn& port);      // names
ElementAnswer GetInterconnectElementPortState(u32 handle, const base::Wwn& port);     // type 19, state 23
ElementAnswer GetInterconnectElementPortSpeedCap(u32 handle, const base::Wwn& port);  // word at 16

// The codes of these answers in words, into the core log.
void printInterconnectElementType(u32 type);
void printInterconnectElementPortType(u8 type);
void printInterconnectElementPortModuleType(u32 type);
void printInterconnectElementTXPortType(u32 type);
void printInterconnectElementPortState(u32 state);
void printInterconnectElementPortOpSpeed(u32 speed);
inline u32 printInterconnectElementPortSpeedCap(u32 capabilities) { return capabilities; }  // has no words
