// The two views of a transceiver's memory, as text or as XML elements.
#pragma once
#include "base/transceiver.h"

void PrintSFP(const base::transceiver::Image& image);  // every field

// What the module is, and what it measures.
void PrintSFPDMI(const base::transceiver::Image& image, bool showMakerLine);
