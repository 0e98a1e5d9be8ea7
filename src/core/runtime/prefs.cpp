#include "core/runtime/prefs.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <map>

#include "base/file.h"
#include "base/text.h"
#include "core/runtime/log.h"

namespace {
struct PreferenceFile {
    struct stat state {};
    base::Preferences content;
};
base::Guard<> guard;  // monitors read preferences from threads of their own
std::map<std::string, PreferenceFile> files;

bool same_state(const struct stat& a, const struct stat& b) {
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
           a.st_ctim.tv_sec == b.st_ctim.tv_sec && a.st_ctim.tv_nsec == b.st_ctim.tv_nsec;
}

// The parsed file; null when it cannot be read. Call with the guard held.
const base::Preferences* parsed(const std::string& path) {
    struct stat now {};
    if (::stat(path.c_str(), &now) != 0) return nullptr;
    auto known = files.find(path);
    if (known != files.end() && same_state(known->second.state, now)) return &known->second.content;
    std::optional<std::string> text = base::file::read_text(path);
    if (!text) return nullptr;
    return &(files[path] = {now, base::Preferences(std::move(*text))}).content;
}
}  // namespace

void forget_preferences() {
    std::lock_guard lock(guard);
    files.clear();
}

std::optional<std::string> read_preference(const std::string& path, const std::string& key) {
    std::lock_guard lock(guard);
    const base::Preferences* file = parsed(path);
    if (!file) {
        VTCXLogMessage(kWarning, "Unable to open preference file (%s).", path.c_str());
        return std::nullopt;
    }
    const std::string* value = file->find(key);
    return value ? std::optional(*value) : std::nullopt;
}

int VTCXPreferenceGetKeyValue(const char* key) {
    return std::atoi(read_preference(VTCXGetConfigFileName(), key).value_or("").c_str());
}

int GetAsciiAbortConfigKey() {
    constexpr int kEnter = 10;
    auto wanted = read_preference(VTCXGetConfigFileName(), "node.app.diag.ascii.abortkey");
    if (!wanted && ::access(VTCXGetConfigFileName().c_str(), R_OK) != 0) return kEnter;
    const std::string text = wanted.value_or("");
    auto first = std::find_if(text.begin(), text.end(), [](char c) { return c > 0; });
    int key = first == text.end() || base::same_word(text, "CR") ? kEnter : *first;
    VTCXLogMessage(kDebug, "GetAsciiAbortConfigKey: Ascii Key = 0x%x (%d)\n", key, key);
    return key;
}

int VTCXPrefSetProperty(const std::string& path, const std::string& key, const std::string& value,
                        bool replace) {
    return set_preferences(path, {{key, value}}, replace);
}

int set_preferences(const std::string& path, const base::PreferenceValues& values, bool replace) {
    for (const auto& [key, value] : values)
        VTCXLogMessage(kDebug, "VTCXPrefSetProperty: Open file %s with prefKey=%s and value=%s", path.c_str(),
                       key.c_str(), value.c_str());
    const base::file::Lock lock(path);
    if (!lock) {
        VTCXLogMessage(kDebug, "Unable to open preference file (%s)!", path.c_str());
        return 1;
    }
    bool exists = ::access(path.c_str(), F_OK) == 0;
    std::optional<std::string> old = exists ? base::file::read_text(path) : "";
    if (!old) {
        bool opens = ::access(path.c_str(), R_OK) == 0;
        VTCXLogMessage(kDebug,
                       opens ? "Failed to read preference file %s!" : "Unable to open preference file (%s)!",
                       path.c_str());
        return opens ? 2 : 1;
    }
    base::Preferences file(std::move(*old));
    file.set(values, replace);
    bool written = base::file::replace(path, base::bytes_of(file.text()));
    forget_preferences();
    if (written) return 0;
    VTCXLogMessage(kDebug, "Failed to write to preference file!");
    return exists ? 3 : 1;
}

std::optional<std::string> read_host_property(const std::string& key) {
    for (const std::string* file : {&VTCXGetGlobalAliasFileName(), &VTCXGetAliasFileName()})
        if (::access(file->c_str(), R_OK) == 0) return read_preference(*file, key);
    VTCXLogMessage(kDebug, "Unable to open preference file (%s).\n", VTCXGetAliasFileName().c_str());
    return std::nullopt;
}

int set_host_property(const std::string& key, const std::string& value) {
    return set_host_properties({{key, value}});
}

int set_host_properties(const base::PreferenceValues& values) {
    const std::string &file = VTCXGetGlobalAliasFileName(), &copy = VTCXGetAliasFileName();
    const base::file::Lock lock(file);  // over the copying, too: the last change must be the last one copied
    bool has_copy_alone = ::access(file.c_str(), F_OK) != 0 && ::access(copy.c_str(), F_OK) == 0;
    if (!lock || (has_copy_alone && !base::file::copy(copy, file))) return 1;
    if (int failed = set_preferences(file, values)) return failed;
    base::file::copy(file, copy);
    return 0;
}
