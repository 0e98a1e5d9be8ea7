// A port's NVRAM and the data of its board, for what no command does.
#ifndef HBACLI_NVRAM_H
#define HBACLI_NVRAM_H

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Set it on an Intel host with Mac OS X: its boot settings lie where those of EFI hosts do.
extern int g_MacOSXi386;

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
