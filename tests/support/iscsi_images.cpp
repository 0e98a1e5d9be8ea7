/*
 * Every image starts from the same filler, a zeroed head followed by a byte pattern, over which
 * the fields are stored. Firmware and boot ROM share one header at different offsets, while boot
 * code is two PCI expansion ROM images end to end, each with its own checksum.
 */
#include "tests/support/iscsi_images.h"

#include "base/checksum.h"
#include "base/rom.h"
#include "base/text.h"

namespace support {

namespace {
// Zeros where a header goes, then bytes that differ from piece to piece of a transfer.
std::vector<u8> filled(u32 size) {
    constexpr u32 kHeaders = 256;
    std::vector<u8> file(size);
    // The period of 251 shares no factor with a power of two, so neighbouring blocks differ: byte
    // 256 holds 5, byte 512 holds 10.
    for (u32 at = kHeaders; at < size; ++at) file[at] = static_cast<u8>(at % 251);
    return file;
}

void store_header(base::MutableBytes header, u32 model, std::string_view version) {
    base::store_text(header, 16, "CRVN");
    // The hex digits are read as a decimal number: 0x7620 is stored as 7620, which is 0x1DC4. A
    // model code with a letter in it would be cut there.
    base::store_le16(header, 20, static_cast<u16>(std::stoi(base::format("%X", model))));
    base::store_text(header, 22, "0000000000");
    base::store_text(header, 96, "v" + std::string(version));
}

std::vector<u8> boot_image(base::RomCode code, u16 device, u32 size) {
    constexpr u16 kData = 48;
    std::vector<u8> image = filled(size);
    base::store_le16(image, 0, 0xAA55);
    base::store_le16(image, 24, kData);
    base::store_text(image, kData, "PCIR");
    base::store_le16(image, kData + 4, 0xC04A);
    base::store_le16(image, kData + 6, device);
    // The length counts units of 512 bytes, 48 for 0x6000, so a size should be a multiple of 512.
    base::store_le16(image, kData + 16, static_cast<u16>(size / 512));
    base::store_le16(image, kData + 18, 0x0207);
    image[kData + 20] = code;
    image[kData + 21] = code == base::kRomEfi ? 0x80 : 0;  // the last one
    image[kData + 60] = 0x68;                              // a BIOS for the 7620 serves the 7630 too
    base::store_text(image, 160, "$$CVVER$$ 2.07 of the generator");
    // Has to be the last store: it makes all bytes add up to 0 modulo 256, and a byte changed
    // afterwards would spoil that.
    image.back() -= base::sum8(image);
    return image;
}
}  // namespace

std::vector<u8> iscsi_firmware(u32 model, std::string_view version, u32 size) {
    std::vector<u8> file = filled(size);
    store_header(file, model, version);
    return file;
}

std::vector<u8> iscsi_boot_rom(u32 model, u32 size) {
    std::vector<u8> file = filled(size);
    // Everything in the header moves up by 16 here: the signature lands at 32, the model at 36 and
    // the version at 112.
    store_header(std::span(file).subspan(16), model, "1.9");
    return file;
}

std::vector<u8> iscsi_boot_code(u32 model, u32 size_of_each) {
    std::vector<u8> file = boot_image(base::kRomBios, static_cast<u16>(model), size_of_each);
    // The BIOS image must come first, since only the EFI image carries the mark of the last one.
    const std::vector<u8> efi = boot_image(base::kRomEfi, 0x76FF, size_of_each);
    file.insert(file.end(), efi.begin(), efi.end());
    return file;
}

}  // namespace support
