// Load-balance types of targets: in the running driver, or as items of its option text, which belong to no
// adapter. Each item has a key of its own among those of its type:
//
//   scsi-lbtype-2-key0-tgtname=2000c4e51a010000
#include "core/driver/balance.h"

#include <algorithm>
#include <bitset>
#include <cstdio>
#include <optional>

#include "base/text.h"
#include "core/driver/failover.h"

namespace {

// Keys run from 0 to 255 within each type.
constexpr std::size_t kKeys = 256;

struct Item {
    u32 type;
    // Empty when the text names no key, or when the type has none left.
    std::optional<u32> key;
    base::Wwn node;
};

// Reads the digits that follow the mark, up to the next other character: "-key" in
// "scsi-lbtype-2-key0-tgtname=" gives 0. Nothing comes back when the mark is missing or the number
// needs more than 32 bits.
std::optional<u32> number_behind(std::string_view item, std::string_view mark) {
    const std::size_t at = item.find(mark);
    if (at == item.npos) return std::nullopt;
    item.remove_prefix(at + mark.size());
    const auto number = base::parse_number(item.substr(0, item.find_first_not_of("0123456789")));
    if (!number || *number > UINT32_MAX) return std::nullopt;
    return static_cast<u32>(*number);
}

// An item needs a type, an equals sign and a name in the 16 characters behind it. A missing key is
// let through, since cvfoapi_get_lbtype does not use it; cvfoapi_set_lbtype refuses such an item.
std::optional<Item> read_item(std::string_view text) {
    constexpr std::size_t kNameDigits = 16;
    const std::size_t value = text.find('=');
    const auto type = number_behind(text, "scsi-lbtype-");
    if (value == text.npos || !type) return std::nullopt;
    const auto node = base::parse_name<base::Wwn>(text.substr(value + 1, kNameDigits));
    if (!node) return std::nullopt;
    return Item{*type, number_behind(text, "-key"), *node};
}

std::string text_of(const Item& item) {
    return base::format("scsi-lbtype-%u-key%u-tgtname=%s", item.type, *item.key,
                        base::lower(base::hex_pairs(item.node.bytes, "")).c_str());
}

// Gives the lowest key that no item of this type uses: with 0 and 2 taken it is 1. Each item must
// have its key by now, as it is read without a test.
std::optional<u32> cvfoapi_get_lbtype_key(const std::vector<Item>& items, u32 type) {
    std::bitset<kKeys> used;
    for (const Item& item : items)
        if (item.type == type && *item.key < kKeys) used.set(*item.key);
    for (u32 key = 0; key < kKeys; ++key)
        if (!used[key]) return key;
    std::printf("cvfoapi_get_lbtype_key: Exceeded max lb entries\n");
    return std::nullopt;
}

// False when the type has no key left.
bool set_type(std::vector<Item>& items, const base::Wwn& node, u32 type) {
    const auto own = std::ranges::find(items, node, &Item::node);
    if (type == 0 && own != items.end()) items.erase(own);
    // Type 0 must be tested first: after the erase above, own no longer points to an item.
    if (type == 0 || (own != items.end() && own->type == type)) return true;
    // An item that changes its type gets a new key, because its old one was unique only among
    // items of the old type.
    const Item item = {type, cvfoapi_get_lbtype_key(items, type), node};
    if (!item.key) return false;
    (own == items.end() ? items.emplace_back() : *own) = item;
    return true;
}

}  // namespace

u32 cvfoapi_get_lbtype(const BalanceItems& texts, FOTGTLBDATALIST& list) {
    // Too many items are refused before the list is touched. A damaged item further on leaves the
    // list partly filled.
    if (texts.size() > std::size(list.Entry)) return SDM_FILE_ERROR;
    list.EntryCount = 0;
    for (const std::string& text : texts) {
        const auto item = read_item(text);
        if (!item) return SDM_FILE_ERROR;
        FOTGTLBENTRY& entry = list.Entry[list.EntryCount++] = {};
        item->node.store(entry.NodeName);
        entry.LBPolicy = item->type;
    }
    return SDM_OK;
}

u32 cvfoapi_set_lbtype(BalanceItems& texts, const FOTGTLBDATALIST& list) {
    if (list.EntryCount > std::size(list.Entry)) return SDM_INVALID_PARAMETER;
    // The changes are made on this copy, and texts is replaced only when all have succeeded.
    std::vector<Item> items;
    for (const std::string& text : texts) {
        const auto item = read_item(text);
        if (!item || !item->key) return SDM_FILE_ERROR;
        items.push_back(*item);
    }
    // Entries apply in order, so the last one for a target decides.
    for (const FOTGTLBENTRY& entry : std::span(list.Entry, list.EntryCount))
        if (!set_type(items, base::Wwn(entry.NodeName), entry.LBPolicy)) return SDM_FILE_ERROR;
    texts.clear();
    std::ranges::transform(items, std::back_inserter(texts), text_of);
    return SDM_OK;
}
