// Which engine is running, and what its exit codes mean.
#pragma once
#include <string>

std::string version_text();  // "v2.0.0 Build 1 ", the blank included
extern const char kBuildDate[];

void DisplayVersion();        // the banner
void XML_EmitAppBuildInfo();  // the same as an element

// The installation's list of exit codes, as text or XML. 0, or 1 when its file cannot be opened.
int DisplayAppExitCodes();
