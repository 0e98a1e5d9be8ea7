// Targets: what the driver has discovered, SCSI commands to them, and the names of their LUNs.
#include <cstring>

#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"
#include "sim/machine/disk/scsi.h"

using namespace sdm;

namespace {
// Sends a command to a target and gives the caller what came back.
u32 send(const char* call, u32 handle, const DESTINATIONADDRESS* address, base::Bytes command,
         base::Bytes out, void* in, u32 in_length, void* sense, u32 sense_length) {
    std::string code = command.empty() ? "" : sim::hex(command[0]);
    return on_port(Call(call, code, in_length), handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!address || command.empty() || (!in && in_length)) return SDM_INVALID_PARAMETER;
        auto target = find_target(session->description, port, *address);
        if (!target) return SDM_NOT_FOUND;
        sim::ScsiAnswer answer = run_scsi(session, *target->record, address->LunNumber, command, out);
        switch (answer.status) {
            case sim::ScsiStatus::Good:
                fill(session, in, in_length, answer.data);
                return SDM_OK;
            case sim::ScsiStatus::CheckCondition:
                fill(session, sense, sense_length, answer.sense);
                break;
            case sim::ScsiStatus::NoAnswer:
                return target->record->text("echo") == "removed" ? SDM_MAILBOX_FAILED : SDM_UNKNOWN;
        }
        return SDM_CHECK_CONDITION;
    });
}

// On any bus.
sim::Record* find_lun(sim::Session& session, const sim::Port& port, u16 target_id, u16 number) {
    for (const sim::Target& target : targets_of(session->description, port))
        if (target.id == target_id)
            if (sim::Record* lun = session->find_lun(target.name(), number)) return lun;
    return nullptr;
}

// Persistent names of a LUN stand in its record by port: "fc4:data;backup,fc5:data".
struct LunNames {
    sim::Record* lun;
    std::string port;

    std::string read() const {
        for (const std::string& item : lun->list("udev"))
            if (item.starts_with(port + ":")) return item.substr(port.size() + 1);
        return "";
    }
    void write(const std::string& names) const {
        std::string all = names.empty() ? "" : port + ":" + names;
        for (const std::string& item : lun->list("udev"))
            if (!item.starts_with(port + ":")) all += (all.empty() ? "" : ",") + item;
        lun->set("udev", all);
    }
};

template <typename Action>
u32 on_lun_names(const char* call, u32 handle, u16 target, u16 number, char* text, Action act) {
    return on_port(Call(call, sim::hex(target), {}, number), handle,
                   [&](sim::Session& session, sim::Port port) -> u32 {
                       if (!text) return SDM_INVALID_PARAMETER;
                       sim::Record* lun = find_lun(session, port, target, number);
                       return lun ? act(session, LunNames{lun, port.name()}) : SDM_NOT_FOUND;
                   });
}
constexpr std::size_t kLongestNames = 252;
}  // namespace

u32 SDGetDiscTargetProperty(u32 handle, u16, u16 index, u32, DISCTARGETPROPERTY* property) {
    Call call("SDGetDiscTargetProperty", sim::hex(index));
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!property) return SDM_INVALID_PARAMETER;
        std::vector<sim::Target> targets = targets_of(session->description, port, "disc");
        if (index >= targets.size()) return SDM_NOT_FOUND;
        const sim::Target& target = targets[index];
        *property = {};
        target.node_name().store(property->NodeWWN);
        target.port_name().store(property->PortWWN);
        target.port_id().store(property->PortID);
        property->BusNumber = target.bus;
        property->TargetID = target.id;
        property->PortType = static_cast<u8>(target.record->number("type"));
        property->PortState = static_cast<u8>(target.record->number("state"));
        property->LoopID = static_cast<u16>(target.record->number("loopid"));
        return SDM_OK;
    });
}

u32 SDGetPortDatabase(u32 handle, u32 type, DEVICEINFO* list, u32 length) {
    Call call("SDGetPortDatabase", sim::hex(type), length);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        constexpr u32 kHead = offsetof(DEVICEINFO, EntryList);
        if (!list || length < kHead || (type != 7 && type != 8 && type != 16)) return SDM_INVALID_PARAMETER;
        std::vector<sim::Target> targets = targets_of(session->description, port, std::to_string(type));
        u32 room = static_cast<u32>((length - kHead) / sizeof(DEVICEINFOENTRY));
        list->TotalDevices = static_cast<u32>(targets.size());
        list->ReturnListEntryCount = std::min(list->TotalDevices, room);
        for (u32 i = 0; i < list->ReturnListEntryCount; ++i) {
            const sim::Target& target = targets[i];
            DEVICEINFOENTRY entry = {};
            target.node_name().store(entry.NodeWWN);
            target.port_name().store(entry.PortWWN);
            target.port_id().store(entry.PortID);
            entry.BusNumber = target.bus;
            entry.TargetID = target.id;
            entry.DeviceFlags = static_cast<u32>(target.record->number("flags"));
            entry.LoopID = static_cast<u16>(target.record->number("loopid"));
            std::memcpy(list->EntryList + i, &entry, sizeof(entry));
        }
        return room < list->TotalDevices ? SDM_BUFFER_TOO_SMALL : SDM_OK;
    });
}

u32 SDSwapTargetDevice(u32 handle, DEVICEINFOENTRY* old_entry, DEVICEINFOENTRY* new_entry) {
    return on_port("SDSwapTargetDevice", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!old_entry || !new_entry) return SDM_INVALID_PARAMETER;
        auto target_at = [&](const DEVICEINFOENTRY& entry) {
            DESTINATIONADDRESS address = {2, {}, 0};
            std::memcpy(address.AddressUsing.PortWWN, entry.PortWWN, sizeof(entry.PortWWN));
            return find_target(session->description, port, address);
        };
        auto a = target_at(*old_entry), b = target_at(*new_entry);
        if (!a || !b) return SDM_NOT_FOUND;
        move_target(port, *a, b->bus, b->id);
        move_target(port, *b, a->bus, a->id);
        session.changed();
        return SDM_OK;
    });
}

u32 SDSendScsiInquiryCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                           u32 sense_length) {
    const u8 command[6] = {0x12, 0, 0, 0, static_cast<u8>(std::min<u32>(length, 255))};
    return send("SDSendScsiInquiryCmdFC", handle, target, command, {}, data, length, sense, sense_length);
}

u32 SDSendScsiReportLunsCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                              u32 sense_length) {
    const u8 command[12] = {0xA0};
    return send("SDSendScsiReportLunsCmdFC", handle, target, command, {}, data, length, sense, sense_length);
}

u32 SDSendScsiReadCapacityCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                                u32 sense_length) {
    const u8 command[10] = {0x25};
    return send("SDSendScsiReadCapacityCmdFC", handle, target, command, {}, data, length, sense,
                sense_length);
}

u32 SDSendScsiPassThruFC(u32 handle, DESTINATIONADDRESS* target, const void* cdb, u32 cdb_length, void* out,
                         u32 out_length, void* in, u32 in_length, void* sense, u32 sense_length) {
    return send("SDSendScsiPassThruFC", handle, target, {static_cast<const u8*>(cdb), cdb ? cdb_length : 0},
                {static_cast<const u8*>(out), out ? out_length : 0}, in, in_length, sense, sense_length);
}

u32 cva_get_os_device_name_by_handle(u32 handle, u16 target, u16 number, char* name256) {
    Call call("cva_get_os_device_name_by_handle", sim::hex(target), {}, number);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!name256) return SDM_INVALID_PARAMETER;
        const sim::Record* lun = find_lun(session, port, target, number);
        if (!lun) return SDM_NOT_FOUND;
        fill(session, name256, 256, base::bytes_of(lun->text("osname")));
        return SDM_OK;
    });
}

u32 SDGetLunUdevName(u32 handle, u16, u16 target, u16 lun, char* names253) {
    return on_lun_names("SDGetLunUdevName", handle, target, lun, names253,
                        [&](sim::Session&, LunNames names) -> u32 {
                            std::string text = names.read().substr(0, kLongestNames);
                            std::memcpy(names253, text.c_str(), text.size() + 1);
                            return text.empty() ? SDM_FILE_ERROR : SDM_OK;
                        });
}

u32 SDSetLunUdevName(u32 handle, u16, u16 target, u16 lun, char* name) {
    return on_lun_names("SDSetLunUdevName", handle, target, lun, name,
                        [&](sim::Session& session, LunNames names) -> u32 {
                            std::string text = names.read();
                            text += (text.empty() ? "" : ";") + std::string(name);
                            if (text.size() > kLongestNames) return SDM_DATA_OVERRUN;
                            names.write(text);
                            session.changed();
                            return SDM_OK;
                        });
}

u32 SDDeleteLunUdevName(u32 handle, u16, u16 target, u16 lun, char* name) {
    return on_lun_names("SDDeleteLunUdevName", handle, target, lun, name,
                        [&](sim::Session& session, LunNames names) -> u32 {
                            std::string rest;
                            bool found = false;
                            for (const std::string& item : base::split(names.read(), ';')) {
                                if (item == name)
                                    found = true;
                                else
                                    rest += (rest.empty() ? "" : ";") + item;
                            }
                            if (!found) return SDM_FILE_ERROR;
                            names.write(rest);
                            session.changed();
                            return SDM_OK;
                        });
}
