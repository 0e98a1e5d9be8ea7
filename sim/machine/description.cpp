#include "sim/machine/description.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "base/text.h"

namespace sim {

struct Key {
    std::string_view name, stock;
};
struct Kind {
    std::string_view name;
    std::vector<Key> keys;

    // The keys separated by semicolons, some with a stock value.
    Kind(std::string_view kind, std::string_view text) : name(kind) {
        while (!text.empty()) {
            std::string_view key = text.substr(0, text.find(';'));
            std::size_t equals = std::min(key.find('='), key.size());
            keys.push_back({base::trim(key.substr(0, equals)),
                            base::trim(key.substr(std::min(equals + 1, key.size())))});
            text.remove_prefix(std::min(key.size() + 1, text.size()));
        }
    }
};

namespace {
const std::vector<Kind> kKinds = {
    {"host",
     "name; sysname = Linux; release; machine = x86_64; uid; distribution; scale = 1000; start; logregs;"
     "sdm_version = V6.04 Build26; fo_flags = 0x40; tdr_mask = 1; tdr_features = 0xFFFFF"},
    {"card",
     "family; model; serial; description; subvendor; subdevice; revision; domain; bus; slot;"
     "firmware; bios; efi; fcode; multiboot; mpi; xtb; nicfirmware; noreset_status; caps; activate;"
     "romlock; romowner; pcielock; romstatus = 0x08; romwp; lanes = 8"},
    {"fcport",
     "card; port; function; device; chiprev; wwnn; wwpn; portid; interface = 1; model; manufacturer;"
     "osname; hostno; driver; firmware; optrom; bi_fw; bi_efi; bi_fcode; bi_mpi; bi_xtb; mpi; xtb;"
     "state = 1; mode = 1; type; speed; link1; link2 = 3; link3; link6; open;"
     "beacon = off; sfp = CORVAN; temp = 41.5; serdes; trace; dump = none; dumpfile; bbcr; bbcr_byte; lost;"
     "phy = none; phy_errors;"
     "aen; aen_supported; counters; step; rate; since; loopback = ok;"
     " failover = 1; module; targets_per_bus = 4096; luns_per_target"},
    {"vport", "on; id; wwnn; wwpn; fabric; counters; step; rate; since"},
    {"vsan", "on; id"},
    {"target",
     "on; wwnn; wwpn; portid; bus; id; loopid = 0xFFFF; state = 1; type; lists = disc,7,8,16; flags; speed;"
     "vendor; product; rev; serial; scsitype; counters; step; echo = ok; places; speeds"},
    {"lun", "of; number; type; blocks; blocksize; id83; serial80; osname; ready; udev"},
    {"fabric", "busy; path"},
    {"element", "wwn; type; domain; id; name; mgmt"},
    {"elport", "of; wwn; number; module = 8; transmitter = 3; type = 0x81; state; attached"},
    {"nsentry", "wwpn; wwnn; portid; features; types"},
    {"switch",
     "address; accounts; wwn; model; serial; mac; active; pending; beacon; hotreset; postreset; reset_polls;"
     "numbers; symbol; config; network; staged; merge; links"},
    {"nic",
     "card; ifname; driver; function; port; device; mac; permanent_mac; driver_version; firmware;"
     "link; speed; duplex; mtu; ip; mask; wol; version; mgmtcap; dcbx; dump; stats; selftest;"
     "beacon = off"},
    {"iscsi",
     "card; node; instance; port; function; device; boardtext; boardid; mac; ip; mask; gateway; name;"
     "entries; hostno; osname; state; link; dhcp; acb = 1; isns; isns_server; uptime; dump; counters; dcbx;"
     "aen; errors; arp; neighbours; beacon = off"},
    {"portal", "address; port; tag; targets; user; secret; pieces; temper"},
    {"itarget",
     "name; user; secret; vendor = SIMSTOR; product = ARRAY; rev = 1.0; serial; scsitype; echo; isns"},
    {"engine", "card; version; golden; logs = 10; panic; replylen = 168"},
    {"fault", "call; on; region; nth = 1; times = 1; status; errno; short; after; kill"},
};

template <typename Rows>
auto row_named(const Rows& rows, std::string_view name) {
    return std::find_if(std::begin(rows), std::end(rows), [&](const auto& row) { return row.name == name; });
}
}  // namespace

void give_up(const std::string& message) {
    std::fprintf(stderr, "simulated machine: %s\n", message.c_str());
    std::_Exit(70);
}

static const Kind* kind_named(std::string_view name) {
    auto row = row_named(kKinds, name);
    if (row == std::end(kKinds)) give_up("unknown kind of record: " + std::string(name));
    return &*row;
}

Record::Record(std::string_view kind, std::string_view name) : kind_(kind_named(kind)), name_(name) {}

std::string_view Record::kind() const { return kind_->name; }

bool Record::has(std::string_view key) const {
    return std::any_of(values_.begin(), values_.end(), [&](const auto& value) { return value.first == key; });
}

std::string_view Record::text(std::string_view key) const {
    for (const auto& [name, value] : values_)
        if (name == key) return value;
    auto row = row_named(kind_->keys, key);
    if (row == kind_->keys.end())
        give_up(base::format("%s records have no key \"%s\"", std::string(kind()).c_str(),
                             std::string(key).c_str()));
    return row->stock;
}

u64 Record::number_in(std::string_view text) const {
    if (text.empty()) return 0;
    auto value = base::parse_number(text, text.starts_with("0x") ? 16 : 10);
    if (!value) give_up(base::format("%s: \"%s\" is no number", name_.c_str(), std::string(text).c_str()));
    return *value;
}

std::vector<std::string> Record::list(std::string_view key) const {
    std::string_view value = text(key);
    if (value.empty()) return {};
    std::vector<std::string> items = base::split(value, ',');
    for (std::string& item : items) item = base::trim(item);
    return items;
}

std::vector<u64> Record::numbers(std::string_view key) const {
    std::vector<u64> result;
    for (const std::string& item : list(key)) result.push_back(number_in(item));
    return result;
}

bool Record::lists(std::string_view key, std::string_view word) const {
    for (std::string_view rest = text(key); !rest.empty();) {
        std::size_t comma = std::min(rest.find(','), rest.size());
        if (base::trim(rest.substr(0, comma)) == word) return true;
        rest.remove_prefix(std::min(comma + 1, rest.size()));
    }
    return false;
}

void Record::set(std::string_view key, std::string_view value) {
    text(key);  // refuses a key that the kind does not have
    for (auto& [name, old] : values_)
        if (name == key) {
            old = value;
            return;
        }
    values_.emplace_back(key, value);
}

void Record::set(std::string_view key, const std::vector<u64>& numbers) {
    std::string joined;
    for (u64 number : numbers) joined.append(joined.empty() ? "" : ",").append(std::to_string(number));
    set(key, joined);
}

Description Description::parse(std::string_view text) {
    Description result;
    std::size_t number = 0;
    for (const std::string& raw : base::split(text, '\n')) {
        ++number;
        std::string_view line = raw;
        if (std::size_t comment = line.find('#');
            comment == 0 || (comment != line.npos && line[comment - 1] == ' '))
            line = line.substr(0, comment);
        line = base::trim(line);
        if (line.empty()) continue;
        if (line.front() == '[' && line.back() == ']') {
            line = line.substr(1, line.size() - 2);
            std::size_t blank = std::min(line.find(' '), line.size());
            result.records.emplace_back(line.substr(0, blank), base::trim(line.substr(blank)));
            continue;
        }
        std::size_t equals = line.find('=');
        if (equals == line.npos || result.records.empty())
            give_up(base::format("line %zu of the description: \"%s\"", number, raw.c_str()));
        result.records.back().set(base::trim(line.substr(0, equals)), base::trim(line.substr(equals + 1)));
    }
    return result;
}

std::string Description::to_text() const {
    std::string text;
    for (const Record& record : records) {
        text.append("[").append(record.kind());
        if (!record.name().empty()) text.append(" ").append(record.name());
        text.append("]\n");
        for (const auto& [key, value] : record.values())
            text.append(key).append(" = ").append(value).append("\n");
        text.append("\n");
    }
    return text;
}

std::vector<Record*> Description::all(std::string_view kind) {
    std::vector<Record*> found;
    const Kind* wanted = kind_named(kind);
    for (Record& record : records)
        if (record.kind_ == wanted) found.push_back(&record);
    return found;
}

Record* Description::find(std::string_view kind, std::string_view name) {
    const Kind* wanted = kind_named(kind);
    for (Record& record : records)
        if (record.kind_ == wanted && record.name() == name) return &record;
    return nullptr;
}

Record& Description::only(std::string_view kind) {
    if (Record* record = find(kind, "")) return *record;
    return records.emplace_back(kind, "");
}

void Description::remove(const Record& record) {
    records.erase(
        std::find_if(records.begin(), records.end(), [&](const Record& r) { return &r == &record; }));
}

}  // namespace sim
