// Image files, restarts, and what was written to the flash.
#include "base/file.h"
#include "sim/machine/card/cards.h"
#include "tests/support/card_images.h"
#include "tests/transcripts/runner/host.h"

namespace {

// image card4 new.bin [boot|fw|fcoe]: a file for the card in {dir}
std::string image(Host& host, const Words& words) {
    auto machine = sim::Description::parse(*base::file::read_text(host.machine.directory + "/machine.txt"));
    const sim::ChipFacts chip = support::chip_of_card(machine, words.at(0));
    base::file::replace(host.dir / words.at(1),
                        support::file_for(chip, words.size() > 2 ? words[2] : "image"));
    return "";
}

std::string change_file(Host& host, const Words& words, void (*change)(std::vector<u8>&, std::size_t)) {
    std::vector<u8> content = base::file::read(host.dir / words.at(0)).value();
    change(content, std::stoul(words.at(1), nullptr, 0));
    base::file::replace(host.dir / words[0], content);
    return "";
}

// damage new.bin 0x80010: inverts a byte; resize new.bin 0x20001: cuts the file or fills it up
std::string damage(Host& host, const Words& words) {
    return change_file(host, words, [](std::vector<u8>& content, std::size_t at) { content.at(at) ^= 0xFF; });
}
std::string resize(Host& host, const Words& words) {
    return change_file(host, words, [](std::vector<u8>& content, std::size_t size) { content.resize(size); });
}

// reboot card9: as a restart of the host does to the card
std::string reboot(Host& host, const Words& words) {
    sim_reboot(words.at(0).c_str());
    host.machine.restart();
    return "";
}

// writes: the calls that changed a flash since the last look at the calls
std::string writes(Host& host, const Words&) {
    return host.change({"calls", "SDUpdateOptionRom", "SDUpdateOptionRomEx", "SDUpdateOptionRomEx2",
                        "SDStartFlashUpdate", "SDEndFlashUpdate", "SDOnlineActivateFlashUpdate"});
}

const Directive kDirectives[] = {
    {"image", image}, {"damage", damage}, {"resize", resize}, {"reboot", reboot}, {"writes", writes}};

}  // namespace
