// Directives for what the driver finds at its next start.
#include <fstream>

#include "base/file.h"
#include "base/text.h"
#include "tests/transcripts/runner/host.h"

namespace fs = std::filesystem;

namespace {

std::string in_root(const Host& host, const std::string& path) {
    return host.machine.directory + "/root" + path;
}

// etc modules.conf options cva6xxx: a file of one line in the machine's /etc; without words it is removed
std::string etc(Host& host, const Words& words) {
    const std::string path = in_root(host, "/etc/" + words.at(0));
    std::filesystem::remove(path);
    if (words.size() == 1) return "";
    std::ofstream out(path);
    for (std::size_t i = 1; i < words.size(); i++) out << words[i] << (i + 1 < words.size() ? " " : "\n");
    return "";
}

fs::path module_of(const Host& host) {
    return in_root(host, "/lib/modules/" + host.machine.get("host", "release") +
                             "/kernel/drivers/scsi/cva6xxx/cva6xxx_conf.ko");
}

// new_driver: a package brings a new module, without the text that the old one had
std::string new_driver(Host& host, const Words&) {
    const std::string text = base::file::read_text(in_root(host, "/etc/cva6xxx.conf")).value();
    std::string module = base::file::read_text(module_of(host)).value();
    module.replace(module.find('\0' + text + '\0') + 1, text.size(), text.size(), '\0');
    base::file::replace(module_of(host), base::bytes_of(module));
    return "";
}

// store: the items of the driver's file, a line each, and whether its module has the same text. Groups in
// which all LUNs are preferred are left out.
std::string store(Host& host, const Words&) {
    const auto text = base::file::read_text(in_root(host, "/etc/cva6xxx.conf"));
    if (!text) return "(no file)\n";
    std::string shown;
    for (std::string_view item : base::tokens(*text, "\\;\n"))
        if (item.find("preferred") == item.npos || !item.ends_with(std::string(64, 'f')))
            shown.append(item) += '\n';
    const auto module = base::file::read_text(module_of(host));
    const bool same = module && module->find('\0' + *text + '\0') != std::string::npos;
    return shown + (same ? "(the module agrees)\n" : "(the module differs)\n");
}

// away 31: all that is stored is a target for each of so many ports that this host does not have
std::string away(Host& host, const Words& words) {
    std::ofstream out(in_root(host, "/etc/cva6xxx.conf"));
    for (int i = 0; i < std::stoi(words.at(0)); ++i) {
        out << base::format("scsi-cva%d-adapter-port=2100b4c04aaa00%02x\\;", i, i);
        for (const char* item : {"node=2000c4e51a010000", "port=2200c4e51a010000", "control=00"})
            out << base::format("scsi-cva%d-tgt-0-di-0-%s\\;", i, item);
    }
    return "";
}

const Directive kDirectives[] = {{"etc", etc}, {"new_driver", new_driver}, {"store", store}, {"away", away}};

}  // namespace
