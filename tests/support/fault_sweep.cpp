#include "tests/support/fault_sweep.h"

#include <fstream>
#include <map>

#include "base/file.h"
#include "base/host.h"
#include "hbacli/commands.h"
#include "sim/machine/card/cards.h"
#include "sim/machine/machine.h"
#include "tests/support/command_line.h"

namespace {

namespace fs = std::filesystem;

// What a command changes of a machine; its system files are left out.
void copy_state(const std::string& from, const std::string& to,
                std::initializer_list<const char*> parts = {"/flash", "/state"}) {
    constexpr auto kOver = fs::copy_options::overwrite_existing;
    for (const char* part : parts) {
        for (const std::string& machine : {from, to}) fs::create_directory(machine + part);
        for (const auto& file : fs::directory_iterator(to + part))
            if (file.path().filename() != "clock") fs::remove(file);
        for (const auto& file : fs::directory_iterator(from + part))
            if (file.path().filename() != "clock") fs::copy(file, to + part, kOver);
    }
    fs::copy_file(from + "/machine.txt", to + "/machine.txt", kOver);
}

// The flash of all cards as the command leaves it. Some chips have 16 MB: each is read in one piece, into
// memory that is used again.
class Flash {
  public:
    Flash(const std::string& machine, void (*forget)(base::MutableBytes)) : forget_(forget) {
        for (const auto& file : fs::directory_iterator(machine + "/flash"))
            read(file.path(), chips_[file.path().filename()]);
    }
    bool is_in(const std::string& machine) {
        return std::ranges::all_of(chips_, [&](const auto& chip) {
            const std::string path = machine + "/flash/" + chip.first;
            if (!fs::exists(path)) return false;  // never written to
            read(path, now_);
            return now_ == chip.second;
        });
    }

    // Every byte is as here or as in the other one.
    bool is_mixed_with(const Flash& other, const std::string& machine) {
        return std::ranges::all_of(chips_, [&](const auto& chip) {
            read(machine + "/flash/" + chip.first, now_);
            const std::vector<u8>& second = other.chips_.at(chip.first);
            for (std::size_t at = 0; at < now_.size(); ++at)
                if (now_[at] != chip.second[at] && now_[at] != second[at]) return false;
            return true;
        });
    }

  private:
    void read(const std::string& path, std::vector<u8>& content) const {
        content.resize(fs::file_size(path));
        std::ifstream(path, std::ios::binary)
            .read(reinterpret_cast<char*>(content.data()), static_cast<std::streamsize>(content.size()));
        if (forget_) forget_(content);
    }

    void (*forget_)(base::MutableBytes);
    std::map<std::string, std::vector<u8>> chips_;
    std::vector<u8> now_;
};

void restart_host(const Machine& machine) {
    auto description = sim::Description::parse(*base::file::read_text(machine.directory + "/machine.txt"));
    for (const sim::Record* card : description.all("card")) sim_reboot(card->name().c_str());
    sim::Session session;  // a chip that nobody has written to has no file yet
    for (const sim::Record* port : session->description.all("fcport")) chip_of(session, *port).chip.bytes();
}

std::string fault_for(const Machine::Call& call) {
    std::string record = "\n[fault sweep]\ncall = " + call.name + "\n";
    if (call.on != "-") record += "on = " + call.on + "\n";
    if (call.item != "-") record += "region = " + call.item + "\n";
    return record;
}

// Each call that the log tells of, as `add` makes it fail: it gets the call, the record up to that call, and
// the way to fail.
std::vector<std::string> faults_for(const std::vector<Machine::Call>& calls,
                                    const std::vector<Machine::Call>& left_out,
                                    void (*add)(const Machine::Call&, const std::string&, const std::string&,
                                                std::vector<std::string>&)) {
    std::vector<std::string> faults;
    std::map<std::string, int> met, skipped;
    for (const Machine::Call& call : left_out) ++skipped[fault_for(call)];
    for (const Machine::Call& call : calls) {
        if (call.name == "SDGetVariableValue") continue;  // its answer is no status
        std::string record = fault_for(call);
        const int nth = ++met[record];
        if (nth <= skipped[record]) continue;
        record += "nth = " + std::to_string(nth) + "\n";
        add(call, record, call.name.find("SD") < 2 ? "status = 0x2000006F\n" : "errno = 5\n", faults);
    }
    return faults;
}

void add_each_way(const Machine::Call& call, const std::string& record, const std::string& failure,
                  std::vector<std::string>& faults) {
    const bool is_read = call.name.starts_with("SDGet");
    faults.push_back(record + failure);
    if (!is_read) faults.push_back(record + failure + "after = 1\n");
    if (call.name.starts_with("SDUpdateOptionRom"))
        faults.push_back(record + failure + "after = 1\nshort = 40\n");
    if (is_read && call.size != "-") faults.push_back(record + "short = 200\n");
}

void add_each_length(const Machine::Call&, const std::string& record, const std::string& failure,
                     std::vector<std::string>& faults) {
    for (const char* times : {"1", "2", "0"})  // 0: for good
        faults.push_back(record + failure + "times = " + times + "\n");
}

int run(const std::string& command) {
    const int status = run_command_line(command);
    cleanup();
    return status;
}

std::vector<Machine::Call> calls_of(const Machine& machine, const std::string& command) {
    if (command.empty()) return {};
    machine.forget_calls();
    run(command);
    return machine.calls();
}

FileContents read_files(const std::vector<std::string>& names) {
    FileContents contents;
    for (const std::string& name : names)
        contents[name] = base::file::read_text(base::host::path(name)).value_or("");
    return contents;
}

void put_back(const FileContents& contents) {
    for (const auto& [name, content] : contents) {
        const std::string path = base::host::path(name);
        fs::remove(path);
        if (!content.empty()) std::ofstream(path) << content;
    }
}

}  // namespace

std::string hidden_failures(Machine& machine, const std::string& command, void (*forget)(base::MutableBytes),
                            const std::string& but_of) {
    const Folder before;
    const std::vector<Machine::Call> left_out = calls_of(machine, but_of);
    copy_state(machine.directory, before.path);
    machine.forget_calls();
    if (run(command) != 0) return "the command fails without a fault\n";
    const std::vector<std::string> faults = faults_for(machine.calls(), left_out, add_each_way);
    restart_host(machine);
    Flash meant(machine.directory, forget);

    std::string found;
    for (const std::string& fault : faults) {
        machine.restart();  // and lets go of the files
        copy_state(before.path, machine.directory);
        std::ofstream(machine.directory + "/machine.txt", std::ios::app) << fault;
        if (run(command) != 0) continue;
        restart_host(machine);
        if (!meant.is_in(machine.directory)) found += fault;
    }
    machine.restart();
    copy_state(before.path, machine.directory);
    return found;
}

std::string hidden_file_failures(Machine& machine, const std::string& command,
                                 const std::vector<std::string>& files,
                                 const std::function<bool(const FilesOfARun&)>& is_sound,
                                 const std::string& but_of) {
    const Folder state;
    const std::vector<Machine::Call> left_out = calls_of(machine, but_of);
    copy_state(machine.directory, state.path, {"/state"});
    FilesOfARun contents = {.before = read_files(files), .meant = {}, .now = {}};
    machine.forget_calls();
    if (run(command) != 0) return "the command fails without a fault\n";
    const std::vector<std::string> faults = faults_for(machine.calls(), left_out, add_each_length);
    contents.meant = read_files(files);

    std::string found;
    for (const std::string& fault : faults) {
        copy_state(state.path, machine.directory, {"/state"});
        machine.restart();
        put_back(contents.before);
        std::ofstream(machine.directory + "/machine.txt", std::ios::app) << fault;
        machine.restart();
        const int status = run(command);
        copy_state(state.path, machine.directory, {"/state"});
        machine.restart();  // the files can be read again
        contents.now = read_files(files);
        if (status == 0 && !is_sound(contents)) found += fault;
    }
    put_back(contents.before);
    return found;
}

namespace {

// Where the adapter holds what the command writes, and how often it was read before.
std::string busy_behind(const std::vector<Machine::Call>& calls, std::size_t write) {
    const Machine::Call& cut = calls[write];
    const std::string read = cut.name == "SDUpdateNVRam" ? "SDGetNVRam" : "SDGetOptionRomEx";
    const auto is_read = [&](const Machine::Call& call) {
        return call.name == read && call.item == cut.item;
    };
    const auto before = std::count_if(calls.begin(), calls.begin() + static_cast<long>(write), is_read);
    return "\n[fault busy]\ncall = " + read + "\nregion = " + cut.item +
           "\nstatus = 0x20000067\nnth = " + std::to_string(before + 1) + "\n";
}

std::vector<std::string> cuts_for(const std::vector<Machine::Call>& calls) {
    std::vector<std::string> cuts;
    std::map<std::string, int> met;
    for (std::size_t i = 0; i < calls.size(); ++i) {
        if (!calls[i].name.starts_with("SDUpdateOptionRom") && calls[i].name != "SDUpdateNVRam") continue;
        std::string record = fault_for(calls[i]);
        record += "nth = " + std::to_string(++met[record]) + "\nstatus = 0x2000006F\nafter = 1\nshort = " +
                  std::to_string(std::stoul(calls[i].size) / 2) + "\n";
        cuts.push_back(record);
        cuts.push_back(record + busy_behind(calls, i));
    }
    return cuts;
}

// As a first write does.
void make_flash_files() {
    sim::Session session;
    for (const sim::Record* port : session->description.all("fcport"))
        sim::chip_of(session, *port).chip.bytes();
}

}  // namespace

std::string losses_by_cut_writes(Machine& machine, const std::string& command) {
    const Folder before;
    make_flash_files();
    restart_host(machine);
    copy_state(machine.directory, before.path);
    Flash old(machine.directory, nullptr);
    machine.forget_calls();
    if (run(command) != 0) return "the command fails without a fault\n";
    const std::vector<std::string> cuts = cuts_for(machine.calls());
    restart_host(machine);
    Flash meant(machine.directory, nullptr);
    if (cuts.empty() || old.is_in(machine.directory)) return "the command changes nothing\n";

    std::string found;
    for (const std::string& cut : cuts) {
        machine.restart();
        copy_state(before.path, machine.directory);
        std::ofstream(machine.directory + "/machine.txt", std::ios::app) << cut;
        const int status = run(command);
        restart_host(machine);
        if (!meant.is_mixed_with(old, machine.directory)) found += "lost a part after" + cut;
        if (status != 0 && run(command) != 0) found += "cannot be repeated after" + cut;
        restart_host(machine);
        if (!meant.is_in(machine.directory)) found += "leaves something else after" + cut;
    }
    machine.restart();
    copy_state(before.path, machine.directory);
    return found;
}
