#include "nicmgr/romimage/reader.h"

#include <cerrno>
#include <cstdio>
#include <utility>

#include "base/text.h"

namespace nic {

namespace {
constexpr u32 kMostRows = 0x10000;  // short rows take far more memory than file

bool MD5Mismatch(base::Bytes data, const Digest& digest) {
    const Digest found = md5_of(data);
    const auto differs = std::ranges::mismatch(found, digest).in1;
    if (differs == found.end()) return false;
    std::printf("2Failed at Line %d File %s i =%d\n", __LINE__, __FILE_NAME__,
                static_cast<int>(differs - found.begin()));
    return true;
}

// What is said of a table that begins outside the file, ends outside it, or has another digest.
struct TableWarnings {
    const char* operation;
    std::string no_start, no_end, damaged;
};

// Older files have shorter rows; the fields that they lack read as kNone.
template <typename Row>
std::optional<std::vector<Row>> read_table(base::Bytes file, const tableDescr& table,
                                           const TableWarnings& warnings) {
    auto refuse = [&](const std::string& message) {
        if (!message.empty()) warn(warnings.operation, message);
        return std::nullopt;
    };
    if (table.findex > file.size()) return refuse(warnings.no_start);
    const auto bytes = base::part(file, table.findex, u64{table.numEntries} * table.entrySize);
    if (!bytes || table.entrySize > sizeof(Row) || table.numEntries > kMostRows)
        return refuse(warnings.no_end);
    if (MD5Mismatch(*bytes, table.table_md5)) return refuse(warnings.damaged);

    std::vector<Row> rows;
    std::array<u8, sizeof(Row)> row;
    row.fill(0xFF);
    for (u32 i = 0; i < table.numEntries; ++i) {
        base::store_bytes(row, 0, bytes->subspan(i * table.entrySize, table.entrySize));
        rows.push_back(base::load_record<Row>(row));
    }
    return rows;
}

void warn_of_piece(const char* pattern, const UnifiedRom& rom, const productEntry& product,
                   sectionType type) {
    warn("readDataSection",
         base::format(pattern, getSectionString(type), rom.text(product.chipName).c_str(),
                      rom.text(product.boardName).c_str(), rom.text(product.revName).c_str()));
}
}  // namespace

std::optional<romDirectory> readDirectory(base::Bytes romimage) {
    if (romimage.size() < sizeof(fileHeader)) {
        complain(__func__, "couldn't read the file header");
        return std::nullopt;
    }
    auto header = base::load_record<fileHeader>(romimage);
    const Digest stored = std::exchange(header.md5, {});
    if (MD5Mismatch(base::bytes_of_record(header), stored)) {
        warn(__func__, "Top file header MD5 mismatch... this image is hosed!");
        return std::nullopt;
    }
    auto directory = read_table<directoryEntry>(romimage, header.directory,
                                                {__func__, "DirectoryTable fseek()", "DirectoryTable fread()",
                                                 "Directory table MD5 mismatch... this image is hosed!"});
    if (!directory) return std::nullopt;
    return romDirectory{romimage, header, std::move(*directory)};
}

const directoryEntry* findDirectoryEntry(const romDirectory& rdir, sectionType type) {
    const auto found = std::ranges::find(rdir.directory, u32{type}, &directoryEntry::tabType);
    return found == rdir.directory.end() ? nullptr : &*found;
}

std::optional<std::vector<productEntry>> readProductTable(const romDirectory& rdir) {
    const directoryEntry* entry = findDirectoryEntry(rdir, DIR_SECT_PRODUCT_TBL);
    if (!entry) {
        warn(__func__, "Product Table lookup in the directory failed.");
        return std::nullopt;
    }
    return read_table<productEntry>(rdir.romimage, entry->tabDescr,
                                    {__func__, "Product Table fseek()", "Product Table fread()",
                                     "Product Table failed MD5 check... this file's pretty much hosed."});
}

std::optional<std::vector<dataDescr>> readDataTable(const romDirectory& rdir, sectionType type) {
    const directoryEntry* entry = findDirectoryEntry(rdir, type);
    if (!entry) return std::nullopt;
    return read_table<dataDescr>(
        rdir.romimage, entry->tabDescr,
        {__func__, "dataTable fseek()", "dataTable fread",
         base::format("Data Table for section '%s' failed MD5.", getSectionString(type))});
}

std::optional<std::vector<u8>> readStringTable(const romDirectory& rdir) {
    const directoryEntry* entry = findDirectoryEntry(rdir, DIR_SECT_STRING);
    const auto bytes =
        entry ? base::part(rdir.romimage, entry->tabDescr.findex, entry->tabDescr.numEntries) : std::nullopt;
    if (!bytes) return std::nullopt;
    if (MD5Mismatch(*bytes, entry->tabDescr.table_md5)) {
        warn(__func__, "String table failed MD5 check... strings may look a little whacky.");
        return std::nullopt;
    }
    std::vector<u8> strings(bytes->begin(), bytes->end());
    scrambleStringSect(strings, rdir.fhdr.buildTime);
    return strings;
}

std::optional<UnifiedRom> open_unified_rom(base::Bytes romimage, const char* operation) {
    auto refuse = [&](const char* message) {
        warn(operation, message);
        return std::nullopt;
    };
    auto rdir = readDirectory(romimage);
    if (!rdir) return refuse("readDirectory failed.");
    auto products = readProductTable(*rdir);
    if (!products) return refuse("readProductTable failed.");
    auto strings = readStringTable(*rdir);
    if (!strings) return refuse("readStringTable failed.");
    return UnifiedRom{std::move(*rdir), std::move(*products), std::move(*strings)};
}

std::optional<dataDescr> find_piece(const UnifiedRom& rom, const productEntry& product, sectionType type) {
    const u32 index = product.piece(type).idx;
    if (index == kNone) return std::nullopt;
    const auto table = readDataTable(rom.rdir, type);
    if (table && index < table->size()) return (*table)[index];
    warn_of_piece(table ? "%s file index for [%s %s %s] is 'DNE'."
                        : "%s section for [%s %s %s] not found in unified image.",
                  rom, product, type);
    return std::nullopt;
}

std::optional<base::Bytes> readDataSection(const UnifiedRom& rom, const productEntry& product,
                                           sectionType type) {
    if (product.piece(type).idx == kNone) return base::Bytes();
    const auto row = find_piece(rom, product, type);
    if (!row) return std::nullopt;
    const auto bytes = base::part(rom.rdir.romimage, row->findex, row->size);
    if (!bytes) {
        errno = ENODATA;
        std::perror("reading section from unified rom");
        return std::nullopt;
    }
    if (!MD5Mismatch(*bytes, row->data_md5)) return bytes;
    warn_of_piece("%s section for [%s %s %s] failed MD5", rom, product, type);
    return std::nullopt;
}

}  // namespace nic
