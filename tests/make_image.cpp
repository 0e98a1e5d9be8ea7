// Writes the multiboot image file of a chip family, for tries by hand:
//     make_image kallor|r7v|orvell|breska FILE [small]
// Components are as large as the flash regions that they go to; small ones hold only what is looked at.
#include <cstdio>
#include <fstream>

#include "tests/support/image_builder.h"

int main(int count, char** arguments) {
    constexpr std::pair<std::string_view, Family> kFamilies[] = {{"kallor", Family::Kallor},
                                                                 {"r7v", Family::R7V},
                                                                 {"orvell", Family::Orvell},
                                                                 {"breska", Family::Breska}};
    for (auto [name, family] : kFamilies) {
        if (count < 3 || arguments[1] != name) continue;
        support::ImageSpec image = support::image_for(family);
        if (count > 3) support::shrink(image);
        std::vector<u8> file = support::build(image);
        std::ofstream out(arguments[2], std::ios::binary);
        out.write(reinterpret_cast<const char*>(file.data()), static_cast<std::streamsize>(file.size()));
        if (out.close(); out) return 0;
        std::perror(arguments[2]);
        return 1;
    }
    std::fputs("make_image kallor|r7v|orvell|breska FILE [small]\n", stderr);
    return 1;
}
