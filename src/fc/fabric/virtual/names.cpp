#include "fc/fabric/virtual/names.h"

#include <random>

#include "base/cli_status.h"
#include "base/host.h"
#include "base/text.h"
#include "core/model/ports.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"

i32 g_VPortWWNs[kVirtualPortSlots];

namespace {

constexpr i32 kEmptyPlace = -1;
const bool begins_empty = (initVPortWWNArray(), true);

// In random order.
std::vector<u8> free_bytes(const base::Wwn& physical_name) {
    static std::minstd_rand generator(static_cast<u32>(base::host::wall_clock_us()));
    std::vector<u8> bytes;
    for (int byte = 0; byte <= UINT8_MAX; ++byte)
        if (!is_reserved_byte(byte) && isUniqueVirtualPortWWPN(virtual_name(physical_name, byte)))
            bytes.push_back(static_cast<u8>(byte));
    std::ranges::shuffle(bytes, generator);
    return bytes;
}

}  // namespace

int parse_vport_name(VportCommand command, const std::string& text, std::optional<base::Wwn>& name) {
    if (command < kBindVport && base::same_word(text, "all")) {
        name.reset();
        VTCXLogMessage(kDebug, "AddUserVPortParameters: Cmd=%d GenType=0 Mode=all", command);
        return kSuccess;
    }
    base::Wwn typed;
    if (!read_typed_name(text, typed.bytes)) return kVportNameInvalid;
    name = typed;
    VTCXLogMessage(kDebug, "AddUserVPortParameters: Cmd=%d GenType=1 WWPN=%s", command,
                   base::to_text(typed).c_str());
    return kSuccess;
}

// Up to four digits are taken, of which the first two count.
int parse_user_byte(const std::string& text, std::optional<u8>& byte) {
    if (base::same_word(text, "auto")) {
        byte.reset();
        VTCXLogMessage(kDebug, "AddUserVPortParameters: Cmd=%d GenType=0 Mode=Auto", kCreateVport);
        return kSuccess;
    }
    if (text.empty() || text.size() > 4 ||
        std::ranges::any_of(text, [](char c) { return base::hex_digit(c) < 0; }))
        return kVportNameInvalid;
    if (is_reserved_byte(*base::parse_number(text, 16))) return kVportByteReserved;
    byte = static_cast<u8>(*base::parse_number(text.substr(0, 2), 16));
    VTCXLogMessage(kDebug, "AddUserVPortParameters: Cmd=%d GenType=1 Hex=%02X", kCreateVport, *byte);
    return kSuccess;
}

base::Wwn virtual_name(base::Wwn name, int byte) {
    name.bytes[1] = static_cast<u8>(byte);
    return name;
}

bool is_reserved_byte(u64 byte) { return byte <= 3; }  // the ports of a board have them
bool isUniqueVirtualPortWWPN(const base::Wwn& name) { return !FindAdapterInAdapterListByWWN(name); }

int GenerateVPortWWN(const SDMDevice& port, std::optional<u8> user_byte, base::Wwn& name) {
    const std::vector<u8> free = free_bytes(port.port());
    const u8 byte = user_byte.value_or(free.empty() ? 0 : free[0]);
    name = virtual_name(port.port(), byte);
    return std::ranges::count(free, byte) ? kSuccess : kVportNameDuplicate;
}

void initVPortWWNArray() { std::ranges::fill(g_VPortWWNs, kEmptyPlace); }

void populateVPortWWNArray(const base::Wwn& physical_name, int count) {
    initVPortWWNArray();
    std::vector<u8> bytes = free_bytes(physical_name);
    bytes.resize(std::min({bytes.size(), kVirtualPortSlots, static_cast<std::size_t>(count)}));
    std::ranges::copy(bytes, g_VPortWWNs);
    if (bytes.empty()) return;
    const std::string last = base::to_text(virtual_name(physical_name, bytes.back()));
    VTCXLogMessage(kDebug, "populateVPortWWNArray: WWNN=%s", last.c_str());
    VTCXLogMessage(kDebug, "populateVPortWWNArray: WWPN=%s", last.c_str());
}

std::span<i32> GetVPortWWNArray() { return {g_VPortWWNs, std::ranges::find(g_VPortWWNs, kEmptyPlace)}; }

bool isUniqueValInArray(std::size_t index, int byte) {
    const std::span<i32> bytes = GetVPortWWNArray();
    const auto found = std::ranges::find(bytes, byte);
    return found == bytes.end() || static_cast<std::size_t>(found - bytes.begin()) == index;
}

int GetNumberOfAvailableVports(const SDMDevice& port) {
    const int most = static_cast<int>(GetMaxVports());
    const int available = std::max(0, most - static_cast<int>(port.VirtualPorts.size()));
    VTCXLogMessage(kDebug, "GetNumberOfAvailableVports: Max vPorts supported by driver=%d", most);
    VTCXLogMessage(kDebug, "GetNumberOfAvailableVports: Available vPorts=%d", available);
    return available;
}
