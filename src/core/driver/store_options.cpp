#include "core/driver/store_options.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <ranges>
#include <span>
#include <stdexcept>
#include <vector>

#include "base/file.h"
#include "base/host.h"
#include "base/outside/sdm.h"
#include "base/text.h"
#include "core/runtime/at_work.h"

namespace {
constexpr const char* kPlaces[] = {"/etc/conf.modules", "/etc/modprobe.conf.local", "/etc/modprobe.conf",
                                   "/etc/modules.conf"};
constexpr const char* kOlderPlaces[] = {"/etc/conf.modules", "/etc/modules.conf"};
constexpr std::string_view kStoreKey = "cv2xopts=", kItems = "scsi-cva", kOwnStoreKey = "cv2xuseextopts=";
constexpr std::size_t kLongestLine = 65535;  // drivers and their loader read no more

struct Word {
    std::size_t begin, end;  // in the file
    std::string text;        // as the driver gets it
};

// The next line's words, up to its end. Behind a backslash a line goes on, and any other character stands for
// itself.
std::vector<Word> read_line(const std::string& file, std::size_t& at) {
    std::vector<Word> words;
    bool in_word = false, quoted = false;
    while (at < file.size()) {
        const std::size_t begin = at;
        const bool escaped = file[at] == '\\' && at + 1 < file.size();
        const char c = file[at + escaped];
        at += 1 + escaped;
        if (c == '\n' && escaped) continue;
        if (c == '\n') break;
        if (base::is_space(c) && !quoted) {
            in_word = false;
            continue;
        }
        if (!in_word) words.push_back({begin, at, ""});
        in_word = true;
        words.back().end = at;
        if (c == '"')
            quoted = !quoted;
        else
            words.back().text += c;
    }
    return words;
}

auto begins_with(std::string_view key) {
    return [key](std::string_view option) { return option.starts_with(key); };
}
bool is_store(std::string_view option) {  // old versions left the key out
    return option.starts_with(kStoreKey) || option.find(kItems) != option.npos;
}
struct Place {
    std::string name, path;  // for the user, and on this machine
};
Place first_place(bool older_driver) {
    std::span<const char* const> places = kPlaces;
    if (older_driver) places = kOlderPlaces;
    for (const char* name : places)
        if (std::string path = base::host::path(name); !is_missing(path)) return {name, path};
    return {};
}
}  // namespace

bool is_missing(const std::string& path) {
    struct stat facts {};
    return ::stat(path.c_str(), &facts) != 0 && errno == ENOENT;
}

// Whoever holds it may be waiting for the adapters, which a callback of another library has.
DriverStoreLock::DriverStoreLock() {
    using base::file::Turn;
    const TurnForWriter meanwhile;
    lock_.emplace(base::host::path("/etc/cva_options"),
                  base::AdaptersLock::is_held_here() ? Turn::OnlyIfFree : Turn::Awaited);
    if (lock_->is_busy()) throw std::runtime_error("Another program changes the settings of the driver!");
}

struct OptionsFile::Options {
    std::vector<Word> words;
    std::size_t first = 0, last = 0;  // where options are added
};

OptionsFile::Options OptionsFile::options() const {
    Options found;
    for (std::size_t at = 0; at < text_.size();) {
        std::vector<Word> line = read_line(text_, at);
        if (!modprobe_style())  // the older loader takes the rest of a line for a remark
            line.erase(std::ranges::find_if(line, begins_with("#"), &Word::text), line.end());
        if (!line.empty() && line[0].text == "add") line.erase(line.begin());
        if (line.size() < 2 || line[0].text != "options" || line[1].text != driver_) continue;
        if (!found.first) found.first = line[1].end;
        found.last = line.back().end;
        found.words.insert(found.words.end(), line.begin() + 2, line.end());
    }
    return found;
}

// Puts an option where the last such one stands, or at the end. Earlier ones with its key do not count, and
// stay. An empty one takes all out.
template <typename Is>
void OptionsFile::place_option(Is is, const std::string& wanted) {
    const std::string key = wanted.substr(0, wanted.find('=') + 1);
    bool placed = wanted.empty();
    const Options found = options();
    for (const Word& word : found.words | std::views::reverse) {
        if (!is(word.text)) continue;
        const char before = text_[word.begin - 1];
        const std::size_t blank =
            placed && (before == ' ' || before == '\t') && text_[word.begin - 2] != '\\';
        text_.replace(word.begin - blank, word.end - word.begin + blank, placed ? "" : wanted);
        placed = true;
        if (!wanted.empty() && word.text.starts_with(key)) break;
    }
    if (!placed) add(wanted, false);
}

void OptionsFile::add(const std::string& option, bool first) {
    if (!has_line()) text_ += (text_.ends_with('\\') ? "\n\noptions " : "\noptions ") + driver_ + "\n";
    const Options found = options();
    text_.insert(first ? found.first : found.last, " " + option);
}

bool OptionsFile::has_line() const { return options().first != 0; }
bool OptionsFile::has(std::string_view key) const {
    return std::ranges::any_of(options().words, begins_with(key), &Word::text);
}

std::optional<i32> OptionsFile::number(std::string_view key) const {
    std::optional<i32> value;
    for (const Word& word : options().words) {
        if (!word.text.starts_with(key)) continue;
        const std::string_view text = std::string_view(word.text).substr(key.size());
        const bool negative = text.starts_with('-');
        const auto digits = base::parse_number(text.substr(negative));
        if (digits && *digits <= 0x7FFFFFFF) value = static_cast<i32>(*digits) * (negative ? -1 : 1);
    }
    return value;
}

void OptionsFile::set(std::string_view key, std::string_view value) {
    place_option(begins_with(key), std::string(key).append(value));
}
void OptionsFile::insert(const std::string& option) { add(option, true); }
void OptionsFile::remove(std::string_view key) { place_option(begins_with(key), ""); }

std::string OptionsFile::older_store() const {
    std::string store;
    for (const Word& word : options().words) {
        if (!is_store(word.text)) continue;
        if (word.text.starts_with(kStoreKey)) store.clear();
        store += word.text + " ";
    }
    return store;
}
std::string OptionsFile::store_in_use() const {
    const std::string store = has(kOwnStoreKey) ? "" : older_store();
    return store.find(kItems) == store.npos ? "" : store;
}
void OptionsFile::set_store(std::string_view items) {
    place_option(is_store, std::string(kStoreKey).append(items));
}
void OptionsFile::remove_store() { place_option(is_store, ""); }

std::string OptionsFile::place(bool older_driver) { return first_place(older_driver).name; }

std::optional<OptionsFile> OptionsFile::open(const std::string& driver, bool older_driver) {
    const Place place = first_place(older_driver);
    auto text = place.name.empty() ? std::string() : base::file::read_text(place.path);
    if (!text) return std::nullopt;
    OptionsFile file;
    file.driver_ = driver;
    file.path_ = place.name;
    file.text_ = std::move(*text);
    return file;
}

bool OptionsFile::save(bool keep_old) const {
    if (path_.empty()) return false;
    for (std::size_t at = 0, begin = 0; at < text_.size(); begin = at) {
        read_line(text_, at);
        if (at - begin > kLongestLine) return false;
    }
    const std::string path = base::host::path(path_);
    if (keep_old) {
        auto old = base::file::read(path);
        if (!old || !base::file::replace_in_turn(path + ".vbak", *old)) return false;
    }
    return base::file::replace_in_turn(path, base::bytes_of(text_));
}

bool is_older_store_in_use(const std::string& driver) {
    auto file = OptionsFile::open(driver);
    return !file || (!file->modprobe_style() && !file->store_in_use().empty());
}

u32 cvapi_update_old_conf_file(const std::string& driver) {
    auto file = OptionsFile::open(driver);
    if (!file) return SDM_FILE_ERROR;
    if (!file->has("ConfigRequired=")) file->insert("ConfigRequired=1");
    bool cut = false;
    if (!file->modprobe_style() && !file->has(kOwnStoreKey)) {
        cut = !file->older_store().empty();
        file->remove_store();
        file->set(kOwnStoreKey, "1");
    }
    bool saved = file->save(cut);
    auto older = OptionsFile::open(driver, true);  // perhaps a file that the system no longer reads
    if (file->modprobe_style() && older && !older->older_store().empty()) {
        older->remove_store();
        saved &= older->save(true);
    }
    return saved ? SDM_OK : SDM_FILE_ERROR;
}

void publish_driver_options() { base::host::run({"depmod", "-a"}); }
