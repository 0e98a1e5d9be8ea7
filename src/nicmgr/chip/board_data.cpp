#include "nicmgr/chip/board_data.h"

#include "base/soundness.h"
#include "base/text.h"
#include "base/vpd.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/driver/registers.h"

namespace nic {

CV_STATUS read_board(Interface ifname, BoardField field, std::vector<u8>& region) {
    region.assign(field.read, 0);
    if (CV_STATUS status = cv_r7v_read_flash_region(ifname, field.region, region)) return status;
    return field.region != kRegionUserInfo && base::is_erased(region) ? CV_BAD_LAYOUT : CV_OK;
}

CV_STATUS read_board_word(Interface ifname, BoardField field, u32& value) {
    std::vector<u8> region;
    if (CV_STATUS status = read_board(ifname, field, region)) return status;
    value = base::load_le32(region, field.offset);
    return CV_OK;
}

std::string version_text(u32 word) {
    return base::format("%u.%u.%u", word & 0xFF, word >> 8 & 0xFF, word >> 16);
}

CV_STATUS read_board_version(Interface ifname, BoardField field, std::string& text) {
    u32 word = 0;
    if (CV_STATUS status = read_board_word(ifname, field, word)) return status;
    text = version_text(word);
    return CV_OK;
}

CV_STATUS read_board_name(Interface ifname, BoardField field, std::string& text) {
    std::vector<u8> region;
    if (CV_STATUS status = read_board(ifname, field, region)) return status;
    text = base::text_at(region, field.offset, 8);
    return CV_OK;
}

CV_STATUS read_port_bit(Interface ifname, BoardField field, bool& on, CV_STATUS no_port) {
    u32 bits = 0, port = 0;
    if (CV_STATUS status = read_board_word(ifname, field, bits)) return status;
    if (cv_get_port_number(ifname, port) != CV_OK) return no_port;
    on = bits & port_bit(port);
    return CV_OK;
}

void store_port_bit(base::MutableBytes region, u32 offset, u32 port, bool on) {
    const u32 bits = base::load_le32(region, offset);
    base::store_le32(region, offset, on ? bits | port_bit(port) : bits & ~port_bit(port));
}

CV_STATUS read_board_masks(Interface ifname, BoardField first, u32 count, u32& length, u32* masks) {
    const u32 needed = count * sizeof *masks;
    if (!masks || length < needed) {
        length = needed;
        return CV_BUFFER_TOO_SMALL;
    }
    std::memset(masks, 0, length);
    std::vector<u8> region;
    if (CV_STATUS status = read_board(ifname, first, region)) return status;
    for (u32 i = 0; i < count; ++i) masks[i] = base::load_le32(region, first.offset + i * sizeof *masks);
    return CV_OK;
}

CV_STATUS read_function_mac(Interface ifname, BoardField table, u32 entries, std::string& text) {
    std::vector<u8> region;
    u32 function = 0;
    if (CV_STATUS status = read_board(ifname, table, region)) return status;
    if (CV_STATUS status = cv_get_functn_id(ifname, function)) return status;
    const u32 entry = table.offset + 8 * function;
    text = function < entries
               ? base::format("%04X%08X", base::load_le16(region, entry + 4), base::load_le32(region, entry))
               : "";
    return CV_OK;
}

CV_STATUS GetVPDField(Interface ifname, std::string_view keyword, std::string& text) {
    std::vector<u8> vpd;
    if (CV_STATUS status = read_board(ifname, {kRegionAdapterVpd, 1024, 0}, vpd)) return status;
    if (!base::has_vpd_tags(vpd)) return CV_DEVICE_FAILED;
    const auto found = base::search_vpd_text(vpd, keyword);
    text = found.value_or("");
    return found ? CV_OK : CV_NOT_FOUND;
}

// They lie back to back, each with its last byte first.
CV_STATUS read_cam_ram(const ReadRegister& read, u32 first_register, u32 count, MacList& macs) {
    std::vector<u8> memory(count * sizeof(base::Mac));
    for (u32 at = 0, word = 0; at < memory.size(); at += sizeof word) {
        if (CV_STATUS status = read(first_register + at, word)) return status;
        base::store_le32(memory, at, word);
    }
    macs.resize(count);
    for (u32 i = 0; i < count; ++i)
        std::ranges::reverse_copy(base::Bytes(memory).subspan(i * sizeof(base::Mac), sizeof(base::Mac)),
                                  macs[i].bytes.begin());
    return CV_OK;
}

CV_STATUS read_register(Interface ifname, u32 address, u32& value) {
    const auto read = Registers(ifname).tkm_crb_read_val(address);
    if (!read) return CV_DEVICE_FAILED;
    value = *read;
    return CV_OK;
}

CV_STATUS cv_r7v_get_camram_macaddr(Interface ifname, MacList& macs) {
    return read_cam_ram([&](u32 address, u32& value) { return read_register(ifname, address, value); },
                        kCamRam, 8, macs);
}

CV_STATUS test_vendor_register(Interface ifname, u16 vendor, u32& result) {
    u32 ids = 0;
    if (CV_STATUS status = read_register(ifname, kPcieIds, ids)) return status;
    result = (ids & 0xFFFF) == vendor ? kTestPassed : kWrongVendor;
    return CV_OK;
}

}  // namespace nic
