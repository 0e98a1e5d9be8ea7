/*
 * Fills the records by which a port describes itself to drivers and tools. The facts come from
 * three places: the described records of port and card, the running settings block, and the boot
 * code's text in flash. Some records build on others, system_info on chip_record and firmware_info
 * on firmware_details, so a change to the inner one shows in both. Name, alias and address are
 * read from the running block at each call, which needs a started port and shows a rewritten block
 * at once.
 */
#include "sim/machine/iscsi/identity.h"

#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/chip/boot.h"
#include "sim/machine/iscsi/entries.h"
#include "sim/machine/iscsi/firmware.h"

namespace sim::iscsi {

namespace {
constexpr const char* kDriverVersion = "5.04.01.03";

// The cast drops the high bits without notice: 0x14011 read as a u16 gives 0x4011.
template <typename T>
T number(const Record& record, std::string_view key) {
    return static_cast<T>(record.number(key));
}

// The same choice as in run_stored_image, which sets "nicfirmware" when the flash holds another
// version than the card tells.
std::string_view running_version(const Port& port) {
    return port.chip.card.text(port.chip.card.has("nicfirmware") ? "nicfirmware" : "firmware");
}

// As the BIOS image in the flash tells it.
std::string boot_code_version(const Port& port) {
    constexpr std::string_view kMarker = "$$CVVER$$ ";
    const std::vector<u8> image = port.chip.chip.read({item_place(port, 0x0D)->offset, 4096});
    // The marker has to lie within the first 2048 bytes, while 4096 are read. Thus the 32 bytes
    // after it are there even when it ends right at the limit. Without a marker the version is
    // empty.
    const auto marker = base::find(std::span(image).first(2048), kMarker);
    return marker ? base::text_at(image, *marker + kMarker.size(), 32) : "";
}

// Counts the ports whose text under the key equals this port's own, itself included: "card" gives
// the ports of one card, "node" those of one driver.
u16 count(const Port& port, std::string_view key) {
    return static_cast<u16>(std::ranges::count_if(
        port.session->description.all("iscsi"),
        [&](const Record* other) { return other->text(key) == port.record.text(key); }));
}

DriverAddress own_address(Port& port) {
    DriverAddress address{};
    // The block is a temporary that lives until the end of this statement, long enough for the
    // copy. The type stays zero, which same_address and address_in take for IPv4.
    std::copy_n(running_block(port).begin() + kBlockAddress, 4, address.bytes);
    return address;
}
}  // namespace

DriverNodeRecord node_record(Port& port) {
    const Block running = running_block(port);
    DriverNodeRecord node{};
    // Host number 3 gives /class/scsi_host/host3.
    base::set_field(node.path, "/class/scsi_host/host" + std::string(port.record.text("hostno")));
    node.port = port.number();
    base::set_field(node.name, base::text_at(running, kBlockName, 224));
    base::set_field(node.alias, base::text_at(running, kBlockAlias, 32));
    return node;
}

DriverHBAPortalData portal_record(Port& port) {
    DriverHBAPortalData portal{};
    portal.address = own_address(port);
    port.record.named<base::Mac>("mac").store(portal.mac);
    base::set_field(portal.Manufacturer, MAKER_NAME);
    base::set_field(portal.Model, port.chip.card.text("model"));
    base::set_field(portal.DriverVersion, kDriverVersion);
    base::set_field(portal.FWVersion, running_version(port));
    base::set_field(portal.OptRomVersion, boot_code_version(port));
    // Counts the entries in the firmware's memory at this moment, cut to 16 bits.
    portal.DiscoverTgtCount = static_cast<u16>(entries_in_ram(port).size());
    return portal;
}

DriverInfoRecord driver_record(Port&) {
    DriverInfoRecord driver{};
    base::set_field(driver.version, kDriverVersion);
    u64 at = 0;
    // Four 16-bit values at bytes 0, 2, 4 and 6; `at` counts values and not bytes.
    for (u16 limit : {1, 512, 256, 64})
        base::store_le16(driver.attributes, 2 * at++, limit);  // buses, targets ...
    return driver;
}

DriverChipRecord chip_record(Port& port) {
    const Record& card = port.chip.card;
    // The flag shares a word with the card's revision. On the first generation it is absent and
    // the word is the bare revision.
    const u16 version = port.converged() ? DriverChipRecord::kHasVersion : 0;
    return {MakerPciVendorId,
            number<u16>(port.record, "device"),
            number<u16>(card, "subvendor"),
            number<u16>(card, "subdevice"),
            number<u16>(port.record, "boardid"),
            static_cast<u16>(version | card.number("revision")),
            {}};
}

BoardRecord board_record(Port& port) {
    BoardRecord board{};
    // A text in the port's own record goes before the model of its card, so ports of one card can
    // differ.
    base::set_field(board.BoardStr, port.record.has("boardtext") ? port.record.text("boardtext")
                                                                 : port.chip.card.text("model"));
    board.BoardId = number<u16>(port.record, "boardid");
    // Both counts are the number of ports with the same "card", so each port of a card tells the
    // same.
    board.NumIscsiPciFuncs = board.PhysPortCount = count(port, "card");
    board.BoardPortNum = port.number();
    port.record.named<base::Mac>("mac").store(board.MAC_ADDR);
    board.PCIFunction = number<u32>(port.record, "function");
    base::set_field(board.SerialNumber, port.chip.card.text("serial"));
    return board;
}

FirmwareSystemInfo system_info(Port& port) {
    // Takes the PCI numbers from there so that both records agree on them, casts included.
    const DriverChipRecord chip = chip_record(port);
    FirmwareSystemInfo info{};
    base::set_field(info.VendorID, MAKER_NAME);
    base::set_field(info.ProductID, port.chip.card.text("model"));
    info.PCIDevID = chip.DeviceID;
    info.PCIVendID = chip.VendorID;
    info.PCISubDevID = chip.SubSysID;
    info.PCISubVenID = chip.SubVID;
    base::set_field(info.serial, port.chip.card.text("serial"));
    return info;
}

INT_FW_DETAIL_INFO firmware_details(Port& port) {
    INT_FW_DETAIL_INFO details{};
    const u64 uptime = uptime_ms(port);
    details.uptime_seconds = static_cast<u32>(uptime / 1000);
    details.uptime_milliseconds = static_cast<u32>(uptime % 1000);
    // The copy has no limit of its own: the arrays have to be large enough for what
    // version_numbers returns.
    std::ranges::copy(version_numbers(running_version(port)), details.firmware);
    std::ranges::copy(version_numbers(boot_code_version(port)), details.boot_code);
    details.iscsi_version[0] = 1;
    return details;
}

// A shorter form of firmware_details that leaves out the uptime.
INT_FW_INFO firmware_info(Port& port) {
    const INT_FW_DETAIL_INFO details = firmware_details(port);
    INT_FW_INFO info{};
    std::ranges::copy(details.firmware, info.firmware);
    std::ranges::copy(details.iscsi_version, info.iscsi_version);
    std::ranges::copy(details.boot_code, info.boot_code);
    return info;
}

u16 ports_of_driver(Port& port) { return count(port, "node"); }

// Answers just on a host whose system name is VMkernel. An "osname" in the port's record is taken
// as it is; otherwise host number 33 gives vmhba33.
u32 tell_device_name(Port& port, Exchange& exchange) {
    if (port.session->description.only("host").text("sysname") != "VMkernel") return EXT_STATUS_UNSUPPORTED;
    char name[64];
    base::set_field(name, port.record.has("osname") ? std::string(port.record.text("osname"))
                                                    : "vmhba" + std::string(port.record.text("hostno")));
    return exchange.give_record(name);
}

u32 state_word(const Port& port) {
    constexpr u32 kWaitsForLink = 0x02;
    // A "state" in the record wins over the link. Without one the word is 0 with a link and 0x02
    // without.
    return port.record.has("state") ? number<u32>(port.record, "state") : port.has_link() ? 0 : kWaitsForLink;
}

u32 link_word(const Port& port) {
    constexpr u32 kHasAddress = 0x02, kLeased = 0x08, kUp = 0x10, kGigabit = 0x400, kTenGigabit = 0x800,
                  kFullDuplex = 0x1000;
    const u32 addresses = kHasAddress | (port.record.number("dhcp") ? kLeased : 0);
    // A converged port with link and DHCP gives 0x02 + 0x08 + 0x10 + 0x800 + 0x1000 = 0x181A. The
    // same port without link gives 0x0A, as speed and duplex are told only with a link.
    return port.has_link() ? addresses | kUp | kFullDuplex | (port.converged() ? kTenGigabit : kGigabit)
                           : addresses;
}

u32 tell_state(Port& port, Command& command) {
    u32* out = command.registers.mailboxOut;
    // Word 0 is left alone, since start_command sets it to the outcome.
    out[1] = state_word(port);
    // The board id fills the low 16 bits and the lowest four bits of the revision come above it:
    // id 0x0010 with revision 0x12 gives 0x20010.
    out[2] = number<u16>(port.record, "boardid") | (number<u32>(port.chip.card, "revision") & 0xF) << 16;
    out[3] = link_word(port);
    return 0;
}

}  // namespace sim::iscsi
