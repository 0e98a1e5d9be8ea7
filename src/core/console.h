// What the user sees as text: the console, the file named by -o, or the system log's style.
#pragma once
#include <string>

void dkmoPrint(const std::string& text);  // a line
void dkmoDiagnosticsPrint(
    const std::string& text);  // progress text that later output completes on the same line
