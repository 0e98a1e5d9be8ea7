// The directives that every subject needs.
#include <algorithm>
#include <fstream>
#include <sstream>

#include "base/file.h"
#include "tests/transcripts/runner/host.h"

namespace fs = std::filesystem;

namespace {

std::string content(const fs::path& file) { return base::file::read_text(file).value_or("(no file)\n"); }

std::string set_line(const fs::path& file, const std::string& key, const std::string& value) {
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
    return "";
}

// only card4 card8: removes all other cards and what hangs on them
std::string only(Host& host, const Words& words) {
    host.machine.only({words.begin(), words.end()});
    return "";
}

// set fc4 state 2: a key of the machine's description
std::string set(Host& host, const Words& words) {
    host.machine.set(words.at(0), words.at(1), words.at(2));
    return "";
}

// fault SDOpenDevice fc4 0x20000071: the next call answers so, on any object when that is "-"; with a number
// behind it the call of that number, counted from 1, with "always" each call
std::string fault(Host& host, const Words& words) {
    const std::string which = words.size() > 3 ? words[3] : "1";
    const bool always = which == "always";
    host.machine.fault(words.at(0), words.at(1) == "-" ? "" : words[1],
                       static_cast<u32>(std::stoul(words.at(2), nullptr, 0)),
                       always ? 1 : static_cast<u32>(std::stoul(which)), always ? 0 : 1);
    return "";
}

// calls SDUpdateNVRam SDResetAdapter: the calls of these names since the last such directive
std::string calls(Host& host, const Words& names) {
    std::string shown;
    for (const Machine::Call& call : host.machine.calls()) {
        if (!std::ranges::count(names, call.name)) continue;
        shown += call.name;
        for (const std::string& field :
             {call.on, call.item, call.size, call.option, call.result, call.remark})
            if (!field.empty() && field != "-") shown += " " + field;
        shown += "\n";
    }
    host.machine.forget_calls();
    return shown.empty() && !names.empty() ? "(none)\n" : shown;
}

// gate ENABLE_BEACON 0; preference node.app... 1; remove menu.properties: the installation's files
std::string gate(Host& host, const Words& words) {
    return set_line(host.share / "menu.properties", words.at(0), words.at(1));
}
std::string preference(Host& host, const Words& words) {
    return set_line(host.share / "dravo_cna_provider.properties", words.at(0), words.at(1));
}
std::string remove_file(Host& host, const Words& words) {
    fs::remove_all(host.share / words.at(0));
    return "";
}

// name: a file in {dir}; /etc/name: one of the machine
fs::path place_of(const Host& host, const std::string& name) {
    return name.starts_with('/') ? fs::path(host.machine.directory + "/root" + name) : host.dir / name;
}

// file args -i 4: a file of one line
std::string file(Host& host, const Words& words) {
    const fs::path place = place_of(host, words.at(0));
    fs::create_directories(place.parent_path());
    std::ofstream out(place);
    for (std::size_t i = 1; i < words.size(); i++) out << (i > 1 ? " " : "") << words[i];
    out << "\n";
    return "";
}

// show name; syslog: the machine's system log
std::string show(Host& host, const Words& words) { return content(place_of(host, words.at(0))); }
std::string syslog(Host& host, const Words&) { return show(host, {"/var/adm/messages"}); }

const Directive kDirectives[] = {
    {"only", only},          {"set", set},   {"fault", fault},
    {"calls", calls},        {"gate", gate}, {"preference", preference},
    {"remove", remove_file}, {"file", file}, {"show", show},
    {"syslog", syslog},
};

}  // namespace
