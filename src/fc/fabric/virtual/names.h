// The names of virtual ports: that of the physical port with another second byte.
#pragma once
#include "base/names.h"
#include "core/board/device.h"
#include "hbacli/virtual_ports.h"

enum VportCommand : int {
    kListVports,
    kCreateVport,
    kDeleteVports,
    kListVportQos,
    kBindVport,
    kUnbindVport,
    kNameVport
};

// None for "all" and "auto"; what is refused leaves it alone. 0; kVportNameInvalid, or kVportByteReserved.
int parse_vport_name(VportCommand command, const std::string& text, std::optional<base::Wwn>& name);
int parse_user_byte(const std::string& text, std::optional<u8>& byte);

base::Wwn virtual_name(base::Wwn physical_name, int byte);
bool is_reserved_byte(u64 byte);
bool isUniqueVirtualPortWWPN(const base::Wwn& name);

// Its node name, too; without a byte any free one. 0, or kVportNameDuplicate with the name that was refused.
int GenerateVPortWWN(const SDMDevice& port, std::optional<u8> user_byte, base::Wwn& name);

// The bytes that the menus offer, g_VPortWWNs.
void initVPortWWNArray();
void populateVPortWWNArray(const base::Wwn& physical_name, int count);  // free ones, each once
std::span<i32> GetVPortWWNArray();                                      // those in use
bool isUniqueValInArray(std::size_t index, int byte);  // in no place before or behind this one

int GetNumberOfAvailableVports(const SDMDevice& port);
