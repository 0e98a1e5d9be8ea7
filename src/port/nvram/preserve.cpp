/*
 * Copies into a new image the values that belong to the port and not to the image's source, and
 * fills in names or an address that are still blank. PreserveNvramData() and
 * XMFGPreserveNvramData() do the copying and differ in where the old image comes from; which byte
 * areas move depends on the chip. make_writable() comes last, because it judges the names that the
 * other steps have left.
 */
#include "port/nvram/preserve.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/host_info.h"
#include "port/regions/board_addresses.h"

namespace {

using enum NvramVariable;

void carry(NvramImage& image, const NvramImage& old, std::initializer_list<NvramVariable> variables) {
    for (NvramVariable variable : variables) image.set(variable, old.get(variable));
}
void carry_names(NvramImage& image, const NvramImage& old, std::initializer_list<NvramVariable> names) {
    for (NvramVariable name : names) image.set_name(name, old.name(name));
}
void carry_areas(NvramImage& image, NvramImage& old, std::initializer_list<NvramArea> areas) {
    for (NvramArea area : areas) base::store_bytes(image.area(area), 0, old.area(area));
}

void preserve_names(NvramImage& image, const NvramImage& old) {
    carry_names(image, old, {PortName});
    carry(image, old, {OwnNodeName});
    // The node name counts only while its flag is set, so without the flag the new image's bytes
    // stay. The flag itself is carried either way, to keep the two in agreement.
    if (old.get(OwnNodeName)) carry_names(image, old, {NodeName});
}

// The port's own name with the serial number of `built`, whose other bytes name nobody.
void renumber(const SDMDevice& port, NvramImage& image, const base::Wwn& built, bool multi_port) {
    if (is_blank(image.name(PortName).bytes)) image.set_name(PortName, port.port());
    base::Wwn name = image.name(PortName);
    // Neither the old image nor the port gave a name. The image stays without one, and
    // make_writable() will refuse it unless the port reports one by then.
    if (is_blank(name.bytes)) return;
    // Own name 10 11 12 13 14 15 16 17 and built 20 21 22 23 24 25 26 27 give 10 11 12 13 14 25 26
    // 27; for a multi-port board byte 1 becomes 21 as well.
    base::store_bytes(name.bytes, kSerialBytes, base::Bytes(built.bytes).subspan(kSerialBytes));
    if (multi_port) name.bytes[kMultiPortByte] = built.bytes[kMultiPortByte];
    image.set_name(PortName, name);
}

void preserve_host_settings(const SDMDevice& port, NvramImage& image, const NvramImage& old) {
    carry(image, old, {DisableBios, HostSettingA, SelectableBoot, HostSettingB, ExtendedLogging});
    if (CoreIsHostSystemEFISupportedType()) {
        carry(image, old, {SelectiveLogin, SelectiveLun, AltBootDevice, BootOrderList, WorldLogin});
        carry_names(image, old, {EfiBootPortName});
    }
    // Boot names and boot LUNs go together: a name from one image with the LUN from the other
    // would point to a disk that nobody chose.
    carry_names(image, old, {BootName, Alt1BootName, Alt2BootName, Alt3BootName});
    carry(image, old, {BootLun, Alt1BootLun, Alt2BootLun, Alt3BootLun});
    if (CoreGetKXP16GbType(port) || CoreGetKXP32GbType(port))
        carry(image, old, {FabricAssignedWwn, FabricAssignedBootLun});
}

// The firmware of 4 Gb chips keeps data of its own in the image; `kind` 2 are the entry boards.
void PreserveFirmwareNVRAMData(int kind, NvramImage& image, NvramImage& old) {
    carry_areas(image, old, {{128, 128}, {488, 15}});
    if (kind == 2) carry_areas(image, old, {{476, 4}});
}

void PreserveAltWWNNVRAMData(NvramImage& image, NvramImage& old) {
    carry_areas(image, old, {{384, 16}});
    base::MutableBytes fresh = image.bytes();
    // The top three bits are the port's, the lower five the new image's: new 0x45 and old 0xA2
    // give 0xA5.
    fresh[257] = (fresh[257] & 0x1F) | (old.bytes()[257] & 0xE0);
    // Bit 1 is the port's and bits 2 to 7 are the new image's: new 0xF5 and old 0x03 give 0xF6.
    fresh[259] = (fresh[259] & 0xFC) | (old.bytes()[259] & 0x02);  // bit 0 is cleared
}

void PreserveMACAddressNVRAMData(NvramImage& image, NvramImage& old) {
    carry_areas(image, old, {kEnodeMacArea, {352, 6}});
}

void preserve_areas(const SDMDevice& port, NvramImage& image, NvramImage& old) {
    if (!image.is_large()) return;
    if (int kind = CoreGetKXP4GbType(port)) PreserveFirmwareNVRAMData(kind, image, old);
    if (chip_of(port).line != ChipLine::Jesmont) PreserveAltWWNNVRAMData(image, old);
    if (CoreGetKXP91xxType(port) || isFCoECNA(port)) PreserveMACAddressNVRAMData(image, old);
}

}  // namespace

void PreserveNvramData(const SDMDevice& port, NvramImage& image, Preserve what) {
    // Taken before the name is cleared or overwritten, as renumber() needs the serial number that
    // came with the image.
    const base::Wwn built = image.name(PortName);
    const bool new_serial = what == Preserve::NewSerial || what == Preserve::NewSerialOfMultiPort;
    // If the port has no sound image, the name is still blank when renumber() runs, which then
    // starts from the name that the port reports instead of the built one.
    if (new_serial) image.set_name(PortName, {});
    if (std::optional<NvramImage> own = sound_nvram(port)) {
        preserve_names(image, *own);
        if (what == Preserve::HostSettings) preserve_host_settings(port, image, *own);
        preserve_areas(port, image, *own);
    }
    if (new_serial) renumber(port, image, built, what == Preserve::NewSerialOfMultiPort);
}

void XMFGPreserveNvramData(const SDMDevice& port, NvramImage& image, NvramImage old) {
    preserve_names(image, old);
    preserve_areas(port, image, old);
    if (CoreGetKXP16GbType(port)) PreserveMACAddressNVRAMData(image, old);
}

void forget_names(NvramImage& image, bool has_address) {
    // The flag for an own node name stays, so make_writable() later gives each port its own
    // reported names where they are needed.
    for (NvramVariable name : {PortName, NodeName}) image.set_name(name, {});
    if (has_address) std::ranges::fill(image.area(kEnodeMacArea), 0);
}

bool settle_address(const SDMDevice& port, NvramImage& image) {
    // A view into the image, so storing to it below changes the image itself. On failure the image
    // is left as it was.
    const base::MutableBytes address = image.area(kEnodeMacArea);
    if (!is_blank(address)) return true;
    base::Mac of_board{};
    if (read_enode_address(port, of_board) != kSuccess || is_blank(of_board.bytes)) return false;
    base::store_bytes(address, 0, of_board.bytes);
    return true;
}

bool make_writable(const SDMDevice& port, NvramImage& image) {
    auto settle = [&](NvramVariable name, const base::Wwn& reported) {
        if (is_blank(image.name(name).bytes)) image.set_name(name, reported);
    };
    settle(PortName, port.port());
    if (image.get(OwnNodeName)) settle(NodeName, port.node());
    // Looked at after settling, since the reported port name can be blank too. A blank node name
    // does not stop the write.
    return image.is_complete() && !is_blank(image.name(PortName).bytes);
}
