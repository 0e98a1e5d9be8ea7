// The firmware of the PHY that one board has before its transceiver, for electronic dispersion compensation
// (EDC). It is reached over the transceiver's bus, at one of two addresses.
#pragma once
#include <string>

#include "core/board/device.h"

constexpr u16 kFirstPhyAddress = 0xA0, kSecondPhyAddress = 0xA2;

// A failure half-way leaves the PHY without firmware; the same update can be run again.
int UpdateAdapterEDCChipset(SDMDevice& port, u16 address, const std::string& file);
int DisplayAdapterEDCChipsetVersion(SDMDevice& port, u16 address);
int DisplayAdapterEDCChipsetStatus(SDMDevice& port, u16 address);

// On the boards that have the PHY. kFlashUpdateFailed when an update failed, or every query.
int UpdateEDCChipsetAllHBAs(u16 address, const std::string& file);
int DisplayEDCChipsetVersiontAllHBAs(u16 address);
int DisplayEDCChipsetStatusAllHBAs(u16 address);
