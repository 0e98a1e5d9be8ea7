// What the numbers in a port's record mean, in words.
#pragma once
#include <string>

#include "core/board/board.h"

int shown_port_number(const SDMDevice& port);  // a virtual port's id, else the number on the board

std::string speed_text(u32 code);  // "16 Gbps", "Unknown"
std::string GetPCIWidthString(u16 width);
std::string GetPCISpeedString(u16 speed);
std::string GetLinkState2String(u16 state);  // of the transceiver

// Versions as records hold them: "8.04" and "8.04.00".
std::string two_parts(const u8 (&version)[4]);
std::string three_parts(const u8 (&version)[4]);

// "0x2(B0)"; the number alone when the revision has no name. Ask only where the chip tells revisions.
std::string GetFCChipVersionMappingStr(u16 revision, const Chip& chip);

// Three lines that other displays print above their own: model, names and link of the port.
void PrintHBAHeader(SDMDevice& port);
