// Ports: finding, opening, their properties, counters, beacons and events.
#include <cstring>

#include "base/maker.h"
#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"
#include "sim/cvsdm_cna_provider/engine.h"
#include "sim/machine/host/clock.h"

using namespace sdm;

ApiInstance api_priv_data[32];

namespace {
// The table that the failover interface walks: one row for each instance, up to the last but one place.
void publish(sim::Session& session) {
    std::memset(api_priv_data, 0, sizeof(api_priv_data));
    for (const sim::Port& port : session->ports) {
        if (port.instance == std::size(api_priv_data) - 1) break;
        ApiInstance& row = api_priv_data[port.instance];
        row.InUse = 1;
        row.Descriptor = static_cast<i32>(port.instance);
        for (const auto& [handle, name] : session->fc.ports)
            if (name == port.name()) row.Handle = std::max(row.Handle, handle);
        base::set_field(row.DriverName, port.physical->text("module"));
        row.DriverInstance = static_cast<u16>(port.host_number());
        row.Capability = port.physical->number("failover") != 0;
        port.port_name().store(row.PortName);
        row.Flags = 0x02;
    }
    api_priv_data[0].Flags |= static_cast<u32>(session->description.only("host").number("fo_flags"));
}

constexpr std::size_t kCounters = 12;

// Twelve numbers, or one for all.
std::vector<u64> growth(const sim::Record& record, std::string_view key) {
    std::vector<u64> numbers = record.numbers(key);
    numbers.resize(kCounters, numbers.size() == 1 ? numbers[0] : 0);
    return numbers;
}

u64 seconds_now() { return sim::now_us(false) / 1'000'000; }

// Since the last reset; without one the traffic begins anew each day.
u64 seconds_of_traffic(const sim::Record& port) {
    return port.number("since") ? seconds_now() - port.number("since") : seconds_now() % 86400;
}

// So that a monitor sees change, counters grow by `step` with each reading, and a port's by `rate` each
// second.
std::vector<u64> read_counters(sim::Session& session, sim::Record& record, u64 seconds = 0) {
    std::vector<u64> counters = record.numbers("counters");
    counters.resize(kCounters);
    if (!record.text("step").empty()) {
        std::vector<u64> next = growth(record, "step");
        std::ranges::transform(next, counters, next.begin(), std::plus());
        record.set("counters", next);
        session.changed();
    }
    if (seconds)
        std::ranges::transform(counters, growth(record, "rate"), counters.begin(),
                               [&](u64 counter, u64 rate) { return counter + rate * seconds; });
    return counters;
}
void store_counters(STATISTICS& statistics, const std::vector<u64>& counters) {
    statistics = {};
    u32* fields = &statistics.ControllerErrorCount;
    for (std::size_t i = 0; i < kCounters; ++i) fields[i] = static_cast<u32>(counters[i]);
}
}  // namespace

u32 SDGetVersion(char* text, i32 size) {
    sim::Session session;
    return session.serve(Call("SDGetVersion"), [&]() -> u32 {
        if (!text || size <= 0) return SDM_INVALID_PARAMETER;
        std::string version(session->description.only("host").text("sdm_version"));
        fill(session, text, static_cast<std::size_t>(size), base::bytes_of(version));
        text[size - 1] = '\0';
        return SDM_OK;
    });
}

i32 SDGetNumberOfAdapters() {
    sim::Session session;
    return static_cast<i32>(session.serve(Call("SDGetNumberOfAdapters"),
                                          [&] { return static_cast<u32>(session->ports.size()); }));
}

u32 SDFindAllInstances() {
    sim::Session session;
    return session.serve(Call("SDFindAllInstances"), [&]() -> u32 {
        publish(session);
        return SDM_OK;
    });
}

// A handle is the number of the open and the instance, so that no two are equal.
u32 SDOpenDevice(u32 instance, u32* handle) {
    constexpr u32 kStep = 0x1000, kMostOpens = 0x0FFFF000 / kStep - 1;
    sim::Session session;
    Call call("SDOpenDevice", sim::hex(instance));
    if (instance < session->ports.size()) call.on = session->ports[instance].name();
    return session.serve(call, [&]() -> u32 {
        if (!handle) return SDM_INVALID_PARAMETER;
        if (call.on.empty()) return SDM_NOT_FOUND;
        std::vector<u64> refusals = session->ports[instance].physical->numbers("open");
        if (u32& refused = session->fc.refused[call.on]; refused < refusals.size())
            return static_cast<u32>(refusals[refused++]);
        if (session->fc.opened == kMostOpens) return SDM_INVALID_HANDLE;
        *handle = ++session->fc.opened * kStep + instance;
        session->fc.ports[*handle] = call.on;
        publish(session);
        return SDM_OK;
    });
}

u32 SDCloseDevice(u32 handle) {
    sim::Session session;
    Call call("SDCloseDevice");
    if (auto open = session->fc.ports.find(handle); open != session->fc.ports.end()) call.on = open->second;
    return session.serve(call, [&]() -> u32 {
        if (session->fc.ports.erase(handle) == 0) return SDM_INVALID_HANDLE;
        publish(session);
        return SDM_OK;
    });
}

u32 SDGetHbaDeviceChipProperty(u32 handle, CHIPPROPERTY* property) {
    return on_port("SDGetHbaDeviceChipProperty", handle, [&](auto&, sim::Port port) -> u32 {
        if (!property) return SDM_INVALID_PARAMETER;
        const sim::Record &fc = *port.physical, &card = *port.card;
        constexpr u16 kPcieLink = 0x83;  // eight lanes, third speed
        *property = {};
        property->VendorID = MakerPciVendorId;
        property->DeviceID = static_cast<u16>(fc.number("device"));
        property->SubVendorID = static_cast<u16>(card.number("subvendor"));
        property->SubSystemID = static_cast<u16>(card.number("subdevice"));
        property->PciBusNumber = static_cast<u16>(card.number("bus"));
        property->PciSlotNumber = static_cast<u16>(card.number("slot") << 3 | fc.number("function"));
        property->ChipType =
            static_cast<u16>(fc.has("chiprev") ? fc.number("chiprev") : card.number("revision"));
        property->DomainNr = static_cast<u16>(card.number("domain"));
        property->PcieLinkCap = property->PcieLinkStat = kPcieLink;
        property->PortNumber = static_cast<u8>(fc.number("port") + 1);
        return SDM_OK;
    });
}

u32 SDGetHbaDeviceDriverProperty(u32 handle, DRIVERPROPERTY* property) {
    return on_port("SDGetHbaDeviceDriverProperty", handle, [&](auto&, sim::Port port) -> u32 {
        if (!property) return SDM_INVALID_PARAMETER;
        *property = {};
        base::set_field(property->Version, port.version("driver"));
        property->NumberOfBus = 1;
        property->TargetsPerBus = static_cast<u16>(port.physical->number("targets_per_bus"));
        property->LunsPerTarget = static_cast<u16>(port.physical->number("luns_per_target"));
        property->MaximumTransferLen = 0x1000000;
        property->MaximumDataSegments = 1024;
        property->DmaBitAddresses = 64;
        return SDM_OK;
    });
}

u32 SDGetHbaDeviceNodeProperty(u32 handle, DEVICENODEPROPERTY* property) {
    return on_port("SDGetHbaDeviceNodeProperty", handle, [&](auto&, sim::Port port) -> u32 {
        if (!property) return SDM_INVALID_PARAMETER;
        *property = {};
        port.node_name().store(property->WWN);
        base::set_field(property->Manufacturer, port.physical->text("manufacturer"));
        std::string model(port.version("model"));
        model.resize(sizeof(property->Model) - 1, ' ');
        base::set_field(property->Model, model);
        base::set_field(property->SerialNumber, port.card->text("serial"));
        base::set_field(property->DriverVersion, port.version("driver"));
        base::set_field(property->FirmwareVersion, port.version("firmware"));
        base::set_field(property->OptionRomVersion, port.version("optrom"));
        property->InterfaceType =
            static_cast<u16>(port.is_virtual() ? 3 : port.physical->number("interface"));
        property->NumberOfPorts = static_cast<u16>(port.is_virtual() ? port.own->number("id") : 1);

        store_version(property->RunningMpiFwVersion, port.version("mpi"));
        store_version(property->RunningXtbFwVersion, port.version("xtb"));
        const struct {
            u8 (&bytes)[4];
            std::string_view key;
            u32 valid;
        } in_flash[] = {
            {property->BIFwVersion, "bi_fw", 1},       {property->BIEfiVersion, "bi_efi", 2},
            {property->BIFCodeVersion, "bi_fcode", 4}, {property->BIMpiFwVersion, "bi_mpi", 32},
            {property->BIXtbFwVersion, "bi_xtb", 64},
        };
        for (const auto& row : in_flash)
            if (store_version(row.bytes, port.version(row.key))) property->BIValid |= row.valid;
        return SDM_OK;
    });
}

u32 SDGetHbaDevicePortProperty(u32 handle, u16, DEVICEPORTPROPERTY* property) {
    return on_port("SDGetHbaDevicePortProperty", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!property) return SDM_INVALID_PARAMETER;
        const sim::Record& fc = *port.physical;
        *property = {};
        port.port_name().store(property->WWN);
        port.id().store(property->PortID);
        property->PortType = static_cast<u8>(fc.number("type"));
        property->PortState = static_cast<u8>(fc.number("state"));
        property->ConnectionMode = static_cast<u8>(fc.number("mode"));
        property->DiscPortCount = property->DiscTargetCount =
            static_cast<u16>(targets_of(session->description, port, "disc").size());
        base::set_field(property->DeviceName, fc.text("osname"));
        property->PortSpeed = static_cast<u32>(fc.number("speed"));
        property->LinkState1 = static_cast<u16>(fc.number("link1"));
        property->LinkState2 = static_cast<u16>(fc.number("link2"));
        property->LinkState3 = static_cast<u16>(fc.number("link3"));
        if (const sim::Record* engine = engine_of(session, port); engine && engine->number("golden"))
            property->LinkState3 |= kVestraGolden;
        property->LinkState6 = static_cast<u16>(fc.number("link6"));
        return SDM_OK;
    });
}

u32 SDGetStatistics(u32 handle, u16, STATISTICS* statistics) {
    return on_port("SDGetStatistics", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!statistics) return SDM_INVALID_PARAMETER;
        store_counters(*statistics, read_counters(session, *port.own, seconds_of_traffic(*port.own)));
        return SDM_OK;
    });
}

u32 SDResetStatistics(u32 handle, u16) {
    return on_port("SDResetStatistics", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        port.own->set("counters", "");
        port.own->set("since", std::to_string(seconds_now()));
        session.changed();
        return SDM_OK;
    });
}

u32 SDGetPortStatisticsFC(u32 handle, u16, DESTINATIONADDRESS* address, STATISTICS* statistics) {
    return on_port("SDGetPortStatisticsFC", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!address || !statistics) return SDM_INVALID_PARAMETER;
        auto target = find_target(session->description, port, *address);
        if (!target || target->record->text("echo") == "removed") return SDM_MAILBOX_FAILED;
        store_counters(*statistics, read_counters(session, *target->record));
        return SDM_OK;
    });
}

u32 SDGetBeaconControl(u32 handle, u32* state) {
    return on_port("SDGetBeaconControl", handle, [&](auto&, sim::Port port) -> u32 {
        if (!state) return SDM_INVALID_PARAMETER;
        if (port.physical->lacks("beacon")) return SDM_NOT_SUPPORTED;
        *state = port.physical->text("beacon") == "on" ? SDM_BEACON_ON : SDM_BEACON_OFF;
        return SDM_OK;
    });
}

u32 SDUpdateBeaconControl(u32 handle, u32 state) {
    Call call("SDUpdateBeaconControl", {}, {}, state);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (port.physical->lacks("beacon")) return SDM_NOT_SUPPORTED;
        if (state != SDM_BEACON_ON && state != SDM_BEACON_OFF) return SDM_INVALID_PARAMETER;
        port.physical->set("beacon", state == SDM_BEACON_ON ? "on" : "off");
        session.changed();
        return SDM_OK;
    });
}

static u32 switch_events(const char* call, u32 handle) {
    return on_port(call, handle, [&](auto&, sim::Port port) -> u32 {
        return port.physical->lacks("aen_supported") ? SDM_NOT_SUPPORTED : SDM_OK;
    });
}
u32 SDEnableAen(u32 handle) { return switch_events("SDEnableAen", handle); }
u32 SDDisableAen(u32 handle) { return switch_events("SDDisableAen", handle); }

// The queue is handed over whole; the count tells of events beyond the 64 that find room.
u32 SDGetAen(u32 handle, void* buffer1024, u32* count) {
    return on_port("SDGetAen", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer1024 || !count) return SDM_INVALID_PARAMETER;
        if (port.physical->lacks("aen") || port.physical->lacks("aen_supported")) return SDM_NOT_SUPPORTED;
        std::vector<u64> codes = port.physical->numbers("aen");
        SDM_AEN events[64] = {};
        for (std::size_t i = 0; i < std::min(codes.size(), std::size(events)); ++i)
            events[i].Code = static_cast<u32>(codes[i]);
        std::memcpy(buffer1024, events, sizeof(events));
        *count = static_cast<u32>(codes.size());
        if (codes.empty()) return SDM_OK;
        port.physical->set("aen", "");
        session.changed();
        return SDM_OK;
    });
}
