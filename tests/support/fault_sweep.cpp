#include "tests/support/fault_sweep.h"

#include <fstream>
#include <map>

#include "base/file.h"
#include "hbacli/commands.h"
#include "sim/machine/card/cards.h"
#include "sim/machine/machine.h"
#include "tests/support/command_line.h"

namespace {

namespace fs = std::filesystem;

// What a command changes of a machine; its system files are left out.
void copy_state(const std::string& from, const std::string& to) {
    constexpr auto kOver = fs::copy_options::overwrite_existing;
    for (const char* part : {"/flash", "/state"}) {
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
}

std::string fault_for(const Machine::Call& call) {
    std::string record = "\n[fault sweep]\ncall = " + call.name + "\n";
    if (call.on != "-") record += "on = " + call.on + "\n";
    if (call.item != "-") record += "region = " + call.item + "\n";
    return record;
}

// Each call that the log tells of, in each way to fail.
std::vector<std::string> faults_for(const std::vector<Machine::Call>& calls,
                                    const std::vector<Machine::Call>& left_out) {
    std::vector<std::string> faults;
    std::map<std::string, int> met, skipped;
    for (const Machine::Call& call : left_out) ++skipped[fault_for(call)];
    for (const Machine::Call& call : calls) {
        if (call.name == "SDGetVariableValue") continue;  // its answer is no status
        std::string record = fault_for(call);
        const int nth = ++met[record];
        if (nth <= skipped[record]) continue;
        record += "nth = " + std::to_string(nth) + "\n";
        const std::string failure = call.name.find("SD") < 2 ? "status = 0x2000006F\n" : "errno = 5\n";
        const bool is_read = call.name.starts_with("SDGet");
        faults.push_back(record + failure);
        if (!is_read) faults.push_back(record + failure + "after = 1\n");
        if (call.name.starts_with("SDUpdateOptionRom"))
            faults.push_back(record + failure + "after = 1\nshort = 40\n");
        if (is_read && call.size != "-") faults.push_back(record + "short = 200\n");
    }
    return faults;
}

}  // namespace

std::string hidden_failures(Machine& machine, const std::string& command, void (*forget)(base::MutableBytes),
                            const std::string& but_of) {
    const Folder before;
    auto run = [&] {
        const int status = run_command_line(command);
        cleanup();
        return status;
    };
    std::vector<Machine::Call> left_out;
    if (!but_of.empty()) {
        machine.forget_calls();
        run_command_line(but_of);
        cleanup();
        left_out = machine.calls();
    }
    copy_state(machine.directory, before.path);
    machine.forget_calls();
    if (run() != 0) return "the command fails without a fault\n";
    const std::vector<std::string> faults = faults_for(machine.calls(), left_out);
    restart_host(machine);
    Flash meant(machine.directory, forget);

    std::string found;
    for (const std::string& fault : faults) {
        machine.restart();  // and lets go of the files
        copy_state(before.path, machine.directory);
        std::ofstream(machine.directory + "/machine.txt", std::ios::app) << fault;
        if (run() != 0) continue;
        restart_host(machine);
        if (!meant.is_in(machine.directory)) found += fault;
    }
    machine.restart();
    copy_state(before.path, machine.directory);
    return found;
}
