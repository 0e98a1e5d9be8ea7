// The layout table at the start of a multiboot image file: which components the file has, and for which
// cards.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "flash_update.h"

namespace flash {

struct CardList {
    u16 card_type;  // 0: the default list
    std::vector<ILT_CardTypeList_Entry_t> cards;
};

struct LayoutTable {
    base::Bytes file;
    ILT_Header_t header;
    std::vector<ILT_Region_t> regions;
    std::vector<CardList> card_lists;

    // Where the time stamp stands: behind the regions.
    std::size_t time_stamp() const { return sizeof(ILT_Region_t) * header.numOfEntries; }
};

// Nothing when any part of the table lies outside the file; the log tells which. The signature is not looked
// at.
std::optional<LayoutTable> read_layout_table(base::Bytes file);
// The same for a caller's file of unknown length: it reaches to the end of its last component.
std::optional<LayoutTable> read_vouched_table(const u8* file);
base::Bytes file_up_to(const u8* file, const ILT_Region_t& region);
constexpr std::size_t kLongestTable = 0xFFFF;  // its length has 16 bits

bool has_layout_signature(base::Bytes file);

inline u32 offset_of(const ILT_Region_t& region) { return region.offsetHi * 0x10000u + region.offsetLo; }
inline u32 size_of(const ILT_Region_t& region) { return region.sizeHi * 0x10000u + region.sizeLo; }
// The component's bytes; throws base::OutOfView when it reaches outside the file.
base::Bytes bytes_of(base::Bytes file, const ILT_Region_t& region);
void log_component(const ILT_Region_t& region);  // that its bytes are taken

// Whether a component is meant for a chip revision and a card type.
bool is_for_chip(const ILT_Region_t& region, u16 chip_revision);
bool is_for(const ILT_Region_t& region, u16 card_type, u16 chip_revision);

// An adapter by its PCI ids, in the form that the records and calls use.
cvfuHbaIdentifiers adapter(u32 device, u32 subsystem_device, u32 subsystem_vendor, u32 chip_revision = 0,
                           const char* model = nullptr);

bool is_in_default_list(const LayoutTable& table, const cvfuHbaIdentifiers& adapter);
// The card type that the file gives the adapter, -1 for none. The first entry that matches wins; with
// `all_lists` the default list is searched too where others exist.
int card_type_of(const LayoutTable& table, const cvfuHbaIdentifiers& adapter, bool all_lists);
// Both with a caller's own rule for whether an entry names the adapter; `name` stands in the log.
using NamesAdapter = std::function<bool(const ILT_CardTypeList_Entry_t&)>;
bool is_in_default_list(const LayoutTable& table, const NamesAdapter& names_adapter);
int card_type_of(const LayoutTable& table, const char* name, bool all_lists,
                 const NamesAdapter& names_adapter);

// Signature, bounds, version, and whether the adapter is named; the table when all is well.
CVFU_STATUS check_layout_table(base::Bytes file, const cvfuHbaIdentifiers& adapter,
                               std::optional<LayoutTable>& table);
// Files whose table has a wrong sum are in use. When two regions share bytes of such a file, or one shares
// the table's, an entry is damaged.
bool is_damaged(const LayoutTable& table);
// Whether the file has firmware for the chip.
CVFU_STATUS check_chip_revision(base::Bytes file, u16 chip_revision);

// "01.02.03" of the file's package version.
std::string package_version(const ILT_Header_t& header, const char* pattern = "%02d.%02d.%02d");

// A copy of the table with the present time in it, and who made it: by default this build of the library.
void stamp_layout_table(const LayoutTable& table, base::MutableBytes copy, std::optional<u8> originator = {});
void GetImageTimeStamp(const LayoutTable& table);  // into the log

}  // namespace flash
