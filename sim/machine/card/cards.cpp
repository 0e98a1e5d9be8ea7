#include "sim/machine/card/cards.h"

#include <set>
#include "base/flash_regions.h"

#include "base/text.h"
#include "sim/machine/chip/firmware.h"
#include "sim/machine/chip/tables.h"
#include "sim/machine/iscsi/firmware.h"
#include "sim/machine/nic/chip.h"

namespace sim {

namespace {
// The older chips serve two ports; their boards with four ports carry two of them.
u32 chip_number(const Record& card, u64 port) {
    std::string_view family = card.text("family");
    return (family == "fc4" || family == "fc8") && port >= 2 ? 1 : 0;
}

ChipFunction function_of(const Record& record, u32 chip) {
    ChipFunction function;
    function.port = static_cast<u8>(record.number("port") - 2 * chip);
    function.function = static_cast<u8>(record.number("function"));
    function.device = static_cast<u16>(record.number("device"));
    return function;
}

std::vector<StoredTarget> stored_targets(Description& description, const Record& iscsi) {
    std::vector<StoredTarget> targets;
    for (const std::string& name : iscsi.list("entries")) {
        const Record* record = description.find("itarget", name);
        if (!record) give_up(iscsi.name() + " stores an unknown target: " + name);
        StoredTarget target;
        target.name = record->text("name");
        target.user = record->text("user");
        target.secret = record->text("secret");
        for (const Record* portal : description.all("portal"))
            if (portal->lists("targets", name)) {
                target.address = portal->text("address");
                target.portal_port = static_cast<u16>(portal->number("port"));
                target.portal_tag = static_cast<u16>(portal->number("tag"));
            }
        targets.push_back(std::move(target));
    }
    return targets;
}

}  // namespace

ChipFacts facts_of(Description& description, const Record& card, u32 chip) {
    ChipFacts facts;
    facts.family = card.text("family");
    facts.revision = static_cast<u16>(card.number("revision"));
    facts.subvendor = static_cast<u16>(card.number("subvendor"));
    facts.subdevice = static_cast<u16>(card.number("subdevice"));
    const std::pair<std::string_view, std::string&> texts[] = {
        {"model", facts.model},
        {"description", facts.description},
        {"serial", facts.serial},
        {"firmware", facts.firmware},
        {"bios", facts.bios},
        {"efi", facts.efi},
        {"fcode", facts.fcode},
        {"multiboot", facts.multiboot},
        {"mpi", facts.mpi},
        {"xtb", facts.xtb},
        {"nicfirmware", facts.nicfirmware},
    };
    for (const auto& [key, text] : texts) text = card.text(key);
    if (facts.nicfirmware.empty()) facts.nicfirmware = facts.firmware;

    auto on_chip = [&](const Record& record) {
        return record.text("card") == card.name() && chip_number(card, record.number("port")) == chip;
    };
    for (const Record* record : description.all("fcport"))
        if (on_chip(*record))
            facts.fc.push_back({function_of(*record, chip), record->named<base::Wwn>("wwnn"),
                                record->named<base::Wwn>("wwpn"), std::string(record->text("sfp"))});
    for (const Record* record : description.all("nic"))
        if (on_chip(*record)) {
            facts.nic.push_back(function_of(*record, chip));
            facts.nic.back().mac = record->named<base::Mac>("mac");
        }
    for (const Record* record : description.all("iscsi"))
        if (on_chip(*record)) {
            IscsiFunction function;
            static_cast<ChipFunction&>(function) = function_of(*record, chip);
            function.mac = record->named<base::Mac>("mac");
            function.board_text = record->text("boardtext");
            function.board_id = static_cast<u16>(record->number("boardid"));
            function.name = record->text("name");
            function.address = record->text("ip");
            function.mask = record->text("mask");
            function.gateway = record->text("gateway");
            function.targets = stored_targets(description, *record);
            facts.iscsi.push_back(std::move(function));
        }
    return facts;
}

namespace {
Chip& find_chip(Session& session, const Record& card, u32 number) {
    auto& chips = session->chips;
    auto known = chips.find({card.name(), number});
    if (known != chips.end()) return known->second;
    std::string file = session->place(base::format("flash/%s.%u.bin", card.name().c_str(), number));
    return chips.try_emplace({card.name(), number}, file, facts_of(session->description, card, number))
        .first->second;
}

std::vector<const Port*> ports_of(Session& session, const PortChip& chip) {
    std::vector<const Port*> ports;
    for (const Port& port : session->ports)
        if (!port.is_virtual() && port.card == &chip.card &&
            chip_number(chip.card, port.physical->number("port")) == chip.number)
            ports.push_back(&port);
    return ports;
}
}  // namespace

PortChip chip_of(Session& session, const Record& function) {
    const Record* card = session->description.find("card", function.text("card"));
    if (!card) give_up(function.name() + " is on no card");
    u64 place = function.number("port");
    u32 number = chip_number(*card, place);
    Chip& chip = find_chip(session, *card, number);
    return {*card, number, chip, chip.places(static_cast<u8>(place - 2 * number))};
}

void write_flash(Session& session, const PortChip& chip, u64 offset, base::Bytes data) {
    chip.chip.write(offset, data);
    flash_was_written(session, chip, offset, data.size());
}

void replace_flash(Session& session, const PortChip& chip, u64 offset, base::Bytes data) {
    const base::Bytes arrived = data.first(session.let_through(data.size()));
    std::vector<u8> written(arrived.begin(), arrived.end());
    written.resize(data.size(), 0xFF);
    write_flash(session, chip, offset, written);
}

void flash_was_written(Session& session, const PortChip& chip, u64 offset, u64 size) {
    settle(chip.chip.facts, chip.chip.bytes());
    for (const VersionChange& change : versions_after_write(chip.chip.facts, chip.chip.bytes(), offset, size))
        for (const Port* port : ports_of(session, chip)) {
            port->physical->set(change.key, change.value);
            session.changed();
        }
}

// What the network and iSCSI side of a chip would start: the version that its flash holds.
static std::string network_firmware(Chip& chip) {
    auto text = [](u32 major, u32 minor, u32 sub) { return base::format("%u.%u.%u", major, minor, sub); };
    if (chip.facts.family == "r7") {
        const auto version = chip.read({region_of(chip.facts, kRegionUserInfo)->offset + 0x408, 4});
        return version[0] == 0xFF ? "" : text(version[0], version[1], base::load_le16(version, 2));
    }
    for (u32 code : {kRegionNicFirmware, kRegionOldNicFirmware})
        if (auto region = region_of(chip.facts, code)) {
            const auto version = chip.read({region->offset + 4, 3});
            return version[0] == 0xFF ? "" : text(version[0], version[1], version[2]);
        }
    return "";
}

// A network record without a version of its own runs its card's.
static void start_network_firmware(Session& session, const PortChip& chip) {
    const std::string version = network_firmware(chip.chip);
    if (version.empty()) return;
    auto numbers = [](std::string_view text) {
        std::vector<u64> parts;
        for (const std::string& part : base::split(text, '.'))
            parts.push_back(base::parse_number(part).value_or(0));
        return parts;
    };
    auto update = [&](Record& record, std::string_view key, std::string_view running) {
        if (numbers(running) == numbers(version)) return;  // "5.08.11" is 5.8.11
        record.set(key, version);
        session.changed();
    };
    Record& card = *session->description.find("card", chip.card.name());
    update(card, "nicfirmware", card.text(card.has("nicfirmware") ? "nicfirmware" : "firmware"));
    for (Record* nic : session->description.all("nic"))
        if (nic->text("card") == card.name() && nic->has("firmware"))
            update(*nic, "firmware", nic->text("firmware"));
}

// Of two image sets the status records choose one; what was written last does not count.
static std::string chosen_firmware(Chip& chip) {
    auto read = [&](u32 code) { return chip.read({region_of(chip.facts, code)->offset, 64}); };
    if (!region_of(chip.facts, kRegionSecondaryFcFirmware)) return "";
    const bool second = starts_second_set(read(kRegionPrimaryImageStatus), read(kRegionSecondaryImageStatus));
    return firmware_version({{}, kRegionFcFirmware},
                            read(second ? kRegionSecondaryFcFirmware : kRegionFcFirmware));
}

// A Tamber port takes its setting of credit recovery from the FC board configuration.
static void start_credit_recovery(Session& session, const PortChip& chip, Record& port) {
    constexpr u32 kFirstPort = 818, kPortDistance = 960;
    if (chip.chip.facts.family != "tamber") return;
    const u64 region = region_of(chip.chip.facts, kRegionFcBoardConfig)->offset;
    const u64 byte = chip.chip.read({region + kFirstPort + kPortDistance * port.number("port"), 1}).front();
    if (byte == port.number("bbcr_byte")) return;
    port.set("bbcr_byte", std::vector<u64>{byte});
    session.changed();
}

void reset_chip(Session& session, const PortChip& chip) {
    const std::string chosen = chosen_firmware(chip.chip);
    start_network_firmware(session, chip);
    restart_iscsi_ports(session, chip.card);
    session->nic_chips.erase(chip.card.name());
    stop_registers(session, chip.card.name());
    for (const Port* port : ports_of(session, chip)) {
        PortPlaces places = chip_of(session, *port->physical).places;
        std::vector<u8> settings = chip.chip.read(places.nvram);
        if (settings != chip.chip.read(places.initial_nvram))
            chip.chip.write(places.initial_nvram.offset, settings);
        start_credit_recovery(session, chip, *port->physical);

        static constexpr std::pair<std::string_view, std::string_view> kRunning[] = {
            {"firmware", "bi_fw"}, {"mpi", "bi_mpi"}, {"xtb", "bi_xtb"}};
        for (auto [running, in_flash] : kRunning) {
            std::string version(running == "firmware" && !chosen.empty() ? chosen : port->version(in_flash));
            if (version.empty() || version == port->version(running)) continue;
            port->physical->set(running, version);
            session.changed();
        }
    }
}

}  // namespace sim

void sim_reboot(const char* card) {
    sim::Session session;
    std::set<u32> done;
    for (const char* kind : {"fcport", "nic", "iscsi"})
        for (const sim::Record* function : session->description.all(kind)) {
            if (function->text("card") != card) continue;
            sim::PortChip chip = chip_of(session, *function);
            if (done.insert(chip.number).second) reset_chip(session, chip);
        }
}
