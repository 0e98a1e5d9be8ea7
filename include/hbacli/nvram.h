// A port's NVRAM and the data of its board, for what no command does.
#ifndef HBACLI_NVRAM_H
#define HBACLI_NVRAM_H
#include <stdio.h>

#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Set it on an Intel host with Mac OS X: its boot settings lie where those of EFI hosts do.
extern int g_MacOSXi386;

// Restores the defaults of a physical port from the installation's definition file, whose name `path`
// receives. A command's status.
int LoadNVRAMDefaultToSpecificHBA(SDMDevice* port, char* path, int size);

// The page of -dm, general or with details, for the 512 bytes of a transceiver that a file holds.
int DisplayOpticalTransDiagCurrentHBA(SDMDevice* port, const char* file, int details);

// Turns a PHY's firmware from Intel HEX into records of 68 bytes, and shows them. Lines that cannot be read
// or placed are left out; checksums are not looked at. 0, 1, 2, or 72 when the records cannot be written.
int parsefile(FILE* records, FILE* hex);

// Writes the bytes to a file as they are, and reads them back into the buffer. 0, or 1.
int NVRAMFileCheck(unsigned char* buffer, int size, const char* file);

// A definition file whose bounds count bytes, and a file of values, read side by side: each call takes the
// next line with data, and counts the lines in `line`. 1, or 0 at the end and after a message about a wrong
// line.
//
// The first copies comments to `out`; `prefix` (128 bytes) receives the line up to its value, `mask` as many
// bytes of ones as the field has. Of a text, the second takes four characters, the first as the low byte.
int BuildPreFixStringFromDefFile(FILE* definition, FILE* out, char* prefix, unsigned* mask, int* line);
int BuildSuffixStringFromDefFile(FILE* values, unsigned* value, int* line);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
