// Requests to the fabric.
#ifndef HBACLI_FABRIC_H
#define HBACLI_FABRIC_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The version of the HBA API whose pass-through carries them: 2, or 1. With any other none is sent. */
extern uint32_t gHbaApiVersion;

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
