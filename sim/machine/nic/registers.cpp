// Register requests. An update is some twenty million of them, so they ask for the machine only when the log
// or a fault record wants to see them. What they know of the description is as new as this process's last
// other call.
#include <cerrno>

#include "base/text.h"
#include "sim/machine/nic/chip.h"

namespace sim {

namespace {
constexpr std::string_view kRead = "nic:0x89F1/1", kWrite = "nic:0x89F1/2", kInstruction = "nic:rom";

// The items of one kind of call that have to go through a session.
struct Watch {
    bool all = false;
    std::vector<u64> items;

    Watch() = default;
    Watch(const Interface& interface, std::string_view call)
        : all(interface.session->description.only("host").number("logregs") != 0) {
        for (const Record* fault : interface.session->faults) {
            if (fault->text("call") != call) continue;
            if (!fault->text("on").empty() && fault->text("on") != interface.nic.name()) continue;
            const auto item = base::parse_number(fault->text("region"), 16);
            item ? items.push_back(*item) : void(all = true);
        }
    }
    bool covers(u64 item) const {
        return all || (!items.empty() && std::ranges::find(items, item) != items.end());
    }
};

// What a thread knows of the interface that it asked last.
struct View {
    u64 edition = 0;
    std::string path, name;
    std::shared_ptr<NicChip> chip;  // none: the driver has no such requests
    bool writable = false;
    Watch reads, writes, instructions;
    u32 flash_address = 0;  // for the log
};

[[gnu::noinline]] void renew(View& view, const std::string& path) {
    Session session;
    view = {Machine::edition, path, {}, {}, false, {}, {}, {}, view.flash_address};
    const auto interface = find_interface(session, interface_of_node(path));
    if (!interface || interface->family() == kNoCommands) return;
    std::shared_ptr<NicChip>& chip = session->nic_chips[interface->card.name()];
    if (!chip) chip = std::make_shared<NicChip>(*interface);
    chip->follow(*interface);
    view.chip = chip;
    view.name = interface->nic.name();
    view.writable = interface->family() != kOrvell;
    view.reads = {*interface, kRead};
    view.writes = {*interface, kWrite};
    view.instructions = {*interface, kInstruction};
}

// The other functions of the card see a write when its writer gives the semaphore back.
[[gnu::noinline]] void publish(const View& view) {
    const Place written = view.chip->take_written();
    if (written.size == 0) return;
    Session session;
    if (const Record* nic = session->description.find("nic", view.name))
        flash_was_written(session, chip_of(session, *nic), written.offset, written.size);
}

bool is_logged(u32 opcode) {
    return opcode == kEraseSector || opcode == kEraseAll || opcode == kWriteFlashStatus;
}

[[gnu::noinline]] void serve_instruction(const View& view, u32 opcode) {
    Session().serve({kInstruction, view.name, hex(opcode), {}, view.flash_address, !is_logged(opcode)}, [&] {
        view.chip->write(kRomOpcode, opcode);
        return 0u;
    });
}

void access(View& view, cvcnic_ioctl_data_t& data) {
    const u32 address = static_cast<u32>(data.off), value = data.u[0];
    if (data.cmd == kReadRegister) {
        data.u[0] = view.chip->read(address);
        if (address == kRomUnlock) publish(view);
    } else if (address == kRomOpcode && (is_logged(value) || view.instructions.covers(value))) {
        serve_instruction(view, value);
    } else {
        if (address == kRomAddress) view.flash_address = value;
        view.chip->write(address, value);
    }
}

[[gnu::noinline]] SystemResult serve_watched(View& view, cvcnic_ioctl_data_t& data) {
    Session session;
    const std::string_view call = data.cmd == kReadRegister ? kRead : kWrite;
    return serve_command(session, {call, view.name, hex(data.off), data.size, data.u[0], true}, data, [&] {
        access(view, data);
        return 0u;
    });
}
}  // namespace

SystemResult serve_register(const std::string& path, cvcnic_ioctl_data_t& data) {
    thread_local View view;
    if (view.edition != Machine::edition || view.path != path || (view.chip && !view.chip->runs()))
        renew(view, path);
    const bool reading = data.cmd == kReadRegister;
    if (!view.chip || (!reading && !view.writable)) return {-1, EOPNOTSUPP};
    if (data.size != 4) return {-1, EINVAL};
    if ((reading ? view.reads : view.writes).covers(data.off)) return serve_watched(view, data);
    access(view, data);
    return {};
}

}  // namespace sim
