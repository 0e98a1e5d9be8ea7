#include "nicmgr/ground/property_file.h"

#include <unistd.h>

#include <cerrno>

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr std::size_t kLongestLine = 1023;  // a longer one counts as several
constexpr const char *kDemoFile = "agent.properties", *kSharedFile = "/etc/agent.properties";

// The file must exist and be writable: nothing here creates it.
PropertyFile cnaPrefOpenPreferenceFile(const std::string& path) {
    std::optional<std::string> text;
    if (::access(path.c_str(), R_OK | W_OK) == 0) {
        errno = EPERM;  // anybody could have left one in the working directory
        if (path != kDemoFile || base::file::is_ours(path)) text = base::file::read_text(path);
    }
    if (text) return PropertyFile(std::move(*text));
    LOG_DEBUG("errno %d-%s opening file %s", WITH_ERRNO, path.c_str());
    return {};
}

std::string path_of_mode() { return gDemoEnabled ? kDemoFile : base::host::path(kSharedFile); }
// What stands last on a line is a value, though it may look like a key.
using Tokens = decltype(base::tokens("", ""));
bool is_key(const Tokens& tokens, std::size_t index) { return index == 0 || index + 1 < tokens.size(); }
}  // namespace

PropertyFile::PropertyFile(std::string text) : open_(true), text_(std::move(text)) {
    for (std::string_view line : base::lines(text_, kLongestLine)) {
        const auto tokens = base::tokens(line.substr(0, line.find('\0')), "=\n");
        for (std::size_t i = 0; i < tokens.size() && is_key(tokens, i); ++i) {
            std::optional<std::string> value;
            if (i + 1 < tokens.size()) value = tokens[i + 1];
            if (value && value->ends_with('\r')) value->pop_back();
            values_.try_emplace(std::string(tokens[i]), std::move(value));
        }
    }
}

const std::string* PropertyFile::find(const std::string& key) const {
    auto found = values_.find(key);
    return found != values_.end() && found->second ? &*found->second : nullptr;
}

void PropertyFile::set(const std::string& key, const std::string& value) {
    const std::string fresh_line = key + "=" + value + "\n";
    std::string text;
    bool replaced = false;
    for (std::string_view line : base::lines(text_, kLongestLine)) {
        const auto tokens = base::tokens(line, "=\n");
        const auto found = std::ranges::find(tokens, key);
        const bool has_key = found != tokens.end() && is_key(tokens, found - tokens.begin());
        text += has_key ? fresh_line : line;
        replaced |= has_key;
    }
    if (!replaced) text += (text.empty() || text.ends_with('\n') ? "" : "\n") + fresh_line;
    *this = PropertyFile(std::move(text));
}

bool is_property_value(std::string_view text) {
    return std::ranges::none_of(text, [](unsigned char c) { return c == '=' || c < ' ' || c == 0x7F; });
}

void cnaInitDemo() {
    const PropertyFile file = cnaPrefOpenPreferenceFile(kDemoFile);
    if (!file) LOG_ERROR("Failed to open preference file %s", kDemoFile);
    const std::string* mode = file.find("host.demomode");
    gDemoEnabled = mode && *mode == "1";
    LOG_DEBUG("DemoMode is %s", gDemoEnabled ? "Enabled" : "Disabled");
}

PropertyFile cnaDemoOpen() {
    if (!gDemoEnabled) LOG_INFO("Opening shared properties file %s", kSharedFile);
    PropertyFile file = cnaPrefOpenPreferenceFile(path_of_mode());
    if (!file) LOG_DEBUG("Failed to open preference file (%s)", gDemoEnabled ? kDemoFile : kSharedFile);
    return file;
}

PropertyFile openPropertyFile() {
    PropertyFile file = cnaPrefOpenPreferenceFile(base::host::path(kSharedFile));
    if (file)
        LOG_DEBUG("openPropertyFile( 1 ) - [%s], success", kSharedFile);
    else
        LOG_WARNING("openPropertyFile( 1 ) - [%s], Failed", kSharedFile);
    return file;
}

CNA_STATUS change_properties(const std::function<CNA_STATUS(PropertyFile&)>& change) {
    const std::string path = path_of_mode();
    base::file::Lock lock(path);
    PropertyFile file = cnaDemoOpen();
    if (!file) return CNA_STATUS_FILE_ACCESS;
    const std::string before = file.text();
    const CNA_STATUS status = change(file);
    if (file.text() == before || (lock && base::file::replace(path, base::bytes_of(file.text()))))
        return status;
    LOG_ERROR("Failed to write to preference file!");
    return CNA_STATUS_NO_PROPERTY;
}
