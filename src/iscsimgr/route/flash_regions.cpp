#include "iscsimgr/route/flash_regions.h"

#include "base/cut_writes.h"
#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
void trace_transfer(const char* direction, const Slot& port, const FlashLayoutTableEntry& region, u32 offset,
                    u32 length) {
    TRACE(kDetails,
          "****iSCSI CVFU-%sFlash Device=%d, Region=0x%x, RegionStartAddress=0x%x, RegionLength=0x%x, "
          "RegionEndAddr=0x%x\n",
          direction, port.device(), region.region_code, region.begin_address, region.size,
          region.end_address);
    const u32 start = region.begin_address + offset;
    TRACE(kDetails,
          "****iSCSI CVFU-%sFlash Device=%d,              WriteStartAddr    =0x%x, WriteLength =0x%x,  "
          "WriteEndAddr=0x%x\n",
          direction, port.device(), start, length, start + length - 1);
}
}  // namespace

Status cvutil_GetFlashInRegion(Slot& port, u32 region_code, base::MutableBytes data, u32 offset,
                               bool verbose) {
    if (!port.converged())
        return FAIL(ISCSI_WRONG_MODEL, kErrors,
                    "Exit: cvutil_GetFlashRegion - NON-VALID Adapter TYPE: ret = 0x%x\n", ISCSI_WRONG_MODEL);
    FlashLayoutTableEntry region;
    if (Status status = GetGen2FlashLayoutEntry(port, region_code, region))
        return FAIL(status, kErrors, "Exit: cvutil_GetFlashRegion - Unable to get FLT Entry: ret = 0x%x\n",
                    status);

    const u32 length =
        static_cast<u32>(std::min<u64>(region.size - std::min(offset, region.size), data.size()));
    if (verbose) trace_transfer("Get", port, region, offset, length);
    TRACE(kDetails, "cvutil_GetFlashRegion - Region=0x%x, StartAddr=0x%x, RegionLen=0x%x, RelOffset=0x%x\n",
          region_code, region.begin_address, region.size, offset);
    if (!data.data())
        return FAIL(ISCSI_BUFFER_TOO_SMALL, kErrors,
                    "Exit: cvutil_GetFlashRegion, RegionSize=0x%x - buffer is NULL\n", region.size);
    if (data.size() < region.size)
        TRACE(kDetails,
              "cvutil_GetFlashRegion, RegionSize=0x%x - buffer too small=0x%zx, Limiting the size of Region "
              "Read\n",
              region.size, data.size());

    const FlashReading reading;  // no writer between two chunks
    std::ranges::fill(data, 0);
    const Status status = in_chunks(length, Commit::Never, [&](const Chunk& chunk) {
        const u32 address = region.begin_address + offset + chunk.offset;
        TRACE(kDetails,
              "ReadFlashRegion:ChunkNum=%d, ChunkSize=0x%x, CommitOpt=%d, bytesYetToSend=0x%x, offSet=0x%x, "
              "Device=%d\n",
              chunk.number, chunk.length, chunk.options, length - chunk.offset, address, port.device());
        return read_item(port, PASSTHRU_RAW_FLASH, data.subspan(chunk.offset, chunk.length), address);
    });
    if (status != ISCSI_OK)
        return FAIL(status, kErrors, "cvutil_GetFlashRegion: Error Reading Flash Data, status=0x%x\n",
                    status);
    if (region_code != kRegionIscsiChap)  // it begins with a secret
        for (u8 byte : data.first(std::min<u32>(length, 25))) TRACE(kData, "***FlashData=0x%x  **\n", byte);
    return ISCSI_OK;
}

Status cvutil_setFlashInRegion(Slot& port, u32 region_code, base::Bytes data, u32 offset, bool verbose) {
    if (!port.converged()) return ISCSI_WRONG_MODEL;
    FlashLayoutTableEntry region;
    if (Status status = GetGen2FlashLayoutEntry(port, region_code, region)) return status;
    const u32 length = static_cast<u32>(data.size());
    if (verbose) trace_transfer("Set", port, region, offset, length);
    TRACE(kDetails, "*Before Flash Written: Region=0x%x  StartAddr=0x%x; RegionLength=0x%x, Offset=0x%x**\n",
          region_code, region.begin_address, region.size, offset);
    if (!data.data() || u64{offset} + data.size() > region.size) return ISCSI_DATA_OVERRUN;

    const Status status = in_chunks(length, Commit::Sectors, [&](const Chunk& chunk) {
        const u32 address = region.begin_address + offset + chunk.offset;
        TRACE(kDetails,
              "ChunkNum=%d, ChunkSize=0x%x, chunksPerSector=%d, CommitOpt=%d, bytesYetToSend=0x%x, "
              "bytesSent=0x%x, offSet=0x%x, Device=%d\n",
              chunk.number, chunk.length, 4, chunk.options, length - chunk.offset, chunk.offset, address,
              port.device());
        return send_passthru(port, 0, PASSTHRU_RAW_FLASH + address, chunk.options,
                             data.subspan(chunk.offset, chunk.length));
    });
    TRACE(kDetails, "Exit: cvutil_setFlashRegion: ret = %x\n", status);
    return status;
}

Place region_place(Slot& port, u32 region_code, u32 offset, bool verbose) {
    return {[=, &port](base::MutableBytes present) {
                return cvutil_GetFlashInRegion(port, region_code, present, offset, verbose);
            },
            [=, &port](base::Bytes content) {
                return cvutil_setFlashInRegion(port, region_code, content, offset, verbose);
            }};
}

Status check_nothing_waits(Slot& port, bool may_be_silent) {
    const auto read_table = [&](auto table) {
        return read_long_item(port, PASSTHRU_RAW_FLASH, FlashLayoutAddress, table) == ISCSI_OK;
    };
    const bool waits = port.converged() && base::waits_for_undo([&](u32 region, base::MutableBytes start) {
                           return cvutil_GetFlashInRegion(port, region, start) == ISCSI_OK || may_be_silent ||
                                  base::flash_lacks_region(region, read_table);
                       });
    return waits ? FAIL(ISCSI_HBA_NOT_READY, kErrors, "%s\n", base::kYetToBeUndone) : ISCSI_OK;
}

Status read_from_region(Slot& port, u32 region_code, u32 offset, base::MutableBytes data) {
    FlashLayoutTableEntry region;
    if (Status status = GetGen2FlashLayoutEntry(port, region_code, region)) return status;
    if (u64{offset} + data.size() > region.size) return ISCSI_INVALID_PARAMETER;
    return read_long_item(port, PASSTHRU_RAW_FLASH, region.begin_address + offset, data);
}

}  // namespace iscsi
