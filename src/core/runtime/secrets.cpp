#include "core/runtime/secrets.h"

#include "base/file.h"
#include "core/runtime/prefs.h"

std::optional<std::string> read_secret(const std::string& key) {
    std::string path = VTCXGetInstallationDir() + "/secrets_cna_provider.properties";
    if (!base::file::is_ours(path, true)) return std::nullopt;
    auto text = base::file::read_text(path);
    return text ? find_preference(*text, key) : std::nullopt;
}
