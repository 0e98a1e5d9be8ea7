/*
 * Keeps the settings block that a port runs with apart from the one stored in its flash. Starting
 * a port reads the stored block, completes it in run_with and keeps it as "running"; the calls
 * that read or change the running settings work on that copy and leave the flash alone. Restoring
 * the defaults goes the other way: it alters the flash, and the port takes it up at its next
 * start. running_block and uptime_ms rely on what start_firmware has kept, so a port has to be
 * started before they are called. After a reset, ports of the first generation choose their image
 * and take their address before that start.
 */
#include "sim/machine/iscsi/firmware.h"

#include "sim/machine/chip/iscsi.h"
#include "sim/machine/host/clock.h"
#include "sim/machine/iscsi/entries.h"
#include "sim/machine/iscsi/nvram.h"
#include "sim/machine/iscsi/reports.h"

namespace sim::iscsi {

namespace {
constexpr u8 kStoredBlock = 0x04, kPrimaryImage = 0x07, kSecondaryImage = 0x01;

// The port's number has to be among the iSCSI functions in the chip's facts, since the result of
// the search is dereferenced as it comes.
Block factory_block(const Port& port) {
    const auto& functions = port.chip.chip.facts.iscsi;
    return base::load_record<Block>(
        new_init_block(*std::ranges::find(functions, port.number(), &IscsiFunction::port)));
}

// An address of all ones is leased: the one that the record names, with its mask. What has one is valid.
void run_with(Port& port, Block block) {
    constexpr u8 kUnconfigured = 0, kValid = 5;
    constexpr u32 kIpv6Options = 518, kIpv6Enabled = 0x8000, kIpv6Addresses[] = {528, 560, 576};
    auto state_of = [&](u32 place, u32 size) {
        return std::count(&block[place], &block[place + size], 0) == size ? kUnconfigured : kValid;
    };
    // Has to come before the states are worked out, which would otherwise be judged by the ones
    // and not by the leased address. Mask and gateway are replaced along with the address,
    // whatever the block held for them.
    if (base::load_le32(block, kBlockAddress) == 0xFFFFFFFF)
        for (u32 place : {kBlockAddress, kBlockMask, kBlockGateway})
            base::store_le32(block, place, base::load_le32(factory_block(port), place));
    // Overwrites the state that came with the block, so a caller who writes settings can't choose
    // it.
    block[kBlockAddressState] = state_of(kBlockAddress, 4);
    // The states are three bytes in a row, 546 to 548, for the addresses at 528, 560 and 576. With
    // the option bit off they are zero even where address bytes are set.
    for (u32 i = 0; i < std::size(kIpv6Addresses); ++i)
        block[kBlockIpv6States + i] = base::load_le16(block, kIpv6Options) & kIpv6Enabled
                                          ? state_of(kIpv6Addresses[i], 16)
                                          : kUnconfigured;
    port.keep("running", block);
}

bool has_address_block(const Port& port) { return !port.is_7610() && port.record.number("acb"); }

// The first generation runs its primary image, or the secondary one when that is bad.
void run_stored_image(Port& port) {
    // An image counts as good when it has its mark at byte 16. If neither has it, the loop runs
    // out and the card's record stays as it is.
    for (u8 image : {kPrimaryImage, kSecondaryImage}) {
        const std::vector<u8> head = port.chip.chip.read({item_place(port, image)->offset, 128});
        if (base::text_at(head, 16, 4) != "CRVN") continue;
        // The version takes bytes 97 to 127, just up to the end of the 128 that were read.
        const std::string version = base::text_at(head, 97, 31);
        Record& card = *port.session->description.find("card", port.chip.card.name());
        // Compares with the version that the card tells now, so that an unchanged one doesn't mark
        // the session as changed. Once set, "nicfirmware" goes before "firmware" here and in
        // running_version.
        if (version == card.text(card.has("nicfirmware") ? "nicfirmware" : "firmware")) return;
        card.set("nicfirmware", version);
        return port.session.changed();
    }
}

// The first generation has its addresses in the card's NVRAM.
void take_address(Port& port) {
    // Each port has its own 1024 bytes here: port 0 has its address at 1006, port 1 at 2030.
    const u32 place = port.is_7610() ? 26 : 1006 + 1024 * port.number();
    const auto stored = base::load_record<base::Mac>(card_nvram(port), place);
    if (stored == port.record.named<base::Mac>("mac")) return;
    port.record.set("mac", base::to_text(stored));
    port.session.changed();
}
}  // namespace

void start_firmware(Port& port) {
    run_with(port, base::load_record<Block>(
                       port.chip.chip.read({item_place(port, kStoredBlock)->offset, sizeof(Block)})));
    // uptime_ms subtracts this stamp from a later reading, so both have to come from the same
    // clock.
    port.keep("started", base::bytes_of_record(now_us(false)));
    load_stored_entries(port);
}

u32 reset(Port& port, Exchange& exchange) {
    reset_chip(port.session, port.chip);
    return exchange.give(std::array<u8, 8>{});
}

u64 uptime_ms(const Port& port) {
    if (port.record.has("uptime")) return port.record.number("uptime") * 1000;
    // The clock counts microseconds: 2,500,000 since the start give 2500 ms.
    return (now_us(false) - base::load_le64(port.load("started").value(), 0)) / 1000;
}

// Seconds and the rest go into two words: 61250 ms become 61 and 250.
u32 tell_uptime(Port& port, Command& command) {
    const u64 uptime = uptime_ms(port);
    command.registers.mailboxOut[5] = static_cast<u32>(uptime / 1000);
    command.registers.mailboxOut[6] = static_cast<u32>(uptime % 1000);
    return 0;
}

Block running_block(Port& port) { return base::load_record<Block>(port.load("running").value()); }

// Goes through run_with, so new address bytes get their states anew and an address of all ones is
// leased here too.
u32 write_running_block(Port& port, u32 offset, base::Bytes data) {
    Block block = running_block(port);
    base::store_bytes(block, offset, data);
    run_with(port, block);
    return EXT_STATUS_OK;
}

u32 get_address_block(Port& port, Exchange& exchange) {
    return has_address_block(port) ? exchange.give(running_block(port)) : EXT_STATUS_UNSUPPORTED;
}

u32 set_address_block(Port& port, Exchange& exchange) {
    if (!has_address_block(port)) return EXT_STATUS_UNSUPPORTED;
    const auto block = base::load_record<Block>(exchange.in);
    // Writes as many leading bytes as the session lets through; the rest of the running block
    // keeps its values.
    return write_running_block(port, 0, std::span(block).first(port.session.let_through(sizeof block)));
}

u32 disable_address_block(Port& port, Exchange&) {
    if (!has_address_block(port)) return EXT_STATUS_UNSUPPORTED;
    Block block = running_block(port);
    block[kBlockAddressState] = 0;
    std::fill_n(&block[kBlockIpv6States], 3, 0);
    // Kept directly: run_with would find the address bytes still in place and mark them valid
    // again.
    port.keep("running", block);
    return EXT_STATUS_OK;
}

ExtInitFwRecord default_settings(Port& port) {
    const Block block = factory_block(port);
    ExtInitFwRecord defaults{};
    defaults.version = block[0];
    DriverAddress* address = defaults.addresses;
    for (u32 place : {kBlockAddress, kBlockMask, kBlockGateway})
        std::copy_n(&block[place], 4, (address++)->bytes);
    base::set_field(defaults.name, base::text_at(block, kBlockName, 224));
    defaults.device.word26 = 3260;  // the TCP port
    return defaults;
}

// Bit 0 of the first mask stands for the stored block; this firmware has no use for the masks of its fields.
u32 restore_defaults(Port& port, Exchange& exchange) {
    // Without the bit the call succeeds and leaves the flash as it was.
    if (base::load_le32(exchange.in, 0) & 1)
        write_flash(port.session, port.chip, item_place(port, kStoredBlock)->offset, factory_block(port));
    return EXT_STATUS_OK;
}

u32 copy_firmware(Port& port, Exchange& exchange) {
    if (port.converged()) return EXT_STATUS_UNSUPPORTED;
    // A first word of 1 copies the secondary image over the primary one; any other value copies
    // the primary over the secondary. The length is that of the source's place.
    const bool back = base::load_le32(exchange.in, 0) == 1;
    const Place from = *item_place(port, back ? kSecondaryImage : kPrimaryImage);
    write_flash(port.session, port.chip, item_place(port, back ? kPrimaryImage : kSecondaryImage)->offset,
                port.chip.chip.read(from));
    return EXT_STATUS_OK;
}

}  // namespace sim::iscsi

void sim::restart_iscsi_ports(Session& session, const Record& card) {
    for (Record* record : session->description.all("iscsi")) {
        if (record->text("card") != card.name()) continue;
        iscsi::Port port(session, *record);
        // Both steps may change records that the started firmware is asked about later, such as
        // version and MAC address, so they come first.
        if (!port.converged()) {
            iscsi::run_stored_image(port);
            iscsi::take_address(port);
        }
        // Found through the namespace of its argument, as this function itself stands outside
        // sim::iscsi.
        start_firmware(port);
        if (port.has_link()) post_event(port, iscsi::kLinkUpEvent);
    }
}
