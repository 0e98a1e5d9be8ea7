// What an operation on a port has to tell. The operations only answer; whether that becomes a line, a
// document or a section of one is decided by whoever ran them.
#pragma once
#include <optional>
#include <span>
#include <string>

#include "port/walk/all_ports.h"
#include "report/report.h"

struct Told {
    Outcome outcome = kSuccess;
    std::string text = {};
    bool reboot = false;  // as XML reports it

    int status() const { return outcome.status; }
};
int report(const Told& told);

// A status block where the document stands, or the line.
void report_in_place(const Told& told);

// A change of all ports, each with its own status block in its own element. Nothing: the port is not meant.
Tally tell_each_port(const std::function<std::optional<Told>(SDMDevice& port)>& change);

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

// What several operations say.
constexpr char kUpdating[] = "Updating HBA Parameters on HBA instance %d - %8s. Please wait...";
constexpr char kUpdateNotSupported[] = "Parameters update not supported with selected HBA (Instance %d)!";
constexpr char kCannotRetrieve[] = "Unable to retrieve HBA parameters of HBA instance %d!";
constexpr char kFailedToUpdate[] = "Failed to update HBA parameters of selected HBA (Instance %u)!";
constexpr char kFailedToProgram[] = "Failed to program HBA parameters (Instance %u)!";
constexpr char kIncorrectFile[] =
    "Incorrect file detected. Please select different NVRAM file for this HBA (Instance %d - %s)!";
constexpr char kSkippingForeignFile[] =
    "Skipping HBA Parameters Update on HBA instance %u - %s.\nIncorrect NVRAM file for this HBA (WWPN %s)!";
constexpr char kWrongSize[] = "NVRAM file must be 256 or 512 bytes!";
constexpr char kCorruptedFile[] = "Selected file (%s) appears to be corrupted!";
constexpr char kInvalidFile[] = "Selected file (%s) appears to have invalid data!";
constexpr char kUpdateComplete[] =
    "HBA Parameters update complete. Changes have been saved to HBA instance %u.";

Told update_complete(const SDMDevice& port);  // with the request for a reboot, when the last write needs one
Told written_but_not_read(const SDMDevice& port);
Told ignored_virtual_port(const SDMDevice& port);
