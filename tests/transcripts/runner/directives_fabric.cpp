// Directives about the fabric.
#include "base/text.h"
#include "tests/transcripts/runner/host.h"

namespace {

// switch_ports 5 32: the switch has only the ports with these numbers
std::string switch_ports(Host& host, const Words& kept) {
    // Numbers are compared as text, so "5" keeps sw5 but "05" does not. Without words all 48 go.
    for (int number = 0; number < 48; ++number)
        if (!std::ranges::count(kept, std::to_string(number)))
            host.machine.remove(base::format("sw%d", number));
    return "";
}

// larger_fabric: a second switch at 192.0.2.11, joined to the first, and a hub
std::string larger_fabric(Host& host, const Words&) {
    // Each end names the other as attached, so the link reads the same from both switches.
    const char *name = "10-00-7C-E5-1A-00-00-02", *near_end = "20-30-7C-E5-1A-00-00-01",
               *far_end = "20-00-7C-E5-1A-00-00-02";
    Machine& machine = host.machine;
    machine.add("element", "far",
                {{"wwn", name}, {"type", "1"}, {"domain", "10"}, {"mgmt", "https://192.0.2.11/"}});
    // Number 48 lies behind the 0 to 47 that switch_ports goes through, so that directive leaves
    // this link in place.
    machine.add(
        "elport", "near0",
        {{"of", "simswitch"}, {"wwn", near_end}, {"number", "48"}, {"type", "0x84"}, {"attached", far_end}});
    machine.add("elport", "far0",
                {{"of", "far"}, {"wwn", far_end}, {"type", "0x84"}, {"attached", near_end}});
    // The & and < of the symbol must be escaped in XML, or check_documents in main.cpp rejects the
    // document.
    machine.add("switch", "farswitch",
                {{"address", "192.0.2.11"},
                 {"accounts", "admin:zivuduva"},
                 {"wwn", name},
                 {"model", "SF-8"},
                 {"symbol", "Far & <away>"},
                 {"numbers", "7,10"},
                 {"beacon", "on"}});
    machine.add("element", "hub", {{"wwn", "10-00-7C-E5-1A-00-00-03"}, {"type", "2"}});
    return "";
}

// virtual_ports fc5 125: a port without any gets so many
std::string virtual_ports(Host& host, const Words& words) {
    for (int id = 1; id <= std::stoi(words.at(1)); ++id) {
        // Characters 3 and 4 of the port's own name become 0x10 + id in hex, which keeps the names
        // apart: id 1 gives 11, id 125 gives 8D. Two digits last up to id 239.
        const std::string name =
            host.machine.get(words[0], "wwpn").replace(3, 2, base::format("%02X", 0x10 + id));
        host.machine.add("vport", base::format("%sv%d", words[0].c_str(), id),
                         {{"on", words[0]}, {"id", std::to_string(id)}, {"wwpn", name}, {"wwnn", name}});
    }
    return "";
}

const Directive kDirectives[] = {
    {"switch_ports", switch_ports}, {"larger_fabric", larger_fabric}, {"virtual_ports", virtual_ports}};

}  // namespace
