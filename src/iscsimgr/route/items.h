// Items: the pieces of an adapter's flash and memory that have no request of their own (PASSTHRU_...).
#pragma once
#include "iscsimgr/items.h"
#include "iscsimgr/route/route.h"
#include "iscsimgr/route/settle.h"

namespace iscsi {

constexpr u32 kItemOffsets = 0x00FFFFFF;

// Options of a write to flash.
constexpr u32 kOpensWrite = 1, kCommitsWrite = 2, kWholeWrite = kOpensWrite | kCommitsWrite;

// At most kLargestItem bytes. What `index` counts depends on the item; a failed read leaves `data` as it was.
// Whoever reads flash waits for the writers of all libraries.
Status read_item(const Slot& port, u32 item, base::MutableBytes data, u32 index = 0, u32 options = 0);
Status write_item(const Slot& port, u32 item, base::Bytes data, u32 index = 0, u32 options = 0);

// The same two, for who replaces content: flash is not written otherwise.
Place item_place(const Slot& port, u32 item, u32 index, u32 options);
Status set_item(const Slot& port, u32 item, base::Bytes data, u32 index,
                u32 options);  // as a host asks for it

// An item, or an entry point that fills the same record.
template <typename Record>
Status read_record(const Slot& port, u32 item, tdr::Wrapper<u32(u32, void*)> entry, Record& record) {
    return by_route(
        port, [&] { return read_item(port, item, room_of(record)); }, [&] { return entry(port, &record); });
}

// The record as it is, for those who set its area type or its whole item word.
Status fetch_passthru(const Slot& port, DataPassthruRecord& record);
Status send_passthru(const Slot& port, u32 area_type, u32 item_word, u32 options, base::Bytes data);

// Longer data move in chunks.
enum class Commit {
    Never,    // a read
    AtEnd,    // the first chunk opens the write and the last commits it; one chunk alone only opens
    Sectors,  // each 64 KB on their own
};
struct Chunk {
    u32 number, offset, length;
    u32 options;
    bool last;
};
// Ends at the first failure.
Status in_chunks(u32 length, Commit commit, const std::function<Status(const Chunk&)>& transfer);

// Any length of an item whose index counts bytes.
Status read_long_item(const Slot& port, u32 item, u32 start, base::MutableBytes data);

struct Iocb {
    base::Bytes block;  // 64 bytes
    u32 word0, word1;
    base::Bytes command;
    base::MutableBytes response;
};
Status send_iocb(const Slot& port, const Iocb& iocb, u32& response_length);

}  // namespace iscsi
