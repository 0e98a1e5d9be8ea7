#include "nicmgr/chip/regions.h"

#include "base/soundness.h"
#include "base/text.h"
#include "base/vpd.h"
#include "nicmgr/chip/serial_flash.h"
#include "nicmgr/chip/undo.h"
#include "nicmgr/npar_records.h"

namespace nic {

CV_STATUS read_table(Road& road, std::vector<u8>& table) {
    std::vector<u8> bytes(sizeof(FlashLayoutTableHeader));
    if (CV_STATUS status = road.read(FlashLayoutAddress, bytes)) return status;
    bytes.resize(bytes.size() + base::load_record<FlashLayoutTableHeader>(bytes).fltLength);
    if (CV_STATUS status = road.read(FlashLayoutAddress, bytes)) return status;
    table = std::move(bytes);
    return CV_OK;
}

namespace {
// Addresses wrap around at the end of the flash: an entry of a damaged table would lead into other regions.
bool lies_in_flash(const FlashLayoutTableEntry& entry) {
    return u64{entry.begin_address} + entry.size <= kAddressableFlash;
}

// The layout comes with it, for whoever looks for more.
CV_STATUS find_region(Road& road, u32 region, FlashLayoutTableEntry& entry, std::vector<u8>& table) {
    if (CV_STATUS status = read_table(road, table)) return road.no_region(status);
    const auto found = base::find_flash_region(table, region);
    if (!found) return road.no_region(CV_NOT_LISTED);
    entry = *found;
    return lies_in_flash(entry) ? CV_OK : CV_BAD_LAYOUT;
}

CV_STATUS read_region_from(Road& road, u32 region, u32 offset, base::MutableBytes data) {
    FlashLayoutTableEntry entry{};
    std::vector<u8> table;
    if (CV_STATUS status = find_region(road, region, entry, table)) return status;
    if (u64{entry.begin_address} + offset + data.size() > kAddressableFlash) return CV_BAD_LAYOUT;
    return road.read(entry.begin_address + offset, data);
}
CV_STATUS read_region(Road& road, u32 region, base::MutableBytes data) {
    return read_region_from(road, region, 0, data);
}

// After a failed write: sectors that are as they were stay so.
void put_back(Road& road, u32 address, base::Bytes old) {
    std::vector<u8> now(kFlashSector);
    for (u32 at = 0; at < old.size(); at += kFlashSector) {
        const base::Bytes sector = old.subspan(at, kFlashSector);
        if (road.read(address + at, now) != CV_OK || !std::ranges::equal(now, sector))
            replace_sectors(road, address + at, sector);
    }
}

CV_STATUS replace_many(Road& road, const base::SectorChange& change) {
    const CV_STATUS status = replace_sectors(road, change.address, change.fresh);
    if (status != CV_OK) put_back(road, change.address, change.old);
    return status;
}

// What tells the board from all others, and stays as it is in an update: its serial number, or its addresses.
// A board that has lost all of these has no witness.
CV_STATUS find_witness(Road& road, base::Bytes table, base::SectorChange& change) {
    const auto board = base::find_flash_region(table, kRegionBoardConfig);
    constexpr u32 kR7vBoard = 0x1000;  // the others have a longer one
    const u32 addresses =
        board && board->size == kR7vBoard ? offsetof(cv_board_info_t, mac_address_0_lo) : 1024;
    const struct {
        FlashRegionCode region;
        u32 offset, size;
    } kOwnData[] = {{kRegionAdapterVpd, 0, 1024},
                    {kRegionBoardConfig, addresses, 64},
                    {kRegionActivePartitions, offsetof(cv_npar_rom_settings_s, mac_addr), 8}};
    for (const auto& [code, offset, size] : kOwnData) {
        const auto entry = base::find_flash_region(table, code);
        if (!entry || !lies_in_flash(*entry)) continue;
        base::Witness own{entry->begin_address + offset, std::vector<u8>(size)};
        if (own.address < change.address + change.old.size() && own.address + size > change.address) continue;
        if (CV_STATUS status = road.read(own.address, own.bytes)) return status;
        if (code == kRegionAdapterVpd) {
            const auto serial = base::find_vpd_item(own.bytes, "SN");
            if (!serial || base::trim_end(base::text_at(serial->data, 0, serial->data.size())).empty())
                continue;
            constexpr u32 kHead = 3;  // the keyword and the length belong to it: nothing else looks so
            const auto start = own.bytes.begin() + static_cast<std::ptrdiff_t>(serial->offset - kHead);
            own = {own.address + static_cast<u32>(serial->offset) - kHead,
                   {start, start + static_cast<std::ptrdiff_t>(kHead + serial->data.size())}};
        }
        if (base::IsBlankVpd(own.bytes)) continue;
        change.witness = std::move(own);
        break;
    }
    return CV_OK;
}

CV_STATUS insist_nothing_waits(Road& road) {
    const bool waits = base::waits_for_undo([&](u32 region, base::MutableBytes start) {
        const auto read_table = [&](auto table) { return road.read(FlashLayoutAddress, table) == CV_OK; };
        return read_region(road, region, start) == CV_OK || base::flash_lacks_region(region, read_table);
    });
    if (!waits) return CV_OK;
    tell_administrator(std::string("An adapter's flash was not changed: ") + base::kYetToBeUndone);
    return CV_FLASH_WRITE_FAILED;
}

// Small regions share their sectors. Nothing depends on what the scratch region holds.
CV_STATUS write_region(Road& road, u32 region, base::Bytes data) {
    if (CV_STATUS status = insist_nothing_waits(road)) return status;
    if (CV_STATUS status = road.check_protection()) return status;
    FlashLayoutTableEntry entry{};
    std::vector<u8> table;
    if (CV_STATUS status = find_region(road, region, entry, table)) return status;
    if (entry.size == 0 || data.size() > entry.size) return CV_BAD_LAYOUT;

    const u32 first = entry.begin_address / kFlashSector;
    const u32 last = (entry.begin_address + entry.size - 1) / kFlashSector;
    base::SectorChange change{
        first * kFlashSector, std::vector<u8>((last - first + 1) * kFlashSector), {}, {}};
    if (CV_STATUS status = road.read(change.address, change.old)) return status;
    change.fresh = change.old;
    base::store_bytes(change.fresh, entry.begin_address % kFlashSector, data);

    if (region != kRegionScratch && change.old.size() <= kMostUndone)
        if (CV_STATUS status = find_witness(road, table, change)) return status;
    CV_STATUS status = road.unprotect();
    if (status == CV_OK)
        status = change.witness.bytes.empty() ? replace_many(road, change) : change_sectors(road, change);
    if (status != CV_OK) road.protect();  // after a good write it stays unprotected
    return status;
}

CV_STATUS cv_r7_read_flash_region(Interface ifname, u32 region, base::MutableBytes data) {
    constexpr std::pair<FlashRegionCode, u32> r7_flash_layout_table[] = {
        {kRegionUserInfo, kR7BoardData}, {kRegionAdapterVpd, kR7Vpd}, {kRegionBoardConfig, kR7BoardConfig}};
    for (auto [code, address] : r7_flash_layout_table)
        if (code == region) return SerialFlash(ifname).cv_r7_get_tkm_flash_block(address, data);
    return CV_BAD_LAYOUT;
}
}  // namespace

constinit const ByFamily<std::vector<u8>&> cv_r7v_get_flt = {nullptr, over<r7v_road, read_table>,
                                                             over<orvell_road, read_table>};
constinit const ByFamily<u32, base::MutableBytes> cv_r7v_read_flash_region = {
    cv_r7_read_flash_region, over<r7v_road, read_region>, over<orvell_road, read_region>};
constinit const ByFamily<u32, u32, base::MutableBytes> read_flash_region_from = {
    nullptr, over<r7v_road, read_region_from>, over<orvell_road, read_region_from>};
constinit const Action<u32, base::Bytes> cv_r7v_write_flash_region = {nullptr, over<r7v_road, write_region>,
                                                                      over<orvell_road, write_region>};

constinit const Action<> check_nothing_waits = {nullptr, over<r7v_road, insist_nothing_waits>,
                                                over<orvell_road, insist_nothing_waits>};

CV_STATUS change_flash_region(Interface ifname, u32 region, base::Bytes data) {
    std::vector<u8> stored(data.begin(), data.end());
    for (u8& byte : stored) byte = ~byte;  // the read of an unknown chip leaves it, and it must differ then
    if (CV_STATUS status = cv_r7v_read_flash_region(ifname, region, stored)) return status;
    return std::ranges::equal(stored, data) ? CV_OK : cv_r7v_write_flash_region(ifname, region, data);
}

void (*tell_administrator)(const std::string& text) = [](const std::string&) {};

CV_STATUS check_sound(u32 region, base::Bytes content) {
    if (base::is_sound(region, content)) return CV_OK;
    tell_administrator(
        base::format("Region 0x%x of the adapter's flash is damaged, and was not changed. First load a "
                     "saved copy of it, or a file for this board",
                     region));
    return CV_BAD_LAYOUT;
}

CV_STATUS cv_get_flash_region_size(Interface ifname, u32 region, u32& size) {
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    std::vector<u8> table;
    if (cv_r7v_get_flt(ifname, table) != CV_OK) return CV_BAD_LAYOUT;
    const auto entry = base::find_flash_region(table, region);
    if (!entry || !lies_in_flash(*entry)) return CV_BAD_LAYOUT;
    size = entry->size;
    return CV_OK;
}

CV_STATUS read_whole_region(Interface ifname, u32 region, std::vector<u8>& content) {
    u32 size = 0;
    if (CV_STATUS status = cv_get_flash_region_size(ifname, region, size)) return status;
    content.assign(size, 0);
    return cv_r7v_read_flash_region(ifname, region, content);
}

}  // namespace nic
