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

bool has_same_flash(const std::string& machine, const std::string& other,
                    void (*forget)(base::MutableBytes)) {
    auto read = [&](const std::string& path) {
        std::vector<u8> flash = base::file::read(path).value();
        if (forget) forget(flash);
        return flash;
    };
    return std::ranges::all_of(fs::directory_iterator(machine + "/flash"), [&](const auto& file) {
        return read(file.path()) == read(other + "/flash/" + file.path().filename().string());
    });
}

void restart_host(const Machine& machine) {
    auto description = sim::Description::parse(*base::file::read_text(machine.directory + "/machine.txt"));
    for (const sim::Record* card : description.all("card")) sim_reboot(card->name().c_str());
}

// Each call that the log tells of, in each way to fail.
std::vector<std::string> faults_for(const std::vector<Machine::Call>& calls) {
    std::vector<std::string> faults;
    std::map<std::string, int> met;
    for (const Machine::Call& call : calls) {
        if (call.name == "SDGetVariableValue") continue;  // its answer is no status
        std::string record = "\n[fault sweep]\ncall = " + call.name + "\n";
        if (call.on != "-") record += "on = " + call.on + "\n";
        if (call.item != "-") record += "region = " + call.item + "\n";
        record += "nth = " + std::to_string(++met[record]) + "\n";
        const std::string failure = call.name.find("SD") < 2 ? "status = 0x2000006F\n" : "errno = 5\n";
        faults.push_back(record + failure);
        faults.push_back(record + failure + "after = 1\n");
        if (call.name.starts_with("SDUpdateOptionRom"))
            faults.push_back(record + failure + "after = 1\nshort = 40\n");
        if (call.name.starts_with("SDGet") && call.size != "-") faults.push_back(record + "short = 200\n");
    }
    return faults;
}

}  // namespace

std::string hidden_failures(Machine& machine, const std::string& command,
                            void (*forget)(base::MutableBytes)) {
    const Folder before, meant;
    auto run = [&] {
        const int status = run_command_line(command);
        cleanup();
        return status;
    };
    copy_state(machine.directory, before.path);
    machine.forget_calls();
    if (run() != 0) return "the command fails without a fault\n";
    const std::vector<std::string> faults = faults_for(machine.calls());
    restart_host(machine);
    copy_state(machine.directory, meant.path);

    std::string found;
    for (const std::string& fault : faults) {
        machine.restart();  // and lets go of the files
        copy_state(before.path, machine.directory);
        std::ofstream(machine.directory + "/machine.txt", std::ios::app) << fault;
        if (run() != 0) continue;
        restart_host(machine);
        if (!has_same_flash(machine.directory, meant.path, forget)) found += fault;
    }
    machine.restart();
    copy_state(before.path, machine.directory);
    return found;
}
