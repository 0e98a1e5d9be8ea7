#include "core/driver/store_options.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <span>
#include <stdexcept>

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

// Length of the blank at a place, 0 for any other character. A line that ends with a backslash goes on.
std::size_t blank(std::string_view text, std::size_t at) {
    if (text.substr(at, 2) == "\\\n") return 2;
    return text[at] == ' ' || text[at] == '\t' || text[at] == '\r' || text[at] == '\n';
}

// Where the options of the driver begin; npos on lines about anything else.
std::size_t options_of(std::string_view line, const std::string& driver) {
    if (base::trim(line).starts_with('#')) return line.npos;
    std::string words = "options " + driver;
    for (std::size_t at = line.find(words); at != line.npos; at = line.find(words, at + 1)) {
        std::size_t end = at + words.size();
        if (end == line.size() || blank(line, end)) return end;
    }
    return line.npos;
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

bool OptionsLine::next(Option& option) const {
    std::size_t at = option.end;
    while (at < text_.size() && blank(text_, at)) at += blank(text_, at);
    option.begin = at;
    while (at < text_.size() && !blank(text_, at)) ++at;
    option.end = at;
    return option.begin < option.end;
}

// Puts an option where the first such one stands, or at the end, and takes the others out. An empty one only
// takes out.
template <typename Is>
void OptionsLine::place(Is is, const std::string& wanted) {
    bool placed = wanted.empty();
    std::size_t last = options_;
    for (Option option{options_, options_}; next(option); last = option.end) {
        if (!is(std::string_view(text_).substr(option.begin, option.end - option.begin))) continue;
        if (placed && text_[option.begin - 1] == ' ') --option.begin;
        text_.replace(option.begin, option.end - option.begin, placed ? "" : wanted);
        option.end = option.begin + (placed ? 0 : wanted.size());
        placed = true;
    }
    if (!placed) text_.insert(last, " " + wanted);
}

bool OptionsLine::has(std::string_view key) const {
    for (Option option{options_, options_}; next(option);)
        if (text_.compare(option.begin, key.size(), key) == 0) return true;
    return false;
}

std::optional<i32> OptionsLine::number(std::string_view key) const {
    std::optional<i32> value;
    for (Option option{options_, options_}; next(option);) {
        std::string_view word = std::string_view(text_).substr(option.begin, option.end - option.begin);
        if (!word.starts_with(key)) continue;
        word.remove_prefix(key.size());
        bool negative = word.starts_with('-');
        auto digits = base::parse_number(word.substr(negative));
        if (digits && *digits <= 0x7FFFFFFF) value = static_cast<i32>(*digits) * (negative ? -1 : 1);
    }
    return value;
}

void OptionsLine::set(std::string_view key, std::string_view value) {
    place(begins_with(key), std::string(key).append(value));
}
void OptionsLine::remove(std::string_view key) { place(begins_with(key), ""); }
void OptionsLine::insert(std::string_view option) { text_.insert(options_, " " + std::string(option)); }

bool OptionsLine::has_store() const {
    for (Option option{options_, options_}; next(option);)
        if (is_store(std::string_view(text_).substr(option.begin, option.end - option.begin))) return true;
    return false;
}
void OptionsLine::set_store(std::string_view items) { place(is_store, std::string(kStoreKey).append(items)); }
void OptionsLine::remove_store() { place(is_store, ""); }

std::string OptionsFile::place(bool older_driver) { return first_place(older_driver).name; }

std::optional<OptionsFile> OptionsFile::open(bool older_driver) {
    const Place place = first_place(older_driver);
    const auto text = place.name.empty() ? std::string() : base::file::read_text(place.path);
    if (!text) return std::nullopt;
    OptionsFile file;
    file.path_ = place.name;
    for (std::size_t at = 0, end; at < text->size(); at = end) {
        end = text->find('\n', at);
        while (end != text->npos && end > at && (*text)[end - 1] == '\\') end = text->find('\n', end + 1);
        end = end == text->npos ? text->size() : end + 1;
        file.text_.push_back(text->substr(at, end - at));
    }
    return file;
}

std::vector<OptionsLine> OptionsFile::lines(const std::string& driver) {
    std::vector<OptionsLine> found;
    for (std::string& line : text_)
        if (std::size_t options = options_of(line, driver); options != line.npos)
            found.emplace_back(line, options);
    return found;
}

OptionsLine OptionsFile::add_line(const std::string& driver) {
    std::string& line = text_.emplace_back("\noptions " + driver + "\n");
    return {line, line.size() - 1};
}

std::string OptionsFile::older_store(const std::string& driver) {
    for (const OptionsLine& line : lines(driver))
        if (line.has_store() && !line.has(kOwnStoreKey) && line.text().find(kItems) != std::string::npos)
            return line.text();
    return "";
}

bool OptionsFile::save(bool keep_old) const {
    if (path_.empty()) return false;
    std::string text;
    for (const std::string& line : text_) {
        if (line.size() > kLongestLine) return false;
        text += line;
    }
    std::string path = base::host::path(path_);
    if (keep_old) {
        auto old = base::file::read(path);
        if (!old || !base::file::replace_in_turn(path + ".vbak", *old)) return false;
    }
    return base::file::replace_in_turn(path, base::bytes_of(text));
}

bool cvapi_read_old_conf_file(const std::string& driver) {
    auto file = OptionsFile::open(true);
    return file && std::ranges::any_of(file->lines(driver), &OptionsLine::has_store);
}

bool is_older_store_in_use(const std::string& driver) {
    auto file = OptionsFile::open();
    return !file || (!file->modprobe_style() && !file->older_store(driver).empty());
}

u32 cvapi_update_old_conf_file(const std::string& driver) {
    auto file = OptionsFile::open();
    if (!file) return SDM_FILE_ERROR;
    auto lines = file->lines(driver);
    if (lines.empty()) lines.push_back(file->add_line(driver));
    bool cut = false;
    for (OptionsLine& line : lines) {
        if (!line.has("ConfigRequired=")) line.insert("ConfigRequired=1");
        if (file->modprobe_style() || line.has(kOwnStoreKey)) continue;
        cut |= line.has_store();
        line.remove_store();
        line.set(kOwnStoreKey, "1");
    }
    bool saved = file->save(cut);
    if (file->modprobe_style() && cvapi_read_old_conf_file(driver)) {  // in a file that is no longer read
        auto older = OptionsFile::open(true);
        if (!older) return SDM_FILE_ERROR;
        for (OptionsLine& line : older->lines(driver)) line.remove_store();
        saved &= older->save(true);
    }
    return saved ? SDM_OK : SDM_FILE_ERROR;
}

void publish_driver_options() { base::host::run({"depmod", "-a"}); }
