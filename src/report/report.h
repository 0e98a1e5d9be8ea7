// How a result reaches the user: a line of text or, with -x and -x2, an XML document.
#pragma once
#include <string>

#include "base/cli_status.h"

struct SDMDevice;

// The outcome of a command in one message: a line, or a whole XML document with status 0 (success, which
// needs no words there) or 1; inside an open document (report/xml.h) its status block. Returns the status, so
// that a handler can end with `return report(kBeaconFailed, ...);`.
int report(int status, const std::string& text, bool reboot = false);

// For commands that have no XML form: the line alone, whatever the switches say.
int report_as_text(int status, const std::string& text);
void print_unless_xml(const std::string& line);  // a line that a document does without

// What many commands have to say.
constexpr char kNoSuchPortText[] = "Unable to locate the specified HBA!";
constexpr char kNoAdaptersText[] = "No compatible HBA(s) found in current system !";
std::string refused_as_virtual(const SDMDevice& port);
int report_unsupported_driver();
int report_no_such_port();
int report_no_adapters();
int report_disabled();
int report_virtual_port(const SDMDevice& port);
std::string unsupported_feature(const SDMDevice& port);  // the words of the next
int report_unsupported_feature(const SDMDevice& port, int status = kHbaFeatureUnsupported);
std::string unsupported_option(const SDMDevice& port);
int report_unsupported_option(const SDMDevice& port, int status = kHbaNotSupported);
