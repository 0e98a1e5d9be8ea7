// What an operation on a port has to tell. The operations only answer; whether that becomes a line, a
// document or a section of one is decided by whoever ran them.
#pragma once
#include <optional>
#include <span>
#include <string>

#include "port/walk/all_ports.h"
#include "report/report.h"
#include "report/xml.h"

struct Told {
    Outcome outcome = kSuccess;
    std::string text = {};
    bool reboot = false;  // as XML reports it

    int status() const { return outcome.status; }
};
int report(const Told& told);
int tell(const Told& told);  // the same, but without words there is no line, and in XML the status alone

// A status block where the document stands, or the line.
void report_in_place(const Told& told);

// The document of a change to all ports: no status of its own, but one in an element for each port.
class PortBlocks : XmlFrame {
  public:
    // As tell(). The element has the names of the port, if there is one.
    Outcome add(const SDMDevice* named, const Told& told) const;
};

// A change of all ports, each with its own status block in its own element. Nothing: the port is not meant.
Tally tell_each_port(const std::function<std::optional<Told>(SDMDevice& port)>& change,
                     Tally (*walk)(const Change&, const TellUnanswered&) = change_all_ports);

// The pattern takes the port's instance, model and port name, or the first of them.
std::string about(const SDMDevice& port, const char* pattern);
void announce(const SDMDevice& port, const char* pattern);  // a line that XML does without

// The words for a status. A table's row for kAnyOther stands last.
struct Message {
    int status;
    const char* pattern;
    enum { kPort, kFile } names = kPort;
};
constexpr int kAnyOther = -1;
const Message* find_message(std::span<const Message> table, int status);
Told told_by(std::span<const Message> table, int status, const SDMDevice& port, const std::string& file = "");

Told ignored_virtual_port(const SDMDevice& port);
