#include "nicmgr/ground/property_file.h"

#include <unistd.h>

#include <cerrno>

#include "base/file.h"
#include "base/host.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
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
}  // namespace

PropertyFile::PropertyFile(std::string text)
    : Preferences(std::move(text), {.longest_line = 1023, .keys_anywhere = true, .drop_return = true}) {}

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

CNA_STATUS openPropertyFile(PropertyFile& file) {
    errno = 0;
    auto text = base::file::read_text(base::host::path(kSharedFile));
    const bool missing = !text && errno == ENOENT;
    if (text) {
        file = PropertyFile(std::move(*text));
        LOG_DEBUG("openPropertyFile( 1 ) - [%s], success", kSharedFile);
    } else {
        LOG_WARNING("openPropertyFile( 1 ) - [%s], Failed", kSharedFile);
    }
    return text || missing ? CNA_STATUS_OK : CNA_STATUS_FILE_ACCESS;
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
