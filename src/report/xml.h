// The frame of XML documents, in both schemas. A command's own handler writes one whole document: header,
// adapter elements, one status block, footer. Whoever opens an element closes it on every path.
//
// Documents nest: one that is begun inside another is a section of it, without header and footer. So the
// handler of one port serves as it is in the command for all ports, and that in the full report.
//
// One set of writers serves both schemas; where they differ, a writer asks command.bXmlOutPut2.
#pragma once
#include "core/board/device.h"

// A line of the document, as printf. Text values (%s) are escaped here. A line that grows
// beyond 255 characters loses the end of its longest text value, never a tag, a quote or half an escape.
void xml_line(const char* pattern, ...) __attribute__((format(printf, 1, 2)));
std::string xml_escaped(std::string_view value);  // for the few lines that are longer

// The scopes below write nothing when the output is text, and close on every path what they opened.
//
//     XmlDocument document;
//     XmlPort element(&port);
//     if (!read) return report(kNvramReadFailed, "...");  // becomes the document's status block
class XmlDocument {
  public:
    // What report() and the ends of sections say inside it is gathered into its one status block, where the
    // last failure counts; or each stays where it was said, and the document ends as a success.
    enum Sections { kOneStatus, kEachWithItsStatus };
    explicit XmlDocument(Sections sections = kOneStatus);
    ~XmlDocument();
    XmlDocument(const XmlDocument&) = delete;
    XmlDocument& operator=(const XmlDocument&) = delete;

  private:
    bool open_;
    int exceptions_;
    std::size_t depth_ = 0;
};

// A document that has no status block of its own.
class XmlFrame {
  public:
    XmlFrame();
    ~XmlFrame();
    XmlFrame(const XmlFrame&) = delete;
    XmlFrame& operator=(const XmlFrame&) = delete;
};

// Two whole lines as they stand; or the bare tags of a name.
class XmlElement {
  public:
    XmlElement(const std::string& opening, std::string closing);
    explicit XmlElement(const std::string& name) : XmlElement("<" + name + ">", "</" + name + ">") {}
    ~XmlElement();
    XmlElement(const XmlElement&) = delete;
    XmlElement& operator=(const XmlElement&) = delete;

  private:
    std::string closing_;
};

// The adapter element in its two forms, and the target's; with a port or a target their names follow.
struct XmlPort : XmlElement {
    enum Form { kTabs, kBlock };
    explicit XmlPort(const SDMDevice* port, Form form = kTabs);
};
struct XmlTarget : XmlElement {
    explicit XmlTarget(const SDMTarget* target);
};

// The same frame line by line, for reports whose status block does not stand last.
void XML_EmitMainHeader();
void XML_EmitMainFooter();
bool XML_has_begun();  // the command has written a document, or a part of one

// The status block: 0 success, 1 failure; `message` may be null. `reboot` is 1 when a change waits for a
// restart of the host. XML_EmitStatusMessageEx() writes that line only for 0 and 1.
void XML_EmitStatusMessage(int status, const char* message, int reboot, bool withHeader, bool withFooter);
void XML_EmitStatusMessageEx(int status, const char* message, int reboot, bool withHeader, bool withFooter);
void XML_EmitStatusMessageNoRebootOption(int status, const char* message, bool withHeader, bool withFooter);

// The end of a document: success, or failure and why.
void xml_end(const std::string& problem = "");

// The frame of a report's section about one port, as its caller wants it: in an adapter element, which then
// has the names of `named` if there is one, and with the main header as a whole document.
void xml_open_section(const SDMDevice* named, bool withMainHeader, bool withHBA);
void xml_close_section(bool withMainHeader, bool withHBA, const std::string& problem = "");

// The adapter element in its two forms, which differ in blanks; reports use the one that they always had.
// With a port its names follow the opening line.
void XML_EmitHBAHeader(const SDMDevice* port = nullptr);
void XML_EmitHBAFooter();
void XML_EmitHBAHeaderFooter(const SDMDevice* port, bool open, bool close);

// The port's names alone, as those elements and lists of ports hold them.
void xml_port_line(const char* indent, const SDMDevice& port, bool block_form = false);

void XML_EmitTargetHeader(const SDMTarget* target = nullptr);
void XML_EmitTargetFooter();

// A whole document about a failure at one target.
void XML_EmitErrorMessage(const SDMDevice& port, const SDMTarget& target, int status, const char* message,
                          int reboot);
