#include "sim/machine/machine.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <memory>
#include <mutex>

#include "base/file.h"
#include "base/text.h"

namespace sim {

namespace {
std::recursive_mutex g_threads;      // the lock of the folder does not hold threads of one process apart
std::string g_directory;             // chosen by sim_use
std::unique_ptr<Machine> g_machine;  // opened by the first call

std::string chosen_directory() {
    if (!g_directory.empty()) return g_directory;
    if (const char* chosen = std::getenv("CVSIM_DIR")) return chosen;
    Dl_info here{};
    dladdr(reinterpret_cast<const void*>(&sim_use), &here);
    return std::filesystem::path(here.dli_fname).parent_path() / "machine";
}

// A record lock, not flock: a forked child shares its parent's flock and would walk in.
void set_lock(int file, short type) {
    struct flock range {};
    range.l_type = type;
    range.l_whence = SEEK_SET;
    while (fcntl(file, F_SETLKW, &range) != 0 && errno == EINTR) {
    }
}

int open_or_give_up(const std::string& path, int flags) {
    int file = ::open(path.c_str(), flags | O_CREAT | O_CLOEXEC, 0644);
    if (file < 0) give_up("cannot open " + path);
    return file;
}

i64 real_time_us() {
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    return now.tv_sec * i64{1'000'000} + now.tv_nsec / 1000;
}
}  // namespace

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

Machine::Machine(const std::string& folder) : directory(folder) {
    std::filesystem::create_directories(directory + "/state");
    lock_ = open_or_give_up(directory + "/state/lock", O_RDWR);
    log_ = open_or_give_up(directory + "/calls.log", O_WRONLY | O_APPEND);

    set_lock(lock_, F_WRLCK);
    load_if_changed();
    int clock = open_or_give_up(directory + "/state/clock", O_RDWR);
    struct stat facts {};
    bool fresh = ::fstat(clock, &facts) == 0 && facts.st_size == 0;
    void* shared = MAP_FAILED;
    if (::ftruncate(clock, sizeof(Marks)) == 0)
        shared = ::mmap(nullptr, sizeof(Marks), PROT_READ | PROT_WRITE, MAP_SHARED, clock, 0);
    ::close(clock);
    if (shared == MAP_FAILED) give_up("cannot map the clock of " + directory);
    marks = static_cast<Marks*>(shared);
    if (u64 start = description.only("host").number("start"); fresh && start != 0)
        marks->wall = static_cast<i64>(start) * 1'000'000 - real_time_us();
    set_lock(lock_, F_UNLCK);
}

Machine::~Machine() {
    ::munmap(marks, sizeof(Marks));
    ::close(lock_);
    ::close(log_);
}

Machine& Machine::in_use() {
    std::scoped_lock guard(g_threads);
    if (!g_machine) g_machine = std::make_unique<Machine>(chosen_directory());
    return *g_machine;
}

std::string Machine::place(const std::string& relative) const {
    std::filesystem::path path = std::filesystem::path(directory) / relative;
    std::filesystem::create_directories(path.parent_path());
    return path;
}

void Machine::load_if_changed() {
    const std::string path = directory + "/machine.txt";
    struct stat facts {};
    if (::stat(path.c_str(), &facts) != 0) give_up("no description: " + path);
    decltype(read_) now = {facts.st_ino, static_cast<u64>(facts.st_size), facts.st_mtim.tv_sec,
                           facts.st_mtim.tv_nsec};
    if (now.inode == read_.inode && now.size == read_.size && now.seconds == read_.seconds &&
        now.nanoseconds == read_.nanoseconds)
        return;
    auto text = base::file::read_text(path);
    if (!text) give_up("cannot read " + path);
    description = Description::parse(*text);
    renumber();
    chips.clear();  // what they hold when new may have changed
    scale = std::max<u64>(description.only("host").number("scale"), 1);
    read_ = now;
}

void Machine::save() {
    write_file(directory + "/machine.txt", base::bytes_of(description.to_text()));
    struct stat facts {};
    ::stat((directory + "/machine.txt").c_str(), &facts);
    read_ = {facts.st_ino, static_cast<u64>(facts.st_size), facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec};
}

Session::Session() : machine_((g_threads.lock(), Machine::in_use())) {
    set_lock(machine_.lock_, F_WRLCK);
    machine_.load_if_changed();
}

Session::~Session() {
    if (changed_) machine_.save();
    set_lock(machine_.lock_, F_UNLCK);
    g_threads.unlock();
}

std::optional<Session::Fault> Session::fault(const Request& request) {
    auto same_item = [&](const Record& record) {
        std::string_view wanted = record.text("region");
        return wanted.empty() || wanted == request.item ||
               (request.item.starts_with("0x") &&
                base::parse_number(wanted, 16) == base::parse_number(request.item, 16));
    };
    std::optional<Fault> found;
    for (Record* record : machine_.description.all("fault")) {
        if (record->text("call") != request.call || !same_item(*record)) continue;
        if (std::string_view on = record->text("on"); !on.empty() && on != request.on) continue;

        // How often each fault was met, over all processes: "name count" a line.
        const std::string path = machine_.place("state/faults");
        std::string counts, name = record->name();
        u64 met = 1;
        for (const std::string& line : base::split(base::file::read_text(path).value_or(""), '\n')) {
            std::size_t blank = line.rfind(' ');
            if (blank == line.npos) continue;
            if (line.substr(0, blank) == name)
                met += base::parse_number(line.substr(blank + 1)).value_or(0);
            else
                counts += line + "\n";
        }
        write_file(path, base::bytes_of(counts + name + " " + std::to_string(met) + "\n"));

        u64 first = record->number("nth"), times = record->number("times");
        if (found || met < first || (times != 0 && met >= first + times)) continue;
        found = Fault{{}, record->number("after") != 0};
        for (std::string_view key : {"status", "errno"})
            if (!record->text(key).empty()) found->answer = static_cast<u32>(record->number(key));
        if (!record->text("short").empty()) limit_ = record->number("short");
    }
    return found;
}

u32 Session::serve(const Request& request, const std::function<u32()>& act) {
    std::optional<Fault> fault = this->fault(request);
    u32 result = 0;
    if (!fault || !fault->answer || fault->after) result = act();
    if (fault && fault->answer) result = *fault->answer;

    auto number = [](const std::optional<u64>& field) { return field ? std::to_string(*field) : "-"; };
    auto word = [](const std::string& field) { return field.empty() ? "-" : field.c_str(); };
    std::string line = base::format(
        "%llu %d %.*s %s %s %s %s 0x%x%s%s\n", static_cast<unsigned long long>(++machine_.marks->calls),
        getpid(), static_cast<int>(request.call.size()), request.call.data(), word(request.on),
        word(request.item), number(request.size).c_str(), number(request.option).c_str(), result,
        remark_.empty() ? "" : " ", remark_.c_str());
    if (::write(machine_.log_, line.data(), line.size()) < 0) give_up("cannot write the call log");
    remark_.clear();
    limit_ = ~u64{0};
    return result;
}

}  // namespace sim

void sim_use(const char* directory) {
    std::scoped_lock guard(sim::g_threads);
    sim::g_directory = directory;
    sim::g_machine.reset();
}
