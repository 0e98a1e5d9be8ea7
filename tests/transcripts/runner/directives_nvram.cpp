// Directives that make and compare the files of NVRAM images and of the PHY. Names are those of files in
// {dir}; one that begins with "nvramdefs/" is the installation's.
#include "base/file.h"
#include "base/text.h"
#include "tests/support/phy_firmware.h"
#include "tests/transcripts/runner/host.h"

namespace {

std::string place(const Host& host, const std::string& name) {
    return (name.starts_with("nvramdefs/") ? host.share : host.dir) / name;
}
std::string content(const Host& host, const std::string& name) {
    return base::file::read_text(place(host, name)).value_or("(no file)\n");
}
std::string write(const Host& host, const std::string& name, const std::string& text) {
    return base::file::replace(place(host, name), base::bytes_of(text)) ? "" : "(cannot write)\n";
}

// edit a.dat b.dat 'Frame size' 1024 ...: a copy in which the first line that begins so has this value
std::string edit(Host& host, const Words& words) {
    std::string text = "\n" + content(host, words.at(0));
    for (std::size_t i = 2; i + 1 < words.size(); i += 2) {
        const std::size_t value = text.find('=', text.find("\n" + words[i]));
        if (value == text.npos) return "(no such line)\n";
        text.replace(value + 1, text.find_first_of("\r\n", value) - value - 1, " " + words[i + 1]);
    }
    return write(host, words.at(1), text.substr(1));
}

// cut a.dat b.dat 300: a copy of the first lines, or with more than it has: of these again
std::string cut(Host& host, const Words& words) {
    const std::string whole = content(host, words.at(0));
    const auto lines = base::lines(whole);
    std::string text;
    for (std::size_t i = 0; i < std::stoul(words.at(2)); ++i) text += lines[i % lines.size()];
    return write(host, words.at(1), text);
}

// differ a.dat b.dat: the lines of the second that are not as in the first
std::string differ(Host& host, const Words& words) {
    const std::string first = content(host, words.at(0)), second = content(host, words.at(1));
    const auto old_lines = base::lines(first), lines = base::lines(second);
    if (lines.size() != old_lines.size() || lines.size() < 2) return "(not alike)\n";
    std::string shown;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const bool is_sum = lines[i].starts_with("checksum") || lines[i].starts_with("Sum");
        if (!is_sum && base::trim(lines[i]) != base::trim(old_lines[i]))
            shown += std::string(base::trim(lines[i])) + "\n";
    }
    return shown.empty() ? "(the same)\n" : shown;
}

// global g.dat 32 271: a global NVRAM with these settings of the PHY, for this subsystem id
std::string global(Host& host, const Words& words) {
    return write(host, words.at(0), global_nvram(words.at(1), words.at(2)));
}

// firmware fw.hex 2 7: so many blocks for the PHY, of this version
std::string firmware(Host& host, const Words& words) {
    return write(host, words.at(0),
                 phy_firmware(std::stoi(words.at(1)), static_cast<u8>(std::stoi(words.at(2)))));
}

const Directive kDirectives[] = {
    {"edit", edit}, {"cut", cut}, {"differ", differ}, {"global", global}, {"firmware", firmware}};

}  // namespace
