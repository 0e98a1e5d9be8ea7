// PCI functions of the converged families. One table decides family and protocol for all three libraries; the
// lowest hexadecimal digit of an id is never looked at.
#pragma once
#include "base/types.h"

enum class Family : u8 { None, Kallor, R7V, Orvell, Breska };
enum class Protocol : u8 { None, Nic, Fcoe, Iscsi, Rdma, Fc, Fifth };

// Chip revisions of R7V. B0 has a firmware region of its own.
constexpr u16 kR7vA0 = 0x50, kR7vB0 = 0x54, kR7vB1 = 0x55, kR7vC0 = 0x58, kR7vD0 = 0x5C;

struct ConvergedFunction {
    u16 device;
    Family family;
    Protocol protocol;
};

constexpr ConvergedFunction kConvergedFunctions[] = {
    {0x8000, Family::Kallor, Protocol::Nic},   {0x9110, Family::Kallor, Protocol::Fcoe},
    {0x9115, Family::R7V, Protocol::Nic},      {0x9120, Family::R7V, Protocol::Fcoe},
    {0x9125, Family::R7V, Protocol::Iscsi},    {0x9127, Family::R7V, Protocol::Rdma},
    {0x9130, Family::Orvell, Protocol::Nic},   {0x9135, Family::Orvell, Protocol::Fcoe},
    {0x9835, Family::Orvell, Protocol::Fcoe},  {0x9140, Family::Orvell, Protocol::Iscsi},
    {0x9142, Family::Orvell, Protocol::Rdma},  {0x6110, Family::Orvell, Protocol::Fc},
    {0x6935, Family::Orvell, Protocol::Fc},    {0x9145, Family::Breska, Protocol::Nic},
    {0x9150, Family::Breska, Protocol::Fcoe},  {0x9155, Family::Breska, Protocol::Iscsi},
    {0x9160, Family::Breska, Protocol::Fifth},
};

// The row of a device id; {id, None, None} for any other device.
constexpr ConvergedFunction converged_function(u32 device) {
    for (const ConvergedFunction& row : kConvergedFunctions)
        if (row.device == device) return row;
    return {static_cast<u16>(device), Family::None, Protocol::None};
}
