#include "base/place.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>

namespace base::file {

namespace {
constexpr int kMostLinks = 40;  // as the system's

Descriptor start_of(const std::string& path) {
    if (path.empty()) errno = ENOENT;
    const char* const folder = path.empty() ? "" : path[0] == '/' ? "/" : ".";
    return Descriptor(::open(folder, O_PATH | O_DIRECTORY | O_CLOEXEC));
}

// A path that ends with a slash has "." as its last name.
std::string take_name(std::string& path) {
    path.erase(0, path.find_first_not_of('/'));
    const std::string name = path.substr(0, path.find('/'));
    path.erase(0, name.size());
    return name.empty() ? "." : name;
}

// As a folder first: so it is mounted, where that happens on demand.
Descriptor look_at(const Descriptor& folder, const std::string& name, int flags) {
    flags |= O_PATH | O_CLOEXEC;
    const int found = ::openat(folder.get(), name.c_str(), flags | O_DIRECTORY);
    return Descriptor(found >= 0 ? found : ::openat(folder.get(), name.c_str(), flags));
}

struct stat facts_of(const Descriptor& file) {
    struct stat facts {};
    ::fstat(file.get(), &facts);
    return facts;
}

// Left by another user in a folder that everybody can write.
bool is_planted_in(const Descriptor& folder, const struct stat& file) {
    return facts_of(folder).st_mode & S_IWOTH && !is_trusted(file.st_uid);
}

std::string text_of(const Descriptor& link) {
    std::array<char, PATH_MAX> text;
    const ssize_t size = ::readlinkat(link.get(), "", text.data(), text.size());
    return {text.data(), static_cast<std::size_t>(std::max<ssize_t>(size, 0))};
}

// Some links of /proc have a text that is no path to their file: "pipe:[4711]", "/tmp/#12 (deleted)".
bool is_open_file(const Descriptor& link, const Descriptor& folder, const std::string& name) {
    struct statfs system {};
    if (::fstatfs(link.get(), &system) != 0 || system.f_type != PROC_SUPER_MAGIC) return false;
    const struct stat behind = facts_of(look_at(folder, name, 0));
    if (!S_ISREG(behind.st_mode)) return behind.st_mode != 0 && !S_ISDIR(behind.st_mode);
    struct stat named {};
    return ::fstatat(folder.get(), text_of(link).c_str(), &named, 0) != 0 || named.st_ino != behind.st_ino ||
           named.st_dev != behind.st_dev;
}
}  // namespace

Place::Place(const std::string& path) : folder_(start_of(path)) {
    std::string rest = path;
    for (int links = 0; folder_ && take_step(rest, links);) continue;
}

// False at the end of the way.
bool Place::take_step(std::string& path, int& links) {
    const auto fail = [this](int cause) {
        folder_ = Descriptor();
        errno = cause;
        return false;
    };
    name_ = take_name(path);
    Descriptor found = look_at(folder_, name_, O_NOFOLLOW);
    if (!found) return errno == ENOENT && path.empty() ? false : fail(errno);
    const struct stat facts = facts_of(found);
    if (S_ISLNK(facts.st_mode)) is_open_file_ = is_open_file(found, folder_, name_);
    if (S_ISLNK(facts.st_mode) && !is_open_file_) {
        if (is_planted_in(folder_, facts)) return fail(EACCES);
        if (++links > kMostLinks) return fail(ELOOP);
        path = text_of(found) + path;
        if (path.starts_with('/')) folder_ = start_of(path);
    } else if (path.empty()) {
        old_ = facts;
        return false;
    } else {
        folder_ = std::move(found);
    }
    return true;
}

bool Place::is_planted() const { return old_ && is_planted_in(folder_, *old_); }

int Place::open(int flags, u32 mode) const {
    return ::openat(folder(), name_.c_str(), flags | O_CLOEXEC | (is_open_file_ ? 0 : O_NOFOLLOW), mode);
}

}  // namespace base::file
