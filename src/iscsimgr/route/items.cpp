#include "iscsimgr/route/items.h"

#include <memory>

#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
constexpr u32 kItemArea = 1;

// Bytes for each step of the caller's index.
constexpr int kRefused = -1, kIgnored = 0, kBytes = 1, kChapEntries = 364, kSlots = 512;

enum Home : bool { kMemory, kFlash };

struct Item {
    u32 type;
    Home home;
    int read_step, write_step;
    const char *read_name, *write_name;  // in the trace, with the index
    u32 absolute = 0;                    // the option with which a read counts bytes
    const char* absolute_name = nullptr;
};
// clang-format off
constexpr Item kItems[] = {
    {PASSTHRU_ROM,            kFlash,  kBytes,       kIgnored,     "ROM",             "FW ROM"},
    {PASSTHRU_FW_IMAGE2,      kFlash,  kBytes,       kIgnored,     "FW Image2",       "FW IMAGE"},
    {PASSTHRU_SYS_INFO,       kMemory, kIgnored,     kIgnored,     "Sys Info",        "SYSINFO"},
    {PASSTHRU_SYS_INFO2,      kMemory, kIgnored,     kIgnored,     "Sys Info",        nullptr},
    {PASSTHRU_INIT_FW_FLASH,  kFlash,  kIgnored,     kIgnored,     "initFW FLASH",    "InitFW"},
    {PASSTHRU_CHAP_TABLE,     kFlash,  kChapEntries, kChapEntries, "CHAP Table [%d]", "CHAP Table[%d]",
                              PASSTHRU_CHAP_ABSOLUTE,              "CHAP offset[%d] FLASH Absolute"},
    {PASSTHRU_FW_IMAGE1,      kFlash,  kBytes,       kIgnored,     "FW Image1",       "FW IMAGE"},
    {PASSTHRU_CRASH_RECORD,   kMemory, kIgnored,     kRefused,     "Crash Record",    nullptr},
    {PASSTHRU_BOOTCODE_IMAGE, kFlash,  kBytes,       kRefused,     "Bootcode Image",  nullptr},
    {PASSTHRU_INIT_FW_RAM,    kMemory, kIgnored,     kIgnored,     "initFW RAM",      "InitFW RAM"},
    {PASSTHRU_FW_DETAIL_INFO, kMemory, kIgnored,     kRefused,     "FW detail info",  nullptr},
    {PASSTHRU_MAILBOX,        kMemory, kIgnored,     kIgnored,     nullptr,           "MB PASSTRU"},
    {PASSTHRU_LOGS,           kMemory, kIgnored,     kRefused,     nullptr,           nullptr},
    {PASSTHRU_TYPE_89,        kMemory, kIgnored,     kRefused,     nullptr,           nullptr},
    {PASSTHRU_DDB_FLASH,      kFlash,  kSlots,       kSlots,       "DDB[%d] FLASH",   "FLASH DDB[%d]",
                              PASSTHRU_DDB_FLASH_ABSOLUTE,         "DDB offset[%d] FLASH Absolute"},
    {PASSTHRU_ALL_FLASH,      kFlash,  kBytes,       kRefused,     "All FLASH",       nullptr},
    {PASSTHRU_IOCB,           kMemory, kIgnored,     kIgnored,     nullptr,           "MB PASSTRU"},
    {PASSTHRU_RAW_FLASH,      kFlash,  kBytes,       kBytes,       nullptr,           "RAW FLash"},
    {PASSTHRU_DDB_RAM,        kMemory, kSlots,       kSlots,       "DDB[%d] RAM",     "RAM DDB[%d]"},
};
// clang-format on

const Item* find_item(u32 word) {
    auto found = std::ranges::find(kItems, word & ~kItemOffsets, &Item::type);
    return found == std::end(kItems) ? nullptr : found;
}

// To the low-level library, a bare word is an address in the flash: it looks like an offset in the ROM.
bool lies_in_flash(u32 word) {
    const Item* item = find_item(word);
    return item && item->home == kFlash;
}

void trace_item(const char* direction, const char* name, u32 index) {
    if (name) TRACE(kDetails, (std::string(direction) + "DataPassthru: " + name + "\n").c_str(), index);
}

// An offset that leaves its 24 bits would name another item.
Status add_offset(u32& word, u32 index, int step, std::size_t length) {
    if (length > kLargestItem)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors,
                    "SDM: DataLen %zx too large for Passthru! (Max size=0x%x)\n", length, kLargestItem);
    const u64 offset = u64{index} * static_cast<u32>(step);
    if (offset + length > u64{kItemOffsets} + 1)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "SDM: index %#x lies outside item %#x\n", index, word);
    word |= static_cast<u32>(offset);
    return ISCSI_OK;
}

void trace_record(const Slot& port, const char* direction, const DataPassthruRecord& record) {
    TRACE(kDetails, "Entered dataPassthruCmd() %s DataPassthru Offset: 0x%08x Options: %x DataLen: %x \n",
          direction, record.TypeOffset, record.options, record.dataLen);
    if (port.isTDRAPIMode) TRACE(kDetails, "Enter cvutil_passthru2TDRAPI() TDR[Get|Set]RawFlashData()\n");
}

void trace_iocb_problems(const IocbPassthruRecord& record) {
    constexpr u8 kPassthruStatus = 0x3C, kMailboxStatus = 0x39, kComplete = 1;
    const u8 type = record.response[0], entry_status = record.response[1], status = record.response[12];
    if (type != kPassthruStatus && type != kMailboxStatus)
        TRACE(kErrors, "SDM: Bad iocbStatus Type: 0x%x \n", type);
    if (entry_status != 0) TRACE(kErrors, "SDM: Bad IOCB EntryStatus: 0x%x \n", entry_status);
    if (type == kPassthruStatus && status != kComplete)
        TRACE(kErrors, "SDM: Bad IOCB Status: 0x%x \n", status);
    if (record.response_length > sizeof record.response_data)
        TRACE(kErrors, "SDM: Bad RspDataLen: 0x%x \n", record.response_length);
}
}  // namespace

Status fetch_passthru(const Slot& port, DataPassthruRecord& record) {
    std::optional<FlashReading> reading;
    if (lies_in_flash(record.TypeOffset)) reading.emplace();
    trace_record(port, "GET", record);
    const u32 length = record.dataLen;
    Request request = both_ways(INT_CC_GET_DATA, INT_SC_FLASH, record);
    request.least = offsetof(DataPassthruRecord, data) + length;
    u32 returned = length;
    const Status status = ask(port, request, tdr::GetRawFlashData, record.options, record.TypeOffset, length,
                              &returned, record.data);
    return status == ISCSI_OK && returned < length ? ISCSI_DATA_UNDERRUN : status;
}

Status send_passthru(const Slot& port, u32 area_type, u32 item_word, u32 options, base::Bytes data) {
    auto record = std::make_unique<DataPassthruRecord>();
    record->areaType = area_type;
    record->dataLen = static_cast<u32>(data.size());
    record->TypeOffset = item_word;
    record->options = options;
    base::store_bytes(record->data, 0, data);
    trace_record(port, "SET", *record);
    return ask(port, {INT_CC_SET_DATA, INT_SC_FLASH, room_of(*record)}, tdr::SetRawFlashData, options,
               item_word, record->dataLen, record->data);
}

Status read_item(const Slot& port, u32 word, base::MutableBytes data, u32 index, u32 options) {
    TRACE(kDetails, "SDGetDataPassthru2() - Enter\n");
    TRACE(kChecks, "SDGetDataPassthru2(): isTDRAPI=%d, ChipModel=%x, Options=0x%x, DataType/Offset=0x%x\n",
          port.isTDRAPIMode.get(), port.hbaModel.get(), options, word);
    const Item* item = find_item(word);
    if (!item) {
        TRACE(kErrors, "SDM: Invalid SDGetDataPassthru data type! %x\n", word);
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "GetDataPassthru: invalid type %x\n", word);
    }
    const bool absolute = item->absolute != 0 && options == item->absolute;
    if (Status status = add_offset(word, index, absolute ? kBytes : item->read_step, data.size()))
        return status;
    trace_item("Get", absolute ? item->absolute_name : item->read_name, index);
    if (item->type == PASSTHRU_RAW_FLASH)
        TRACE(kDetails, "*** GetDataPassthru Direct RAW FLASH Read, Addr=0x%x, Len=0x%zx\n", index,
              data.size());
    if (item->type == PASSTHRU_CHAP_TABLE && port.isTDRAPIMode)
        return FAIL(ISCSI_NOT_SUPPORTED, kDetails,
                    "SDGetDataPassthru2 Exit: TDRAPI TBD Get CHAP w/Raw Address() **TBD** rc=0x%x\n",
                    ISCSI_NOT_SUPPORTED);

    auto record = std::make_unique<DataPassthruRecord>();
    record->areaType = kItemArea;
    record->dataLen = static_cast<u32>(data.size());
    record->TypeOffset = word;
    record->options = absolute || item->type == PASSTHRU_RAW_FLASH ? 0 : options;
    TRACE(kDetails,
          "SDGetDataPassthru2-call dataPassthruCmd Legacy dataLen=0x%x, TypeOffset=0x%x, options=0x%x\n",
          record->dataLen, word, record->options);
    const Status status = fetch_passthru(port, *record);
    if (status == ISCSI_OK) std::copy_n(record->data, data.size(), data.begin());
    TRACE(kDetails, "SDGetDataPassthru2 Exit statusRet=0x%x\n", status);
    return status;
}

Status write_item(const Slot& port, u32 word, base::Bytes data, u32 index, u32 options) {
    const Item* item = find_item(word);
    if (!item || item->write_step == kRefused)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "SDM: Invalid SDSetDataPassthru data type! %x\n", word);
    if (Status status = add_offset(word, index, item->write_step, data.size())) return status;
    trace_item("Set", item->write_name, index);
    if (item->type == PASSTHRU_RAW_FLASH && !port.isTDRAPIMode)
        TRACE(kErrors, "***Raw Flash Write: Type+Addr=0x%x, Length=0x%zx, EndAddr=0x%zx, Options=%d\n", word,
              data.size(), (word & kItemOffsets) + data.size() - 1, options);
    return send_passthru(port, kItemArea, word, options, data);
}

Place item_place(const Slot& port, u32 word, u32 index, u32 options) {
    return {[=, &port](base::MutableBytes present) { return read_item(port, word, present, index); },
            [=, &port](base::Bytes content) { return write_item(port, word, content, index, options); }};
}

// A host may string several calls together to one write, and nobody may read in the midst of it.
Status set_item(const Slot& port, u32 word, base::Bytes data, u32 index, u32 options) {
    const bool is_whole = options == kWholeWrite || (word & ~kItemOffsets) == PASSTHRU_INIT_FW_FLASH;
    const Place place = item_place(port, word, index, options);
    return lies_in_flash(word) && is_whole ? replace(place, data) : place.write(data);
}

Status in_chunks(u32 length, Commit commit, const std::function<Status(const Chunk&)>& transfer) {
    constexpr u32 kChunksOfSector = 4;
    for (u32 number = 0, offset = 0; offset < length; ++number) {
        Chunk chunk = {number, offset, std::min(length - offset, kLargestItem), 0,
                       length - offset <= kLargestItem};
        if (commit == Commit::AtEnd)
            chunk.options = number == 0 ? kOpensWrite : chunk.last ? kCommitsWrite : 0;
        if (commit == Commit::Sectors && number % kChunksOfSector == 0) chunk.options |= kOpensWrite;
        if (commit == Commit::Sectors && (chunk.last || (number + 1) % kChunksOfSector == 0))
            chunk.options |= kCommitsWrite;
        if (Status status = transfer(chunk)) return status;
        offset += chunk.length;
    }
    return ISCSI_OK;
}

Status read_long_item(const Slot& port, u32 item, u32 start, base::MutableBytes data) {
    const FlashReading reading;  // no writer between two chunks
    return in_chunks(static_cast<u32>(data.size()), Commit::Never, [&](const Chunk& chunk) {
        return read_item(port, item, data.subspan(chunk.offset, chunk.length), start + chunk.offset);
    });
}

Status send_iocb(const Slot& port, const Iocb& iocb, u32& response_length) {
    constexpr u8 kPassthruRequest = 0x3A;
    constexpr u32 kPadding = 2;  // which the driver counts in the answer to such a request
    IocbPassthruRecord record{};
    if (iocb.command.size() > sizeof record.command)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors,
                    "SDM: SDSendIOCB() bad length cmdLen: 0x%zx  dataLen: 0x%zx\n", iocb.command.size(),
                    iocb.response.size());
    record.word0 = iocb.word0;
    record.word1 = iocb.word1;
    base::store_bytes(record.request, 0, iocb.block);
    record.command_length = static_cast<u32>(iocb.command.size());
    base::store_bytes(record.command, 0, iocb.command);
    record.response_length = static_cast<u32>(iocb.response.size());
    if (Status status = OSD_ioctl(port, both_ways(INT_CC_IOCB_PASSTHRU, 0, record)).status)
        return FAIL(status, kErrors, "SDM: IOCB IOCTL Failed.... statusRet: 0x%x \n", status);

    trace_iocb_problems(record);
    response_length = std::min<u32>(record.response_length, sizeof record.response_data);
    std::copy_n(record.response_data,
                std::min({std::size_t{response_length}, sizeof record.response_data - kPadding,
                          iocb.response.size()}),
                iocb.response.begin());
    if (iocb.block[0] == kPassthruRequest) response_length -= std::min(response_length, kPadding);
    return ISCSI_OK;
}

}  // namespace iscsi
