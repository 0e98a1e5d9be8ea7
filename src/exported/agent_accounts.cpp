// Who may manage adapters through an agent.
#include "hbacli/agent.h"

#include <crypt.h>
#include <grp.h>
#include <shadow.h>

#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

#include "base/guard.h"
#include "base/host.h"
#include "core/runtime/log.h"
#include "core/runtime/secrets.h"

namespace {

constexpr std::size_t kLongestEntry = 1 << 16;

auto open_database(const char* name) {
    return std::unique_ptr<std::FILE, int (*)(std::FILE*)>(std::fopen(base::host::path(name).c_str(), "re"),
                                                           std::fclose);
}

std::optional<std::string> stored_hash(const std::string& user) {
    const auto file = open_database("/etc/shadow");
    std::vector<char> room(kLongestEntry);
    spwd entry, *read = nullptr;
    while (file && fgetspent_r(file.get(), &entry, room.data(), room.size(), &read) == 0)
        if (user == entry.sp_namp) return entry.sp_pwdp ? entry.sp_pwdp : "";
    return std::nullopt;
}

// An account without a password has no hash that any could give.
bool is_password(const char* password, const std::string& hash) {
    const std::string salt = hash.size() >= 2 ? hash : read_secret("core.crypt.salt").value_or("");
    const auto work = std::make_unique<crypt_data>();
    const char* given = crypt_rn(password, salt.c_str(), work.get(), sizeof *work);
    const bool same = given && hash == given;
    explicit_bzero(work.get(), sizeof *work);
    return same;
}

// By the group's list of members, not by the user's own group.
bool is_member(const std::string& user, const char* name) {
    const auto file = open_database("/etc/group");
    std::vector<char> room(kLongestEntry);
    group entry, *read = nullptr;
    while (file && fgetgrent_r(file.get(), &entry, room.data(), room.size(), &read) == 0) {
        if (std::strcmp(entry.gr_name, name) != 0) continue;
        for (char** member = entry.gr_mem; *member; member++)
            if (user == *member) return true;
        CoreLogMessage(kError, "ERROR - User is not of the %s group", name);
        return false;
    }
    CoreLogMessage(kError, "ERROR - %s group  does not exist", name);
    return false;
}

int refuse(const char* why) {
    CoreLogMessage(kError, "%s", why);
    return -1;
}

}  // namespace

int OSSValidateSystemUser(const char* user, const char* password) {
    return base::guarded(-1, [&] {
        const auto hash = user ? stored_hash(user) : std::nullopt;
        if (!hash) return refuse("Invalid User Login");
        if (!password || !is_password(password, *hash)) return refuse("Invalid User Password");
        if (std::strcmp(user, "root") == 0 || is_member(user, "adm") || is_member(user, "root")) return 0;
        return refuse("Invalid User not in adm or root groups");
    });
}
