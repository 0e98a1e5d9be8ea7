#include "nicmgr/hostinfo/descriptions.h"

#include <unistd.h>

#include <climits>

#include "base/blowfish.h"
#include "base/file.h"
#include "base/guard.h"
#include "base/host.h"
#include "base/preferences.h"
#include "base/text.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/interfaces.h"

namespace {
constexpr u64 kLargestFile = 1 << 20;

std::optional<std::string> program_directory() {
    for (const char* link : {"exe", "file"}) {
        char path[PATH_MAX] = {};
        if (::readlink(base::format("/proc/%d/%s", ::getpid(), link).c_str(), path, sizeof path - 1) <= 0)
            continue;
        LOG_DEBUG("cnaGetInterfaceDescription() readlink() filepath=[%s]", path);
        if (char* slash = std::strrchr(path, '/')) *slash = '\0';
        LOG_DEBUG("cnaGetInterfaceDescription() readlink() stripped filepath=[%s]", path);
        return path;
    }
    return std::nullopt;
}

// Its key lies beside it. Empty when either is missing or unfit.
std::string deciphered_file(const std::string& directory) {
    const std::string path = directory + "/adapters.properties";
    LOG_INFO("cnaGetInterfaceDescription2( %s )", path.c_str());
    const auto content = base::file::read_text(path, kLargestFile);
    if (!content) {
        LOG_ERROR("Error opening of %s file", path.c_str());
        return "";
    }
    const int padding = static_cast<int>(-content->size() % BLOWFISH_BLOCK_SIZE);
    LOG_INFO("padding: %d", padding);
    if (padding) {
        LOG_ERROR("Suspeced padding: %d", padding);
        return "";
    }
    const auto key = base::read_secret(directory, "nic.description.key");
    if (!key) LOG_ERROR("No key for %s", path.c_str());
    return key ? base::decipher(*content, *key) : "";
}
}  // namespace

std::optional<std::string> get_adapter_description(std::string_view text, u16 sub_vendor, u16 subsystem,
                                                   u16 device) {
    const std::string ids = base::format("0x%4.4X,0x%4.4X,KXP%4.4X,", subsystem, sub_vendor, device);
    for (std::string_view line : base::tokens(text.substr(0, text.find('\0')), "\n")) {
        if (!line.starts_with(ids) || line.size() == ids.size()) continue;
        line.remove_prefix(ids.size());
        return std::string(line.substr(0, line.find(',')));
    }
    return std::nullopt;
}

int cnaGetInterfaceDescription(CNA_UINT16 subVendorID, CNA_UINT16 subSystemID, CNA_UINT16 deviceID,
                               char* description, CNA_UINT32 size) {
    if (!description) return 0;
    hand_out_text("", description, size);
    return base::guarded(0, [&] {
        const std::optional<std::string> directories[] = {
            program_directory(), base::host::path("/opt/Corvane_Corporation/TessarocCLI"),
            base::host::path("/etc")};
        for (const auto& directory : directories) {
            if (!directory) continue;
            const auto found =
                get_adapter_description(deciphered_file(*directory), subVendorID, subSystemID, deviceID);
            LOG_INFO("rval: %d description %s", found.has_value(), found.value_or("").c_str());
            if (!found) continue;
            safeStrCpy(description, *found, size);
            return 1;
        }
        return 0;
    });
}
