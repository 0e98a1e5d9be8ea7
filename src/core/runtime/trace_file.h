// The trace file that the preferences can ask for. The engine only names it; a host program opens it.
#pragma once
#include <string>

// Names it after the preference and the time; 0, or -1 when none is wanted.
int SetAppTraceFileName();
extern std::string g_TraceFileName;
