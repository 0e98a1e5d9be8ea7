#include "iscsimgr/dumps/flash_dump.h"

#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/portal.h"
#include "iscsimgr/route/flash_areas.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

// The older models give their flash item by item; the file shows it as it lies in the chip.
constexpr u32 kZeros = 0xFFFFFFFF;
enum Through { kThisPort, kFirstPort, kSecondPort };
struct Zone {
    u32 item, size;
    u32 options = 0;
    Through through = kThisPort;
};
constexpr Zone kZones7610[] = {
    {PASSTHRU_BOOTCODE_IMAGE, 0x20000},
    {PASSTHRU_ROM, 0x10000},
    {kZeros, 0x10000},
    {PASSTHRU_INIT_FW_FLASH, 0x10000},
    {PASSTHRU_DDB_FLASH, 0x8000, PASSTHRU_DDB_FLASH_ABSOLUTE},
    {kZeros, 0x8000},
    {PASSTHRU_CHAP_TABLE, 0x10000, PASSTHRU_CHAP_ABSOLUTE},
    {kZeros, 0x10000},
    {PASSTHRU_FW_IMAGE1, 0xC0000},
    {PASSTHRU_FW_IMAGE2, 0xC0000},
};
constexpr Zone kZones7620[] = {
    {PASSTHRU_BOOTCODE_IMAGE, 0x20000},
    {kZeros, 0x60000},
    {PASSTHRU_ROM, 0x10000},
    {kZeros, 0x10000},
    {PASSTHRU_INIT_FW_FLASH, 0x8000, 0, kFirstPort},
    {PASSTHRU_INIT_FW_FLASH, 0x8000, 0, kSecondPort},
    {PASSTHRU_DDB_FLASH, 0x8000, PASSTHRU_DDB_FLASH_ABSOLUTE, kFirstPort},
    {PASSTHRU_DDB_FLASH, 0x8000, PASSTHRU_DDB_FLASH_ABSOLUTE, kSecondPort},
    {PASSTHRU_FW_IMAGE1, 0x80000},
    {PASSTHRU_FW_IMAGE2, 0xC0000},
};
constexpr Zone kZones7630[] = {{PASSTHRU_ALL_FLASH, 0x200000}};
constexpr Zone kConvergedZones[] = {{PASSTHRU_RAW_FLASH, 0x800000}};

std::span<const Zone> zones_of(u32 model) {
    if (model == ISCSI_MODEL_7610) return kZones7610;
    if (model == ISCSI_MODEL_7620) return kZones7620;
    return model == ISCSI_MODEL_7630 ? kZones7630 : kConvergedZones;
}

Status read_piece(const Slot* port, const Zone& zone, u32 offset, base::MutableBytes piece) {
    std::ranges::fill(piece, 0);
    if (!port || zone.item == kZeros) return ISCSI_OK;
    if (zone.item == PASSTHRU_INIT_FW_FLASH)
        return read_item(*port, zone.item + offset, piece);  // has no index
    if (port->isTDRAPIMode && zone.item == PASSTHRU_CHAP_TABLE)
        return ISCSI_OK;  // which that library withholds
    if (port->isTDRAPIMode && zone.item == PASSTHRU_FW_IMAGE1)
        offset += primary_firmware_address(port->hbaModel);
    return read_item(*port, zone.item, piece, offset, zone.options);
}

// `port` is null for a second port that is not open.
Status add_zone(const Slot* port, const Zone& zone, const DumpFile& file, std::vector<u8>& dump,
                const char* caller) {
    std::vector<u8> piece;
    return in_chunks(zone.size, Commit::Never, [&](const Chunk& chunk) {
        piece.resize(chunk.length);
        if (Status status = read_piece(port, zone, chunk.offset, piece))
            return FAIL(status, kErrors, "%s: get passthru failed.\n", caller);
        TRACE(kDetails, "%s: writing fileName: %s - %d\n", caller, file.path.c_str(), chunk.offset);
        dump.insert(dump.end(), piece.begin(), piece.end());

        // This one takes long, and others may need their adapters meanwhile; one may even close this port.
        const bool pause =
            zone.item == PASSTHRU_RAW_FLASH && chunk.number != 0 && chunk.number % 10 == 0 && !chunk.last;
        return pause && !pause_unlocked(500ms) ? ISCSI_NO_LOCK : ISCSI_OK;
    });
}
}  // namespace

Status cvutil_DumpNVRAMFlashDetail(const Slot& port, const DumpFile& file, std::vector<u8>& dump) {
    dump.clear();
    if (!file)
        return FAIL(ISCSI_FILE_ERROR, kErrors, "cvutil_DumpNVRAMFlashDetail: could not open file %s.\n",
                    file.path.c_str());
    if (!port.converged()) {
        std::vector<u8> nvram(nvram_places(port.hbaModel).size);
        if (Status status = cvutil_GetHBA_NVRAM(port, nvram, 0)) return status;
        dump = std::move(nvram);
    }
    // By `Through`. A card's first port has the lower slot.
    const Slot* ports[] = {&port, &port, cvutil_GetOtherPortDevice(port)};
    if (ports[kSecondPort] && ports[kSecondPort] < &port) std::swap(ports[kFirstPort], ports[kSecondPort]);
    for (const Zone& zone : zones_of(port.hbaModel)) {
        if (Status status = add_zone(ports[zone.through], zone, file, dump, "cvutil_DumpNVRAMFlashDetail"))
            return status;
        TRACE(kDetails, "cvutil_DumpNVRAMFlashDetail: done writing fileName - dataType: %s - %x\n",
              file.path.c_str(), zone.item);
    }
    return ISCSI_OK;
}

Status read_boot_code(const Slot& port, const DumpFile& file, std::vector<u8>& dump) {
    constexpr Status kNoFile = 1;
    dump.clear();
    if (!file) return FAIL(kNoFile, kChecks, "SDdumpBootcode: could not open file %s.\n", file.path.c_str());
    return add_zone(&port, {PASSTHRU_BOOTCODE_IMAGE, kBootCodeRoom}, file, dump, "SDdumpBootcode");
}

}  // namespace iscsi
