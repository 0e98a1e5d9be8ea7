// What a fuzz target defines, and what it may use.
#pragma once
#include <vector>

#include "base/bytes.h"

// Feeds one input to the code. Returns 0.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size);

// Optional: good inputs to begin with, where they are made by code. Others are files in seeds/NAME/.
std::vector<std::vector<u8>> fuzz_seeds();

// Ends the run as a memory error does.
void require(bool kept, const char* promise);
