// The full report of an FCoE bridge engine, which `-z` leaves out. 0, or 8 without an engine.
#ifndef HBACLI_SURVEY_H
#define HBACLI_SURVEY_H
#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

int AllInfoForThisFCoEDevice(SDMDevice* engine);
int XML_EmitAllInfoForThisFCoEDevice(SDMDevice* engine);  // an element, for a document of the caller's

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
