// The driver's private commands, but for those to registers.
#include "sim/machine/nic/interface.h"

namespace sim {

namespace {
using Data = cvcnic_ioctl_data_t;

// A null pointer makes an empty buffer, whatever size the caller gives with it.
base::MutableBytes buffer_of(const Data& data) {
    return {static_cast<u8*>(data.ptr), data.ptr ? data.size : 0};
}

// Keys that name a file: without one the stock content, with "none" nothing.
std::vector<u8> content_of(const Interface& interface, std::string_view key, std::vector<u8> stock) {
    // Callers see the missing content as an empty vector: dump_size then reports 0, and read_dcbx
    // does not know the command.
    if (interface.nic.lacks(key)) return {};
    const std::string file(interface.nic.text(key));
    if (file.empty()) return stock;
    auto content = base::file::read(file);
    if (!content) give_up(interface.nic.name() + " names a file that cannot be read: " + file);
    return *content;
}

std::vector<u8> minidump(const Interface& interface) {
    std::vector<u8> stock(10000);
    // Each word holds its own offset, so a chunk copied to the wrong place can be told by its
    // content. The text then covers the first words.
    for (u32 at = 0; at < stock.size(); at += 4) base::store_le32(stock, at, at);
    base::store_text(stock, 0, "MDMP " + interface.running_firmware());
    return content_of(interface, "dump", std::move(stock));
}

// Own, agreed and the switch's parameters: FCoE has priority 3, in a group of its own with half the
// bandwidth.
std::vector<u8> stock_dcbx(bool has_peer) {
    constexpr u32 kDone = 0x4000, kValid = 0x2, kFcoePriority = 3, kFcoeEthertype = 0x8906, kByEthertype = 1;
    constexpr u8 kShared = 2;
    std::vector<u8> data(kDcbxSize);
    base::store_le32(data, 0, kDone);
    // The views follow the status word at 4, 68 and 132, 64 bytes each. Without a peer only the
    // first is filled, and the others stay zero, which leaves their valid bit unset.
    for (u32 view = 0; view < (has_peer ? 3 : 1); ++view) {
        const base::MutableBytes parameters = base::MutableBytes(data).subspan(4 + 64 * view, 64);
        parameters[0] = kValid;
        // A bit for each priority: 1 << 3 is 0x08.
        parameters[7] = 1 << kFcoePriority;  // flow control
        parameters[8 + kFcoePriority] = 1;   // its group
        // Percent for groups 0 and 1, which together make up the whole bandwidth.
        parameters[16] = parameters[17] = 50;
        parameters[24] = parameters[25] = kShared;
        // Priority, EtherType and selector share one word, here 0x03890601.
        base::store_le32(parameters, 32, kFcoePriority << 24 | kFcoeEthertype << 8 | kByEthertype);
    }
    return data;
}

u32 read_pci_config(const Interface& interface, Data& data) {
    // The value is filled in before the size is looked at, so it is there even when the call is
    // refused.
    data.u[0] = interface.pci_config(data.off);
    return data.size == 4 ? 0u : kBadValue;
}

u32 dump_size(const Interface& interface, Data& data) {
    // The size comes from the same content that dump_chunk cuts up, so the two agree as long as
    // the description and the named file stay as they are.
    data.size = static_cast<u32>(minidump(interface).size());
    return 0;
}

u32 dump_chunk(const Interface& interface, Data& data) {
    const std::vector<u8> dump = minidump(interface);
    const auto chunk = base::part(base::Bytes(dump), data.off, data.size);
    // A range that leaves the dump, a null pointer and too large a chunk are all refused before
    // anything is copied.
    if (!chunk || !data.ptr || data.size > kDumpChunkSize) return kBadValue;
    base::store_bytes(buffer_of(data), 0, *chunk);
    return 0;
}

u32 capture(const Interface& interface, Data&) {
    // A dump that is already there is kept; only a card said to have none gets one.
    if (interface.nic.lacks("dump")) interface.set("dump", "");
    return 0;
}

u32 reset_or_capture(const Interface& interface, Data& data) {
    // Offset 0 asks for a capture; any other value resets the chip.
    if (data.off == 0) return capture(interface, data);
    reset_chip(interface.session, chip_of(interface.session, interface.nic));
    return 0;
}

u32 flash_command(const Interface& interface, Data& data) {
    if (interface.family() == kR7v && interface.number("version") == 0) return kUnknownCommand;
    const PortChip chip = chip_of(interface.session, interface.nic);
    // An erase counts its offset in sectors, so 3 means 3 * kFlashSector, while reads and writes
    // count in bytes. The size of an erase is fixed, whatever the caller's buffer.
    const Place place = data.cmd == kEraseFlashSector
                            ? Place{data.off * kFlashSector, kFlashSector}
                            : Place{data.off, static_cast<u32>(buffer_of(data).size())};
    // One request covers at most a sector and has to end within the flash, whose size is that of
    // the last region.
    if (place.size > kFlashSector || place.offset + place.size > regions_of(chip.chip.facts).back().size)
        return kBadValue;
    // The old content is needed even for a write, since new bytes are combined with it.
    std::vector<u8> content = chip.chip.read(place);
    if (data.cmd == kReadFlash) {
        base::store_bytes(buffer_of(data), 0, content);
        return 0;
    }
    // Writing 0x3C over 0xF0 leaves 0x30. When a fault lets only part of the bytes through, the
    // rest of content keeps its old values and is written back unchanged.
    if (data.cmd == kEraseFlashSector)
        std::ranges::fill(content, 0xFF);
    else  // bits only fall
        std::ranges::transform(content, buffer_of(data).first(interface.session.let_through(place.size)),
                               content.begin(), std::bit_and<u8>());
    write_flash(interface.session, chip, place.offset, content);
    return 0;
}

u32 loopback(const Interface& interface, Data& data) {
    constexpr u32 kCheckCable = 10;
    if (data.off != kInternalLoopback && data.off != kExternalLoopback) return kBadValue;
    const bool no_cable = data.off == kExternalLoopback && interface.nic.text("link") != "up";
    // The outcome of the test goes into rv, while the call itself succeeds even if the test fails.
    // A missing cable matters to the external loopback alone, and comes before the result of the
    // self-test.
    data.rv = no_cable ? kCheckCable : interface.number("selftest");
    return 0;
}

u32 read_dcbx(const Interface& interface, Data& data) {
    std::vector<u8> content = content_of(interface, "dcbx", stock_dcbx(interface.nic.text("link") == "up"));
    // Without parameters the request fares like one that the driver does not have.
    if (content.empty()) return kUnknownCommand;
    // The size has to match the family's exactly; a null pointer counts as size 0 and fails here
    // as well.
    if (buffer_of(data).size() != (interface.family() == kR7v ? kR7vDcbxSize : kDcbxSize)) return kBadValue;
    // Content from a file may have any length: it is cut to the caller's size or filled up with
    // zeros, so that the whole buffer is written.
    content.resize(data.size);
    base::store_bytes(buffer_of(data), 0, content);
    return 0;
}

// A port has one lamp, whichever of its functions lights it.
Record& lamp_of(const Interface& interface) {
    // The first FCoE function on the same port keeps the state for the others, so that all of them
    // see the lamp alike. Where none has a lamp, the function's own record serves.
    for (const CardFunction& function : functions_of_card(interface))
        if (function.type == kFcoeFunction && function.port == interface.number("port") &&
            !function.record->lacks("beacon"))
            return *function.record;
    return interface.nic;
}

u32 diagnose(const Interface& interface, Data& data) {
    // May be null: the register, hardware and interrupt tests do without it, but the LED and
    // beacon tests are refused.
    const auto* argument = static_cast<const NicTestArgument*>(data.ptr);
    if (data.off == kRegisterTest || data.off == kHardwareTest || data.off == kInterruptTest ||
        (data.off == kLedTest && argument))
        return interface.number("selftest");  // what a test finds ends the request as a failure
    if (data.off != kBeaconTest || !argument) return kBadValue;
    if (argument->action == NicTestArgument::kGet) {
        data.rv = lamp_of(interface).text("beacon") == "on";
    } else {
        lamp_of(interface).set("beacon", argument->state ? "on" : "off");
        // Marks the description for writing at the end of the session; otherwise the lamp's new
        // state would not be saved for other processes.
        interface.session.changed();
    }
    return 0;
}

u32 interface_version(const Interface& interface, Data& data) {
    if (!data.ptr) return kBadValue;
    *static_cast<cna_sriov_ioctl_ver_t*>(data.ptr) = {interface.number("version"), 2, 0, 0};
    return 0;
}

// The families are bits, so one row can serve several. A handler may stand in more than one row,
// as with the dump commands, which go by other names for kR7.
constexpr struct {
    NicCommand command;
    u32 families;
    u32 (*run)(const Interface&, Data&);
} kCommands[] = {
    {kReadPciConfig, kR7 | kR7v | kOrvell, read_pci_config},
    {kDumpSize, kR7v | kOrvell, dump_size},
    {kDumpChunk, kR7v | kOrvell, dump_chunk},
    {kResetOrCapture, kR7v | kOrvell, reset_or_capture},
    {kReadFlash, kR7v | kOrvell, flash_command},
    {kWriteFlash, kR7v | kOrvell, flash_command},
    {kEraseFlashSector, kR7v | kOrvell, flash_command},
    {kLoopback, kOrvell, loopback},
    {kReadDcbx, kR7v | kOrvell, read_dcbx},
    {kDiagnose, kOrvell, diagnose},
    {kInterfaceVersion, kR7v, interface_version},
    {kR7DumpSize, kR7, dump_size},
    {kR7DumpChunk, kR7, dump_chunk},
    {kR7Capture, kR7, capture},
};
}  // namespace

u32 run_command(const Interface& interface, Data& data) {
    // Command and family must both match; a row for another family is passed over, and a command
    // without a fitting row is unknown.
    for (const auto& row : kCommands)
        if (row.command == data.cmd && (row.families & interface.family())) return row.run(interface, data);
    return kUnknownCommand;
}

}  // namespace sim
