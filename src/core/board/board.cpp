#include "core/board/board.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/text.h"
#include "core/board/board_lists.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"

namespace {

bool is_listed(ChipList list, u16 device) {
    return std::ranges::any_of(ChipLists, [&](const ChipListRow& row) {
        return row.list == list && std::ranges::count(row.devices, device) != 0;
    });
}
bool is_listed(ChipList list, const SDMDevice& port) {
    return is_listed(list, port.DeviceChipProperty.DeviceID);
}

ChipLine line_of(const SDMDevice& port) { return chip_of(port).line; }
// Of the FC functions alone.
bool is_fc_of(const SDMDevice& port, ChipLine line) {
    return chip_of(port).update_class() == static_cast<u8>(line);
}

int answer(BoardList list, u16 vendor, u16 subsystem) {
    for (const BoardListRow& row : BoardLists)
        if (row.list == list && row.has(vendor, subsystem)) return row.answer;
    return 0;
}

// What the developers' log says about a board that was recognised.
struct Detected {
    BoardList list;
    int answer;
    const char* text;
};
constexpr Detected kDetected[] = {
    {BoardList::isRAVONHBA, 1, "RAVON 2G/4G adapter detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isRAVONHBA, 2, "RAVON 8G adapter (HBA/CNA) detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isCrovexAdapter, 1, "Crovex HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isNorletRackholdHBA, 1, "OXA Rackhold HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isVornBladeServerHBA, 1,
     "Vorn Blade Server / Mez HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isZunderMezzHBA, 1, "VKM6710 FC 16G Mezz adapter detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isMezzHBA, 1, "16G Mezzanine CNA/HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isMezzHBA, 2, "8G Mezzanine CNA/HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isMezzHBA, 3, "Vorn 8G Mezzanine CNA/HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isMezzHBA, 4, "Mezzanine HBA/Durlok detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isMezzHBA, 5, "Vorn Farrowmere platform motherboard 2G (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isVKR4GAdapter, 1, "VORN VKR HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isOstrikHBA, 1,
     "VKI6640 Corvane Dual Port FC 8G Blade adapter detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isCalvorHBA, 1, "VKT6720 16Gb 2P FC HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isPelmarHBA, 1, "VKT6730 16Gb 2P FC HBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isVornTolvaneHBA, 1,
     "Vorn Tolvane FC Riser Card adapter detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::isMelvaneFeatureUnSupportedAdapters, 1,
     "isMelvaneFeatureUnSupportedAdapters detected (SSVID/SSDID = 0x%04x/0x%04x)"},
    {BoardList::is16GN4FCOnlyHBA, 1, "is16GN4FCOnlyHBA detected (SSVID/SSDID = 0x%04x/0x%04x)"},
};

int ask(BoardList list, const SDMDevice& port) {
    const CHIPPROPERTY& chip = port.DeviceChipProperty;
    int result = answer(list, chip.SubVendorID, chip.SubSystemID);
    if (result == 0 || !GetCoreEnableDebugMessage()) return result;
    for (const Detected& row : kDetected)
        if (row.list == list && row.answer == result)
            VTCXLogMessage(kDebug, row.text, chip.SubVendorID, chip.SubSystemID);
    return result;
}

void log_ids(const char* pattern, const SDMDevice& port) {
    if (!GetCoreEnableDebugMessage()) return;
    const CHIPPROPERTY& chip = port.DeviceChipProperty;
    VTCXLogMessage(kDebug, pattern, port.DeviceNumber,
                   base::field_text(port.DeviceNodeProperty.Model).c_str(), chip.DeviceID, chip.SubSystemID,
                   chip.SubVendorID);
}

}  // namespace

const Chip& chip_of(const SDMDevice& port) { return chip_of(port.DeviceChipProperty.DeviceID); }

int CoreGetKXPType(const SDMDevice& port) { return chip_of(port).code; }

int Get4GbAnd8GbKXPType(const SDMDevice& port) {
    if (CoreGetKXP8GbType(port) && isOXA8GMezzHBA(port) == 1) return 1;
    return chip_of(port).update_class();
}

bool isVirtualPortHBA(const SDMDevice& port) {
    return port.DeviceNodeProperty.InterfaceType == kVirtualInterface;
}
bool isFCOeHBA(const SDMDevice& port) {
    return port.DeviceNodeProperty.InterfaceType == kBridgeEngineInterface;
}

int CoreGetKXP4GbType(const SDMDevice& port) {
    const int update_class = chip_of(port).update_class();
    return update_class <= static_cast<int>(ChipLine::Dasken2) ? update_class : 0;
}
int CoreGetKXP8GbType(const SDMDevice& port) { return line_of(port) == ChipLine::Gb8; }
int CoreGetKXP16GbType(const SDMDevice& port) { return line_of(port) == ChipLine::OrvellFc; }
int CoreGetKXP32GbType(const SDMDevice& port) { return is_listed(ChipList::CoreGetKXP32GbType, port); }

int FindWhichKXP2GType(const SDMDevice& port) { return chip_of(port).loop_era ? chip_of(port).kind - 1 : -1; }
int GetSpecificKXP4GbType(const SDMDevice& port) {
    return CoreGetKXP4GbType(port) || line_of(port) == ChipLine::Jesmont ? chip_of(port).kind : 0;
}
int CoreGetKXP91xxType(const SDMDevice& port) {
    return isKallorHBA(port) || isR7VHBA(port) || isOrvellCNA(port) ? chip_of(port).kind : 0;
}

bool CoreIsR7V(const SDMDevice& port) { return is_fc_of(port, ChipLine::R7V); }
bool CoreIsOrvell(const SDMDevice& port) {
    return is_fc_of(port, ChipLine::OrvellCna) || is_fc_of(port, ChipLine::OrvellFc);
}
bool CoreIsBreska(const SDMDevice& port) { return line_of(port) == ChipLine::Breska; }
bool CoreIsTamber(const SDMDevice& port) { return line_of(port) == ChipLine::Tamber; }
bool CoreIsDremin(const SDMDevice& port) { return is_listed(ChipList::CoreIsDremin, port); }
bool isFCoECNA(const SDMDevice& port) { return is_listed(ChipList::isFCoECNA, port); }
bool isKallorHBA(const SDMDevice& port) { return line_of(port) == ChipLine::Kallor; }
bool isR7VHBA(const SDMDevice& port) { return line_of(port) == ChipLine::R7V; }
bool isOrvellHBA(const SDMDevice& port) { return isOrvellCNA(port) || line_of(port) == ChipLine::OrvellFc; }
bool isOrvellCNA(const SDMDevice& port) { return line_of(port) == ChipLine::OrvellCna; }
bool isPCIExpressHBA(const SDMDevice& port) { return is_listed(ChipList::isPCIExpressHBA, port); }

// Predicates that are nothing but the list of their name.
#define ASK(Answer, predicate) \
    Answer predicate(const SDMDevice& port) { return ask(BoardList::predicate, port); }

ASK(int, isRAVONHBA)
ASK(bool, isCrovexAdapter)
ASK(bool, isNorletRackholdHBA)
ASK(bool, isVornBladeServerHBA)
ASK(bool, isZunderMezzHBA)
ASK(int, isOXA8GMezzHBA)
ASK(bool, isVKR4GAdapter)
ASK(bool, isVitesseEDCUpdateSupported)
ASK(bool, isOstrikHBA)
ASK(bool, isCalvorHBA)
ASK(bool, isPelmarHBA)
ASK(bool, isVornTolvaneHBA)
ASK(bool, isMelvaneFeatureUnSupportedAdapters)
ASK(bool, is16GN4FCOnlyHBA)
ASK(bool, isAlwaysUpdatedWithAllPorts)
#undef ASK

bool CoreIsOrvel(const SDMDevice& port) { return CoreIsBreska(port); }
bool isBreskaHBA(const SDMDevice& port) { return CoreIsBreska(port); }
bool isMezzHBA(const SDMDevice& port) { return ask(BoardList::isMezzHBA, port) != 0; }

int CoreGetCNAType(const SDMDevice& port) {
    if (port.DeviceChipProperty.SubVendorID == TarvoVendorId && GetSpecificKXP4GbType(port) == 3) return 1;
    return is_listed(ChipList::CoreGetCNAType, port);
}

int CoreGetKXP16GbLustroType(const SDMDevice& port) {
    constexpr u32 kSubsystemVendor = 127, kSubsystem = 128;  // NVRAM variables
    if (port.DeviceChipProperty.DeviceID != 0x6110) return 0;
    auto variable = [&](u32 id) {
        return static_cast<u16>(SDGetVariableValue(port.DeviceHandle, port.DeviceCurrentNVRAM.data(), id));
    };
    return answer(BoardList::CoreGetKXP16GbLustroType, variable(kSubsystemVendor), variable(kSubsystem));
}

bool isKXP6530(const SDMDevice& port) {
    if (!is_listed(ChipList::isKXP6530, port)) return false;
    log_ids("isKXP6530: HBA=%d (%s) kxp=0x%x ssdid=0x%x ssvid=0x%x", port);
    return true;
}

int isDaskenAdapter(const SDMDevice& port) {
    const int kind = chip_of(port).dasken;
    if (kind == 1) VTCXLogMessage(kDebug, "Adapter is a VKA310/VKA320");
    if (kind == 2) VTCXLogMessage(kDebug, "Adapter is a VKE320/VKE330");
    return kind;
}

bool isCNAWithLROptionEnable(const SDMDevice& port) {
    const bool enabled = chip_of(port).extended_credits;
    const CHIPPROPERTY& chip = port.DeviceChipProperty;
    VTCXLogMessage(kDebug,
                   "isCNAWithLROptionEnable:  Extended BB credit option = %d (SSVID/SSDID = 0x%04x/0x%04x)",
                   enabled, chip.SubVendorID, chip.SubSystemID);
    return enabled;
}

int IsQoSSupportedDevice(u16 device) { return is_listed(ChipList::IsQoSSupportedDevice, device); }
u16 GetAdapterChipRevision(const SDMDevice* port) { return port ? port->DeviceChipProperty.ChipType : 0; }

bool isJesmontHBA(const SDMDevice& port) {
    return GetSpecificKXP4GbType(port) == 5 && ask(BoardList::isJesmontHBA, port);
}

bool isEDCUpdateSupported(const SDMDevice& port) {
    if (!isKallorHBA(port)) return false;
    VTCXLogMessage(kDebug, "isEDCUpdateSupported: ssdid=0x%04x ssvid=0x%04x",
                   port.DeviceChipProperty.SubSystemID, port.DeviceChipProperty.SubVendorID);
    return ask(BoardList::isEDCUpdateSupported, port);
}

bool isTamber16GHBA(const SDMDevice& port) {
    if (!CoreIsTamber(port)) return false;
    log_ids("isTamber16GHBA: HBA=%d (%s) kxp=0x%x ssdid=0x%x ssvid=0x%x", port);
    return ask(BoardList::isTamber16GHBA, port);
}
bool isTamber32GHBA(const SDMDevice& port) {
    return CoreGetKXP32GbType(port) && !CoreIsDremin(port) && !isTamber16GHBA(port);
}
int isTamberHBA(const SDMDevice& port) { return isTamber16GHBA(port) ? 1 : isTamber32GHBA(port) ? 2 : 0; }

bool isDremin16GHBA(const SDMDevice& port) {
    return CoreIsDremin(port) && ask(BoardList::isDremin16GHBA, port);
}
bool isDremin32GHBA(const SDMDevice& port) { return CoreIsDremin(port) && !isDremin16GHBA(port); }
int isDreminHBA(const SDMDevice& port) { return isDremin16GHBA(port) ? 1 : isDremin32GHBA(port) ? 2 : 0; }

int hasSingleBIOSChip(const SDMDevice& port) { return ask(BoardList::hasSingleBIOSChip, port); }
int isSingleBIOSChipOEM(const SDMDevice& port) { return ask(BoardList::isSingleBIOSChipOEM, port); }

int is1MBOptionROMUpdateSupport(const SDMDevice* port, const std::string& model) {
    if (port) return chip_of(*port).large_option_rom;
    constexpr const char* kModels[] = {"6440", "6440S", "6520", "6540", "7820", "7710", "7720"};
    return std::any_of(std::begin(kModels), std::end(kModels),
                       [&](const char* known) { return base::same_word(model, known); });
}

std::string GetHardwareType(const SDMDevice* port) {
    if (!port) return "";
    std::string text = base::format("%04x", port->DeviceChipProperty.DeviceID);
    VTCXLogMessage(kDebug, "GetHardWareType: acKXPType%s", text.c_str());
    return text;
}

std::string GetAdapterType(const SDMDevice* port) {
    if (!port) return "";
    std::string text =
        isVornTolvaneHBA(*port) ? "6440S" : base::format("%x", port->DeviceChipProperty.DeviceID);
    VTCXLogMessage(kDebug, "GetAdapterType: HBA HW=%s len=%d", text.c_str(), static_cast<int>(text.size()));
    return text;
}

std::string model_text(const SDMDevice& port) {
    std::string text = StripEndWhiteSpace(base::field_text(port.DeviceNodeProperty.Model));
    if (isRAVONHBA(port) && text.find("-S") == text.npos) text += "-S";
    return text;
}
