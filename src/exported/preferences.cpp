#include "hbacli/preferences.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstring>

#include "base/file.h"
#include "base/guard.h"
#include "base/preferences.h"
#include "base/text.h"
#include "core/board/device.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/prefs.h"

namespace {
std::optional<std::string> content(std::FILE* file) {
    std::string text;
    char buffer[4096];
    std::rewind(file);
    for (std::size_t size; (size = std::fread(buffer, 1, sizeof buffer, file)) > 0;)
        text.append(buffer, size);
    return std::ferror(file) ? std::nullopt : std::optional(text);
}
}  // namespace

std::FILE* VTCXOpenPreferenceFile(const char* path, int mode) {
    const char* modes[] = {"r", "r+", "w", "w+", "a", "a+"};
    std::FILE* file = path ? std::fopen(path, modes[mode >= 0 && mode <= 5 ? mode : 1]) : nullptr;
    if (path && !file) VTCXLogMessage(kDebug, "Failed to open preference file (%s).", path);
    return file;
}

std::FILE* PrefOpenPreferenceFileWriteMode(const char* path) {
    std::FILE* file = path ? std::fopen(path, "w+") : nullptr;
    if (path && !file)
        CoreLogMessage(kWarning, "PrefOpenPreferenceFile: Failed to open preference file for writing (%s).",
                       path);
    return file;
}

int PrefClosePreferenceFile(std::FILE* file) { return !file || std::fclose(file) == 0 ? 0 : -1; }

char* PrefGetProperty(std::FILE* file, const char* key) {
    static char value[512];
    *value = '\0';
    if (!file)  // the store's
        CoreLogMessage(kError, "PrefGetProperty: Failed to open preference file (agent.properties).");
    return VTCXPrefGetProperty(file, key, value) == 0 && *value ? value : nullptr;
}

int VTCXPrefGetProperty(std::FILE* file, const char* key, char* out512) {
    return base::guarded(-1, [&] {
        if (!file) {
            VTCXLogMessage(kDebug, "VTCXPrefGetProperty: preferenceFile == NULL");
            return 1;
        }
        std::optional<std::string> text = content(file);
        if (!text) CoreLogMessage(kError, "PrefGetProperty: Failed to read preference file.");
        const base::Preferences preferences(text.value_or(""));
        if (!preferences.has(key)) return -1;
        if (const std::string* value = preferences.find(key); out512 && value)
            std::strcpy(out512, value->c_str());  // no line has more than 511 characters
        return 0;
    });
}

int PrefSetProperty(std::FILE* file, const char* key, const char* value) {
    return base::guarded(-1, [&] {
        std::optional<std::string> text = file ? content(file) : std::nullopt;
        if (!text) {
            CoreLogMessage(kError, file ? "Failed to read preference file!"
                                        : "Failed to open preference file (agent.properties)");
            return -1;
        }
        // From the start, also in a file that was opened to append. The stream forgets what it has read.
        auto write = [file](const std::string& content) {
            const int descriptor = fileno(file), flags = ::fcntl(descriptor, F_GETFL);
            std::rewind(file);
            std::fflush(file);
            ::fcntl(descriptor, F_SETFL, flags & ~O_APPEND);
            const bool written = std::fwrite(content.data(), 1, content.size(), file) == content.size() &&
                                 std::fflush(file) == 0 &&
                                 ::ftruncate(descriptor, static_cast<off_t>(content.size())) == 0;
            ::fcntl(descriptor, F_SETFL, flags);
            return written;
        };
        base::Preferences changed(*text);
        changed.set(key, value);
        if (write(changed.text())) return 0;
        write(*text);  // a full disk still has its room
        CoreLogMessage(kError, "Failed to write to preference file!");
        return -1;
    });
}

int CheckFile(std::FILE* file, const char* name, int) {
    int last = '\n';
    for (int c; (c = std::getc(file)) != EOF;) last = c;
    if (last == '\n') return 0;
    VTCXLogMessage(kDebug, "Missing newline at end of file %s\n", name);
    return 1;
}

int Get_Capability_Mask_Config_Option() {
    return base::guarded(0, [&] { return VTCXPreferenceGetKeyValue("node.cna.config.capmask.enable"); });
}

// The store.

std::FILE* PrefOpenPreferenceFile(const char*) { return nullptr; }
const char* CoreGetConfigFileName() {
    return base::guarded(nullptr, [&]() -> const char* {
        static const std::string name = OSSGetConfigPath() + "agent.properties";
        return name.c_str();
    });
}

namespace {
constexpr int kNoStore = -1;

// The dashed name in front of ".name" in an alias key, of the adapter or the port.
int instance_named(const char* key, base::Wwn (SDMDevice::*name)() const) {
    const BackgroundTurn turn;
    return base::guarded(-1, [&] {
        std::string text(key, strnlen(key, 128));
        std::size_t end = text.find("name");
        if (end == text.npos || end < 24) return -1;
        std::string wanted = base::upper(text.substr(end - 24, 23));
        VTCXLogMessage(kDebug, "String WWN extracted: %s\n", wanted.c_str());
        for (const auto& device : GetDeviceList()) {
            const std::string own = base::to_text((*device.*name)());
            VTCXLogMessage(kDebug, "String WWN converted: %s\n", own.c_str());
            if (own == wanted) return static_cast<int>(device->DeviceNumber);
        }
        return -1;
    });
}
}  // namespace

int CoreLoadQuietMode() { return kNoStore; }
int CoreLoadFabricScanning() { return kNoStore; }
int CoreGetFlashUpdateConfig() { return kNoStore; }
int CoreSetPollingInterval(int) { return kNoStore; }
int CoreSetadDMAValue(const char*, int) { return kNoStore; }
int CoreGetadDMAValue(const char*, int*) { return kNoStore; }
int CoreValidateConfigurationPassword(const char*) { return kNoStore; }
int CoreUpdateConfigurationPassword(const char*) { return kNoStore; }
int VTCXPreferenceSetKeyValue(const char*, int) { return kNoStore; }
int SetAppPathInPropertyFile(const char*) { return kNoStore; }

int CoreGetStringValueFromPropertiesFile(const char*, char*) {
    CoreLogMessage(kError,
                   "CoreGetStringValueFromPropertiesFile:Unable to open agent.properties file, returning...");
    return kNoStore;
}

int CoreSetStringIntoPropertiesFile(const char* line, const char*) {
    bool port = std::strstr(line, "wwpn") != nullptr;
    int instance = port ? GetAdapterNumberFromWWPNString(line) : GetAdapterNumberFromWWNNString(line);
    if (instance < 0) VTCXLogMessage(kDebug, "Unable to locate adapter, other Non-Alias command...");
    VTCXLogMessage(kDebug, "The adapter number is: %d\n", instance);
    return CoreGetStringValueFromPropertiesFile(line, nullptr);
}

int GetAdapterNumberFromWWNNString(const char* key) { return instance_named(key, &SDMDevice::node); }
int GetAdapterNumberFromWWPNString(const char* key) { return instance_named(key, &SDMDevice::port); }

int MergePropertiesFiles() {
    return base::guarded(-1, [&] {
        std::string path = CoreGetConfigFileName(), original = path + ".orig";
        auto added = base::file::read_text(path), merged = base::file::read_text(original);
        if (!added || !merged) {
            VTCXLogMessage(kError, "Error opening %s, returning!", (added ? original : path).c_str());
            return -1;
        }
        const base::Preferences before(*merged);
        if (!merged->empty() && merged->back() != '\n') *merged += '\n';
        for (std::string_view line : base::lines(*added)) {
            std::size_t end = line.find('=');
            if (end == line.npos)
                VTCXLogMessage(kWarning, "Could not extract property string from %s",
                               std::string(line).c_str());
            else if (!before.has(line.substr(0, end)))
                *merged += line;
        }
        if (!base::file::replace(path, base::bytes_of(*merged))) {
            VTCXLogMessage(kError, "Error opening %s.temp, returning!", path.c_str());
            return -1;
        }
        std::remove(original.c_str());
        return 0;
    });
}
