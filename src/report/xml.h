// The frame of XML documents, in both schemas: scopes that write nothing when the output is text, and close
// on every path what they opened.
//
//     XmlDocument document;
//     XmlPort element(&port);
//     if (!read) return report(kNvramReadFailed, "...");  // becomes the document's status block
//
// Documents nest: one that is begun inside another is a section of it, without header and footer. So the
// handler of one port serves as it is in the command for all ports, and that in the full report.
//
// One set of writers serves both schemas; where they differ, a writer asks command.bXmlOutPut2.
#pragma once
#include <optional>

#include "core/board/device.h"

// A line of the document, as printf. Text values (%s) are escaped here. A line that grows
// beyond 255 characters loses the end of its longest text value, never a tag, a quote or half an escape.
void xml_line(const char* pattern, ...) __attribute__((format(printf, 1, 2)));
std::string xml_escaped(std::string_view value);  // for the few lines that are longer

// A document that has no status block of its own.
class XmlFrame {
  public:
    XmlFrame();
    ~XmlFrame();
    XmlFrame(const XmlFrame&) = delete;
    XmlFrame& operator=(const XmlFrame&) = delete;

  protected:
    const bool open_;
};

// A document that ends with one.
class XmlDocument : XmlFrame {
  public:
    // What report() and the ends of sections say inside it is gathered into its one status block, where the
    // last failure counts; or each stays where it was said, and the document ends as a success.
    enum Sections { kOneStatus, kEachWithItsStatus };
    explicit XmlDocument(Sections sections = kOneStatus);
    ~XmlDocument();

  private:
    const int exceptions_;
};
bool xml_has_begun();      // the command has written a document, or a part of one
bool xml_tells_refusal();  // which has ended because the adapters could not be locked

struct XmlStatus {
    int status = 0;  // 0 success, 1 failure
    std::optional<std::string> message = {};
    std::optional<bool> reboot = false;  // a change waits for a restart of the host; or not a word about it
};

// As report(): into the status block of the open document, or a whole document. This is for what report()
// cannot say, such as a success with a message.
void xml_status(const XmlStatus& status);
void xml_status_in_place(const XmlStatus& status);  // a block of its own where the document stands

class XmlElement {
  public:
    // The opening tag with its blanks, which the closing one repeats; of an element without either the name.
    explicit XmlElement(const std::string& tag);
    XmlElement(const std::string& opening, std::string closing);  // two lines as they stand
    ~XmlElement();
    XmlElement(const XmlElement&) = delete;
    XmlElement& operator=(const XmlElement&) = delete;

  private:
    std::string closing_;
};

// The adapter element in its two forms, which differ in blanks, and the target's; with a port or a target
// their names follow.
struct XmlPort : XmlElement {
    enum Form { kTabs, kBlock };
    explicit XmlPort(const SDMDevice* port, Form form = kTabs);
};
struct XmlTarget : XmlElement {
    explicit XmlTarget(const SDMTarget* target);
};

// The port's names alone, as those elements and lists of ports hold them.
void xml_port_line(const char* indent, const SDMDevice& port, bool block_form = false);
