/*
 * Sets up a copy of the installation beside a simulated machine, runs command lines against both
 * in a forked child, and hands back what was printed. Directive objects enter their handlers in
 * one map while the program starts, and Host::change looks them up there. Host::run passes the
 * input through a file, lets the child carry out its lines in turn, and puts placeholders for the
 * folder names into the output.
 */
#include "tests/transcripts/runner/host.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <map>

#include "base/file.h"
#include "base/text.h"
#include "hbacli.h"

namespace fs = std::filesystem;

namespace {

// Made at the first call, since Directive objects in other files are built before main, in no
// fixed order among the files.
auto& directives() {
    static std::map<std::string, std::string (*)(Host&, const Words&)> all;
    return all;
}

std::string replaced(std::string text, const std::string& from, const std::string& to) {
    for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

// In the child.
void run_command(const std::string& line) {
    Words words = words_of(line.substr(1));
    words.insert(words.begin(), "tsxadm");
    std::vector<char*> argv;
    for (std::string& word : words) argv.push_back(word.data());
    std::cout << line << std::endl;
    const int argc = static_cast<int>(argv.size());
    const bool menus = words.back() == "menus";
    if (menus) initialize(argc, argv.data());
    const int status = menus ? DKMO_Interactive() : RunFCCommandLine(argc, argv.data());
    cleanup();
    std::fflush(nullptr);
    std::cout << "= " << status << "\n" << std::endl;
}

}  // namespace

// A quote opens a word at once, so '' gives an empty word, and 'a b'c gives the single word a bc.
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

Directive::Directive(const char* name, std::string (*carry_out)(Host&, const Words&)) {
    directives()[name] = carry_out;
}

Host::Host(const fs::path& shipped) {
    fs::create_directories(dir);
    fs::copy(shipped, share, fs::copy_options::recursive);
    fs::permissions(share / "secrets_cna_provider.properties", fs::perms::owner_read);
    setenv("CVSIM_DIR", machine.directory.c_str(), 1);
}

// To commands, the lines of the input are keys at a terminal that has them in front.
extern "C" __attribute__((visibility("default"))) pid_t tcgetpgrp(int) noexcept { return getpgrp(); }

std::string Host::run(const std::vector<std::string>& commands, const std::string& input) {
    const fs::path output = folder / "output", typed = folder / "input";
    std::ofstream(typed) << replaced(input, "{dir}", dir);
    // Output still buffered here would be copied by the fork and could turn up in the child's file
    // as well.
    std::fflush(nullptr);
    pid_t child = fork();
    if (child == 0) {
        int file = open(output.c_str(), O_RDWR | O_CREAT | O_TRUNC, 0600);
        // Both descriptors share one file offset, so errors and normal output do not overwrite
        // each other.
        dup2(file, STDOUT_FILENO);
        dup2(file, STDERR_FILENO);
        dup2(open(typed.c_str(), O_RDONLY), STDIN_FILENO);
        if (chdir(dir.c_str()) != 0) _exit(127);
        // The runner itself never calls the engine, so a fork is as fresh as a new program, and sooner there.
        machine.restart();
        SetAppPath(share.c_str());
        for (const std::string& line : commands) run_command(replaced(line, "{dir}", dir));
        // exit runs the handlers that a leak checker needs; _exit skips them, and run_command has
        // flushed already.
        looks_for_leaks ? std::exit(0) : _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    std::string text = replaced(base::file::read_text(output).value_or(""), dir, "{dir}");
    // This is the raw wait status: an exit code of 1 shows as 0x100, an end by signal 11 without a
    // core dump as 0xb.
    if (status != 0) text += base::format("! the process ended with 0x%x\n", status);
    return replaced(text, share, "{share}");
}

std::string Host::change(const Words& words) {
    auto directive = directives().find(words.at(0));
    if (directive == directives().end()) throw std::runtime_error("unknown directive: " + words.at(0));
    return directive->second(*this, {words.begin() + 1, words.end()});
}
