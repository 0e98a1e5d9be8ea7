#include "nicmgr/romimage/writer.h"

#include <cstdio>

#include "base/file.h"

namespace nic {

namespace {
u32 size_of(const auto& list) { return static_cast<u32>(list.size()); }

u32 append(std::vector<u8>& file, base::Bytes data) {
    const u32 offset = size_of(file);
    file.insert(file.end(), data.begin(), data.end());
    return offset;
}

// The header and the tables with their places, in the order of the file. Digests and strings follow last.
struct Tables {
    fileHeader header = {};
    std::array<directoryEntry, DIR_SECT_INVALID> directory = {};
    std::array<std::vector<dataDescr>, DIR_SECT_INVALID> rows;
    u32 data_start = sizeof header + sizeof directory;
};

Tables lay_out(const directoryList& pieces, u32 products, Strtab& strings) {
    Tables tables;
    tables.header.directory = {sizeof(fileHeader),
                               DIR_SECT_INVALID,
                               sizeof(directoryEntry),
                               enter_str_table("directory table", strings),
                               {}};
    auto place = [&](sectionType type, u32 count, u32 row_size) {
        tables.directory[type] = {
            {tables.data_start, count, row_size, enter_str_table(getSectionString(type), strings), {}}, type};
        tables.data_start += count * row_size;
    };
    place(DIR_SECT_PRODUCT_TBL, products, sizeof(productEntry));
    for (sectionType type : kPieceTypes) {
        for (const dataSection& piece : pieces.by_type[type])
            tables.rows[type].push_back(
                {kNone, size_of(piece.data), enter_str_table(piece.fileName, strings), md5_of(piece.data)});
        place(type, size_of(tables.rows[type]), sizeof(dataDescr));
    }
    place(DIR_SECT_STRING, 0, 1);
    return tables;
}

template <typename Row>
void store_table(base::MutableBytes file, tableDescr& table, const Row* rows) {
    const base::Bytes bytes(reinterpret_cast<const u8*>(rows), table.numEntries * sizeof(Row));
    base::store_bytes(file, table.findex, bytes);
    table.table_md5 = md5_of(bytes);
}
}  // namespace

u32 enter_str_table(std::optional<std::string_view> text, Strtab& strings) {
    if (!text) return kNone;
    const u32 offset = append(strings.strbuf, base::bytes_of(*text));
    strings.strbuf.push_back(0);
    return offset;
}

productEntry makeDuplicateProductEntry(const productEntry& product, base::Bytes old_strings,
                                       Strtab& new_strings) {
    productEntry copy = product;
    for (u32* name : {&copy.chipName, &copy.revName, &copy.boardName, &copy.fwType, &copy.humanName,
                      &copy.vendor, &copy.baseName, &copy.downloadName})
        *name = enter_str_table(lookupString(old_strings, *name), new_strings);
    for (productEntry::Piece& piece : copy.pieces) piece.idx = kNone;
    return copy;
}

u32 directoryListInsert(directoryList& pieces, dataSection piece) {
    if (std::ranges::count(kPieceTypes, piece.type) == 0) return kNone;
    std::vector<dataSection>& list = pieces.by_type[piece.type];
    list.push_back(std::move(piece));
    return size_of(list) - 1;
}

std::vector<u8> unified_rom(const directoryList& pieces, const std::vector<productEntry>& products,
                            Strtab strings, u32 buildTime) {
    Tables tables = lay_out(pieces, size_of(products), strings);
    std::vector<u8> file(tables.data_start);
    store_table(file, tables.directory[DIR_SECT_PRODUCT_TBL].tabDescr, products.data());
    for (sectionType type : kPieceTypes) {
        for (u32 row = 0; row < tables.rows[type].size(); ++row)
            tables.rows[type][row].findex = append(file, pieces.by_type[type][row].data);
        store_table(file, tables.directory[type].tabDescr, tables.rows[type].data());
    }

    scrambleStringSect(strings.strbuf, buildTime);
    tableDescr& section = tables.directory[DIR_SECT_STRING].tabDescr;
    section.findex = append(file, strings.strbuf);
    section.numEntries = size_of(strings.strbuf);
    section.table_md5 = md5_of(strings.strbuf);

    fileHeader& header = tables.header;
    store_table(file, header.directory, tables.directory.data());
    header.fileVer = romFileVersion();
    header.buildTime = buildTime;
    header.md5 = md5_of(base::bytes_of_record(header));
    base::store_bytes(file, 0, base::bytes_of_record(header));
    return file;
}

bool dumpUnifiedRom(const directoryList& pieces, const std::vector<productEntry>& products,
                    const Strtab& strings, const std::string& path, u32 buildTime) {
    if (base::file::replace(path, unified_rom(pieces, products, strings, buildTime))) return true;
    std::perror("ROM file open");
    return false;
}

}  // namespace nic
