#include "base/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <utility>

#include "base/host.h"
#include "base/replacement.h"

namespace base::file {

namespace {
// What could not be written.
Bytes write_most(int descriptor, Bytes data) {
    while (!data.empty()) {
        ssize_t written = ::write(descriptor, data.data(), data.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) break;
        data = data.subspan(static_cast<std::size_t>(written));
    }
    return data;
}
bool write_all(int descriptor, Bytes data) { return write_most(descriptor, data).empty(); }

// Our last write, unless somebody has added to the file since.
void take_back(int descriptor, std::size_t size) {
    struct stat facts {};
    const off_t end = ::lseek(descriptor, 0, SEEK_CUR);
    if (::fstat(descriptor, &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_size == end)
        std::ignore = ::ftruncate(descriptor, end - static_cast<off_t>(size));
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

constexpr const char* kOwnDescriptors = "/proc/self/fd/";

using FileId = std::pair<dev_t, ino_t>;
FileId id_of(int descriptor) {
    struct stat facts {};
    ::fstat(descriptor, &facts);
    return {facts.st_dev, facts.st_ino};
}

// The thread that holds a lock, as the modification time of the lock's file: the three libraries of a process
// see it there, it needs no room on a full disk, and reading the file leaves it alone.
time_t this_thread() {
    constexpr int kThreadBits = 22, kNumberingBits = 9;  // all file systems keep 31 bits of seconds
    struct stat numbering {};                            // containers number their threads alike
    ::stat("/proc/self/ns/pid", &numbering);
    return static_cast<time_t>(numbering.st_ino % (1u << kNumberingBits) << kThreadBits) | ::gettid();
}
bool is_held_by(time_t thread, int descriptor) {
    struct stat facts {};
    return ::fstat(descriptor, &facts) == 0 && facts.st_mtim.tv_sec == thread;
}
// Its access time is 0 while somebody waits.
bool is_awaited(int descriptor) {
    struct stat facts {};
    return ::fstat(descriptor, &facts) == 0 && facts.st_atim.tv_sec == 0;
}
bool wait_for_turn(int descriptor) {
    const timespec times[] = {{0, 0}, {0, UTIME_OMIT}};
    ::futimens(descriptor, times);
    while (::flock(descriptor, LOCK_EX) != 0)
        if (errno != EINTR) return false;
    return true;
}
Guard<> opening;  // so that a child which is forked meanwhile knows what to close
bool mark_as_held_by(time_t thread, int descriptor) {
    const timespec times[] = {{0, UTIME_OMIT}, {thread, 0}};
    return ::futimens(descriptor, times) == 0;
}
}  // namespace

std::optional<std::vector<u8>> read(const std::string& path, u64 most) {
    return read_as<std::vector<u8>>(path, most);
}
std::optional<std::string> read_text(const std::string& path, u64 most) {
    return read_as<std::string>(path, most);
}

// Lets `make` give a file a free name beside the other; nothing when it cannot. Others may write to the same
// folder: what they left there is neither followed nor touched.
std::optional<std::string> Replacement::name_beside(auto make) const {
    if (writers_ == Writers::kInTurn) {
        const std::string name = target_.name() + ".being_saved";
        ::unlinkat(target_.folder(), name.c_str(), 0);
        return make(name.c_str()) ? std::optional(name) : std::nullopt;
    }
    for (int i = 0;; ++i) {
        std::string name = target_.name() + "." + std::to_string(i);
        if (make(name.c_str())) return name;
        if (errno != EEXIST) return std::nullopt;
    }
}

Replacement::Replacement(const std::string& path, u32 mode, Writers writers)
    : target_(path), writers_(writers), old_(target_.old()) {
    if (!target_) return;
    if (target_.is_special()) {
        if (mode == kOnlyForUs && target_.is_planted())
            errno = EACCES;  // whoever has left the pipe would read what is only for us
        else
            descriptor_ = target_.open(O_WRONLY | O_TRUNC);  // it may be a file that has lost its name
        return;
    }
    if (old_ && mode == kOnlyForUs) {
        old_->st_mode = mode;
        old_->st_uid = ::geteuid();
        old_->st_gid = ::getegid();
    }
    if (old_) mode = kOnlyForUs;

    // It gets a name only when it is whole, where the host and the file system can do that.
    if (::access(kOwnDescriptors, X_OK) == 0)
        descriptor_ = ::openat(target_.folder(), ".", O_TMPFILE | O_WRONLY | O_CLOEXEC, mode);
    if (descriptor_ >= 0) return;
    beside_ = name_beside([&](const char* free) {
        descriptor_ = ::openat(target_.folder(), free, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        return descriptor_ >= 0;
    });
}

Replacement::~Replacement() {
    if (descriptor_ >= 0) ::close(descriptor_);
    if (beside_) ::unlinkat(target_.folder(), beside_->c_str(), 0);
}

bool Replacement::write(Bytes data) {
    if (*this && !write_all(descriptor_, data)) ::close(std::exchange(descriptor_, -1));
    return static_cast<bool>(*this);
}

// On the disk, like the old one, and with a name beside it.
bool Replacement::make_ready() {
    if (old_ && ::fchown(descriptor_, old_->st_uid, old_->st_gid) != 0 && errno != EPERM) return false;
    if ((old_ && ::fchmod(descriptor_, old_->st_mode & 07777) != 0) || ::fsync(descriptor_) != 0)
        return false;
    const std::string own = kOwnDescriptors + std::to_string(descriptor_);
    if (!beside_)
        beside_ = name_beside([&](const char* free) {
            return ::linkat(AT_FDCWD, own.c_str(), target_.folder(), free, AT_SYMLINK_FOLLOW) == 0;
        });
    return beside_.has_value();
}

bool Replacement::commit() {
    if (!*this) return false;
    const bool ready = target_.is_special() || make_ready();
    // What is printed next must not go over a file without a name that is the standard output, too.
    if (target_.is_special() && id_of(descriptor_) == id_of(STDOUT_FILENO))
        ::lseek(STDOUT_FILENO, 0, SEEK_END);
    if (::close(std::exchange(descriptor_, -1)) != 0 || !ready) return false;
    if (beside_ &&
        ::renameat(target_.folder(), beside_->c_str(), target_.folder(), target_.name().c_str()) != 0)
        return false;
    beside_.reset();
    return true;
}

bool replace(const std::string& path, Bytes data, u32 mode) {
    Replacement file(path, mode);
    return file.write(data) && file.commit();
}

bool replace_in_turn(const std::string& path, Bytes data, u32 mode) {
    Replacement file(path, mode, Replacement::Writers::kInTurn);
    return file.write(data) && file.commit();
}

bool append(int descriptor, Bytes data) {
    const Bytes lost = write_most(descriptor, data);
    if (!lost.empty()) take_back(descriptor, data.size() - lost.size());
    return lost.empty();
}

bool append(const std::string& path, Bytes data) {
    const Place place(path);
    Descriptor file(place ? place.open(O_WRONLY | O_CREAT | O_APPEND, 0644) : -1);
    if (!file || !append(file.get(), data)) return false;
    if (place.is_special() || ::fsync(file.get()) == 0) return file.close();
    take_back(file.get(), data.size());
    return false;
}

bool can_append(const std::string& path) {
    const Place place(path);
    if (!place) return false;
    if (!place.old()) return ::faccessat(place.folder(), ".", W_OK | X_OK, 0) == 0;
    if (!place.is_special()) return static_cast<bool>(Descriptor(place.open(O_WRONLY | O_APPEND)));
    if (S_ISDIR(place.old()->st_mode)) errno = EISDIR;
    // Whoever reads a pipe would take a second open for the end.
    return !S_ISDIR(place.old()->st_mode) && ::access(path.c_str(), W_OK) == 0;
}

bool copy(const std::string& from, const std::string& to) {
    struct stat facts {};
    auto data = read(from);
    if (!data || ::stat(from.c_str(), &facts) != 0 || !replace_in_turn(to, *data, kOnlyForUs)) return false;
    const timespec times[] = {facts.st_atim, facts.st_mtim};
    return (::chown(to.c_str(), facts.st_uid, facts.st_gid) == 0 || errno == EPERM) &&
           ::chmod(to.c_str(), facts.st_mode & 07777) == 0 &&
           ::utimensat(AT_FDCWD, to.c_str(), times, 0) == 0;
}

std::optional<std::string> write_temporary(const std::string& prefix, Bytes data,
                                           const std::string& extension) {
    std::string path = prefix + ".XXXXXX" + extension;
    Descriptor file(::mkostemps(path.data(), static_cast<int>(extension.size()), O_CLOEXEC));
    if (!file) return std::nullopt;
    if (write_all(file.get(), data) && file.close()) return path;
    ::unlink(path.c_str());
    return std::nullopt;
}

void make_folder(const std::string& path) {
    if (path.empty() || ::mkdir(path.c_str(), 0755) == 0 || errno != ENOENT) return;
    make_folder(path.substr(0, path.rfind('/')));
    ::mkdir(path.c_str(), 0755);
}

bool is_ours(const std::string& path, bool secret) {
    // Whoever owns a link can let it lead elsewhere as soon as this has answered.
    struct stat name {
    }, facts{};
    if (::lstat(path.c_str(), &name) != 0 || ::stat(path.c_str(), &facts) != 0) return false;
    return is_trusted(name.st_uid) && is_trusted(facts.st_uid) &&
           (facts.st_mode & (secret ? 077u : 022u)) == 0;
}

std::FILE* open(const char* path, const char* mode) try {
    int flags = *mode == 'w' ? O_CREAT | O_TRUNC : *mode == 'a' ? O_CREAT | O_APPEND : 0;
    flags |= std::strchr(mode, '+') ? O_RDWR : *mode == 'r' ? O_RDONLY : O_WRONLY;
    const Place place(path ? path : "");
    Descriptor file(place ? place.open(flags, 0666) : -1);
    std::FILE* const stream = file ? ::fdopen(file.get(), mode) : nullptr;
    if (stream) file.keep_open();
    return stream;
} catch (const std::bad_alloc&) {
    errno = ENOMEM;
    return nullptr;
}

// Only who may change the file can open the lock's, and so nobody else can hold everybody up.
Lock::Lock(const std::string& path, Turn turn) : place_(path), name_(place_.name() + ".lock") {
    for (; place_ && !held_; close_file()) {
        if (!open_file()) return;
        stops_wait_.emplace();
        if (::flock(descriptor_, LOCK_EX | LOCK_NB) != 0) {
            held_ = is_held_by(this_thread(), descriptor_);
            if (held_) continue;
            is_busy_ = turn == Turn::OnlyIfFree;
            stops_wait_.reset();
            if (is_busy_ || !wait_for_turn(descriptor_)) break;
            stops_wait_.emplace();
        }
        // The holder before us has removed his file: then the turn is his who locks the next one.
        struct stat named {};
        if (::fstatat(place_.folder(), name_.c_str(), &named, AT_SYMLINK_NOFOLLOW) != 0 ||
            FileId(named.st_dev, named.st_ino) != id_of(descriptor_))
            continue;
        held_ = mark_as_held_by(this_thread(), descriptor_);
        if (!held_) break;  // an inner lock of this thread would wait for us
        return;
    }
    if (!held_) stops_wait_.reset();
    close_file();
}

Lock::~Lock() {
    if (descriptor_ < 0) return;
    const bool is_wanted = is_awaited(descriptor_);
    ::unlinkat(place_.folder(), name_.c_str(), 0);
    ::flock(descriptor_, LOCK_UN);  // closing is not enough while a program has the descriptor, too
    close_file();
    // Whoever takes it again at once is faster than those who have yet to wake up.
    if (is_wanted) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

bool Lock::is_held_here(const std::string& path) {
    const Place place(path);
    const std::string name = place.name() + ".lock";
    const Descriptor file(place ? ::openat(place.folder(), name.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC)
                                : -1);
    return file && is_held_by(this_thread(), file.get());
}

bool Lock::open_file() {
    std::scoped_lock guard(opening);
    descriptor_ = ::openat(place_.folder(), name_.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    return descriptor_ >= 0;
}

void Lock::close_file() {
    if (descriptor_ >= 0) ::close(std::exchange(descriptor_, -1));
}

void Lock::leave_to_parent() {
    if (!host::is_starting_program()) close_file();
}

}  // namespace base::file
