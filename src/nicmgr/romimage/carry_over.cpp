/*
 * Moves what belongs to one board out of its flash, or out of the caller's copy of its board data
 * block, into a new image in memory; the flash is only read. The carried areas keep the address
 * they had, while the start-up register value is looked up in both tables. complete_vpd works from
 * the image alone, so carry_identity must come before it, and digests are to be made after all of
 * these.
 */
#include "nicmgr/romimage/carry_over.h"

#include <cstdio>

#include "base/checksum.h"
#include "base/text.h"
#include "base/vpd.h"
#include "nicmgr/chip/r7.h"
#include "nicmgr/romimage/digests.h"

namespace nic {

namespace {
constexpr u32 NcsiBoardId = 0x0B434B53, kNcsiRegister = 0x416020B4;
constexpr u32 kOwnArea = 0x3E9000, kOwnAreaSize = 4096;
constexpr u32 kVnicArea = 0x3E0000, kVnicEntrySize = 8, kVnicCount = 6;
constexpr u16 kVnicSignature = 0xFADE;

// Where the value for a register lies. The second word tells the table's place, in words, and its length.
std::optional<u32> crbinit_ptr(base::Bytes image, u32 address) {
    // Two halves of one word: with 0x80 in the first and 3 in the second, the entries lie at bytes
    // 0x200, 0x208 and 0x210.
    const u32 first = base::load_le16(image, 4) * 4u, count = base::load_le16(image, 6);
    // An entry is the value, then its register address, so the offset returned is that of the
    // value. A table that runs past the end of the image is searched only as far as it fits.
    for (u32 entry = first; entry < first + count * 8 && base::holds(image, entry, 8); entry += 8)
        if (base::load_le32(image, entry + 4) == address) return entry;
    return std::nullopt;
}

bool r7_read_flash_to_mem(SerialFlash& flash, u32 address, base::MutableBytes data) {
    const auto size = static_cast<u32>(data.size());
    // Words stored before a failed read stay in `data`.
    const CV_STATUS status = flash.for_each_word(size, [&](u32 at) -> CV_STATUS {
        u32 word = 0;
        if (!flash.do_rom_fast_read(address + at, word)) return CV_WORD_READ_FAILED;
        base::store_le32(data, at, word);
        show_progress_percent(size, at);
        return CV_OK;
    });
    if (status == CV_OK) show_progress_percent(size, size, true);
    return status == CV_OK;
}

void carry(base::Bytes block, u32 offset, u32 size, base::MutableBytes image) {
    base::store_bytes(image, kR7BoardData + offset, block.subspan(offset, size));
}

// The week in which a month begins; months are written as one hexadecimal digit.
std::string_view month2week(char month) {
    constexpr std::string_view kWeeks[] = {"01", "05", "09", "13", "18", "22",
                                           "26", "31", "35", "40", "44", "48"};
    // '1' gives "01" and 'C' gives "48"; a number outside 1 to 12 gives an empty text.
    const int number = base::hex_digit(month);
    return number >= 1 && number <= 12 ? kWeeks[number - 1] : "";
}

void write_vpd_to_mem(base::MutableBytes image) {
    constexpr u32 kMacText = 72, kYear = 109, kWeek = 111, kChecksum = 116;
    const base::MutableBytes vpd = image.subspan(kR7Vpd, kChecksum + 1);
    base::Mac mac;
    // The block keeps the address with its last byte first, and the text needs it the other way
    // round.
    std::ranges::reverse_copy(image.subspan(kR7BoardData + board_block::kMacs, sizeof mac),
                              mac.bytes.begin());
    base::store_text(vpd, kMacText, base::hex_pairs(mac.bytes, ""));

    const base::Bytes serial = image.subspan(kR7BoardData + board_block::kSerial);
    // Year and week lie side by side in bytes 109 to 112, so one word clears both.
    base::store_le32(vpd, kYear, 0);
    base::store_text(vpd, kYear, std::to_string(static_cast<i8>(serial[2] + 40)).substr(0, 2));
    base::store_text(vpd, kWeek, month2week(static_cast<char>(serial[3])));
    // Comes last, as it covers the bytes written above: all 117 bytes then add up to zero modulo
    // 256. A sum of 0xF0 gives a checksum of 0x10.
    vpd[kChecksum] = static_cast<u8>(-base::sum8(vpd.first(kChecksum)));
}
}  // namespace

void preserve_ncsi_status(SerialFlash& flash, base::MutableBytes image) {
    // A register that cannot be read gives no value, and so counts as another board.
    if (flash.registers.tkm_crb_read_val(kSubsystemIds) != NcsiBoardId) return;
    std::vector<u8> current(kFlashSector);
    // Only the first sector is searched. If the entry lies beyond it, the image keeps its own
    // value.
    if (flash.cv_r7_get_tkm_flash_block(0, current) != CV_OK) return;
    const auto from = crbinit_ptr(current, kNcsiRegister), to = crbinit_ptr(image, kNcsiRegister);
    if (from && to) base::store_le32(image, *to, base::load_le32(current, *from));
}

void carry_identity(base::Bytes block, u32 board_type, base::MutableBytes image) {
    carry(block, board_block::kSerial, board_block::kSerialSize, image);
    carry(block, board_block::kMacs, board_block::kMacsSize, image);
    base::store_le32(image, kBoardTypeWord, board_type);
}

bool carry_own_area(SerialFlash& flash, base::MutableBytes image) {
    return r7_read_flash_to_mem(flash, kOwnArea, image.subspan(kOwnArea, kOwnAreaSize));
}

bool carry_vnic_area(SerialFlash& flash, base::Bytes block, base::MutableBytes image) {
    std::array<u8, kVnicEntrySize> header;
    if (!r7_read_flash_to_mem(flash, kVnicArea, header)) {
        std::printf("Failed vNIC property header access\n");
        return false;
    }
    // Without the signature there is nothing to carry. That is a success, and the image keeps what
    // it has there.
    if (base::load_le16(header, 0) != kVnicSignature) {
        std::printf("No vNIC property area in romimage\n");
        return true;
    }
    std::printf("Restoring vNIC property area...\n");
    // The area starts at the header, so the count includes the header's own entry: 4 entries make
    // 32 bytes. More than 16384 would pass the end of a 4 MB image and are refused.
    const auto area = base::part(image, kVnicArea, base::load_le16(header, kVnicCount) * kVnicEntrySize);
    if (!area || !r7_read_flash_to_mem(flash, kVnicArea, *area)) {
        std::printf("Failed vNIC property area access\n");
        return false;
    }
    carry(block, board_block::kVnicWords, board_block::kVnicWordsSize, image);
    return true;
}

void complete_vpd(base::MutableBytes image) {
    const bool has_vpd = image[kR7Vpd] == base::kVpdIdentifier;
    std::printf(has_vpd ? "Updating VPD area...\n" : "No VPD area in romimage\n");
    if (has_vpd) write_vpd_to_mem(image);
}

}  // namespace nic
