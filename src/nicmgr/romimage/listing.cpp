/*
 * Prints the products of a unified ROM image on standard output, either as a table with one row
 * each or as a full dump. Both ways go through with_file, which reads and opens the image, hands
 * it to the caller's printing function and returns whether it could be opened. A product holds its
 * names as offsets into the image's strings, so the printing functions take the image along with
 * the product.
 */
#include "nicmgr/romimage/listing.h"

#include <cstdio>

#include "base/file.h"
#include "base/text.h"
#include "nicmgr/romimage/reader.h"

namespace nic {

namespace {
// 0x1 gives "F" and zero gives "--"; other flags without that bit give an empty text.
const char* printFlags(u32 flags) { return flags == 0 ? "--" : flags & productEntry::kFlashable ? "F" : ""; }

std::string printIntValue(const char* pattern, u32 value) {
    // Without this, kNone would appear as 0xffffffff or -1. The pattern must take exactly one
    // 32-bit number.
    return value == kNone ? "DNE" : base::format(pattern, value);
}

void print_field(const std::string& name, const std::string& value) {
    // Names are padded to 13 characters to line up the equals signs; a longer one is not cut.
    std::printf("\t%-13s = %s\n", name.c_str(), value.c_str());
}

void print_identification(const UnifiedRom& rom, const productEntry& product) {
    std::printf("\n\tIdentification Information:\n");
    print_field("flags", base::format("0x%04x : %s", product.flags, printFlags(product.flags)));
    print_field("fwType", rom.text(product.fwType));
    print_field("humanName", rom.text(product.humanName));
    print_field("vendor", rom.text(product.vendor));
    print_field("baseName", rom.text(product.baseName));
    print_field("downloadName", rom.text(product.downloadName));
    print_field("subsys", base::format("0x%04x", product.subsys));
    print_field("subvend", base::format("0x%04x", product.subvend));
    print_field("boardtype", base::format("0x%04x", product.boardtype));
    print_field("chiprev", base::format("0x%04x", product.chiprev));
    // Here and in the next field, "DNE" means that the board's own id is used.
    print_field("subsys_flash", printIntValue("0x%04x", product.subsys_flash));
    print_field("subvend_flash", printIntValue("0x%04x", product.subvend_flash));
    print_field("pxe_enables", base::format("0x%x", product.pxe_enables));
}

void print_versions(const UnifiedRom& rom, const productEntry& product) {
    std::printf("\n\tVersioning Information:\n");
    // The pattern has no line end, as calendar_text brings its own.
    std::printf("\tbuildTime  = %s", calendar_text(product.buildTime).c_str());
    // The last of the three comes from the file header, so it is the same for each product.
    // 0x01000002 prints as 1.0.2.
    for (auto [name, version] : {std::pair{"releaseVer", product.releaseVer},
                                 {"biosVer", product.biosVer},
                                 {"romFileVer", rom.rdir.fhdr.fileVer}})
        std::printf("\t%-10s = %i.%i.%i\n", name, version >> 24, version >> 16 & 0xFF, version & 0xFFFF);
    std::printf("\tbuildNum   = 0x%x\n", product.buildNum);
}

void print_pieces(const UnifiedRom& rom, const productEntry& product) {
    auto name = [](sectionType type, const char* ending) {
        return getSectionString(type) + std::string(ending);
    };
    std::printf("\n\tFlash Image Offsets:\n");
    print_field("digest_offs", printIntValue("0x%06x", product.digest_offs));
    for (sectionType type : kPieceTypes)
        print_field(name(type, "_offs"), printIntValue("0x%06x", product.piece(type).offs));
    std::printf("\n\tTable Indices:\n");
    for (sectionType type : kPieceTypes)
        print_field(name(type, "_idx"), printIntValue("%i", product.piece(type).idx));
    std::printf("\n\tUnified ROM File Indices & Sizes:\n");
    // Unlike the two lists above, this one leaves out a type for which find_piece gives no row.
    for (sectionType type : kPieceTypes)
        if (const auto row = find_piece(rom, product, type))
            std::printf("\t%-23s = (0x%06x, %7d)\n", name(type, " (findex, size)").c_str(), row->findex,
                        row->size);
}

void dumpProduct(const UnifiedRom& rom, const productEntry& product) {
    std::printf("*** %s %s (%s) ***\n", rom.text(product.chipName).c_str(),
                rom.text(product.boardName).c_str(), rom.text(product.revName).c_str());
    print_identification(rom, product);
    print_versions(rom, product);
    print_pieces(rom, product);
    std::printf("\n\n");
}

bool with_file(const std::string& path, const char* operation, auto print) {
    const auto file = base::file::read(path);
    if (!file) warn(operation, base::format("failed to open input file '%s'.", path.c_str()));
    const auto rom = file ? open_unified_rom(*file, operation) : std::nullopt;
    // `file` and the opened image end with this function, so `print` must not keep a reference to
    // what it is given.
    if (rom) print(*rom);
    return rom.has_value();
}
}  // namespace

std::string calendar_text(std::time_t time) {
    // ctime_r needs room for 26 characters, with the line end and the closing zero. If it fails, a
    // bare line end is returned, so callers can rely on one.
    char text[26];
    return ctime_r(&time, text) ? text : "\n";
}

bool listRomProds(const std::string& path) {
    // __func__ is taken outside the lambda, where it still names listRomProds; inside, it would
    // name the lambda's own operator.
    return with_file(path, __func__, [&](const UnifiedRom& rom) {
        std::printf("Contents of ROM image %s.\n", path.c_str());
        // The date brings its own line end, so a blank line follows.
        std::printf("Unified file was built on %s\n", calendar_text(rom.rdir.fhdr.buildTime).c_str());
        // Width and precision are equal in these columns, so a long text is cut and those behind
        // it stay in place.
        std::printf(" %-12.12s   %-12.12s  %-20.20s  %-12.12s  %-4.4s  %-8.8s\n",
                    "Chip:", "Board:", "Human Name:", "FW Type:", "Rev:", "Flags:");
        std::printf("%s\n", std::string(77, '-').c_str());
        for (const productEntry& product : rom.products)
            std::printf(" %-12.12s   %-12.12s  %-20.20s  %-12.12s  %-4.4s  %s\n",
                        rom.text(product.chipName).c_str(), rom.text(product.boardName).c_str(),
                        rom.text(product.humanName).c_str(), rom.text(product.fwType).c_str(),
                        rom.text(product.revName).c_str(), printFlags(product.flags));
    });
}

bool dumpProducts(const std::string& path) {
    return with_file(path, __func__, [](const UnifiedRom& rom) {
        // An image without products prints nothing and still counts as a success.
        for (const productEntry& product : rom.products) dumpProduct(rom, product);
    });
}

}  // namespace nic
