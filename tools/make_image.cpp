// Writes a file to flash for a card of the simulated machine; ./tsxadm --make-image runs it.
#include <cstdio>

#include "base/file.h"
#include "tests/support/card_images.h"

int main(int count, char** arguments) try {
    if (count < 3 || count > 4)
        throw std::invalid_argument("CARD FILE [boot|fw|fcoe|rom], e.g. card4 /tmp/image.bin");
    const char* folder = std::getenv("CVSIM_DIR");
    const std::string description = folder ? folder + std::string("/machine.txt") : DEFAULT_MACHINE;
    sim::Description machine = sim::Description::parse(base::file::read_text(description).value_or(""));
    const std::vector<u8> file =
        support::file_for(support::chip_of_card(machine, arguments[1]), count > 3 ? arguments[3] : "image");
    if (base::file::replace(arguments[2], file)) return 0;
    std::perror(arguments[2]);
    return 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_image: %s\n", error.what());
    return 1;
}
