#include "sim/machine/machine.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <memory>

#include "base/file.h"
#include "base/text.h"
#include "sim/machine/host/programs.h"

namespace sim {

namespace {
constexpr const char* kDescription = "machine.txt";

std::string g_directory;       // chosen by sim_use
Machine* g_machine = nullptr;  // opened by the first call

std::string chosen_directory() {
    if (!g_directory.empty()) return g_directory;
    if (const char* chosen = std::getenv("CVSIM_DIR")) {
        if (!*chosen)
            give_up("CVSIM_DIR is empty: unset it, or name a folder with a copy of sim/machine.txt");
        return chosen;
    }
    return library_folder() + "/machine";
}

// Looks before anything is made: a mistyped name must not become a folder.
std::string usable(const std::string& folder) {
    if (::access((folder + "/" + kDescription).c_str(), R_OK) != 0)
        give_up("no description in " + folder + " (machine.txt: " + std::strerror(errno) + ")");
    if (::access(folder.c_str(), W_OK) != 0)
        give_up("cannot write " + folder + " (" + std::strerror(errno) +
                "): name a folder of your own, with a copy of sim/machine.txt, in CVSIM_DIR");
    return std::filesystem::absolute(folder);
}

int open_or_give_up(const std::string& path, int flags) {
    int file = ::open(path.c_str(), flags | O_CREAT | O_CLOEXEC, 0644);
    if (file < 0) give_up("cannot open " + path + ": " + std::strerror(errno));
    return file;
}

bool lock_file(int file, int how) {
    while (::flock(file, how) != 0)
        if (errno != EINTR) return false;
    return true;
}

i64 real_time_us() {
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    return now.tv_sec * i64{1'000'000} + now.tv_nsec / 1000;
}
}  // namespace

std::string library_folder() {
    Dl_info here{};
    dladdr(reinterpret_cast<const void*>(&sim_use), &here);
    return std::filesystem::path(here.dli_fname).parent_path();
}

std::string hex(u64 number) { return base::format("0x%llx", static_cast<unsigned long long>(number)); }

void write_file(const std::string& path, base::Bytes data) {
    std::string beside = path + ".new";
    int file = open_or_give_up(beside, O_WRONLY | O_TRUNC);
    bool written = ::write(file, data.data(), data.size()) == static_cast<ssize_t>(data.size());
    // The kernel's own stamps are too coarse to tell two changes in a row apart.
    timespec stamps[2];
    clock_gettime(CLOCK_REALTIME, &stamps[0]);
    stamps[1] = stamps[0];
    ::futimens(file, stamps);
    ::close(file);
    if (!written || ::rename(beside.c_str(), path.c_str()) != 0) give_up("cannot write " + path);
}

std::recursive_mutex Machine::threads;

namespace {
#ifdef __SANITIZE_ADDRESS__
bool runs(const std::filesystem::path& thread) {
    const std::string facts = base::file::read_text(thread / "stat").value_or("");
    const std::size_t state = facts.rfind(") ") + 2;
    return state < facts.size() && (facts[state] == 'R' || facts[state] == 'D');
}

// The sanitizer's allocator is not made for forks: a thread that just allocates would leave it locked in the
// child for ever. Without answers from the machine all threads soon sleep, except those that never ask it.
void let_others_come_to_rest() {
    for (int tries = 0; tries < 1000; ++tries) {
        if (std::ranges::count_if(std::filesystem::directory_iterator("/proc/self/task"), runs) <= 1) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}
#else
void let_others_come_to_rest() {}
#endif

// A child finds the machine as it is between two calls, whatever other threads do. There the lock is made
// anew, for its thread has another number than the one that took it; its release is for the thread sanitizer.
[[maybe_unused]] const int g_forks = pthread_atfork(
    [] {
        Machine::threads.lock();
        let_others_come_to_rest();
    },
    [] { Machine::threads.unlock(); },
    [] {
        Machine::threads.unlock();
        new (&Machine::threads) std::recursive_mutex;
    });
}  // namespace

Machine::Machine(const std::string& folder) : directory(usable(folder)) {
    folder_ = ::open(directory.c_str(), O_PATH | O_CLOEXEC);
    lock_ = open_or_give_up(place("state/lock"), O_RDWR);
    log_ = open_or_give_up(directory + "/calls.log", O_WRONLY | O_APPEND);

    map_marks();
    marks->turn.lock();
    load_if_changed();
    if (u64 start = description.only("host").number("start");
        marks->calls == 0 && marks->wall == 0 && start != 0)
        marks->wall = static_cast<i64>(start) * 1'000'000 - real_time_us();
    marks->turn.unlock();
}

// A command makes a thousand calls, so their turns are taken in shared memory, without the kernel. The first
// user of the folder makes that mutex anew, and switches the chips on.
void Machine::map_marks() {
    int clock = open_or_give_up(directory + "/state/clock", O_RDWR);
    lock_file(clock, LOCK_EX);  // one newcomer at a time
    void* shared = MAP_FAILED;
    if (::ftruncate(clock, sizeof(Marks)) == 0)
        shared = ::mmap(nullptr, sizeof(Marks), PROT_READ | PROT_WRITE, MAP_SHARED, clock, 0);
    if (shared == MAP_FAILED) give_up("cannot map the clock of " + directory);
    marks = static_cast<Marks*>(shared);
    if (lock_file(lock_, LOCK_EX | LOCK_NB)) {
        marks->turn.make();
        std::error_code none_yet;
        std::filesystem::remove_all(directory + "/state/registers", none_yet);
    }
    lock_file(lock_, LOCK_SH);
    lock_file(clock, LOCK_UN);
    ::close(clock);
}

Machine::~Machine() {
    ::munmap(marks, sizeof(Marks));
    ::close(folder_);
    ::close(lock_);
    ::close(log_);
}

Machine& Machine::in_use() {
    std::scoped_lock guard(threads);
    if (!g_machine) g_machine = new Machine(chosen_directory());
    return *g_machine;
}

std::string Machine::place(const std::string& relative) const {
    std::filesystem::path path = std::filesystem::path(directory) / relative;
    std::error_code failed;
    std::filesystem::create_directories(path.parent_path(), failed);
    if (failed) give_up("cannot make " + path.parent_path().string() + ": " + failed.message());
    return path;
}

Machine::Stamp Machine::stamp() const {
    struct stat facts {};
    if (::fstatat(folder_, kDescription, &facts, 0) != 0) {
        // A test may take the folder away before the last handle is closed.
        if (read_ == Stamp()) give_up("no description in " + directory);
        return read_;
    }
    return {facts.st_ino, facts.st_size, facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec};
}

void Machine::load_if_changed() {
    Stamp now = stamp();
    if (now == read_) return;
    auto text = base::file::read_text(directory + "/" + kDescription);
    if (!text) give_up("cannot read the description in " + directory);
    description = Description::parse(*text);
    renumber();
    faults = description.all("fault");
    number_luns();
    chips.clear();  // what they hold when new may have changed
    scale = std::max<u64>(description.only("host").number("scale"), 1);
    read_ = now;
    ++edition;
}

void Machine::number_luns() {
    luns_.clear();
    for (Record* record : description.all("lun"))
        for (const std::string& target : record->list("of")) {
            Luns& luns = luns_[target];
            luns.all.push_back(record);
            luns.numbered.emplace(record->number("number"), record);
        }
}

const Luns& Machine::luns_of(const std::string& target) const {
    static const Luns kNone;
    auto found = luns_.find(target);
    return found == luns_.end() ? kNone : found->second;
}

Record* Machine::find_lun(const std::string& target, u64 number) const {
    const Luns& luns = luns_of(target);
    auto found = luns.numbered.find(number);
    return found == luns.numbered.end() ? nullptr : found->second;
}

void Machine::save() {
    write_file(directory + "/" + kDescription, base::bytes_of(description.to_text()));
    read_ = stamp();
    ++edition;
}

}  // namespace sim

void sim_use(const char* directory) {
    std::scoped_lock guard(sim::Machine::threads);
    sim::g_directory = directory;
    delete std::exchange(sim::g_machine, nullptr);
    ++sim::Machine::edition;
}
