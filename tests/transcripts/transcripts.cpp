// Runs the commands of a text file on a simulated machine of its own and compares what they print and return
// with what the file says.
//
//   transcripts FILE...            compares; --update writes the new output into the files instead
//
// A file holds, in any order:
//   # a remark
//   ! only card4        changes the machine or the installation, see kDirectives
//   $ -i 4 -x           a command in a process of its own
//   + -i 4 -x           one in the process of the command before it
//   (its output)
//   = 0                 its status
//
// In the expected output "{*}" stands for any characters, a line "{...}" for any lines, "{dir}" for a folder
// that is removed afterwards. Words are separated by blanks; 'one word' may hold some.
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <map>
#include <sstream>

#include "base/file.h"
#include "base/text.h"
#include "hbacli.h"
#include "tests/support/machine.h"

namespace fs = std::filesystem;
using Words = std::vector<std::string>;

namespace {

Words words_of(const std::string& line) {
    Words words;
    bool quoted = false, open = false;
    for (char c : line) {
        if (c == '\'') {
            quoted = !quoted;
            if (!open) words.emplace_back();
            open = true;
        } else if (c == ' ' && !quoted) {
            open = false;
        } else {
            if (!open) words.emplace_back();
            open = true;
            words.back() += c;
        }
    }
    return words;
}

std::string replaced(std::string text, const std::string& from, const std::string& to) {
    for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

// "{*}" in the expected line matches anything.
bool fits(std::string_view line, std::string_view expected) {
    std::size_t star = expected.find("{*}");
    if (star == expected.npos) return line == expected;
    if (line.substr(0, star) != expected.substr(0, star)) return false;
    for (std::size_t at = star; at <= line.size(); ++at)
        if (fits(line.substr(at), expected.substr(star + 3))) return true;
    return false;
}

// The machine and the installation directory of one file.
class Host {
  public:
    explicit Host(const fs::path& share) : folder_(fs::path(machine_.directory) / "transcript") {
        fs::create_directories(folder_ / "dir");
        fs::copy(share, folder_ / "share", fs::copy_options::recursive);
        fs::permissions(folder_ / "share" / "secrets_cna_provider.properties", fs::perms::owner_read);
        setenv("CVSIM_DIR", machine_.directory.c_str(), 1);
    }

    std::string dir() const { return folder_ / "dir"; }

    // Carries out a directive; what it has to show is returned.
    std::string change(const Words& words);

    // Runs commands in one new process; the output of each is followed by its status.
    std::string run(const std::vector<std::string>& commands) {
        std::vector<std::string> arguments = {"transcripts", "--run", folder_ / "share"};
        for (const std::string& line : commands) arguments.push_back(replaced(line, "{dir}", dir()));
        std::vector<char*> argv;
        for (std::string& argument : arguments) argv.push_back(argument.data());
        argv.push_back(nullptr);
        fs::path output = folder_ / "output";
        pid_t child = fork();
        if (child == 0) {
            int file = open(output.c_str(), O_RDWR | O_CREAT | O_TRUNC, 0600);
            dup2(file, STDOUT_FILENO);
            dup2(file, STDERR_FILENO);
            dup2(open("/dev/null", O_RDONLY), STDIN_FILENO);
            execv("/proc/self/exe", argv.data());
            _exit(127);
        }
        int status = 0;
        waitpid(child, &status, 0);
        std::string text = replaced(base::file::read_text(output).value_or(""), dir(), "{dir}");
        if (status != 0) text += base::format("! the process ended with 0x%x\n", status);
        return text;
    }

  private:
    Machine machine_;
    fs::path folder_;
};

std::string Host::change(const Words& words) {
    std::string shown;
    auto rest = [&](std::size_t from) {
        return Words(words.begin() + static_cast<std::ptrdiff_t>(from), words.end());
    };
    auto set_line = [&](const std::string& name, const std::string& key, const std::string& value) {
        fs::path file = folder_ / "share" / name;
        std::stringstream old(base::file::read_text(file).value_or(""));
        std::string text, line;
        bool found = false;
        while (std::getline(old, line)) {
            bool here = line.starts_with(key + "=");
            text += (here ? key + "=" + value : line) + "\n";
            found |= here;
        }
        if (!found) text += key + "=" + value + "\n";
        base::file::replace(file, base::bytes_of(text));
    };
    const std::map<std::string, std::function<void()>> kDirectives = {
        // only card4 card8: removes all other cards and what hangs on them
        {"only",
         [&] {
             machine_.only({words.begin() + 1, words.end()});
         }},
        // set fc4 state 2: a key of the machine's description
        {"set", [&] { machine_.set(words.at(1), words.at(2), words.at(3)); }},
        // fault SDOpenDevice fc4 0x20000071: the next call answers so, on any object when that is "-";
        // with a number behind it the call of that number, counted from 1, with "always" each call
        {"fault",
         [&] {
             const std::string which = words.size() > 4 ? words[4] : "1";
             const bool always = which == "always";
             machine_.fault(words.at(1), words.at(2) == "-" ? "" : words[2],
                            static_cast<u32>(std::stoul(words.at(3), nullptr, 0)),
                            always ? 1 : static_cast<u32>(std::stoul(which)), always ? 0 : 1);
         }},
        // gate ENABLE_BEACON 0; preference node.app... 1: the installation's settings
        {"gate", [&] { set_line("menu.properties", words.at(1), words.at(2)); }},
        {"preference", [&] { set_line("dravo_cna_provider.properties", words.at(1), words.at(2)); }},
        // remove menu.properties: a file of the installation
        {"remove", [&] { fs::remove_all(folder_ / "share" / words.at(1)); }},
        // file args -i 4: a user's file in {dir}
        {"file",
         [&] {
             std::string text;
             for (const std::string& word : rest(2)) text += (text.empty() ? "" : " ") + word;
             std::ofstream(fs::path(dir()) / words.at(1)) << text << "\n";
         }},
        // show name: the content of a file in {dir}; syslog: that of the system log
        {"show",
         [&] { shown = base::file::read_text(fs::path(dir()) / words.at(1)).value_or("(no file)\n"); }},
        {"syslog",
         [&] {
             shown = base::file::read_text(fs::path(machine_.directory) / "root/var/adm/messages")
                         .value_or("(no file)\n");
         }},
    };
    auto directive = kDirectives.find(words.at(0));
    if (directive == kDirectives.end()) throw std::runtime_error("unknown directive: " + words.at(0));
    directive->second();
    return shown;
}

// A line that begins with one of the marks, and the lines up to the next such line.
struct Block {
    std::string head, body;
    char mark() const { return head.empty() ? ' ' : head[0]; }
    std::string text() const { return head + "\n" + body; }
};

std::vector<Block> blocks_of(const std::string& text) {
    std::vector<Block> blocks(1);
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        bool marked = !line.empty() && std::strchr("#!$+", line[0]) && (line.size() == 1 || line[1] == ' ');
        if (marked)
            blocks.push_back({line, ""});
        else
            blocks.back().body += line + "\n";
    }
    return blocks;
}

Words lines_of(const std::string& text) {
    Words lines = base::split(text, '\n');
    lines.pop_back();  // behind the last line end
    return lines;
}

// The real output, with the expected text wherever that one fits.
std::string merged(const std::string& output, const std::string& expected) {
    Words real = lines_of(output), told = lines_of(expected);
    std::string result;
    std::size_t at = 0;
    for (std::size_t i = 0; i < real.size(); ++i) {
        if (at + 1 < told.size() && told[at] == "{...}") {
            std::size_t end = i;
            while (end < real.size() && !fits(real[end], told[at + 1])) ++end;
            if (end < real.size()) {
                result += "{...}\n";
                i = end;
                ++at;
            }
        }
        bool fitting = at < told.size() && fits(real[i], told[at]);
        result += (fitting ? told[at] : real[i]) + "\n";
        ++at;
    }
    return result;
}

// What the transcript should say.
std::string play(const std::string& said, const fs::path& share) {
    Host host(share);
    std::vector<Block> blocks = blocks_of(said);
    std::string now = blocks[0].body;
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        if (block.mark() == '!') {
            std::string shown = host.change(words_of(block.head.substr(2)));
            now += block.head + "\n" + (shown.empty() ? block.body : merged(shown + "\n", block.body));
        } else if (block.mark() == '#') {
            now += block.text();
        } else {
            std::vector<std::string> process = {block.head};
            std::string expected = block.text();
            for (; i + 1 < blocks.size() && blocks[i + 1].mark() == '+'; ++i) {
                process.push_back(blocks[i + 1].head);
                expected += blocks[i + 1].text();
            }
            now += merged(host.run(process), expected);
        }
    }
    return now;
}

// The child's side: the commands of one process.
int run_commands(int count, char** lines, const char* share) {
    SetAppPath(share);
    for (int i = 0; i < count; ++i) {
        std::string line = lines[i];
        Words words = words_of(line.substr(1));
        words.insert(words.begin(), "tsxadm");
        std::vector<char*> argv;
        for (std::string& word : words) argv.push_back(word.data());
        std::cout << line << std::endl;
        int status = RunFCCommandLine(static_cast<int>(argv.size()), argv.data());
        cleanup();
        std::fflush(nullptr);
        std::cout << "= " << status << "\n" << std::endl;
    }
    return 0;
}

bool compare(const fs::path& file, const fs::path& share, bool update) {
    std::string said = base::file::read_text(file).value_or("");
    std::string now = play(said, share);
    if (now == said) return true;
    if (update) {
        std::ofstream(file) << now;
        std::cout << "updated " << file.string() << "\n";
        return true;
    }
    std::cout << std::flush;
    if (std::FILE* diff =
            popen(("diff -u --label expected --label now '" + file.string() + "' -").c_str(), "w")) {
        std::fputs(now.c_str(), diff);
        pclose(diff);
    }
    return false;
}

}  // namespace

int main(int argc, char** argv) {
    setenv("LC_ALL", "C", 1);  // month names and decimal points as the files have them
    if (argc > 3 && std::strcmp(argv[1], "--run") == 0) return run_commands(argc - 3, argv + 3, argv[2]);
    bool update = argc > 1 && std::strcmp(argv[1], "--update") == 0;
    fs::path share = fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "share";
    bool good = true;
    for (int i = update ? 2 : 1; i < argc; ++i) good &= compare(argv[i], share, update);
    return good ? 0 : 1;
}
