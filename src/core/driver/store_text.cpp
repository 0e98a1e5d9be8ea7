/*
 * Turns the driver's option text into tables of targets per adapter and back, and renumbers the
 * paths in those tables. Reading cuts the text into items and keeps a state for each adapter
 * number, so the items of several adapters may be mixed. An item that cannot be read throws
 * Damaged, which gives up its adapter but not the others; the items of such an adapter are kept
 * word for word and written out again. Reader and writer rely on one order: the adapter's name,
 * then its targets, each closed by its control item.
 */
#include "core/driver/store_text.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/outside/sdm.h"
#include "base/text.h"
#include "core/board/failover_tables.h"

namespace {
constexpr std::size_t kGroup = 256;  // LUNs of one bitmap
constexpr std::size_t kMostTargets = 256;
// The written end of an item, a backslash and a semicolon, is two separators. The empty item
// between them names no adapter and is passed over.
constexpr std::string_view kSeparators = " \\;\t";

struct Damaged {};  // an item that cannot be read

// A number up to the first character that is none of its digits; longer ones keep their low bits.
u32 number_at(std::string_view text, u32 radix) {
    // Text that does not begin with a digit gives 0, so callers cannot tell a missing number from
    // a real 0.
    u32 value = 0;
    for (char c : text) {
        int next = base::hex_digit(c);
        if (next < 0 || next >= static_cast<int>(radix)) break;
        value = value * radix + static_cast<u32>(next);
    }
    return value;
}

std::string_view after(std::string_view text, std::string_view mark) {
    std::size_t at = text.find(mark);
    if (at == text.npos) throw Damaged();
    return text.substr(at + mark.size());
}

template <std::size_t N>
std::array<u8, N> bytes_at(std::string_view value) {
    // Too short a value is damaged; of a longer one the surplus is ignored.
    if (value.size() < 2 * N) throw Damaged();
    std::array<u8, N> bytes;
    for (std::size_t i = 0; i < N; ++i) bytes[i] = static_cast<u8>(number_at(value.substr(2 * i, 2), 16));
    return bytes;
}

// Bitmaps begin with the highest LUN of their group.
template <typename Apply>
void read_bitmap(std::string_view value, std::size_t base, StoredTarget& target, Apply apply) {
    if (base + kGroup > target.luns.size()) throw Damaged();
    std::array<u8, kGroup / 8> bits = bytes_at<kGroup / 8>(value);
    // The first bit is LUN base + 255, the last is LUN base: with base 0, a value ending in 05
    // sets LUNs 0 and 2. Cleared bits reach apply() too.
    for (std::size_t i = 0; i < kGroup; ++i)
        apply(target.luns[base + kGroup - 1 - i], (bits[i / 8] >> (7 - i % 8) & 1) != 0);
}

// Decimal LUN numbers, each followed by a comma; only older drivers wrote them.
template <typename Apply>
void read_list(std::string_view value, StoredTarget& target, Apply apply) {
    while (!value.empty() && base::is_digit(value[0])) {
        u32 lun = number_at(value, 10);
        if (lun < target.luns.size()) apply(target.luns[lun], true);
        // Drops the number and the character behind it: "3,17," becomes "17,", then nothing. The
        // minimum keeps a last number without a comma from running past the end.
        value.remove_prefix(std::min(value.find_first_not_of("0123456789"), value.size() - 1) + 1);
    }
}

// Works both ways: a cleared bit takes away the preference that a new target may have from
// new_luns.
void set_preferred(u8& lun, bool set) {
    lun = static_cast<u8>(set ? lun | kLunPreferred : lun & ~kLunPreferred);
}
// The bit means the opposite of the flag. A cleared bit leaves the byte as it is and does not
// enable the LUN.
void set_disabled(u8& lun, bool set) { lun = static_cast<u8>(set ? lun & ~kLunEnabled : lun); }

// One property of a target. True when it was the last one.
bool read_item(std::string_view item, StoredTarget& target) {
    target.target = static_cast<u8>(number_at(after(item, "-tgt-"), 10));
    target.path = static_cast<u8>(number_at(after(item, "-di-"), 10));
    std::string_view key = item.substr(0, item.find('='));
    auto has = [key](std::string_view name) { return key.find(name) != key.npos; };
    auto value = [item] { return after(item, "="); };

    // "-lun_preferred-512=", "-lun_disabled-512=": bitmap of a later group; without a number, a list.
    auto read_group = [&](std::string_view name, auto apply) {
        if (!has(name)) return false;
        std::string_view group = after(key, name);
        // "-lun_preferred-512" leaves "-512", so base is 512 and the bitmap covers LUNs 512 to
        // 767. Base 0 counts as damaged here, since the first group has keys of its own.
        u32 base = group.empty() ? 0 : number_at(group.substr(1), 10);
        if (!group.empty() && base == 0) throw Damaged();
        group.empty() ? read_list(value(), target, apply) : read_bitmap(value(), base, target, apply);
        return true;
    };

    if (has("-node")) {
        target.node.bytes = bytes_at<8>(value());
    } else if (has("-port")) {
        target.port.bytes = bytes_at<8>(value());
    } else if (has("-pid")) {
        target.id.bytes = bytes_at<3>(value());
    } else if (has("-preferred")) {
        read_bitmap(value(), 0, target, set_preferred);
    } else if (has("-lun-disabled")) {
        read_bitmap(value(), 0, target, set_disabled);
    } else if (has("-control")) {
        // The control item closes the target; true makes the caller begin a new one with the next
        // target item.
        target.control = static_cast<u8>(number_at(value(), 16));
        return true;
    } else {
        // The first call that knows the key ends the chain. Unknown keys are passed over without
        // an error.
        read_group("-lun_preferred", set_preferred) || read_group("-lun_disabled", set_disabled);
    }
    return false;
}

template <std::size_t N>
std::string digits(const std::array<u8, N>& bytes) {
    return base::lower(base::hex_pairs(bytes, ""));
}

// The bitmap of the LUNs whose byte, masked, has the wanted value; empty when there is none.
std::string bitmap(const StoredTarget& target, std::size_t base, u8 mask, u8 wanted) {
    // Same bit order as in read_bitmap(): LUN 0 alone in the first group gives 62 zeros and then
    // 01.
    std::array<u8, kGroup / 8> bits{};
    for (std::size_t i = 0; i < kGroup; ++i)
        if ((target.luns[base + kGroup - 1 - i] & mask) == wanted)
            bits[i / 8] = static_cast<u8>(bits[i / 8] | 0x80 >> i % 8);
    bool any = std::any_of(bits.begin(), bits.end(), [](u8 byte) { return byte != 0; });
    return any ? digits(bits) : std::string();
}

void write_target(std::string& text, std::size_t adapter, const StoredTarget& target, PreferredPaths paths) {
    std::string prefix = base::format("scsi-cva%zu-tgt-%d-di-%d-", adapter, target.target, target.path);
    auto item = [&](const std::string& key, const std::string& value) {
        text += prefix + key + "=" + value + "\\;";
    };
    item("node", digits(target.node.bytes));
    item("port", digits(target.port.bytes));
    if (!target.id.empty()) item("pid", digits(target.id.bytes));
    if (paths.stored && !(target.control & kNotConfigured)) {
        for (std::size_t base = 0; base < target.luns.size(); base += kGroup) {
            std::string value = bitmap(target, base, kLunPreferred, kLunPreferred);
            if (value.empty() && !paths.by_default) continue;
            // Without this item the reader would take all 256 LUNs as preferred, so "none
            // preferred" must be spelled out as 64 zeros.
            if (value.empty()) value.assign(kGroup / 4, '0');
            item(base == 0 ? "preferred" : "lun_preferred-" + std::to_string(base), value);
        }
    }
    for (std::size_t base = 0; base < target.luns.size(); base += kGroup) {
        // Enabled LUNs need no item, because new_luns has kLunEnabled in either mode.
        std::string value = bitmap(target, base, kLunEnabled, 0);
        if (!value.empty())  // the first group is spelled with a hyphen
            item(base == 0 ? "lun-disabled" : "lun_disabled-" + std::to_string(base), value);
    }
    // Must stay last and be written even when it is 0: the reader takes everything up to it as one
    // target.
    item("control", base::format("%02x", target.control));
}
}  // namespace

// The pointer leads into the vector and may dangle once targets are added or removed.
StoredTarget* HbaListEntry::find(const base::Wwn& port) {
    auto found = std::find_if(targets.begin(), targets.end(),
                              [&](const StoredTarget& target) { return target.port == port; });
    return found == targets.end() ? nullptr : &*found;
}

// An adapter whose name was read before the damage is found as well, so callers have to ask
// is_damaged().
HbaListEntry* DriverPersistentConfigText::find(const base::Wwn& adapter) {
    auto found = std::ranges::find(adapters, adapter, &HbaListEntry::name);
    return found == adapters.end() ? nullptr : &*found;
}
HbaListEntry* DriverPersistentConfigText::free_place() {
    auto found = std::ranges::find_if(adapters, &HbaListEntry::is_free);
    return found == adapters.end() ? nullptr : &*found;
}

// Adds to the store without clearing it first, so it should come in empty.
u32 cvapi_get_data_from_line(std::string_view text, PreferredPaths paths, DriverPersistentConfigText& store) {
    constexpr std::string_view kOldKey = "cv2xopts=";
    std::string_view start = text.substr(0, text.find("scsi-"));  // a damaged item may hold anything
    if (std::size_t key = start.find(kOldKey); key != start.npos) start.remove_prefix(key + kOldKey.size());
    if (!start.empty() && base::is_digit(start[0])) return SDM_INVALID_STORE;

    store.new_luns = paths.by_default ? kLunEnabled | kLunPreferred : kLunEnabled;
    // Given_up is final: later items of that adapter are still collected, but no longer read.
    enum class Reading { NotBegun, TargetBegins, Target, Given_up };
    std::array<Reading, 32> reading{};
    std::array<std::string, 32> as_they_came;
    while (!text.empty()) {
        std::size_t end = std::min(text.find_first_of(kSeparators), text.size());
        std::string_view item = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));

        // Whatever stands before the mark in the same item, such as "cv2xopts=", is dropped.
        std::size_t at = item.find("scsi-cva");
        if (std::size_t balance = item.find("scsi-lbtype-"); balance < at)
            store.load_balance.emplace_back(base::trim_end(item.substr(balance)));
        if (at == item.npos) continue;
        const std::string_view whole = base::trim_end(item.substr(at));
        item.remove_prefix(at + 8);
        u32 number = number_at(item, 10);
        item.remove_prefix(std::min(item.find('-'), item.size()));
        if (number >= reading.size()) continue;
        // Has to come before the reading, so that the damaged item itself and all that follow it
        // are among the collected ones.
        as_they_came[number].append(whole) += "\\;";
        HbaListEntry& adapter = store.adapters[number];
        Reading& state = reading[number];
        try {
            if (state == Reading::NotBegun && item.starts_with("-adapter-port")) {
                adapter.name.bytes = bytes_at<8>(after(item, "="));
                state = Reading::TargetBegins;
            } else if (state == Reading::NotBegun && item.starts_with("-tgt-")) {
                adapter.nameless.append(whole) += "\\;";
            } else if (state == Reading::TargetBegins || state == Reading::Target) {
                if (!item.starts_with("-tgt-") || item.find("-di") == item.npos) continue;
                if (state == Reading::TargetBegins) {
                    // The state stays at TargetBegins, so all items of further targets are skipped
                    // too.
                    if (adapter.targets.size() == kMostTargets) continue;
                    adapter.targets.emplace_back().luns.fill(store.new_luns);
                }
                // The ids in the items do not separate targets; only the control item does.
                state = read_item(item, adapter.targets.back()) ? Reading::TargetBegins : Reading::Target;
            }
        } catch (const Damaged&) {
            state = Reading::Given_up;
        }
    }
    u32 status = SDM_OK;
    for (std::size_t i = 0; i < reading.size(); ++i) {
        if (reading[i] != Reading::Given_up) continue;
        store.adapters[i].damaged = std::move(as_they_came[i]);
        store.adapters[i].nameless.clear();  // among them
        status = SDM_FILE_ERROR;
    }
    return status;
}

std::string cvapi_set_data_to_line(const DriverPersistentConfigText& store, PreferredPaths paths) {
    std::string text;
    for (std::size_t i = 0; i < store.adapters.size(); ++i) {
        const HbaListEntry& adapter = store.adapters[i];
        // Comes before the adapter's name, so that the next reading again finds these items
        // nameless.
        text += adapter.nameless;
        if (adapter.name.empty() || adapter.is_damaged()) continue;
        text += base::format("scsi-cva%zu-adapter-port=%s\\;", i, digits(adapter.name.bytes).c_str());
        for (const StoredTarget& target : adapter.targets)
            if (!target.port.empty()) write_target(text, i, target, paths);
    }
    for (const std::string& item : store.load_balance) text += item + "\\;";
    // Older drivers read no further than to a damaged item.
    for (const HbaListEntry& adapter : store.adapters) text += adapter.damaged;
    return text;
}

// Adapters see the same target on several paths, which the driver tells apart by their numbers: 0, 1, 2 ...
// Paths that are not numbered so get numbers in the order of the adapters. Two paths with control 0 take
// none.
void cvapi_validate_portsummary_data(DriverPersistentConfigText& store) {
    std::vector<std::vector<StoredTarget*>> targets;
    std::map<base::Wwn, std::size_t> by_node, by_port;  // of the first path
    for (HbaListEntry& adapter : store.adapters) {
        for (StoredTarget& path : adapter.targets) {
            if (path.port.empty()) continue;
            // The path being looked up decides by its own flag which name counts. Both maps hold
            // the names of first paths only.
            bool many = path.control & kPathsByPortName;
            auto known = many ? by_port.find(path.port) : by_node.find(path.node);
            if (known != (many ? by_port : by_node).end()) {
                targets[known->second].push_back(&path);
                continue;
            }
            // emplace() keeps an entry that is already there, so a node name still leads to the
            // first target that had it.
            by_node.emplace(path.node, targets.size());
            by_port.emplace(path.port, targets.size());
            targets.push_back({&path});
        }
    }
    for (std::vector<StoredTarget*>& paths : targets) {
        std::set<u8> numbers;
        for (StoredTarget* path : paths) numbers.insert(path->path);
        // More than one such path sets the number of every path to this target to 0, also of those
        // with another control.
        auto uncontrolled = std::count_if(paths.begin(), paths.end(),
                                          [](const StoredTarget* path) { return path->control == 0; });
        // Distinct numbers with the highest one below the count are a complete set: 1, 0 is kept,
        // while 0, 0 and 0, 2 both become 0, 1.
        bool numbered = numbers.size() == paths.size() && *numbers.rbegin() == paths.size() - 1;
        for (std::size_t i = 0; i < paths.size(); ++i)
            if (uncontrolled > 1)
                paths[i]->path = 0;
            else if (!numbered)
                paths[i]->path = static_cast<u8>(i);
    }
}
