#include "sim/machine/iscsi/driver.h"

#include <cerrno>
#include <filesystem>

#include "base/text.h"
#include "sim/machine/iscsi/port.h"

namespace sim {

namespace {
using namespace iscsi;

std::string driver_of(const std::filesystem::path& node) {
    return node.filename() == "HbaApiNode" ? node.parent_path().filename() : node.filename();
}

bool is_old_kernel(Session& session) {
    return session->description.only("host").text("release").starts_with("2.4");
}

Record* port_of(Session& session, const std::string& driver, u16 instance) {
    for (Record* record : session->description.all("iscsi"))
        if (record->text("node") == driver && record->number("instance") == instance) return record;
    return nullptr;
}

// An answer that a fault cuts short reaches the caller only in part.
u32 answer(Session& session, Record* record, u32 code, EXT_IOCTL& header) {
    const base::MutableBytes out = {reinterpret_cast<u8*>(header.ResponseAdr), header.ResponseLen};
    const std::size_t most = session.let_through(out.size());
    std::vector<u8> whole(out.begin(), out.end());
    Exchange exchange = {{reinterpret_cast<const u8*>(header.RequestAdr), header.RequestLen},
                         whole,
                         header.Instance,
                         header.Reserved1};
    if (!record) return EXT_STATUS_DEV_NOT_FOUND;
    iscsi::Port port(session, *record);
    const u32 status = serve_request(port, code, header.SubCode, exchange);

    std::copy_n(whole.begin(), most, out.begin());
    const bool cut = most < out.size() && exchange.returned > most;
    header.ResponseLen = cut ? static_cast<u32>(most) : exchange.returned;
    header.DetailStatus = exchange.detail;
    return cut && status == EXT_STATUS_OK ? EXT_STATUS_DATA_UNDERRUN : status;
}

SystemResult serve(Session& session, const std::string& driver, u32 code, EXT_IOCTL& header) {
    if (std::memcmp(header.Signature, kIscsiSignature, sizeof kIscsiSignature) != 0 ||
        header.Version != kIscsiInterfaceVersion)
        return {-1, EINVAL};
    Record* record = port_of(session, driver, header.HbaSelect);
    const std::string call = base::format("ioctl:0x%02X/%u", code, header.SubCode);
    Request request = {call, record ? record->name() : "", "", header.RequestLen, header.Reserved1};
    if ((code == INT_CC_GET_DATA || code == INT_CC_SET_DATA) && header.SubCode == INT_SC_FLASH &&
        header.RequestLen == sizeof(DataPassthruRecord))
        request.item = hex(reinterpret_cast<const DataPassthruRecord*>(header.RequestAdr)->TypeOffset >> 24);

    const u32 status = session.serve(request, [&] { return answer(session, record, code, header); });
    if (session.failed_with_errno()) return {-1, static_cast<int>(status)};
    header.Status = status;
    return {};
}

// Before kernel 2.5: other numbers, and a header with gaps.
template <typename Wide>
SystemResult serve_wide(Session& session, const std::string& driver, unsigned long number, u32 first,
                        Wide& wide) {
    constexpr u32 kFirstOwn = 0xF0002001, kLastOwn = 0xF000200A;
    const bool own = number >= kFirstOwn && number <= kLastOwn;
    if (!own && (number & ~0xFFul) != first) return {-1, ENOTTY};
    auto header = in_form<EXT_IOCTL>(wide);
    const SystemResult result =
        serve(session, driver, own ? INT_CC_GET_DATA + (number - kFirstOwn) : number & 0xFF, header);
    wide = in_form<Wide>(header);
    return result;
}
}  // namespace

SystemResult open_iscsi_node(const std::string& path) {
    Session session;
    const std::string driver = driver_of(path);
    const bool loaded = std::ranges::any_of(session->description.all("iscsi"),
                                            [&](const Record* port) { return port->text("node") == driver; });
    const bool in_place = path.starts_with("/vmfs")
                              ? session->description.only("host").text("sysname") == "VMkernel"
                              : path.starts_with("/proc") == is_old_kernel(session);
    if (!loaded || !in_place) return {-1, ENOENT};
    const u32 error = session.serve({"open", driver, path}, [] { return 0u; });
    return {error ? -1 : 0, static_cast<int>(error)};
}

SystemResult control_iscsi_node(const std::string& path, unsigned long request, void* argument) {
    Session session;
    const std::string driver = driver_of(path);
    if (is_old_kernel(session))
        return session->description.only("host").text("machine") == "x86_64"
                   ? serve_wide(session, driver, request, 0xC0087900, *static_cast<ExtIoctlWide64*>(argument))
                   : serve_wide(session, driver, request, 0xC0047900,
                                *static_cast<ExtIoctlWide32*>(argument));
    if ((request & ~0xFFul) != kIscsiRequestBase) return {-1, ENOTTY};
    return serve(session, driver, request & 0xFF, *static_cast<EXT_IOCTL*>(argument));
}

}  // namespace sim
