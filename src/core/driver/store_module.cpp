#include "core/driver/store_module.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <vector>

#include "base/bytes.h"
#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "core/driver/store_options.h"
#include "core/runtime/command.h"

// The table is a chain of entries somewhere in the object file: name (16 bytes), distance to the next entry,
// a word that only the driver uses, and the value up to there. Header, name of the table, texts, end.

namespace {
constexpr u64 kEntryHead = 24;
constexpr std::string_view kHeaderName("\007<CoNfIg\007NaMe>\007", 16);  // with its NUL
constexpr char kHeaderValue[] = "\007<cOnFiG\007vAlUe>\007";
constexpr char kTableId[] = "\007<cOnFiG\007iD>\007";
constexpr char kEndName[] = "\007<EnD\007cOnFiG>\007";

struct Entry {
    std::string name;
    u64 value;  // offset in the module
    u64 room;   // with the closing NUL
};

struct Table {
    std::string name = "unknown";
    u64 length = 0;
    std::vector<Entry> entries;
};

struct Module {
    std::string path;
    std::vector<u8> content;
    std::optional<Table> table;
    bool is_readable = true;
};

void fatalError(const std::string& path, const char* message) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), message);
}
void systemError(const std::string& path, const char* call) {
    std::fprintf(stderr, "%s: %s: %s\n", path.c_str(), call, std::strerror(errno));
}

std::optional<u64> search(base::Bytes module) {
    for (u64 from = 0;; ++from) {
        auto at = base::find(module, kHeaderName, from);
        if (!at || !base::holds(module, *at, kEntryHead)) return std::nullopt;
        if (base::load_le32(module, *at + 16) == 64 && base::load_le32(module, *at + 20) == 0) return at;
        from = *at;
    }
}

std::optional<Table> readTable(const std::string& path, base::Bytes module, u64 start) {
    Table table;
    const char* fault = "Bad end of table";
    try {
        if (base::text_at(module, start + kEntryHead, sizeof kHeaderValue) != kHeaderValue) {
            fatalError(path, "Bad table magic value");
            return std::nullopt;
        }
        u64 at = start;
        for (;;) {
            std::string name = base::text_at(module, at, 16);
            auto next = static_cast<i32>(base::load_le32(module, at + 16));
            if (next <= 0) {
                if (name != kEndName || base::load_u8(module, at + kEntryHead) != 0) break;
                table.length = at - start;
                return table;
            }
            u64 distance = static_cast<u64>(next);
            if (distance <= kEntryHead) {
                fault = "Bad next value or variable in table";
                break;
            }
            Entry entry{name, at + kEntryHead, distance - kEntryHead};
            if (table.entries.size() == 1 && name == kTableId)
                table.name = base::text_at(module, entry.value, entry.room);
            table.entries.push_back(entry);
            at += distance;
        }
    } catch (const base::OutOfView&) {  // the chain leaves the file
    }
    fatalError(path, fault);
    return std::nullopt;
}

const Entry* findEntry(const Table& table, const char* name) {
    for (std::size_t i = 1; i < table.entries.size(); ++i)
        if (table.entries[i].name == name) return &table.entries[i];
    return nullptr;
}

// The first module that there is. It may have no table at all; one with a damaged table is none.
std::optional<Module> openProgram(const std::string& driver) {
    std::string drivers =
        "/lib/modules/" + std::string(base::host::identity().system.release) + "/kernel/drivers/";
    std::vector<std::string> places = {drivers + "scsi/" + driver + "_conf.o",
                                       drivers + "addon/cva6310/" + driver + "_conf.o"};
    if (driver == "cva6xxx") places = {drivers + "scsi/cva6xxx/cva6xxx_conf.ko"};
    for (const std::string& path : places) {
        const std::string place = base::host::path(path);
        auto content = base::file::read(place);
        if (!content && is_missing(place)) continue;
        if (!content) {
            systemError(path, "read");
            return Module{path, {}, std::nullopt, false};
        }
        Module module{path, std::move(*content), std::nullopt};
        auto start = search(module.content);
        if (start) module.table = readTable(path, module.content, *start);
        if (!start || module.table) return module;
    }
    return std::nullopt;
}

std::optional<std::string> options_in(const Module& module) {
    const Entry* options = findEntry(*module.table, "OPTIONS");
    if (!options) return std::nullopt;
    return base::text_at(module.content, options->value, options->room);
}
}  // namespace

bool read_module_text(const std::string& driver, std::string& text) {
    text.clear();
    const auto module = openProgram(driver);
    if (!module) return true;
    if (module->table)
        text = options_in(*module).value_or("");
    else if (module->is_readable)
        std::fputs("No configuration tables are present\n", command.xml() ? stderr : stdout);
    return module->is_readable;
}

std::optional<std::string> cvapi_get_opt_vals(const std::string& driver) {
    std::string text;
    return read_module_text(driver, text) && !text.empty() ? std::optional(text) : std::nullopt;
}

int cvapi_set_opt_vals(const std::string& driver, const std::string& text) {
    auto module = openProgram(driver);
    if (!module || !module->is_readable) return 1;
    std::string name = driver + "_conf";
    if (!module->table || module->table->name != name) {
        std::fprintf(stderr, "%s: Configuration table \"%s\" does not exist\n", module->path.c_str(),
                     name.c_str());
        return module->table && !options_in(*module).value_or("").empty();  // which goes on counting
    }
    if (text.size() > module->table->length) {
        std::fprintf(stderr, "cva_opts: reduce conf file size --  (max=%llu)!!!\n",
                     static_cast<unsigned long long>(module->table->length));
        return 1;
    }
    const Entry* options = findEntry(*module->table, "OPTIONS");
    if (!options) {
        std::fprintf(stderr, "%s: configuration name \"%s\" undefined\n", module->path.c_str(), "OPTIONS");
        return 1;
    }
    if (text.size() >= options->room) {
        fatalError(module->path, "Insufficient room in table for specified config values");
        return 1;
    }
    base::store_text(module->content, options->value, text);
    base::store_u8(module->content, options->value + text.size(), 0);
    if (!base::file::replace_in_turn(base::host::path(module->path), module->content)) {
        systemError(module->path, "write");
        return 1;
    }
    return 0;
}
