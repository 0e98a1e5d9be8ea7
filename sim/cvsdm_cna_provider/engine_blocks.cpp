// The logs, counters and panic record of the bridge engine. Every counter has a value of its own.
#include "base/text.h"
#include "sim/cvsdm_cna_provider/engine.h"

namespace sdm {
namespace {

using Block = std::vector<u8>;

constexpr const char* kLogNames[] = {
    "Debug",          "Learn",          "FC ACL Ingress", "FC ACL Egress", "Eth ACL Ingress",
    "Eth ACL Egress", "Mgmt Msgs Sent", "Mgmt Msgs Recd", "Link Events",   "DCX"};
constexpr u16 kEntries = 6, kEntrySize = 48;
constexpr u32 kWrappedLog = 8, kEmptyLog = 1;

u32 logs_of(const sim::Record& engine) {
    return static_cast<u32>(std::min<u64>(engine.number("logs"), std::size(kLogNames)));
}

Block log_table(u32 logs) {
    Block table(4 + 28 * logs);
    base::store_le16(table, 0, static_cast<u16>(logs));
    for (u16 id = 0; id < logs; id++) {
        const u64 row = 4 + 28u * id;
        base::store_le16(table, row, id);
        base::store_le16(table, row + 2, kEntries);
        base::store_le16(table, row + 4, kEntrySize);
        base::store_text(table, row + 8, base::format("%-15s", kLogNames[id]));
    }
    return table;
}

// Writes so many events into a ring behind `at`, and answers where the oldest stands.
u16 fill_ring(Block& block, u64 at, const char* name, int events) {
    for (int event = 0; event < events; event++)
        base::store_text(block, at + static_cast<u64>(event % kEntries) * kEntrySize,
                         base::format("%s: event %d\n", name, event + 1));
    return static_cast<u16>(events > kEntries ? events % kEntries : 0);
}

Block log(u32 id) {
    Block block(4 + kEntries * kEntrySize);
    base::store_le16(block, 0,
                     fill_ring(block, 4, kLogNames[id],
                               id == kWrappedLog ? 8
                               : id == kEmptyLog ? 0
                                                 : 3));
    return block;
}

Block counters(std::size_t count, u64 first, u64 readings = 0) {
    Block block(count * 8);
    for (std::size_t i = 0; i < count; i++)
        base::store_le64(block, i * 8, first + i + readings * 100 * (i + 1));
    return block;
}

Block panic_record(u32 type) {
    Block block(168 + kEntries * kEntrySize);
    if (type == 0) return block;
    constexpr u32 kAddressError = 4 << 2;
    const u32 head[] = {1, type, 0x80001F40, kAddressError, 0x1000FF03};
    for (u64 i = 0; i < 5 + 32; i++)
        base::store_le32(block, i * 4, i < 5 ? head[i] : static_cast<u32>(i - 5) * 0x101);
    base::store_le32(block, 152, kEntries);
    base::store_le32(block, 156, kEntrySize);
    base::store_le32(block, 160, fill_ring(block, 168, "Panic", 7));
    const Block snapshot = counters(5592 / 8, 700'000);
    block.insert(block.end(), snapshot.begin(), snapshot.end());
    return block;
}

}  // namespace

std::optional<std::vector<u8>> engine_block(const sim::Record& engine, u32 type, u32 context) {
    const u64 first = type * 100'000ull + context * 1000ull;
    if (type == kVestraLogTable) return log_table(logs_of(engine));
    if (type == kVestraLog && context < logs_of(engine)) return log(context);
    if (type == kVestraPortCounters && context < 6) return counters(context < 4 ? 51 : 24, first);
    if (type == kVestraLifCounters && (context < 4 || context == 6)) return counters(8, first);
    if (type == kVestraAsicCounters) return counters(191, first);
    if (type == kVestraPanicLog) return panic_record(static_cast<u32>(engine.number("panic")));
    return std::nullopt;
}

std::vector<u8> ethernet_counters(u64 readings) { return counters(51, 300'000, readings); }

}  // namespace sdm
