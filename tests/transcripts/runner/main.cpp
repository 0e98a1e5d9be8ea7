// Runs the commands of a text file on a simulated machine of its own and compares what they print and return
// with what the file says.
//
//   transcripts FILE...            compares; --update writes the new output into the files instead
//   transcripts --cut FILE...      ends the input of each dialogue after each of its lines
//   transcripts --keys RUNS        types at random into the menus of the default machine, the same each time
//
// A file holds, in any order:
//   # a remark
//   ! only card4        changes the machine or the installation, or shows something (runner/directives*.cpp)
//   < 2 | name | | 0    lines for the standard input of the next process
//   $ -i 4 -x           a command in a process of its own
//   + -i 4 -x           one in the process of the command before it
//   $ menus             the interactive mode, its screens shortened as dialogue.h tells
//   (its output)
//   = 0                 its status
//
// In the expected output "{*}" stands for any characters, a line "{...}" for any lines, "{dir}" for a folder
// that is removed afterwards. Words are separated by blanks; 'one word' may hold some. Commands run in
// that folder. Every XML document that one prints must parse.
#include <expat.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <memory>
#include <random>
#include <sstream>
#include <utility>

#include "base/file.h"
#include "base/text.h"
#include "tests/transcripts/runner/dialogue.h"
#include "tests/transcripts/runner/host.h"

namespace fs = std::filesystem;

namespace {

// "{*}" in the expected line matches anything.
bool fits(std::string_view line, std::string_view expected) {
    std::size_t star = expected.find("{*}");
    if (star == expected.npos) return line == expected;
    if (line.substr(0, star) != expected.substr(0, star)) return false;
    for (std::size_t at = star; at <= line.size(); ++at)
        if (fits(line.substr(at), expected.substr(star + 3))) return true;
    return false;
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
        bool marked = !line.empty() && std::strchr("#!$+<", line[0]) && (line.size() == 1 || line[1] == ' ');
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
        if (real[i].starts_with("Build Date:  ")) real[i] = "Build Date:  {*}";
        bool fitting = at < told.size() && fits(real[i], told[at]);
        result += (fitting ? told[at] : real[i]) + "\n";
        ++at;
    }
    return result;
}

// From a command's first declaration to its last closing tag stands one document.
void check_documents(const std::string& output) {
    for (const Block& command : blocks_of(output)) {
        const std::size_t begin = command.body.find("<?xml");
        if (begin == std::string::npos) continue;
        const std::string document = command.body.substr(begin, command.body.rfind('>') + 1 - begin);
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr),
                                                                             XML_ParserFree);
        if (XML_Parse(parser.get(), document.data(), static_cast<int>(document.size()), true)) continue;
        throw std::runtime_error(base::format("%s%s: line %lu of the document: %s", command.body.c_str(),
                                              command.head.c_str(), XML_GetCurrentLineNumber(parser.get()),
                                              XML_ErrorString(XML_GetErrorCode(parser.get()))));
    }
}

// Wherever the input ends, the menus end as by "Exit".
void end_input_early(Host& host, const Words& process, const std::string& input) {
    for (std::size_t end = 0; end < input.size(); end = input.find('\n', end) + 1) {
        const std::string output = host.run(process, input.substr(0, end));
        if (!output.ends_with("= 0\n\n"))
            throw std::runtime_error(output + "\nafter this input:\n" + input.substr(0, end));
    }
}

// Mostly numbers that menus take, so that pages deep down are reached.
std::string random_lines(unsigned seed) {
    const std::string odd[] = {
        "", "", "", "0", "x", "-1", "255", "99999999999", "%s%n", "\xFF\x1B[A", std::string(600, '7')};
    std::mt19937 chance(seed);
    std::string lines;
    for (int line = 0; line < 1500; ++line) {
        const unsigned kind = chance() % 10;
        lines +=
            kind < 2 ? odd[chance() % std::size(odd)] : std::to_string(1 + chance() % (kind < 8 ? 4 : 16));
        lines += '\n';
    }
    return lines + std::string(300, '\n');  // an endless monitor or test gets its key
}

bool survives_random_keys(const fs::path& share, unsigned runs) {
    for (unsigned seed = 1; seed <= runs; ++seed) {
        const std::string output = Host(share).run({"$ menus"}, random_lines(seed));
        if (output.ends_with("= 0\n\n")) continue;
        std::cout << output.substr(output.size() - std::min<std::size_t>(output.size(), 6000)) << "in run "
                  << seed << "\n";
        return false;
    }
    return true;
}

// What the transcript should say.
std::string play(const std::string& said, const fs::path& share, bool cut) {
    Host host(share);
    host.looks_for_leaks = !cut;
    Screens screens;
    std::vector<Block> blocks = blocks_of(said);
    std::string now = blocks[0].body, input;
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        if (block.mark() == '!') {
            std::string shown = host.change(words_of(block.head.substr(2)));
            now += block.head + "\n" + (shown.empty() ? block.body : merged(shown + "\n", block.body));
        } else if (block.mark() == '#') {
            now += block.text();
        } else if (block.mark() == '<') {
            input += typed_lines(block.head.substr(1));
            now += block.text();
        } else {
            std::vector<std::string> process = {block.head};
            std::string expected = block.text();
            for (; i + 1 < blocks.size() && blocks[i + 1].mark() == '+'; ++i) {
                process.push_back(blocks[i + 1].head);
                expected += blocks[i + 1].text();
            }
            if (cut) end_input_early(host, process, input);
            const std::string output = screens.shortened(host.run(process, std::exchange(input, "")));
            check_documents(output);
            now += merged(output, expected);
        }
    }
    return now;
}

bool compare(const fs::path& file, const fs::path& share, bool update) {
    std::string said = base::file::read_text(file).value_or("");
    std::string now = play(said, share, false);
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
    bool update = argc > 1 && std::strcmp(argv[1], "--update") == 0;
    fs::path share = fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "share";
    if (argc == 3 && std::strcmp(argv[1], "--keys") == 0)
        return !survives_random_keys(share, std::stoul(argv[2]));
    bool good = true;
    const bool cut = argc > 1 && std::strcmp(argv[1], "--cut") == 0;
    for (int i = update || cut ? 2 : 1; i < argc; ++i) {
        try {
            if (cut)
                play(base::file::read_text(argv[i]).value(), share, true);
            else
                good &= compare(argv[i], share, update);
        } catch (const std::exception& problem) {
            std::cout << argv[i] << ":\n" << problem.what() << "\n";
            good = false;
        }
    }
    return good ? 0 : 1;
}
