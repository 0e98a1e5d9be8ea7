// Online help: the usage listing of everything that the installation's gates open, and a page for each
// command.
#pragma once
#include "cli/pages.h"

void ProcessHelpArg(Page of_command);  // that page, unless a switch of the line has one that comes first
