#include "iscsimgr/dumps/firmware_dump.h"

#include "iscsimgr/dumps/saved_dumps.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/node.h"
#include "iscsimgr/port/portal.h"
#include "iscsimgr/route/items.h"

namespace iscsi {

namespace {
constexpr u32 kSmallestBlock = 16384, kLargestBlock = 0x1000000;
constexpr u32 kMostBlocks = 16000, kEmptyBlocksOfNoDump = 10;
constexpr u32 kFirstGenerationDump = 0x28000, kLargestDump = 0xFA00000;

// How much to ask for, and in which pieces.
struct Extent {
    u32 block_size = kSmallestBlock;
    u32 bytes = 0;
};

// The header or a block, by the first word of the buffer.
Status ask_for_dump(const Slot& port, base::MutableBytes buffer, u32& told_length) {
    told_length = static_cast<u32>(buffer.size());  // of which the low-level library does not tell
    return by_route(
        port,
        [&] {
            const Answer answer = OSD_ioctl(port, {INT_CC_GET_DATA, INT_SC_GET_CORE_DUMP, buffer, buffer});
            told_length = answer.header.ResponseLen;
            return answer.status;
        },
        [&] {
            const Status status = tdr::GetCoreDump(port, buffer.data());
            return status == ISCSI_LOW_LEVEL_NOT_SUPPORTED ? ISCSI_NOT_SUPPORTED : status;
        });
}

Status read_header(const Slot& port, u64 not_before, Extent& extent) {
    MiniDumpHeader header{};
    u32 told_length = 0;
    const Status status = ask_for_dump(port, room_of(header), told_length);
    if (status == ISCSI_DUMP_HEADER_TOO_SMALL)
        return FAIL(ISCSI_FAILED, kErrors, "LocalGetCoreDump: Header Buffer too small.\n");
    if (status != ISCSI_OK && status != ISCSI_BUFFER_TOO_SMALL)  // which is how the block size is told
        return FAIL(ISCSI_FAILED, kErrors,
                    "LocalGetCoreDump: ioctl/tdrapi non-zero return code with get header.\n");
    TRACE(
        kDetails,
        "LocalGetCoreDump: DumpIDString=%.11s, Timestamp=0x%lx, TotalImageSize=0x%x, Core_Dump_Offset=0x%x, "
        "Probe_Dump_Offset=0x%x, Queue_Dump_Offset=0x%x, Driver=%.47s, ioctlmod=%.144s\n",
        header.DumpIDString, header.Timestamp, header.TotalImageSize, header.Core_Dump_Offset,
        header.Probe_Dump_Offset, header.Queue_Dump_Offset, header.Driver, header.ioctlmod);
    trace::dump(kDetails, room_of(header));

    if (told_length > kLargestBlock)
        return FAIL(ISCSI_NO_MEMORY, kDetails, "LocalGetCoreDump: Buffer Creation Error.\n");
    extent.block_size = std::max(told_length, kSmallestBlock);
    if (port.converged()) {
        extent.bytes = header.TotalImageSize < kSmallestBlock ? kLargestDump : header.TotalImageSize;
        return ISCSI_OK;
    }
    if (base::field_text(header.ValidCookie) != "CRVN")
        return FAIL(ISCSI_NO_DUMP, kDetails, "LocalGetCoreDump: No valid core, cookie invalid.\n");
    if (header.Timestamp < not_before)
        return FAIL(ISCSI_DUMP_TOO_OLD, kDetails, "LocalGetCoreDump: Core dump out of date.\n");
    extent.bytes = kFirstGenerationDump;
    return ISCSI_OK;
}

// `blocks` counts those in the file, also after a failure.
Status copy_blocks(const Slot& port, const Extent& extent, DumpFile& file, u32& blocks) {
    const u32 size = extent.block_size;
    const u64 allowed = std::min<u64>((u64{extent.bytes} + size - 1) / size, kMostBlocks);
    std::vector<u8> buffer(size + MiniDumpBlock::kOverhead);
    const base::Bytes data = std::span(buffer).subspan(MiniDumpBlock::kData, size);
    bool has_data = false;
    for (bool last = false; !last && blocks < allowed; ++blocks) {
        std::ranges::fill(buffer, 0);
        base::store_le32(buffer, offsetof(MiniDumpBlock, DataLen), size);
        base::store_le32(buffer, offsetof(MiniDumpBlock, Offset), blocks * size);
        u32 told_length = 0;
        Status status = ask_for_dump(port, buffer, told_length);
        last = buffer[offsetof(MiniDumpBlock, LastBlockFlag)] != 0;
        const bool cut = !last && told_length < MiniDumpBlock::kData + size;
        if (status == ISCSI_OK && cut) status = ISCSI_DATA_UNDERRUN;
        if (status != ISCSI_OK) return FAIL(status, kErrors, "LocalGetCoreDump: ioctl failed.\n");

        has_data = has_data || std::ranges::any_of(data, [](u8 byte) { return byte != 0; });
        if (!has_data && blocks + 1 == kEmptyBlocksOfNoDump) break;
        if (Status failed = file.write(data)) return failed;
    }
    if (!has_data)
        return FAIL(ISCSI_NO_DUMP, kDetails,
                    "Exit LocalGetCoreDump - None Valid Mini-Dump/Core-Dump, The Data is all Zeros\n");
    TRACE(kDetails, "LocalGetCoreDump: CountRetrieved=0x%x, BytesRetrieved=0x%x\n", blocks, blocks * size);
    return file.close();
}
}  // namespace

Status get_newest_dump(Slot& port, u64 not_before, const char* path) {
    // This port's, and when it has none, that of the card's other port.
    const auto from_either_port = [&](const std::function<Status(Slot&)>& source) {
        const Status status = source(port);
        if (status != ISCSI_NO_DUMP) return status;
        Slot* const other = cvutil_GetOtherPortDevice(port);  // a busy port may be found only the next time
        return other ? source(*other) : status;
    };
    const Status saved = from_either_port([&](Slot& source) {
        if (HbaNodeProperty node; source.DevicePath.empty()) get_node_property(source, node);
        return OSD_GetMiniDumpNoIoctl(source.DevicePath, path);
    });
    if (saved == ISCSI_OK || saved == ISCSI_FILE_ERROR) return saved;
    return from_either_port([&](Slot& source) { return read_dump_from_firmware(source, not_before, path); });
}

Status read_dump_from_firmware(const Slot& port, u64 not_before, const char* path) {
    TRACE(kDetails, "LocalGetCoreDump: DevInst=%d; Model=0x%x; PortNum=%d; FunctID=%d; SNv2=%s\n",
          port.device(), port.hbaModel.get(), port.physicalPortNum, port.pciFunctionNum,
          port.SerialNumV2.c_str());
    DumpFile file(path);
    if (!file) return FAIL(ISCSI_FILE_ERROR, kChecks, "LocalGetCoreDump: could not open file %s.\n", path);

    Extent extent;
    u32 blocks = 0;
    Status status = read_header(port, not_before, extent);
    if (status == ISCSI_OK) status = copy_blocks(port, extent, file, blocks);
    if (status == ISCSI_OK) return status;
    if (status != ISCSI_NO_DUMP && blocks != 0) return file.break_off(status);
    TRACE(kDetails, "LocalGetCoreDump: deleted the file: %s.\n", path);
    return status;
}

Status trigger_dump(Slot& port) {
    HbaNodeProperty node;
    const Status told = get_node_property(port, node);
    const Status triggered = OSD_CmdMiniDumpNoIoctl(node.HostName);  // an older one may be another port's
    return told ? told : triggered;
}

Status get_dump_configuration(const Slot& port, MiniDumpConfig& config) {
    MiniDumpConfig answer{};
    const Status status = ask(port, both_ways(INT_CC_GET_DATA, INT_SC_GET_MINI_DUMP_CONFIG, answer),
                              tdr::GetMiniDumpConfig, &answer);
    config = {{answer.words[0], answer.words[1]}, {}};
    return status;
}

Status set_dump_configuration(const Slot& port, const MiniDumpConfig& config) {
    MiniDumpConfig request = {{config.words[0], config.words[1]}, {}};
    return ask(port, {INT_CC_SET_MINI_DUMP_CONFIG, 0, room_of(request)}, tdr::SetMiniDumpConfig, &request);
}

Status read_crash_record(const Slot& port, const DumpFile& file, std::vector<u8>& dump) {
    if (port.hbaModel != ISCSI_MODEL_7610)
        return FAIL(ISCSI_NO_CRASH_RECORD, kDetails,
                    "***Exit: SDGetCrashRecord is only supported for VKA7610\n");
    std::vector<u8> record(4096);
    if (read_item(port, PASSTHRU_CRASH_RECORD, record) != ISCSI_OK)
        return FAIL(ISCSI_NO_CRASH_RECORD, kDetails, "SDGetCrashRecord: No crash record.\n");
    if (!file)
        return FAIL(ISCSI_FILE_ERROR, kErrors, "SDGetCrashRecord: Could not open crash rec file - %s !\n",
                    file.path.c_str());
    dump = std::move(record);
    return ISCSI_OK;
}

}  // namespace iscsi
