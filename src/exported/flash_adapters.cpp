// Single steps on an adapter's flash.
#include "hbacli/flash.h"

#include "base/flash_layout.h"
#include "base/guard.h"
#include "base/rom.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/writing.h"
#include "flash/lib/rom_chain.h"
#include "flash/update/methods.h"
#include "flash/update/option_rom.h"
#include "flash/update/wizard.h"
#include "port/regions/replace.h"
#include "port/walk/told.h"
#include "report/report.h"

namespace {

// Some chips tell behind their boot code where the flash layout table lies.
struct LayoutSearch {
    const char* name;
    u32 boot_code, size;
    bool is_r7v;
};
constexpr LayoutSearch kKallorSearch = {"CreateFlashLayout", 0x200000, 0x80000, false};
constexpr LayoutSearch kR7vSearch = {"CreateR7VFlashLayout", 0x80000, 0x10000, true};

struct LayoutResult {
    u8 status;
    const char *kallor, *r7v;  // in the log
};
constexpr LayoutResult kValid = {0, "Flash Layout Valid", "Flash Layout Valid"},
                       kNoMemory = {1, "ERROR_FLT_BOOTCODE_BUFFER_FAILED",
                                    "Unable to allocate memory for Flash Layout Table boot code read buffer"},
                       kBootCodeUnread = {11, "ERROR_FLT_BOOTCODE_READ_FAIL",
                                          "Unable to read Flash Layout Table boot code"},
                       kBootCodeBroken = {12, "ERROR_FLT_BOOTCODE_INVALID",
                                          "Invalid Flash Layout Table boot code"},
                       kTableUnread = {13, "ERROR_FLASH_LAYOUT_READ_FAIL",
                                       "Unable to read Flash Layout Table"},
                       kNoLocator = {21, "ERROR_INVALID_FLTDS", "Invalid Flash Layout Table Descr."},
                       kTableDamaged = {22, "ERROR_INVALID_FLT", "Invalid Flash Layout Table"};

bool ValidateFlashLayout(base::Bytes table) {
    constexpr int kHeaderSize = sizeof(FlashLayoutTableHeader), kEntrySize = sizeof(FlashLayoutTableEntry);
    const auto header = base::load_record<FlashLayoutTableHeader>(table);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: entry!");
    VTCXLogMessage(kDebug, "ValidateFlashLayout: Flash Layout Table Version  : %X", header.fltVersion);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: Flash Layout Table Length   : %X", header.fltLength);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: Flash Layout Table Checksum : %X", header.checksum);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: flt_headers=%d", kHeaderSize);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: flt_tables=%d", kEntrySize);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: bytes=%d",  // words, in truth
                   (kHeaderSize + header.fltLength + kEntrySize) / 2);
    const bool valid = base::flash_layout_is_valid(table);
    VTCXLogMessage(kDebug, "ValidateFlashLayout: %s", valid ? "FLT OK!" : "Checksum Failed!");
    return valid;
}

LayoutResult find_layout(const LayoutSearch& search, u32 handle, u8*& found) {
    constexpr u32 kTableSize = 0x1000;
    flash::LogScope log(kEngineLogs);
    std::vector<u8> boot_code(search.size), table(kTableSize);
    if (SDGetOptionRomOffset(handle, 0, boot_code.data(), search.size, search.boot_code))
        return kBootCodeUnread;
    base::RomWalk walk = flash::walk_chain(flash::kEngineRules, boot_code);
    while (walk.next()) continue;
    if (!walk.complete()) return kBootCodeBroken;
    const auto locator = base::part(base::Bytes(boot_code), walk.position(), sizeof(FLT_Locator));
    if (!locator || !flash::ValidateFLTLocator(*locator)) return kNoLocator;
    const u32 address = base::load_le32(*locator, offsetof(FLT_Locator, addr_l));
    if (search.is_r7v && address == FlashLayoutAddress) {  // the locator must name the table's copy
        VTCXLogMessage(kDebug, "ValidateR7VFLTLocator: Invalid FLT offset!");
        return kNoLocator;
    }
    if (SDGetOptionRomOffset(handle, 0, table.data(), kTableSize, address)) return kTableUnread;
    if (!ValidateFlashLayout(table)) return kTableDamaged;
    found = static_cast<u8*>(std::malloc(kTableSize));
    if (!found) return kNoMemory;
    std::ranges::copy(table, found);
    return kValid;
}

u8 create_layout(const LayoutSearch& search, u32 handle, u8** table) {
    *table = nullptr;
    const LayoutResult result = base::guarded(kNoMemory, [&] { return find_layout(search, handle, *table); });
    VTCXLogMessage(kDebug, "%s: %s", search.name, search.is_r7v ? result.r7v : result.kallor);
    return result.status;
}

bool manages_adapter(const SDMDevice* port) { return GetPortIndex(port) == 1 || GetPortIndex(port) == 3; }

}  // namespace

uint8_t CreateFlashLayout(uint32_t handle, uint16_t, uint8_t** table) {
    return create_layout(kKallorSearch, handle, table);
}
uint8_t CreateR7VFlashLayout(uint32_t handle, uint16_t, uint8_t** table) {
    return create_layout(kR7vSearch, handle, table);
}

SDMDevice* GetAdapterMgmtPort(SDMDevice* port) {
    const BackgroundTurn turn;
    if (!port || manages_adapter(port)) return port;
    return base::guarded(nullptr, [port]() -> SDMDevice* {
        const std::vector<SDMDevice*> board = ports_of_board(port);
        const auto found = std::ranges::find_if(board, manages_adapter);
        if (found == board.end()) return nullptr;
        VTCXLogMessage(kDebug, "GetAdapterMgmtPort: Found management port.");
        return *found;
    });
}

int ZUPupdateFlashWizard(uint16_t disableReset) {
    return at_work([=] { return update_all_unattended(g_FlashVersionCfgFileName, disableReset != 0); });
}

int doOptionROMUpdate(SDMDevice* port, const char* imageFile) {
    return at_work([=] {
        if (!port) return report_no_such_port();
        if (isVirtualPortHBA(*port)) return report_virtual_port(*port);
        const FlashUpdateMethod method = doKXPCheckForOptionROM(*port);
        if (method != FlashUpdateMethod::Regions && method != FlashUpdateMethod::ExpressRegions)
            return report(kFlashUpdateUnsupported, about(*port, kNoUpdateOfAdapter));
        const DataFile file(imageFile ? imageFile : "");
        return show_update(*port, false, [&] { return update_in_one_write(*port, file); }).status;
    });
}

int FCUpdateOrvellOptionRom(SDMDevice* port, const uint8_t* buffer, uint32_t region, uint32_t size) {
    if (!port || !buffer) return kFlashUpdateUnsupported;
    return at_work([=] {
        if (isVirtualPortHBA(*port)) return report_virtual_port(*port);
        WritingAdapter writing;
        VTCXLogMessage(kDebug, "FCUpdateOrvellOptionRom: Updating region 0x%x (size=%u) of HBA instance %u",
                       region, size, port->DeviceNumber);
        std::vector<u8> before;
        u32 status = read_flash_region_to_change(*port, region, size, before);
        if (status == SDM_OK) status = write_flash_region(*port, region, before, {buffer, size}, false);
        return static_cast<int>(status);
    });
}

int PreserveFlashDefaultArea(SDMDevice* port, const uint8_t* currentImage, uint8_t* newImage, uint32_t size) {
    if (!port || !currentImage || !newImage) return -1;
    const BackgroundTurn turn;
    return base::guarded(-1, [=] {
        auto log = [](bool is_error, const char* text) {
            is_error ? void(CoreLogMessage(kError, "%s", text)) : VTCXLogMessage(kDebug, "%s", text);
        };
        const bool keeps = chip_of(*port).bios_defaults;
        return keeps && base::keep_bios_defaults({currentImage, size}, {newImage, size}, log) ? 0 : -1;
    });
}

int GetVpdUpdateRetCode(void) { return flash::multiboot::last_vpd_status(); }
