#include "port/info/port_text.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "report/fields.h"

namespace {
struct Word {
    u32 number;
    const char* text;
};
template <std::size_t N>
const char* word(const Word (&words)[N], u32 number, const char* other) {
    for (const Word& row : words)
        if (row.number == number) return row.text;
    return other;
}
}  // namespace

int shown_port_number(const SDMDevice& port) {
    return isVirtualPortHBA(port) ? GetVirtualPortID(port) : GetPortIndex(&port);
}

std::string speed_text(u32 code) {
    constexpr Word kSpeeds[] = {{1, "1 Gbps"},     {2, "2 Gbps"},     {4, "4 Gbps"},     {8, "8 Gbps"},
                                {0x10, "10 Gbps"}, {0x16, "16 Gbps"}, {0x20, "20 Gbps"}, {0x32, "32 Gbps"}};
    return word(kSpeeds, code, "Unknown");
}

std::string GetPCIWidthString(u16 width) {
    constexpr Word kWidths[] = {{1, "x1"}, {2, "x2"}, {4, "x4"}, {8, "x8"}, {16, "x16"}, {24, "x32"}};
    return word(kWidths, width, "Unknown Width");
}

std::string GetPCISpeedString(u16 speed) {
    constexpr Word kSpeeds[] = {
        {1, "2.5 Gbps"}, {2, "5.0 Gbps"}, {3, "8.0 Gbps"}, {4, "16.0 Gbps"}, {8, "32.0 Gbps"}};
    return word(kSpeeds, speed, "Unknown Speed");
}

std::string GetLinkState2String(u16 state) {
    VTCXLogMessage(kDebug, "GetLinkState2String: LinkState2=0x%x", state);
    constexpr Word kStates[] = {{1, "SFP not installed"},
                                {2, "SFP installed  (4Gb)"},
                                {3, "SFP installed  (8Gb)"},
                                {4, "SFP mismatched (4Gb)"},
                                {5, "SFP mismatched (8Gb)"}};
    return word(kStates, state, "Unknown");
}

std::string two_parts(const u8 (&version)[4]) { return base::format("%d.%02d", version[0], version[1]); }
std::string three_parts(const u8 (&version)[4]) {
    return base::format("%d.%02d.%02d", version[0], version[1], version[2]);
}

std::string GetFCChipVersionMappingStr(u16 revision, const Chip& chip) {
    constexpr Word kNames[] = {{3, "B1"},    {0x55, "B1"}, {0x42, "B2"}, {0x50, "A0"},
                               {0x54, "B0"}, {0x58, "C0"}, {0x5C, "D0"}};
    bool own_name = (revision == 1 || revision == 2) && chip.revisions[0];
    std::string name = own_name ? chip.revisions[revision - 1] : word(kNames, revision, "");
    return base::format(name.empty() ? "0x%x" : "0x%x(%s)", revision, name.c_str());
}

void PrintHBAHeader(SDMDevice& port) {
    std::string line = base::format("HBA Instance %d: %s", port.DeviceNumber, model_text(port).c_str());
    if (!isFCOeHBA(port))
        line += base::format(
            isVirtualPortHBA(port) ? " vPort %d WWPN %s PortID %s" : " Port %d WWPN %s PortID %s",
            shown_port_number(port), base::to_text(port.port()).c_str(),
            base::to_text(port.port_id()).c_str());
    dkmoPrint(kRule);
    dkmoPrint(line);
    dkmoPrint("Link: " + GetAdapterStatus(port));
    dkmoPrint(kRule);
}
