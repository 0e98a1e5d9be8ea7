// What the user sees as text: the console, the file named by -o, or the system log's style.
#pragma once
#include <cstdio>
#include <string>

// A line; then text that later output completes on the same line.
void dkmoPrint(const std::string& text);
void dkmoDiagnosticsPrint(const std::string& text);

// A file that is opened while standard output is closed would get its number, and all that is printed. So
// closed standard files get a stand-in, which can still not be used.
void hold_standard_files();

// False when nobody will see what was printed: its reader has gone, or the disk is full.
bool flush_console();
bool has_reader(std::FILE* output);  // true of all but a pipe or terminal whose other end is closed

// Messages with the name of their level in front; no line end is added. VtcxPrint() shows no level but errors
// while XML is written, VTCXMenuLogMessage() ignores the silent switch and the output file.
void VtcxPrint(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
void VTCXMenuLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
// A line with a time stamp; levels above 2 are not shown.
void debugPrint(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));

// The output file, which takes the place of the console while it is open.
std::size_t SetLogFileName(const std::string& name);  // the length of the stored name
const std::string& GetLogFileName();
int VTCXInitializeLogFile(const char* mode);  // opens it with a mode of fopen(); 0, or 1 when that fails
int VTCXUnInitializeLogFile();                // closes it; 0, or 72 when it lacks some of the output
