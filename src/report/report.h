// How a result reaches the user: a line of text or, with -x and -x2, an XML document.
#pragma once
#include <string>

// The outcome of a command in one message: a line, or a whole XML document with status 0 (success, which
// needs no words there) or 1. Returns the status, so that a handler can end with `return report(8, "Unable to
// locate the specified HBA!");`.
int report(int status, const std::string& text, bool reboot = false);
