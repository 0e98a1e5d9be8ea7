// Online help: the usage listing of everything that the installation's gates open, and a page for each
// command.
#pragma once
#include <string>

void ProcessHelpArg();  // the page of the command, or the listing
void DisplayUsage();

void print_page(const std::string& text);  // behind the version banner
