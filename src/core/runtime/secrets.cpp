#include "core/runtime/secrets.h"

#include "base/preferences.h"
#include "core/runtime/paths.h"

std::optional<std::string> read_secret(const std::string& key) {
    return base::read_secret(VTCXGetInstallationDir(), key);
}
