/*
 * Reads an interface and its card from the records of the description and derives what the request
 * handlers tell: family, PCI configuration words, firmware version, counters and the functions of
 * the card. find_interface pairs a nic record with the card it names. The Interface it returns
 * holds references only, so it must not outlive its Session. serve_command runs a private command
 * through the session and sorts its result into a driver status or an errno.
 */
#include "sim/machine/nic/interface.h"

#include <cerrno>

#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/chip/port.h"

namespace sim {

// A name not listed here gives kNoCommands, for which control_network_node refuses the private
// requests with EOPNOTSUPP.
NicFamily Interface::family() const {
    const std::string_view name = card.text("family");
    return name == "r7"                           ? kR7
           : name == "r7v"                        ? kR7v
           : name == "orvell" || name == "breska" ? kOrvell
                                                  : kNoCommands;
}

u32 Interface::pci_config(u64 offset) const {
    constexpr u32 kEthernetController = 0x020000;
    switch (offset) {
        case kPciIds:
            return number("device") << 16 | (family() == kR7 ? NicChipVendorId : MakerPciVendorId);
        case kPciRevision:
            // The class code fills the upper three bytes and the revision the lowest: revision
            // 0x10 reads as 0x02000010.
            return kEthernetController << 8 | static_cast<u8>(card.number("revision"));
        case kPciSubsystemIds:
            return static_cast<u32>(card.number("subdevice") << 16 | card.number("subvendor"));
        default:
            return 0;
    }
}

std::string Interface::running_firmware() const {
    // The interface's own version comes first, then the card's `nicfirmware`, then the card's
    // `firmware`.
    const std::string_view text = nic.has("firmware")       ? nic.text("firmware")
                                  : card.has("nicfirmware") ? card.text("nicfirmware")
                                                            : card.text("firmware");
    std::string version;  // the driver prints numbers: "4.20.03" is 4.20.3
    for (const std::string& part : base::split(text, '.'))
        version += (version.empty() ? "" : ".") + std::to_string(base::parse_number(part).value_or(0));
    return version;
}

std::vector<std::pair<std::string, u64>> Interface::counters() const {
    // Without `stats` there is still one counter. Otherwise the order of the list is kept, and
    // items that are not "name:value" are dropped.
    if (!nic.has("stats")) return {{"rx_pkts", 0}};
    std::vector<std::pair<std::string, u64>> counters;
    for (const std::string& item : nic.list("stats"))
        if (const std::vector<std::string> parts = base::split(item, ':'); parts.size() == 2)
            counters.emplace_back(parts[0], base::parse_number(parts[1]).value_or(0));
    return counters;
}

// It can be const because `nic` is a reference: the record changes, not this object.
void Interface::set(std::string_view key, std::string_view value) const {
    nic.set(key, value);
    session.changed();
}

std::optional<Interface> find_interface(Session& session, std::string_view ifname) {
    for (Record* nic : session->description.all("nic")) {
        if (nic->text("ifname") != ifname) continue;
        const Record* card = session->description.find("card", nic->text("card"));
        // A nic without its card is a mistake in the description, so it ends here instead of
        // passing for an unknown interface.
        if (!card) give_up(nic->name() + " is on no card");
        return Interface{session, *nic, *card};
    }
    return std::nullopt;
}

// Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole path is the name. The
// result is a view into `path`.
std::string_view interface_of_node(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::vector<CardFunction> functions_of_card(const Interface& interface) {
    constexpr std::pair<std::string_view, NparFunctionType> kKinds[] = {
        {"nic", kNicFunction}, {"fcport", kFcoeFunction}, {"iscsi", kIscsiFunction}};
    auto address = [](const Record& record, NparFunctionType type) {
        if (type == kFcoeFunction) {
            FcFunction function;
            function.port_name = record.named<base::Wwn>("wwpn");
            return mac_of(function);
        }
        // A nic's permanent address is preferred, so that the answer does not follow a changed
        // `mac`.
        return record.named<base::Mac>(type == kNicFunction && record.has("permanent_mac") ? "permanent_mac"
                                                                                           : "mac");
    };
    std::vector<CardFunction> functions;
    for (auto [kind, type] : kKinds)
        for (Record* record : interface.session->description.all(kind))
            if (record->text("card") == interface.card.name())
                functions.push_back({type, static_cast<u32>(record->number("function")),
                                     static_cast<u32>(record->number("port")), address(*record, type),
                                     record});
    return functions;
}

SystemResult serve_command(Session& session, const Request& request, cvcnic_ioctl_data_t& data,
                           const std::function<u32()>& act) {
    const u32 result = session.serve(request, act);
    if (result == 0) return {};
    // Here the result is an errno and data.rv stays untouched. A refusal such as kBadValue goes
    // into data.rv instead, and the call fails with EIO.
    if (session.failed_with_errno()) return {-1, static_cast<int>(result)};
    data.rv = result;
    return {-1, EIO};
}

}  // namespace sim
