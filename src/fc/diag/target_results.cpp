/*
 * Turns the results of one pass into a text table or an XML document, and counts the failures
 * among them. The table has no row for a result without a port id, while the XML has an element
 * for each result in the list. The error count makes the same distinction, so it agrees with the
 * form that the user gets.
 */
#include "fc/diag/target_results.h"

#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "fc/diag/run.h"
#include "port/info/port_query.h"
#include "report/xml.h"

namespace {

// The port id is the first column of the table. Without one a result gets no row, and in text mode
// count_errors passes over it, even when its status is an error.
bool has_line(const RWBufferTestResult& result) { return !result.port_id.empty(); }

void print_line(const RWBufferTestResult& result) {
    const LinkErrors& link = result.link;
    dkmoDiagnosticsPrint(base::format("%s %11d %10d %10d %10d %10d %s\n",
                                      base::to_text(result.port_id).c_str(), result.miscompares,
                                      link.link_failures, link.loss_of_sync, link.loss_of_signal,
                                      link.invalid_crc, std::string(base::trim(result.status_text)).c_str()));
    // Just the first 8 bytes of each buffer are shown, so the two lines can look alike when the
    // data differ further on.
    if (result.status == kDataMiscompare)
        dkmoDiagnosticsPrint("          Expected Data: " + base::hex_pairs({result.expected, 8}) +
                             "\n          Received Data: " + base::hex_pairs({result.received, 8}) + "\n");
    VTCXLogMessage(kDebug, "%s", result.message);
}

void target_element(const SDMDevice& port, const RWBufferTestResult& result) {
    XmlElement element("Target");
    xml_line("\t\t<WWNN>%s</WWNN>", base::to_text(result.node_name).c_str());
    xml_line("\t\t<WWPN>%s</WWPN>", base::to_text(result.port_name).c_str());
    // The tag opened here stays open over the lines that follow: each adds an attribute, and the
    // Result line ends the tag. A line put in between must be an attribute too. The loop id is cut
    // to its low byte: 0x1EF prints as 0xEF.
    if (is_point_to_point(port))
        xml_line("\t\t<Port ID=\"%s\"", base::to_text(result.port_id).c_str());
    else
        xml_line("\t\t<Loop ID=\"0x%02X\"", result.loop_id & 0xFF);
    xml_line("\t\tDataMiscompare=\"%d\"", result.miscompares);
    xml_line("\t\tLinkFailure=\"%d\"", result.link.link_failures);
    xml_line("\t\tLossOfSync=\"%d\"", result.link.loss_of_sync);
    xml_line("\t\tLossOfSignal=\"%d\"", result.link.loss_of_signal);
    xml_line("\t\tInvalidCRC=\"%d\"", result.link.invalid_crc);
    xml_line("\t\tResult=\"%s\"/>", result.status_text);
}

}  // namespace

// A target without the buffer commands has always been an error in the table only.
int count_errors(const RWBufferTestResultList& list) {
    // A target with status -1 and a port id counts in text but not under XML; one with -13 and no
    // port id counts under XML but not in text.
    return static_cast<int>(std::ranges::count_if(list, [](const RWBufferTestResult& result) {
        return result.status != kTargetPassed &&
               (command.xml() ? result.status != kNoBufferCommands : has_line(result));
    }));
}

void PrintDiagnosticsReadWriteBufferResult(const RWBufferTestResultList& list, const DiagTestRequest& request,
                                           DiagTestMode mode, u64 pass) {
    constexpr char kLine[] =
        "--------- ---------- ---------- ---------- ---------- ---------- ---------------------";
    PrintCurrDiagnosticsParams(request, mode, pass);
    for (const char* line :
         {kLine, "    ID    Data       Link       Sync       Signal     Invalid    Diagnostics ",
          "Port/Loop Miscompare Failure    Loss       Loss       CRC        Status", kLine})
        dkmoPrint(line);
    for (const RWBufferTestResult& result : list)
        if (has_line(result)) print_line(result);
}

void PrintDiagnosticsReadWriteBufferHeader() {
    for (const char* line :
         {"*****************************", "* Press <Enter> key to Stop *", "*****************************"})
        dkmoPrint(line);
}

void XML_EmitHBAReadWriteBufferTestResult(const SDMDevice& port, const RWBufferTestResultList& list,
                                          DiagTestMode mode, bool failed) {
    const std::string name = mode == DiagTestMode::FcPing       ? "FCPingTest"
                             : mode == DiagTestMode::CtPing     ? "CTPingTest"
                             : mode == DiagTestMode::TraceRoute ? "CTFTRTest"
                                                                : "RWBufferTest";
    // These objects are destroyed in reverse order of declaration, so the order here sets how the
    // elements nest.
    const XmlDocument document;
    if (failed) xml_status({.status = 1});  // the results tell why
    const XmlPort port_element(&port);
    const XmlElement test_element(name);
    for (const RWBufferTestResult& result : list) target_element(port, result);
}
