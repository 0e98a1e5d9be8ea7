// What the back ends of the chip families read from a board in the same way, at places of their own.
#pragma once
#include <functional>
#include <vector>

#include "base/names.h"
#include "nicmgr/chip/regions.h"

namespace nic {

using MacList = std::vector<base::Mac>;

// Where a value lies: in which region, of which `read` bytes are read.
struct BoardField {
    FlashRegionCode region;
    u32 read, offset;
};
// Fails also when the region is erased: whoever wrote it was killed, and its values are lost. User settings
// may never have been written.
CV_STATUS read_board(Interface ifname, BoardField field, std::vector<u8>& region);
CV_STATUS read_board_word(Interface ifname, BoardField field, u32& value);
CV_STATUS read_board_version(Interface ifname, BoardField field, std::string& text);
CV_STATUS read_board_name(Interface ifname, BoardField field, std::string& text);  // eight characters
constexpr u32 port_bit(u32 port) { return 1u << port % 32; }
// A word with a bit for each port: that of the interface's port. `no_port`: when the driver does not tell it.
CV_STATUS read_port_bit(Interface ifname, BoardField field, bool& on, CV_STATUS no_port);
void store_port_bit(base::MutableBytes region, u32 offset, u32 port, bool on);
// `count` words for a caller that has room for `length` bytes; with too few, `length` receives what is
// needed.
CV_STATUS read_board_masks(Interface ifname, BoardField first, u32 count, u32& length, u32* masks);
// Twelve digits from a table with an entry for each PCI function; empty for a function beyond it.
CV_STATUS read_function_mac(Interface ifname, BoardField table, u32 entries, std::string& text);

// The firmware's header, and its version word: major in the lowest byte, minor, then 16 bits of sub-version.
constexpr BoardField firmware_version_in(FlashRegionCode region) { return {region, 32, 4}; }
std::string version_text(u32 word);

// The text behind the first place in the VPD where the keyword's two letters stand.
CV_STATUS GetVPDField(Interface ifname, std::string_view keyword, std::string& text);

// The addresses that the chip runs with, by PCI function.
using ReadRegister = std::function<CV_STATUS(u32 address, u32& value)>;
CV_STATUS read_cam_ram(const ReadRegister& read, u32 first_register, u32 count, MacList& macs);

// R7 and R7V.
CV_STATUS read_register(Interface ifname, u32 address, u32& value);
CV_STATUS cv_r7v_get_camram_macaddr(Interface ifname, MacList& macs);
CV_STATUS test_vendor_register(Interface ifname, u16 vendor, u32& result);

}  // namespace nic
