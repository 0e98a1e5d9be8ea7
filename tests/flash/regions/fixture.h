// Ports, the shipped templates, and a look at what an operation did to a region.
#pragma once
#include "base/file.h"
#include "base/text.h"
#include "port/regions/access.h"
#include "port/templates/template.h"
#include "tests/fc/nvram/fixture.h"
#include "tests/support/data_files.h"

// Instances of the default machine.
enum : u32 { k8Gb = 4, kKallor = 9, kOrvellFc = 11, kTamber = 13, kR7V = 18, kOrvellCna = 20, kBreska = 22 };

// A word a line, each with a value of its own.
inline std::string settings(u64 from, u64 to) {
    std::string lines;
    for (u64 at = from; at < to; at += 4)
        lines += base::format("Setting [0-FFFFFFFFh] = %X\n", static_cast<u32>(at + 0xA0000001));
    return lines;
}

// The lines of a file that describe its first bytes.
inline std::string first_bytes(const std::string& text, u64 size) {
    const Template fields(text, {Dialect::Radix::Hexadecimal});
    std::string start;
    for (const TemplateLine& line : fields.lines())
        if (line.end() <= size) start += line.source;
    return start;
}

class Regions : public NvramCommands {
  protected:
    using Image = std::vector<u8>;
    using Places = std::vector<u32>;

    static Image content(const SDMDevice& port, u32 region) {
        Image image;
        EXPECT_EQ(GetOptionROMRegionData(port, image, region), 0);
        return image;
    }

    // The bytes that differ, less the sums of four bytes that begin at these places.
    static Places changes(const Image& before, const Image& after, const Places& sums = {}) {
        Places places;
        for (u32 at = 0; at < before.size(); ++at)
            if (before[at] != after.at(at) && !std::ranges::count(sums, at & ~3u)) places.push_back(at);
        return places;
    }

    // What the machine says of each write since the last question: "sum=ok", or "-".
    std::vector<std::string> writes() {
        std::vector<std::string> remarks;
        for (const Machine::Call& call : machine.calls("SDUpdateOptionRomEx2"))
            remarks.push_back(call.remark.empty() ? "-" : call.remark);
        machine.forget_calls();
        return remarks;
    }
    const std::vector<std::string> one_good_write{"sum=ok"};

    std::string saved() const { return base::file::read_text(file).value_or(""); }
    const std::string& holding(const std::string& text) const {
        EXPECT_TRUE(base::file::replace(file, base::bytes_of(text)));
        return file;
    }
};
