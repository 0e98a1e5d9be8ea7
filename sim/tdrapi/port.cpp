// The low-level library's calls about a port itself: what it is, its settings, its flash, its reports.
#include "sim/machine/iscsi/entries.h"
#include "sim/machine/iscsi/identity.h"
#include "sim/machine/iscsi/nvram.h"
#include "sim/machine/iscsi/reports.h"
#include "sim/tdrapi/door.h"

using namespace tdr;

namespace {
// Reads and writes a port's settings, flash and reports. Records of a fixed size mostly go through
// request, while item reads a flash item by its word, whose top byte is the type and whose low
// three bytes are an offset. Raw reads first pass word_of_read, which turns bare addresses into
// words of a flash type for read_item. The bodies run inside on_port, so they need an open handle
// and answer in the driver's codes.
u32 item(const char* name, u32 handle, u32 word, void* record, u32 size) {
    return on_port({name, {}, {}, size}, handle,
                   [&](Port& port) { return read_item(port, word, 0, bytes_at(record, size)); });
}

// Besides item words, a read takes flash addresses: bare ones, and on the first generation those of the
// primary firmware under that item's type.
u32 word_of_read(const Port& port, u32 word) {
    constexpr u32 kPrimaryFirmware = 0x07000000, kWholeFlash = 0x8C000000, kRawFlash = 0x8E000000,
                  kOffsets = 0xFFFFFF;
    const u32 type = word & ~kOffsets, offset = word & kOffsets;
    // On a converged port a bare address means raw flash: 0x001234 becomes 0x8E001234. Words with
    // a type pass unchanged.
    if (port.converged()) return type == 0 ? kRawFlash + offset : word;
    // On the first generation type 0 is also a real item, so only offsets at or past its size are
    // addresses: if it holds 0x100 bytes, 0x200 becomes 0x8C000200 and 0x80 stays. Type 7 counts
    // as an address from that item's own place in flash onward.
    const bool is_address = type == 0 ? offset >= item_place(port, 0)->size
                                      : type == kPrimaryFirmware && offset >= item_place(port, 0x07)->offset;
    return is_address ? kWholeFlash + offset : word;
}
}  // namespace

u32 TDRGetISCSIHBANode(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_NODE, record,
                   sizeof(DriverNodeRecord));
}
u32 TDRGetISCSIHBAPortal(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_PORTAL, record,
                   sizeof(DriverHBAPortalData));
}
u32 TDRGetDriverInfo(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_DRIVER, record, sizeof(DriverInfoRecord));
}
u32 TDRGetChipInfo(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_CHIP, record, sizeof(DriverChipRecord));
}
u32 TDRGetFWDetailInfo(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_GET_FW_DETAIL_INFO, 0, record, sizeof(INT_FW_DETAIL_INFO));
}
u32 TDRGetFWSysInfo(u32 handle, void* record) {
    return item(__func__, handle, 0x02000000, record, sizeof(FirmwareSystemInfo));
}

u32 TDRHBAGetSysInfo(u32 handle, void* record) {
    return on_port({__func__}, handle, [&](Port& port) {
        return Exchange{.out = bytes_at(record, sizeof(BoardRecord))}.give_record(board_record(port));
    });
}

u32 TDRGetFWState(u32 handle, void* record) {
    return on_port({__func__}, handle, [&](Port& port) {
        // The parts keep their bit positions: a link word of 0x0112 is told as 0x02, 0x10 and
        // 0x0100.
        const u32 link = link_word(port);
        *static_cast<TDR_FW_STATE_PROPS*>(record) = {state_word(port), link & 0x0E, link & 0x10,
                                                     link & 0x7F00,    0,           {}};
        return EXT_STATUS_OK;
    });
}

u32 TDRGetRamInitFW(u32 handle, void* record) { return item(__func__, handle, 0x14000000, record, 768); }
u32 TDRGetACB(u32 handle, u32, void* record) {
    return request(__func__, handle, EXT_CC_GET_DATA, EXT_SC_GET_ACB, record, 768);
}
u32 TDRSetACB(u32 handle, u32, void* record) {
    return request(__func__, handle, EXT_CC_SET_DATA, EXT_SC_SET_ACB, record, 768);
}
// The null record goes with size 0, so the exchange gets empty views both ways.
u32 TDRDisableACB(u32 handle, u32) { return request(__func__, handle, EXT_CC_DISABLE_ACB, 0, nullptr, 0); }
u32 TDRHBAReset(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_HBA_RESET, 0, record, 8);
}
u32 TDRRestoreFactorDefaults(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_RESTORE_DEFAULTS, 0, record, 32);
}

u32 TDRGetRawFlashData(u32 handle, u32 options, u32 word, u32 length, u32* returned, void* data) {
    return on_port({__func__, {}, sim::hex(word >> 24), length, options}, handle, [&](Port& port) -> u32 {
        // Refused before *returned is set, so the caller's count keeps its old value.
        if (length > kLargestItem) return EXT_STATUS_INVALID_PARAM;
        *returned = static_cast<u32>(port.session.let_through(length));
        // After let_through *returned may be below length, and just that much is read; it stays
        // set even if read_item fails.
        return read_item(port, word_of_read(port, word), options, bytes_at(data, *returned));
    });
}

u32 TDRSetRawFlashData(u32 handle, u32 options, u32 word, u32 length, const void* data) {
    return on_port({__func__, {}, sim::hex(word >> 24), length, options}, handle, [&](Port& port) -> u32 {
        if (length > kLargestItem) return EXT_STATUS_INVALID_PARAM;
        // A first-generation port gets the word as it came: the address forms that its reads
        // accept are not translated for a write. Nor does let_through shorten a write here.
        return write_item(port, port.converged() ? word_of_read(port, word) : word, options,
                          {static_cast<const u8*>(data), length});
    });
}

u32 TDRGet7xxxNVRamData(u32 handle, u32, u32 offset, u32 length, u32* returned, void* data) {
    return on_port({__func__, {}, sim::hex(offset), length}, handle, [&](Port& port) -> u32 {
        if (port.converged()) return EXT_STATUS_UNSUPPORTED;
        const std::vector<u8> image = card_nvram(port);
        // The range is checked against the card's image after let_through, so a shortened read is
        // judged by what is left of it.
        const auto part = base::part(image, offset, port.session.let_through(length));
        if (!part) return EXT_STATUS_INVALID_PARAM;
        *returned = static_cast<u32>(part->size());
        return Exchange{.out = bytes_at(data, length)}.give(*part);
    });
}

u32 TDRSet7xxxNVRamData(u32 handle, u32, u32 offset, u32 length, const void* data) {
    return on_port({__func__, {}, sim::hex(offset), length}, handle, [&](Port& port) -> u32 {
        if (port.converged()) return EXT_STATUS_UNSUPPORTED;
        // The image is taken whole, changed in place and kept whole, so the bytes around the range
        // survive.
        std::vector<u8> image = card_nvram(port);
        base::store_bytes(image, offset, {static_cast<const u8*>(data), port.session.let_through(length)});
        keep_card_nvram(port, image);
        return EXT_STATUS_OK;
    });
}

u32 TDRGetRamDDB(u32 handle, u32 index, void* record) {
    // The index goes into the request as its item, in hex, so a fault's region can pick out one
    // entry.
    return on_port({__func__, {}, sim::hex(index)}, handle, [&](Port& port) {
        *static_cast<RamDdbRecord*>(record) = ram_entry(port, index);
        return EXT_STATUS_OK;
    });
}
u32 TDRGetISCSIHBADiscPortal(u32 handle, u32 index, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_DISC_ISCSI_PORTAL, record,
                   sizeof(DriverDiscPortalRecord), index);
}
u32 TDRGetISCSIDiscNode(u32 handle, u32 index, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_DISC_ISCSI_NODE, record,
                   sizeof(DriverDiscNodeRecord), index);
}

u32 TDRGetCoreDump(u32 handle, void* record) {
    // The record's first word is input: 0 asks for the header, 0x1000 for 0x1000 bytes plus a
    // block's overhead, and the buffer must have room for that. It is read before on_port, so even
    // a call with an unknown handle needs four readable bytes.
    const u32 block = base::load_le32(bytes_at(record, 4), 0);
    return request(__func__, handle, INT_CC_GET_DATA, INT_SC_GET_CORE_DUMP, record,
                   block ? block + MiniDumpBlock::kOverhead : u32{sizeof(MiniDumpHeader)});
}
u32 TDRGetMiniDumpConfig(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_GET_DATA, INT_SC_GET_MINI_DUMP_CONFIG, record, 16);
}
u32 TDRSetMiniDumpConfig(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_SET_MINI_DUMP_CONFIG, 0, record, 16);
}
u32 TDRCmdMiniDump(u32 handle, void*) {
    return on_port({__func__}, handle,
                   [](Port&) { return EXT_STATUS_OK; });  // it holds its dump already, or none
}

u32 TDRGetConnErrorTable(u32 handle, u32 size, u32* count, void* buffer) {
    return on_port({__func__, {}, {}, size}, handle, [&](Port& port) {
        *count = connection_errors(port).written;
        // *count is already set, and stays so if this read fails.
        return read_item(port, 0x88000000, 0, bytes_at(buffer, size));
    });
}
u32 TDRGetARPTable(u32 handle, u32 start, u32 size, void* table) {
    // The start is an offset within the item, so 0x20 gives 0x89000020; from 0x1000000 up it would
    // change the type byte.
    return item(__func__, handle, 0x89000000 + start, table, size);
}

u32 TDRRegisterAEN(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_REG_AEN, 0, record, 16);
}
u32 TDRGetAEN(u32 handle, u32 size, void* buffer, u32* returned) {
    return on_port({__func__, {}, {}, size}, handle, [&](Port& port) {
        Exchange exchange = {.out = bytes_at(buffer, size)};
        // How much was given is passed on whatever this status is.
        const u32 status = tell_events(port, exchange);
        *returned = exchange.returned;
        return status;
    });
}
