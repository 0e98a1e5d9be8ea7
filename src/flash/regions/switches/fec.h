// Forward error correction of 16 and 32 Gb ports. A change takes effect at the next reboot.
#pragma once
#include <array>

#include "flash/regions/switches/frame.h"

struct FECSupportInfo : PortSelection {
    using PortSelection::PortSelection;
    static constexpr u8 kNotRead = 0xFE;
    std::array<u8, kMostPorts> FecState{kNotRead, kNotRead, kNotRead,
                                        kNotRead};  // 0 off; read 1, written any: on
};

// Silently.
int GetAdapterFECSupportInfo(const SDMDevice& port, FECSupportInfo& info);
int ConfigureAdapterFECSupport(const SDMDevice& port, FECSupportInfo& info);

// The same in an image of the region. The chip's template tells which ports it has, and the places of the
// sums.
int AccessAdapterFECSettings(const Board& board, FECSupportInfo& info, base::MutableBytes image);

// The commands.
int DisplayAdapterHostFECSupportInfo(const SDMDevice& port, bool allPorts);
int DisplayAllAdaptersHostFECSupportInfo(bool allPorts);
int ConfigureAdapterHostFECSupport(const SDMDevice& port, bool enable, bool allPorts);
int ConfigureAllAdaptersHostFECSupport(bool enable, bool allPorts);
