/*
 * Makes nine pieces and one product that refers to them, then copies the product three times and
 * changes the copies. Products hold indexes into the shared lists of pieces and strings, so a
 * piece changed by a test changes for every product that uses it. Nothing is laid out as a file
 * until bytes() is called.
 */
#include "tests/support/rom_image.h"

#include "base/maker.h"

namespace support {

using namespace nic;

RomImageFile::RomImageFile(u32 firmware_size) {
    const struct {
        sectionType type;
        u32 place, size;
    } layout[] = {
        {DIR_SECT_CRBINIT0, 0, 64},
        {DIR_SECT_CRBINIT1, 0x1000, 32},
        {DIR_SECT_CRBINIT2, 0x2000, 32},
        {DIR_SECT_BRDCFG, 0x4000, 128},
        {DIR_SECT_PEGTUNE, 0x6000, 32},
        {DIR_SECT_BOOTLD, 0x10000, 256},
        {DIR_SECT_FW, kFirmwareAt, firmware_size},
        {DIR_SECT_VPD, 0x3E8C00, 120},
        {DIR_SECT_PXE, 0x3D0000, 512},
    };
    productEntry own;
    for (auto [type, place, size] : layout) {
        std::vector<u8> data(size);
        // Adding the type makes pieces differ from each other: each begins with its own type
        // number, cut to a byte.
        for (u32 i = 0; i < size; ++i) data[i] = static_cast<u8>(i % 251 + type);
        own.piece(type) = {
            directoryListInsert(pieces, {type, getSectionString(type) + std::string(".bin"), data}), place};
    }
    // The tag with which PCI vital product data begins, for its identifier string.
    piece(DIR_SECT_VPD)[0] = 0x82;
    // The text has 12 characters and so fills the end exactly, from 0xFF4 in a piece of 0x1000.
    // `firmware_size` must be at least 12.
    base::store_text(piece(DIR_SECT_FW), firmware_size - 12, " REV=4.0.600");

    for (auto [field, text] : {std::pair{&own.chipName, "R7"},
                               {&own.revName, "B2"},
                               {&own.boardName, "VKE7120"},
                               {&own.fwType, "nic"},
                               {&own.humanName, "Dual port 10Gb"},
                               {&own.vendor, "Corvane"},
                               {&own.baseName, "r7_dual"}})
        *field = enter_str_table(text, strings);
    own.downloadName = own.subsys_flash = own.subvend_flash = kNone;
    own.subsys = 0x0702;
    own.subvend = NicChipVendorId;
    own.boardtype = 1;
    own.chiprev = 0x42;
    own.flags = productEntry::kFlashable;
    own.biosVer = 0x02020007;
    // The same 4.0.600 as in the firmware's text: 0x258 is 600. Change both together.
    own.releaseVer = 0x04000258;
    own.buildNum = 0x1234;
    own.buildTime = kBuildTime;
    own.digest_offs = 0x3E8000;
    own.pxe_enables = 0x3;

    // These are copies, so whatever all three shall have must be set on `own` before this.
    products = {own, own, own};
    products[0].flags = products[0].buildNum = 0;
    products[1].subsys = 0x0701;
    products[1].boardName = enter_str_table("VKE7110", strings);
    // Only this product loses its PXE image; the piece stays in the list for the other two.
    products[1].piece(DIR_SECT_PXE).idx = kNone;
}

}  // namespace support
