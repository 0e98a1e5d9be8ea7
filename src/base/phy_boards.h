// The maker's Kallor boards whose PHY (EDC) firmware an update may write, by subsystem id.
#pragma once
#include "base/maker.h"

constexpr u16 kFirstPhyBoard = 0x0180, kLastPhyBoard = 0x0192, kPhyBoardStep = 2;

constexpr bool is_phy_board(u16 subsystem_vendor, u16 subsystem) {
    return subsystem_vendor == MakerPciVendorId && subsystem >= kFirstPhyBoard &&
           subsystem <= kLastPhyBoard && (subsystem - kFirstPhyBoard) % kPhyBoardStep == 0;
}
