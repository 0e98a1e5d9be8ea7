// The settings under which others sell the adapters. A template describes a whole image, but only a few of
// its parameters are taken.
#pragma once
#include <string_view>

#include "core/board/device.h"

// An OEM type is the place of its name. The last one has no word on the command line.
constexpr const char* kOemNames[] = {"ESMO", "KESH", "OXA", "CRVN", "RAVON", "KSQ", "NALDERS"};
constexpr int kUnnamedOem = 6;
int FindOEMType(std::string_view name);  // kUnnamedOem for an unknown one

int LoadHBAParametersFromTemplateFile(SDMDevice& port, int oem_type);
int LoadHBAParametersFromTemplateFileAllHBAs(int oem_type);
