/* Calls of the FC library that the measured commands never make, so that the program links. */
#include <stdlib.h>

#define NEVER(name) \
    void name(void) { abort(); }
NEVER(SDSwapTargetDevice)
NEVER(SDGetFwDump)
NEVER(SDSendElsEcho)
NEVER(SDReadSFPData)
NEVER(SDWriteSFPData)
NEVER(SDSetVariableValue)
NEVER(SDUpdateNVRam)
NEVER(SDGetOptionRomLayout)
NEVER(SDGetOptionRomEx)
NEVER(SDUpdateOptionRomEx)
NEVER(SDUpdateOptionRomEx2)
NEVER(SDGetSFPData)
