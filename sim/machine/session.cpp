// One call from outside: alone with the machine, perhaps answered by a fault, and logged.
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <filesystem>

#include "base/file.h"
#include "base/text.h"
#include "sim/machine/machine.h"

namespace sim {

namespace {
// A Session is one call's hold on the machine: it waits for its turn, loads the machine, and on
// leaving saves what changed and passes the turn on. In between, serve asks fault whether a fault
// record meets the request, runs the work unless the fault answers in its place, and logs the
// outcome. Threads of one process meet at Machine::threads, processes at the turn in
// machine_.marks. The fault counts and the log are files that rely on both.
constexpr off_t kLongestLog = 16 << 20;
constexpr u64 kCallsBetweenMeasures = 256;

pid_t g_process = ::getpid();
// Only the child needs a handler: without it, it would write its parent's process id into the log.
[[maybe_unused]] const int g_follows_forks =
    ::pthread_atfork(nullptr, nullptr, [] { g_process = ::getpid(); });
}  // namespace

void with_description(std::string_view what, const std::function<void()>& work) {
    const char* kTooLong = ": a value in the description is too long";
    try {
        work();
    } catch (const base::OutOfView&) {
        give_up(std::string(what) + kTooLong);
    } catch (const std::filesystem::filesystem_error& problem) {
        give_up(std::string(what) + (problem.code() == std::errc::filename_too_long
                                         ? kTooLong
                                         : ": " + problem.code().message()));
    }
}

// The comma takes the thread lock before in_use is asked. Sessions may nest within a thread, so
// that lock has to be one its holder can take again; only the outermost session takes the turn and
// loads.
Session::Session() : machine_((Machine::threads.lock(), Machine::in_use())) {
    if (machine_.sessions_++ > 0) return;  // part of a call that has the machine already
    machine_.marks->turn.lock();
    machine_.load_if_changed();
}

Session::~Session() {
    // Saving comes before the turn goes, or the next process could load the old state.
    if (changed_) machine_.save();
    if (--machine_.sessions_ == 0) machine_.marks->turn.unlock();
    Machine::threads.unlock();
}

std::optional<Session::Fault> Session::fault(const Request& request) {
    auto same_item = [&](const Record& record) {
        std::string_view wanted = record.text("region");
        return wanted.empty() || wanted == request.item ||
               (request.item.starts_with("0x") &&
                base::parse_number(wanted, 16) == base::parse_number(request.item, 16));
    };
    std::optional<Fault> found;
    with_errno_ = false;
    for (const Record* record : machine_.faults) {
        const std::string_view call = record->text("call");  // without one: every call that the log tells
        if ((call.empty() ? request.frequent : call != request.call) || !same_item(*record)) continue;
        if (std::string_view on = record->text("on"); !on.empty() && on != request.on) continue;

        // How often each fault was met, over all processes: "name count" a line.
        const std::string path = machine_.place("state/faults");
        // The file is rewritten without this fault's line, which then goes to the end with one
        // more: "disk 2" becomes "disk 3".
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
        // With nth 3 and times 2 the third and fourth meetings bring the fault; times 0 sets no
        // end. The first match wins, but later records have had their meeting counted by now.
        if (found || met < first || (times != 0 && met >= first + times)) continue;
        found = Fault{{}, record->number("after") != 0, record->number("kill") != 0};
        for (std::string_view key : {"status", "errno"})
            if (!record->text(key).empty()) found->answer = static_cast<u32>(record->number(key));
        with_errno_ = !record->text("errno").empty();
        // A short fault gets no default answer, so without a status or errno the work still runs,
        // under the limit.
        if (!record->text("short").empty())
            limit_ = record->number("short");
        else if (!found->answer)
            found->answer = 1;  // a missing path or a failing program needs no status
    }
    return found;
}

u32 Session::serve(const Request& request, const std::function<u32()>& act) {
    std::optional<Fault> fault = this->fault(request);
    u32 result = 0;
    if (!fault || !fault->answer || fault->after) with_description(request.call, [&] { result = act(); });
    // The kill strikes with the turn still held and this session neither saved nor logged;
    // Turn::lock lets the next process go on from there.
    if (fault && fault->kill) ::raise(SIGKILL);
    if (fault && fault->answer) result = *fault->answer;

    if (!request.frequent || machine_.description.only("host").number("logregs") != 0) log(request, result);
    remark_.clear();
    // A session can serve again, so the limit of a short fault must not outlive its call.
    limit_ = ~u64{0};
    return result;
}

void Session::log(const Request& request, u32 result) const {
    auto number = [](const std::optional<u64>& field) { return field ? std::to_string(*field) : "-"; };
    auto word = [](std::string field) {  // blanks part the fields
        std::replace(field.begin(), field.end(), ' ', '_');
        return field.empty() ? "-" : field;
    };
    std::string line = base::format(
        "%llu %d %.*s %s %s %s %s 0x%x%s%s\n", static_cast<unsigned long long>(++machine_.marks->calls),
        g_process, static_cast<int>(request.call.size()), request.call.data(), word(request.on).c_str(),
        word(request.item).c_str(), number(request.size).c_str(), number(request.option).c_str(), result,
        remark_.empty() ? "" : " ", remark_.c_str());
    // A limit on file sizes is how tests fill the disk of the host, not that of the simulation.
    if (::write(machine_.log_, line.data(), line.size()) < 0 && errno != EFBIG)
        give_up("cannot write the call log");
    // The length is looked at once in 256 calls, so the log may pass 16777216 bytes by what those
    // calls add.
    if (machine_.marks->calls % kCallsBetweenMeasures != 0 ||
        ::lseek(machine_.log_, 0, SEEK_CUR) < kLongestLog)
        return;
    // Copied and emptied, not renamed: other processes have the file open.
    const std::string log = machine_.directory + "/calls.log";
    if (!base::file::copy(log, log + ".old") || ::ftruncate(machine_.log_, 0) != 0)
        give_up("cannot shorten the call log");
}

}  // namespace sim
