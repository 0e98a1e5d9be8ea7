// The codes of the fabric and of the HBA API library, as reports name them.
#pragma once
#include <algorithm>
#include <span>

#include "base/types.h"

struct Word {
    u32 code;
    const char* text;
};
constexpr u32 kAnyCode = ~0u;  // the last row of each table

inline bool has_word(std::span<const Word> table, u32 code) {
    return std::ranges::count(table.first(table.size() - 1), code, &Word::code) != 0;
}
inline const char* word_for(std::span<const Word> table, u32 code) {
    return std::ranges::find(table.first(table.size() - 1), code, &Word::code)->text;
}

// clang-format off
inline constexpr Word kElementTypes[] = {{1, "Switch"}, {2, "Hub"}, {3, "Bridge"}, {kAnyCode, "HBA"}};

inline constexpr Word kBeaconStates[] = {{1, "On"}, {0, "Off"}, {100, "Unsupported"}, {kAnyCode, "Unknown"}};

inline constexpr Word kFabricPortStates[] = {  // of a whole switch, too
    {0, "Unknown"}, {1, "Online"}, {2, "Offline"}, {3, "Testing"}, {4, "Fault"},
    {kAnyCode, "Vendor specific/Reserved state"}};

inline constexpr Word kFabricPortTypes[] = {
    {0, "Unknown"}, {1, "N_Port"}, {2, "NL_Port"}, {3, "F_NL Port"}, {0x7F, "NX_Port"}, {0x81, "F_Port"},
    {0x82, "FL_Port"}, {0x84, "E_Port"}, {0x85, "B_Port"}, {kAnyCode, "Vendor Specific/Reserved Port Type."}};

inline constexpr Word kTransmitterTypes[] = {
    {1, "Unknown"}, {2, "Long wave laser - LL (1550nm)"}, {3, "Short wave laser - SN (850nm)"},
    {4, "Long wave laser Cost reduced - LC (1310nm)"}, {5, "Electrical - EL"}, {kAnyCode, "Reserved TX Port Type"}};

inline constexpr Word kModuleTypes[] = {
    {1, "Unknown"}, {2, "Other"}, {3, "GBIC"}, {4, "Embedded"}, {5, "GLM"}, {6, "GBIC with serial number"},
    {7, "GBIC without serial number"}, {8, "SFP"}, {9, "SFP without serial number"},
    {kAnyCode, "Reserved Module Type"}};

inline constexpr Word kHbaPortTypes[] = {
    {2, "Other"}, {3, "Not Present"}, {5, "N_Port"}, {6, "NL_Port"}, {7, "FL_Port"}, {8, "F_Port"}, {9, "E_Port"},
    {10, "G_Port"}, {20, "L_Port"}, {21, "PTP"}, {kAnyCode, "Unknown"}};

inline constexpr Word kHbaPortStates[] = {
    {2, "Online"}, {3, "Offline"}, {4, "ByPassed"}, {5, "Diagnostics"}, {6, "LinkDown"}, {7, "Error"},
    {8, "Loopback"}, {kAnyCode, "Unknown"}};
// clang-format on
