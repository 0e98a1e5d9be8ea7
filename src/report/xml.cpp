/*
 * Writes XML line by line and keeps track of the documents that are open. `xml_line` formats and
 * escapes a line and holds it to a length; the element classes print an opening tag when they are
 * built and the closing one when they are destroyed, so scopes in the code are the nesting of the
 * output. Documents nest on the stack `documents`: the outermost writes head and root, and an
 * inner one hands its status outward or writes it in place. Objects must therefore be destroyed in
 * the reverse order of their creation, as local variables are.
 */
#include "report/xml.h"

#include <algorithm>
#include <cstdarg>
#include <exception>
#include <optional>
#include <tuple>
#include <vector>

#include "base/maker.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/per_command.h"
#include "core/runtime/writing.h"
#include "report/version.h"
#include "report/xml_fragment.h"

namespace {

constexpr std::size_t kLongestLine = 255;

// Takes at least `surplus` characters from the end of an escaped value; an escape goes as a whole.
void shorten(std::string& value, std::size_t surplus) {
    value.resize(value.size() - std::min(surplus, value.size()));
    std::size_t last = value.find_last_of("&;");
    if (last != std::string::npos && value[last] == '&') value.resize(last);
}

// The character that a text begins with, and its length. Users write UTF-8; what is none is Latin-1, as
// adapters and old files have it.
std::pair<u32, std::size_t> first_character(std::string_view text) {
    constexpr u32 kLeast[] = {0x80, 0x800, 0x10000}, kSurrogates = 0xD800, kPrivate = 0xE000, kNone = 0xFFFE;
    const u8 first = static_cast<u8>(text[0]);
    const std::size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    u32 code = first & (0x7Fu >> length);
    for (std::size_t i = 1; i < length; ++i) {
        const u8 next = i < text.size() ? static_cast<u8>(text[i]) : 0;
        if ((next & 0xC0) != 0x80) return {first, 1};
        code = code << 6 | (next & 0x3Fu);
    }
    // `kLeast` refuses a code spelled with more bytes than it needs, such as C0 80 for 0.
    // Surrogates and codes that end in FFFE or FFFF are refused too, and then the first byte
    // stands for itself.
    const bool is_utf8 = first >= 0xC0 && first < 0xF5 && code >= kLeast[length - 2] && code < 0x110000 &&
                         (code < kSurrogates || code >= kPrivate) && (code & kNone) != kNone;
    return is_utf8 ? std::pair(code, length) : std::pair(u32{first}, std::size_t{1});
}

// One conversion of a pattern with its argument; `%.*s` takes two.
std::string converted(const char* conversion, char type, va_list& arguments) {
    bool measured = std::string_view(conversion).find('*') != std::string_view::npos;
    bool is_long = std::string_view(conversion).find_first_of("ljtz") != std::string_view::npos;
    // As in printf, the measure stands before the value and has to be taken first.
    int width = measured ? va_arg(arguments, int) : 0;
    switch (type) {
        case '%':
            return "%";
        case 'f':
        case 'g':
            return base::format(conversion, va_arg(arguments, double));
        case 's': {
            const char* text = va_arg(arguments, const char*);
            // Escaping follows formatting, so a precision counts the characters of the original
            // text and cannot split an escape.
            return xml_escaped(measured ? base::format(conversion, width, text)
                                        : base::format(conversion, text));
        }
        default:
            return is_long ? base::format(conversion, va_arg(arguments, long))
                           : base::format(conversion, va_arg(arguments, int));
    }
}

void write_names(const SDMTarget& target) {
    xml_line("\t\t<WWNN>%s</WWNN>", base::to_text(target.node()).c_str());
    xml_line("\t\t<WWPN>%s</WWPN>", base::to_text(target.port()).c_str());
}

// "\t</Port>" for "\t<Port Number=\"1\">", "</Port>" for "Port".
std::string closing_of(std::string_view tag) {
    const std::size_t name = tag.find('<') + 1;  // 0 when there is none
    const std::string blanks(tag.substr(0, name ? name - 1 : 0));
    // Without a blank or '>' the search finds nothing, and the rest of the tag is the name.
    return blanks + "</" + std::string(tag.substr(name, tag.find_first_of(" >", name) - name)) + ">";
}

void write(const XmlStatus& block) {
    xml_line("    <Status> %d </Status>", block.status);
    if (block.message) xml_line("    <ErrorMsg> %s </ErrorMsg>", block.message->c_str());
    if (block.reboot) xml_line("    <Reboot> %d </Reboot>", *block.reboot);
}

// A failure is not forgotten for a later success, nor a restart that is needed.
void gather(XmlStatus& whole, const XmlStatus& next) {
    // Worked out before `whole` may be overwritten, as the newer block need not mention a restart.
    const bool restart = whole.reboot == true || next.reboot == true;
    // After a failure "A", a success changes nothing and a failure "B" takes its place. Between
    // two successes, one with a message is not replaced by one without.
    if (next.status != 0 || (whole.status == 0 && (next.message || !whole.message))) whole = next;
    if (restart) whole.reboot = true;
}

// Documents that were begun and not ended, the real one first.
struct OpenDocument {
    // When set, documents inside this one write their own status blocks instead of passing them
    // outward.
    bool sections_have_status = false;
    XmlStatus gathered = {};
};
PerCommand<std::vector<OpenDocument>> documents;
PerCommand<bool> begun, tells_refusal;

}  // namespace

std::string xml_escaped(std::string_view value) {
    std::string result;
    for (std::size_t length = 1; !value.empty(); value.remove_prefix(length)) {
        const char letter = value[0];
        length = 1;
        switch (letter) {
            case '&':
                result += "&amp;";
                break;
            case '<':
                result += "&lt;";
                break;
            case '>':
                result += "&gt;";
                break;
            case '"':
                result += "&quot;";
                break;
            default:
                if (static_cast<u8>(letter) >= 0x80) {
                    u32 code;
                    // A numeric reference keeps the output in ASCII, which fits the encoding named
                    // in the document's head. `length` then skips the bytes that were used.
                    std::tie(code, length) = first_character(value);
                    result += base::format("&#%u;", code);
                } else if (letter >= ' ' || letter == '\t' || letter == '\n') {
                    result += letter;  // texts of adapters may hold others, for which XML has no spelling
                }
        }
    }
    return result;
}

void xml_line(const char* pattern, ...) {
    struct Piece {
        std::string text;
        bool is_value;
    };
    // The line is kept in pieces so that shortening can touch the values of `%s` and leave markup
    // and numbers whole.
    std::vector<Piece> pieces;
    std::size_t length = 0;

    va_list arguments;
    va_start(arguments, pattern);
    for (std::string_view rest = pattern; !rest.empty();) {
        // A percent sign meant as text must be doubled, and a conversion must have its letter, or
        // `part` would be empty below.
        bool is_conversion = rest[0] == '%';
        // A conversion ends with the first letter that is no flag, width, precision or length.
        std::size_t end =
            is_conversion ? rest.find_first_not_of("0123456789.*+-# hljtz", 1) + 1 : rest.find('%');
        std::string part(rest.substr(0, end));
        rest.remove_prefix(part.size());
        bool is_value = is_conversion && part.back() == 's';
        if (is_conversion) part = converted(part.c_str(), part.back(), arguments);
        length += part.size();
        pieces.push_back({std::move(part), is_value});
    }
    va_end(arguments);

    // With values of 200 and 60 characters and 40 others, the length is 300: the longer value
    // loses 45 and the line has 255. A value too short for the whole surplus becomes empty, and
    // the next longest follows.
    while (length > kLongestLine) {
        auto longest = std::max_element(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) {
            return a.is_value * a.text.size() < b.is_value * b.text.size();
        });
        // With no value left to cut, the line stays too long rather than lose markup.
        if (!longest->is_value || longest->text.empty()) break;
        length -= longest->text.size();
        shorten(longest->text, length + longest->text.size() - kLongestLine);
        length += longest->text.size();
    }

    std::string line;
    for (const Piece& piece : pieces) line += piece.text;
    dkmoPrint(line);
}

// The entry makes documents inside it inner ones, so they write no head or root, and each gives
// its status in place.
XmlFragment::XmlFragment() { documents->emplace_back().sections_have_status = true; }
XmlFragment::~XmlFragment() { documents->pop_back(); }

XmlFrame::XmlFrame() : open_(command.xml()) {
    if (!open_) return;
    documents->emplace_back();
    // An inner document shares the head of the outermost one.
    if (documents->size() > 1) return;
    *begun = true;
    xml_line("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>");
    xml_line("<Corvane>");
    xml_line("    <AppName>%s</AppName>", APP_NAME);
    // The first schema always had the closing tag on a line of its own.
    xml_line("    <AppVersion>%s%s</AppVersion>", version_text().c_str(), command.bXmlOutPut2 ? "" : "\n");
    if (command.bXmlOutPut2) xml_line("    <AppXmlVersion>%s</AppXmlVersion>", XML_SCHEMA_VERSION);
}

XmlFrame::~XmlFrame() {
    if (!open_) return;
    documents->pop_back();
    if (documents->empty()) xml_line("</Corvane>");
}

// The number of exceptions in flight is kept because a document may be created while one is
// already unwinding; only an increase means that this document was left by an exception.
XmlDocument::XmlDocument(Sections sections) : exceptions_(std::uncaught_exceptions()) {
    if (open_) documents->back().sections_have_status = sections == kEachWithItsStatus;
}

XmlDocument::~XmlDocument() {
    if (!open_) return;
    XmlStatus& whole = documents->back().gathered;
    const bool has_failed = std::uncaught_exceptions() > exceptions_;
    // On a normal end this adds a plain success, which leaves a gathered failure as it is. The
    // block is written while the entry is still on the stack, before `~XmlFrame` removes it and
    // closes the root.
    gather(whole, {has_failed, has_failed ? why_not_written() : std::nullopt});
    *tells_refusal |= has_failed && why_not_written();
    // The entry below the top is the enclosing document.
    OpenDocument* around = documents->size() > 1 ? &documents->rbegin()[1] : nullptr;
    if (around && !around->sections_have_status)
        gather(around->gathered, whole);
    else
        write(whole);
}

bool xml_has_begun() { return *begun; }
bool xml_tells_refusal() { return *tells_refusal; }

void xml_status(const XmlStatus& status) {
    // Inside an open document this is an inner one whose status passes outward; with none open it
    // becomes a whole document. Its destructor does the writing.
    const XmlDocument document;
    if (command.xml()) documents->back().gathered = status;
}

// What is gathered stays untouched, so this does not change the status that an enclosing document
// ends with.
void xml_status_in_place(const XmlStatus& status) {
    if (command.xml()) write(status);
}

XmlElement::XmlElement(const std::string& tag)
    : XmlElement(tag.find('<') == tag.npos ? "<" + tag + ">" : tag, closing_of(tag)) {}

// The opening tag is printed as it is, so values in it must be escaped beforehand. An empty
// `closing_` marks an element that was not opened.
XmlElement::XmlElement(const std::string& opening, std::string closing) {
    if (!command.xml()) return;
    closing_ = std::move(closing);
    dkmoPrint(opening);
}

XmlElement::~XmlElement() {
    if (!closing_.empty()) dkmoPrint(closing_);
}

XmlPort::XmlPort(const SDMDevice* port, Form form)
    : XmlElement(form == kBlock ? "     <HBA> " : "\t<HBA>", form == kBlock ? "     </HBA> " : "\t</HBA>") {
    // The base class has printed the opening tag by now. A null port leaves the element without
    // this line.
    if (command.xml() && port) xml_port_line(form == kBlock ? "        " : "\t", *port, form == kBlock);
}

XmlTarget::XmlTarget(const SDMTarget* target) : XmlElement("\t<Target>", "\t</Target>") {
    if (command.xml() && target) write_names(*target);
}

// Prints without asking `command.xml()`, so callers test it first.
void xml_port_line(const char* indent, const SDMDevice& port, bool block_form) {
    std::string node = base::to_text(port.node()), name = base::to_text(port.port());
    if (!command.bXmlOutPut2) {
        xml_line("%s<HBA Port=\"%d\" WWNN=\"%s\"%sWWPN=\"%s\" />", indent, port.DeviceNumber, node.c_str(),
                 block_form ? "         " : " ", name.c_str());
        return;
    }
    // Outside the block form, a virtual port too is shown as HBAPort with its port index.
    bool is_virtual = block_form && isVirtualPortHBA(port);
    xml_line("%s<HBA Instance=\"%d\" HBAModel=\"%s\" %s=\"%d\" WWNN=\"%s\" WWPN=\"%s\" />", indent,
             port.DeviceNumber, model_text(port).c_str(), is_virtual ? "VirtualPort" : "HBAPort",
             is_virtual ? GetVirtualPortID(port) : GetPortIndex(&port), node.c_str(), name.c_str());
}
