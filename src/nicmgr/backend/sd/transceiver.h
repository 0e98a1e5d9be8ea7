// The transceiver of a Kallor port.
#pragma once
#include "base/transceiver.h"
#include "nicmgr/diagnostics.h"
#include "nicmgr/ground/handles.h"

CNA_STATUS sdGetTransceiverDMIData(Port& port, base::transceiver::Image& pages);  // no other port has one

CNA_DMI_MEDIA media_of(const base::transceiver::Image& pages);
CNA_DMI_ENVIRONMENT sensors_of(const base::transceiver::Image& pages);  // empty when it measures nothing
