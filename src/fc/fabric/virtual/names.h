// Which virtual ports a command means, and the names of new ones: that of the physical port with another
// second byte.
#pragma once
#include "base/names.h"
#include "core/board/device.h"
#include "core/runtime/per_command.h"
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

// Filled by ParseVportParameters(): 0; kVportNameInvalid, or kVportByteReserved.
struct UserVPortOption {
    std::optional<base::Wwn> name;  // none: all that are marked
    std::optional<u8> user_byte;    // none: any free one
};
extern PerCommand<UserVPortOption> g_UserVPortOption;

base::Wwn virtual_name(base::Wwn physical_name, int byte);
bool is_reserved_byte(u64 byte);
bool isUniqueVirtualPortWWPN(const base::Wwn& name);

// Its node name, too. 0, or kVportNameDuplicate with the name that was refused.
int GenerateVPortWWN(const SDMDevice& port, base::Wwn& name);

// The bytes that the menus offer, g_VPortWWNs.
void initVPortWWNArray();
void populateVPortWWNArray(const base::Wwn& physical_name, int count);  // free ones, each once
std::span<i32> GetVPortWWNArray();                                      // those in use
bool isUniqueValInArray(std::size_t index, int byte);  // in no place before or behind this one

int GetNumberOfAvailableVports(const SDMDevice& port);
