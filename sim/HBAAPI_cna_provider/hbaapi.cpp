// The industry's view of the same ports: one adapter with one port for each instance.
#include "base/outside/hbaapi.h"

#include <cstring>

#include "base/text.h"
#include "sim/HBAAPI_cna_provider/fabric.h"
#include "sim/machine/disk/scsi.h"

namespace {
template <typename Action>
u32 on_adapter(const char* call, u32 handle, Action act) {
    sim::Session session;
    auto open = session->hba.ports.find(handle);
    std::string name = open == session->hba.ports.end() ? "" : open->second;
    return session.serve({call, name}, [&]() -> u32 {
        for (const sim::Port& port : session->ports)
            if (port.name() == name) return act(session, sim::Port(port));
        return HBA_STATUS_ERROR_INVALID_HANDLE;
    });
}

std::string adapter_name(const sim::Port& port) {
    return base::format("Corvane-%s-%u", std::string(port.version("model")).c_str(), port.instance);
}

void store(const base::Wwn& name, HBA_WWN& field) { name.store(field.wwn); }

// Both libraries tell speeds in codes of their own.
u32 speed_bit(u64 code) {
    constexpr std::pair<u8, u32> kSpeeds[] = {{0x1, 1},  {0x2, 2},   {0x10, 4}, {0x4, 8},
                                              {0x8, 16}, {0x16, 32}, {0x32, 64}};
    for (auto [known, bit] : kSpeeds)
        if (known == code) return bit;
    return 0;
}

void describe(HBA_PORTATTRIBUTES& attributes, const base::Wwn& node, const base::Wwn& port,
              const base::PortId& id, bool loop, bool online) {
    enum : u32 { kNPort = 5, kNlPort = 6, kOnline = 2, kLinkDown = 6, kClass3 = 8 };
    attributes = {};
    store(node, attributes.NodeWWN);
    store(port, attributes.PortWWN);
    attributes.PortFcId = static_cast<u32>(id.bytes[0] << 16 | id.bytes[1] << 8 | id.bytes[2]);
    attributes.PortType = loop ? kNlPort : kNPort;
    attributes.PortState = online ? kOnline : kLinkDown;
    attributes.PortSupportedClassofService = kClass3;
    attributes.PortSupportedFc4Types[2] = attributes.PortActiveFc4Types[2] = 1;  // SCSI
    attributes.PortMaxFrameSize = 2048;
}
void describe(HBA_PORTATTRIBUTES& attributes, const sim::Target& target) {
    describe(attributes, target.node_name(), target.port_name(), target.port_id(),
             target.port_id().bytes[0] == 0, target.record->number("state") == 1);
}

// The log and fault records know the request inside, too: "ct:FA01/0401".
u32 send_ct(const char* call, u32 handle, const void* request, u32 size, void* response, u32* response_size) {
    return on_adapter(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!request || !response || !response_size || size < 16) return HBA_STATUS_ERROR;
        const base::Bytes bytes(static_cast<const u8*>(request), size);
        const std::string command =
            base::format("ct:%02X%02X/%04X", bytes[4], bytes[5], base::load_be16(bytes, 8));
        return session.serve({command, port.name(), {}, size}, [&]() -> u32 {
            auto answer = ask_fabric(session, port, bytes);
            if (!answer) return HBA_STATUS_ERROR;
            const std::size_t length = std::min<std::size_t>(*response_size, answer->size());
            std::memcpy(response, answer->data(), length);
            *response_size = static_cast<u32>(session.let_through(length));  // `short` is only told
            return HBA_STATUS_OK;
        });
    });
}
}  // namespace

u32 HBA_LoadLibrary() {
    return sim::Session().serve({"HBA_LoadLibrary"}, [] { return HBA_STATUS_OK; });
}
u32 HBA_FreeLibrary() {
    sim::Session session;
    return session.serve({"HBA_FreeLibrary"}, [&] {
        session->hba = {};
        return HBA_STATUS_OK;
    });
}

u32 HBA_GetNumberOfAdapters() {
    sim::Session session;
    return session.serve({"HBA_GetNumberOfAdapters"},
                         [&] { return static_cast<u32>(session->ports.size()); });
}

u32 HBA_GetAdapterName(u32 index, char* name256) {
    sim::Session session;
    const std::string port = index < session->ports.size() ? session->ports[index].name() : "";
    return session.serve({"HBA_GetAdapterName", port, sim::hex(index)}, [&]() -> u32 {
        if (!name256) return HBA_STATUS_ERROR;
        if (index >= session->ports.size()) return HBA_STATUS_ERROR_ILLEGAL_INDEX;
        std::strcpy(name256, adapter_name(session->ports[index]).c_str());
        return HBA_STATUS_OK;
    });
}

u32 HBA_OpenAdapter(char* name) {
    sim::Session session;
    std::string found;
    for (const sim::Port& port : session->ports)
        if (name && adapter_name(port) == name) found = port.name();
    return session.serve({"HBA_OpenAdapter", found}, [&]() -> u32 {
        if (found.empty()) return 0;
        session->hba.ports[++session->hba.opened] = found;
        return session->hba.opened;
    });
}

void HBA_CloseAdapter(u32 handle) {
    on_adapter("HBA_CloseAdapter", handle, [&](sim::Session& session, const sim::Port&) -> u32 {
        session->hba.ports.erase(handle);
        return HBA_STATUS_OK;
    });
}

u32 HBA_GetAdapterAttributes(u32 handle, HBA_ADAPTERATTRIBUTES* attributes) {
    return on_adapter("HBA_GetAdapterAttributes", handle, [&](auto&, sim::Port port) -> u32 {
        if (!attributes) return HBA_STATUS_ERROR;
        *attributes = {};
        base::set_field(attributes->Manufacturer, port.physical->text("manufacturer"));
        base::set_field(attributes->SerialNumber, port.card->text("serial"));
        base::set_field(attributes->Model, port.version("model"));
        base::set_field(attributes->ModelDescription, port.card->text("description"));
        store(port.node_name(), attributes->NodeWWN);
        base::set_field(attributes->NodeSymbolicName, adapter_name(port));
        base::set_field(attributes->HardwareVersion, port.card->text("revision"));
        base::set_field(attributes->DriverVersion, port.version("driver"));
        base::set_field(attributes->OptionROMVersion, port.version("optrom"));
        base::set_field(attributes->FirmwareVersion, port.version("firmware"));
        attributes->VendorSpecificID = static_cast<u32>(port.physical->number("device"));
        attributes->NumberOfPorts = 1;
        base::set_field(attributes->DriverName, port.physical->text("module"));
        return HBA_STATUS_OK;
    });
}

u32 HBA_GetAdapterPortAttributes(u32 handle, u32 index, HBA_PORTATTRIBUTES* attributes) {
    return on_adapter(
        "HBA_GetAdapterPortAttributes", handle, [&](sim::Session& session, sim::Port port) -> u32 {
            if (!attributes) return HBA_STATUS_ERROR;
            if (index != 0) return HBA_STATUS_ERROR_ILLEGAL_INDEX;
            describe(*attributes, port.node_name(), port.port_name(), port.id(),
                     port.physical->number("mode") == 2, port.is_up());
            base::set_field(attributes->PortSymbolicName, adapter_name(port));
            base::set_field(attributes->OSDeviceName, port.physical->text("osname"));
            attributes->PortSpeed = attributes->PortSupportedSpeed =
                speed_bit(port.physical->number("speed"));
            if (std::vector<sim::Record*> elements = session->description.all("element"); !elements.empty())
                store(elements[0]->named<base::Wwn>("wwn"), attributes->FabricName);
            attributes->NumberofDiscoveredPorts =
                static_cast<u32>(targets_of(session->description, port, "disc").size());
            return HBA_STATUS_OK;
        });
}

u32 HBA_GetDiscoveredPortAttributes(u32 handle, u32 port_index, u32 index, HBA_PORTATTRIBUTES* attributes) {
    return on_adapter("HBA_GetDiscoveredPortAttributes", handle,
                      [&](sim::Session& session, sim::Port port) -> u32 {
                          if (!attributes) return HBA_STATUS_ERROR;
                          std::vector<sim::Target> targets = targets_of(session->description, port, "disc");
                          if (port_index != 0 || index >= targets.size())
                              return HBA_STATUS_ERROR_ILLEGAL_INDEX;
                          describe(*attributes, targets[index]);
                          return HBA_STATUS_OK;
                      });
}

u32 HBA_GetPortAttributesByWWN(u32 handle, HBA_WWN name, HBA_PORTATTRIBUTES* attributes) {
    return on_adapter("HBA_GetPortAttributesByWWN", handle,
                      [&](sim::Session& session, sim::Port port) -> u32 {
                          if (!attributes) return HBA_STATUS_ERROR;
                          for (const sim::Target& target : targets_of(session->description, port, "disc")) {
                              if (target.port_name() != base::Wwn(name.wwn)) continue;
                              describe(*attributes, target);
                              return HBA_STATUS_OK;
                          }
                          return HBA_STATUS_ERROR_ILLEGAL_WWN;
                      });
}

u32 HBA_SendScsiInquiry(u32 handle, HBA_WWN name, u64 lun, u8 evpd, u32 page, void* response,
                        u32 response_size, void* sense, u32 sense_size) {
    return on_adapter("HBA_SendScsiInquiry", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!response) return HBA_STATUS_ERROR;
        DESTINATIONADDRESS address = {2, {}, 0};
        std::memcpy(address.AddressUsing.PortWWN, name.wwn, sizeof(name.wwn));
        auto target = find_target(session->description, port, address);
        if (!target) return HBA_STATUS_ERROR_ILLEGAL_WWN;
        const u8 command[6] = {0x12, evpd, static_cast<u8>(page), 0,
                               static_cast<u8>(std::min(response_size, 255u))};
        sim::ScsiAnswer answer = run_scsi(session, *target->record, static_cast<u16>(lun), command, {});
        auto give = [](void* buffer, u32 size, base::Bytes data) {
            std::memcpy(buffer, data.data(), std::min<std::size_t>(size, data.size()));
        };
        if (answer.status == sim::ScsiStatus::Good) give(response, response_size, answer.data);
        if (sense) give(sense, sense_size, answer.sense);
        return answer.status == sim::ScsiStatus::Good ? HBA_STATUS_OK : HBA_STATUS_ERROR;
    });
}

u32 HBA_SendCTPassThru(u32 handle, void* request, u32 request_size, void* response, u32 response_size) {
    return send_ct("HBA_SendCTPassThru", handle, request, request_size, response, &response_size);
}
u32 HBA_SendCTPassThruV2(u32 handle, HBA_WWN, void* request, u32 request_size, void* response,
                         u32* response_size) {
    return send_ct("HBA_SendCTPassThruV2", handle, request, request_size, response, response_size);
}
