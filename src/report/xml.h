// The frame of XML documents, in both schemas. A command's own handler writes one whole document: header,
// adapter elements, one status block, footer. Whoever opens an element closes it on every path.
#pragma once
#include <string>

#include "core/device.h"

// A line of the document. Values are put in with xml_value(), which escapes them; a line that grows beyond
// 255 characters loses the end of its value, never its tags.
std::string xml_value(std::string_view value);

void XML_EmitMainHeader();
void XML_EmitMainFooter();
void XML_EmitStatusMessage(int status, const char* message, int reboot, bool withHeader, bool withFooter);
void XML_EmitHBAHeader(const SDMDevice* port);
void XML_EmitHBAFooter();
