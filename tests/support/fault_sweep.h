// A command again and again, each time with another of its outside calls failing: before it has acted, after
// it has acted, with a short answer or a cut write. A failed call may make the command fail. It must not
// leave an adapter in another state than the command does without faults, and pass for a success.
//
//     machine.lonely("fc4");
//     EXPECT_EQ(hidden_failures(machine, "-n 0 ET 7"), "");
#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "tests/support/machine.h"

// The fault records whose runs ended with 0 while the flash of a card came out different, after a restart of
// the host. The machine is then as it was. The command must succeed without a fault, and keep the files that
// it names. A port without targets makes fewer calls: see Machine::lonely(). `logregs` of the host makes
// NVRAM variables fail, too. `forget` clears what may differ in a card's flash. Calls that the command
// `but_of` makes as well are left out: most are those of listing the ports, which one sweep of a kind need
// try.
std::string hidden_failures(Machine& machine, const std::string& command,
                            void (*forget)(base::MutableBytes flash) = nullptr,
                            const std::string& but_of = "");

// The same for what a command keeps in files of the host, such as "/etc/cva6xxx.conf". Here each call fails
// once, twice in a row, and for good; `is_sound` judges what the files hold after a run that ended with 0.
using FileContents = std::map<std::string, std::string>;  // by name; a missing file is an empty one
struct FilesOfARun {
    FileContents before, meant, now;  // `meant`: after the command without faults
};
std::string hidden_file_failures(Machine& machine, const std::string& command,
                                 const std::vector<std::string>& files,
                                 const std::function<bool(const FilesOfARun&)>& is_sound,
                                 const std::string& but_of = "");

// hidden_failures() for the command's writes, each cut half way; and once more with an adapter that is then
// busy. It tells of each byte of a flash that holds neither its old nor its new value afterwards, and of a
// command that, repeated, does not leave what it leaves undisturbed. The command must change something.
std::string losses_by_cut_writes(Machine& machine, const std::string& command);
