// Directives that make the data files of flash areas.
#include "base/file.h"
#include "tests/support/data_files.h"
#include "tests/transcripts/runner/host.h"

namespace {

// area a.dat 0xA6 orvell 0x150: the file of this region for such a board
std::string area(Host& host, const Words& words) {
    const std::string text = data_file(static_cast<u32>(std::stoul(words.at(1), nullptr, 0)), words.at(2),
                                       static_cast<u16>(std::stoul(words.at(3), nullptr, 0)));
    return base::file::replace(host.dir / words.at(0), base::bytes_of(text)) ? "" : "(cannot write)\n";
}

// install a.dat payload/name: a copy of a file in {dir} for the installation
std::string install(Host& host, const Words& words) {
    const std::filesystem::path target = host.share / words.at(1);
    create_directories(target.parent_path());
    copy_file(host.dir / words.at(0), target);
    return "";
}

const Directive kDirectives[] = {{"area", area}, {"install", install}};

}  // namespace
