#include "base/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <set>
#include <utility>

#include "base/host.h"

namespace base::file {

namespace {
class Descriptor {
  public:
    explicit Descriptor(int number) : number_(number) {}
    ~Descriptor() {
        if (number_ >= 0) ::close(number_);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    explicit operator bool() const { return number_ >= 0; }
    int get() const { return number_; }
    int keep_open() { return std::exchange(number_, -1); }
    bool close() {  // a failed close is a failed write
        int result = ::close(number_);
        number_ = -1;
        return result == 0;
    }

  private:
    int number_;
};

bool write_all(int descriptor, Bytes data) {
    while (!data.empty()) {
        ssize_t written = ::write(descriptor, data.data(), data.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        data = data.subspan(static_cast<std::size_t>(written));
    }
    return true;
}

template <typename Container>
std::optional<Container> read_as(const std::string& path, u64 most) {
    Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat facts {};
    if (!file || fstat(file.get(), &facts) != 0 || S_ISDIR(facts.st_mode)) return std::nullopt;
    Container content;
    u64 expected = facts.st_size > 0 ? static_cast<u64>(facts.st_size) : 4096;  // files of /proc tell no size
    if (expected > most) return std::nullopt;
    content.resize(expected + 1);  // the last byte shows the end without growing
    for (u64 filled = 0;;) {
        if (filled == content.size()) content.resize(std::min(2 * filled, most + 1));
        ssize_t size = ::read(file.get(), content.data() + filled, content.size() - filled);
        if (size < 0 && errno == EINTR) continue;
        if (size < 0) return std::nullopt;
        filled += static_cast<u64>(size);
        if (filled > most) return std::nullopt;
        if (size == 0) {
            content.resize(filled);
            return content;
        }
    }
}

// Lets `make` give a file a free name beside `target`; nothing when it cannot. Others may write to the same
// folder: what they left there is neither followed nor touched.
std::optional<std::string> name_beside(const std::string& target, auto make) {
    for (int i = 0;; ++i) {
        std::string name = target + "." + std::to_string(i);
        if (make(name.c_str())) return name;
        if (errno != EEXIST) return std::nullopt;
    }
}

// A file that will take the place of another.
struct Successor {
    Bytes data;
    mode_t mode;
    const struct stat* old;  // whose mode and owner it gets, if there is one

    bool write(int file) const {
        if (!write_all(file, data)) return false;
        if (old && ::fchown(file, old->st_uid, old->st_gid) != 0 && errno != EPERM) return false;
        return (!old || ::fchmod(file, old->st_mode & 07777) == 0) && ::fsync(file) == 0;
    }
};

// It gets its name only when it is whole, so that a writer who is killed leaves nothing behind.
std::optional<std::string> write_unnamed(const std::string& target, const Successor& successor) {
    const std::string folder = target.substr(0, target.rfind('/') + 1) + ".";
    Descriptor file(::open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, successor.mode));
    if (!file || !successor.write(file.get())) return std::nullopt;
    const std::string own = "/proc/self/fd/" + std::to_string(file.get());
    return name_beside(target, [&](const char* name) {
        return ::linkat(AT_FDCWD, own.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0;
    });
}

// For file systems that have no unnamed files.
std::optional<std::string> write_named(const std::string& target, const Successor& successor) {
    int number = -1;
    auto name = name_beside(target, [&](const char* free) {
        return (number = ::open(free, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, successor.mode)) >= 0;
    });
    Descriptor file(number);
    if (!name || (successor.write(file.get()) && file.close())) return name;
    ::unlink(name->c_str());
    return std::nullopt;
}

std::string behind_links(const std::string& path) {
    std::array<char, PATH_MAX> real;
    return ::realpath(path.c_str(), real.data()) ? real.data() : path;
}

using FileId = std::pair<dev_t, ino_t>;
FileId id_of(int descriptor) {
    struct stat facts {};
    ::fstat(descriptor, &facts);
    return {facts.st_dev, facts.st_ino};
}

thread_local std::set<FileId> t_locked;
}  // namespace

std::optional<std::vector<u8>> read(const std::string& path, u64 most) {
    return read_as<std::vector<u8>>(path, most);
}
std::optional<std::string> read_text(const std::string& path, u64 most) {
    return read_as<std::string>(path, most);
}

bool replace(const std::string& path, Bytes data, u32 mode) {
    struct stat old {};
    bool exists = ::stat(path.c_str(), &old) == 0;
    if (exists && !S_ISREG(old.st_mode)) {  // a device or pipe that the user named: nothing to keep
        Descriptor file(::open(path.c_str(), O_WRONLY | O_CLOEXEC));
        return file && write_all(file.get(), data) && file.close();
    }
    const std::string target = behind_links(path);  // a link stays, its file is replaced
    const Successor successor = {data, exists ? 0600 : mode, exists ? &old : nullptr};
    auto beside = write_unnamed(target, successor);
    if (!beside) beside = write_named(target, successor);
    if (!beside) return false;
    if (::rename(beside->c_str(), target.c_str()) == 0) return true;
    ::unlink(beside->c_str());
    return false;
}

bool append(const std::string& path, Bytes data) {
    Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644));
    struct stat before {};
    if (!file || ::flock(file.get(), LOCK_EX) != 0 || ::fstat(file.get(), &before) != 0) return false;
    if (!S_ISREG(before.st_mode)) return write_all(file.get(), data) && file.close();
    if (write_all(file.get(), data) && ::fsync(file.get()) == 0) return file.close();
    std::ignore = ::ftruncate(file.get(), before.st_size);
    return false;
}

bool copy(const std::string& from, const std::string& to) {
    struct stat facts {};
    auto data = read(from);
    if (!data || ::stat(from.c_str(), &facts) != 0 || !replace(to, *data, 0600)) return false;
    const timespec times[] = {facts.st_atim, facts.st_mtim};
    return (::chown(to.c_str(), facts.st_uid, facts.st_gid) == 0 || errno == EPERM) &&
           ::chmod(to.c_str(), facts.st_mode & 07777) == 0 &&
           ::utimensat(AT_FDCWD, to.c_str(), times, 0) == 0;
}

bool write_private(const std::string& path, Bytes data) {
    ::unlink(path.c_str());
    Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
    if (!file) return false;
    if (write_all(file.get(), data) && file.close()) return true;
    ::unlink(path.c_str());
    return false;
}

bool is_ours(const std::string& path, bool secret) {
    // Whoever owns a link can let it lead elsewhere as soon as this has answered.
    struct stat name {
    }, facts{};
    if (::lstat(path.c_str(), &name) != 0 || ::stat(path.c_str(), &facts) != 0) return false;
    auto trusted = [](uid_t owner) { return owner == 0 || owner == geteuid(); };
    return trusted(name.st_uid) && trusted(facts.st_uid) && (facts.st_mode & (secret ? 077u : 022u)) == 0;
}

// Only who may change the file can open the lock's, and so nobody else can hold everybody up.
Lock::Lock(const std::string& path) : name_(behind_links(path) + ".lock") {
    while (!held_) {
        Descriptor file(::open(name_.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
        if (!file) return;
        const FileId id = id_of(file.get());
        held_ = t_locked.contains(id);
        if (held_) return;
        while (::flock(file.get(), LOCK_EX) != 0)
            if (errno != EINTR) return;
        // The holder before us has removed his file: then the turn is his who locks the next one.
        struct stat named {};
        if (::lstat(name_.c_str(), &named) != 0 || FileId(named.st_dev, named.st_ino) != id) continue;
        t_locked.insert(id);
        descriptor_ = file.keep_open();
        held_ = true;
    }
}

Lock::~Lock() {
    if (descriptor_ < 0) return;
    t_locked.erase(id_of(descriptor_));
    ::unlink(name_.c_str());
    ::flock(descriptor_, LOCK_UN);  // closing is not enough while a forked child has the descriptor
    ::close(descriptor_);
}

}  // namespace base::file
