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

// Restores the defaults from the installation's definition file, whose name `path` receives. A command's
// status.
int LoadNVRAMDefaultToSpecificHBA(SDMDevice* port, char* path, int size);

// The page of -dm, general or with details, for the 512 bytes of a transceiver that a file holds.
int DisplayOpticalTransDiagCurrentHBA(SDMDevice* port, const char* file, int details);

// Turns a PHY's firmware from Intel HEX into records of 68 bytes, and shows them. Lines that cannot be read
// or placed are left out; checksums are not looked at. 0, 1, 2, or 72 when the records cannot be written.
int parsefile(FILE* records, FILE* hex);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
