// Reports of an FCoE bridge engine: the full one, which `-z` leaves out, and its panic log. 0, or 8 without
// an engine. An engine shares its instance with a port of its board: either of them names it.
#ifndef HBACLI_SURVEY_H
#define HBACLI_SURVEY_H
#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

int AllInfoForThisFCoEDevice(SDMDevice* engine);
int XML_EmitAllInfoForThisFCoEDevice(SDMDevice* engine);  // an element, for a document of the caller's
int DisplayVestraPanicLogData(SDMDevice* engine);         // under XML only the adapter's empty element
int PrintVestraPanicLogList(SDMDevice* engine);           // its type and length alone

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
