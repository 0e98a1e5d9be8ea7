// The low-level library as a whole, and its handles. The host record tells what its driver can do: `tdr_mask`
// says whether `tdr_features` counts.
#include "base/text.h"
#include "sim/tdrapi/door.h"

namespace tdr {

namespace {
// Calls on the library as a whole go through on_library, calls on a port through on_port, which
// finds the open port behind a handle, runs the work and puts the driver's status into the
// library's codes with status_of. Both serve the call within a session, so faults and the log see
// it. TDROpenDeviceiSCSI has to come first: it enters the handle in session->tdr.ports, where it
// stays until the close or TDRCleanUp takes it out.
u32 status_of(u32 driver_status) {
    constexpr std::pair<u32, u32> kCodes[] = {
        {EXT_STATUS_BUSY, 0x67},    {EXT_STATUS_INVALID_PARAM, 0x64}, {EXT_STATUS_DEV_NOT_FOUND, 0x6D},
        {EXT_STATUS_MAILBOX, 0x6F}, {EXT_STATUS_UNSUPPORTED, 0x66},   {EXT_STATUS_BUFFER_TOO_SMALL, 0x72},
    };
    // These two it passes on in the words of its caller.
    if (driver_status == EXT_STATUS_SCSI_STATUS) return 0x20000040;
    if (driver_status == EXT_STATUS_ISNS_DISABLED) return 0x20000105;
    for (auto [driver, code] : kCodes)
        if (driver == driver_status) return kTdrStatus + code;
    // An error missing from the table ends as kTdrStatus + 0x75, while EXT_STATUS_BUSY, which is
    // in it, gives kTdrStatus + 0x67.
    return driver_status == EXT_STATUS_OK ? 0 : kTdrStatus + 0x75;
}

u32 on_library(
    const char* name, const std::function<void(sim::Session&)>& act = [](sim::Session&) {}) {
    sim::Session session;
    return session.serve({name}, [&] {
        act(session);
        return 0u;
    });
}

TdrDeviceInfo device_info(const sim::Record& port, const sim::Record& card) {
    TdrDeviceInfo info{};
    port.named<base::Mac>("mac").store(info.mac);
    base::set_field(info.serial, card.text("serial"));
    base::set_field(info.model, card.text("model"));
    // Domain 0, bus 4, slot 0 and function 1 end the path in 0000:04:00.1; the numbers are written
    // in hex.
    base::set_field(info.path,
                    base::format("/sys/bus/pci/devices/%04lx:%02lx:%02lx.%lx", card.number("domain"),
                                 card.number("bus"), card.number("slot"), port.number("function")));
    base::set_field(info.os_name, "/class/scsi_host/host" + std::string(port.text("hostno")));
    info.instance = static_cast<u8>(port.number("instance"));
    info.driver_version = 50401;
    return info;
}
}  // namespace

u32 on_port(sim::Request call, u32 handle, const std::function<u32(Port&)>& act) {
    sim::Session session;
    const auto open = session->tdr.ports.find(handle);
    // An unknown handle is served too, so it can meet a fault and reach the log. A fault's own
    // answer goes out untranslated, since status_of runs inside the work.
    if (open == session->tdr.ports.end()) return session.serve(call, [] { return kInvalidHandle; });
    call.on = open->second;
    return session.serve(call, [&] {
        sim::Record* record = session->description.find("iscsi", call.on);
        if (!record) return kNoDevice;
        try {
            Port port(session, *record);
            return status_of(act(port));
        } catch (const base::OutOfView&) {
            // Caught here, a request that reaches outside its bytes is an ordinary error to the
            // caller; left to with_description it would end in give_up.
            return status_of(EXT_STATUS_INVALID_PARAM);
        }
    });
}

u32 request(const char* name, u32 handle, u32 code, u16 sub_code, void* record, u32 size, u32 index) {
    return on_port({name, {}, {}, size, index}, handle, [&](Port& port) {
        // Input and output are the same bytes, so an answer overwrites the request. An index of
        // 0x10002 arrives as instance 2 and option 0x10002.
        Exchange exchange = {bytes_at(record, size), bytes_at(record, size), static_cast<u16>(index), index};
        return serve_request(port, code, sub_code, exchange);
    });
}

}  // namespace tdr

using namespace tdr;

u32 TDRInit(void*) { return on_library(__func__); }
u32 TDRCleanUp(void*) {
    return on_library(__func__, [](sim::Session& session) { session->tdr = {}; });
}

u32 TDRGetVersion(char* text, u32 length) {
    return on_library(__func__, [&](sim::Session&) { std::snprintf(text, length, "0.01.00.04"); });
}

u32 TDRGetAPIFeatures(u32 features[5]) {
    return on_library(__func__, [&](sim::Session& session) {
        const sim::Record& host = session->description.only("host");
        const u32 groups = static_cast<u32>(host.number("tdr_features"));
        // The features fill words 1 and 3; TDRSetAPIFeatures takes them back from word 1 alone and
        // leaves the mask as it is.
        const TdrFeatures answer = {static_cast<u32>(host.number("tdr_mask")), groups, 0, groups, 0};
        std::memcpy(features, &answer, sizeof answer);
    });
}

u32 TDRSetAPIFeatures(const u32 features[5]) {
    return on_library(__func__, [&](sim::Session& session) {
        session->description.only("host").set("tdr_features", sim::hex(features[1]));
        session.changed();
    });
}

u32 TDROpenDeviceiSCSI(u32 instance, u32* handle, void* record) {
    sim::Session session;
    const auto ports = session->description.all("iscsi");
    const auto port =
        std::ranges::find_if(ports, [&](auto* any) { return any->number("instance") == instance; });
    if (port == ports.end()) return session.serve({__func__}, [] { return kNoDevice; });
    return session.serve({__func__, (*port)->name()}, [&] {
        *static_cast<TdrDeviceInfo*>(record) = device_info(**port, chip_of(session, **port).card);
        // The handle is the instance number itself, so opening a port twice yields one entry, and
        // one close ends both.
        session->tdr.ports[*handle = instance] = (*port)->name();
        return 0u;
    });
}

u32 TDRCloseDeviceiSCSI(u32 handle) {
    return on_port({__func__}, handle, [&](Port& port) {
        port.session->tdr.ports.erase(handle);
        return EXT_STATUS_OK;
    });
}
