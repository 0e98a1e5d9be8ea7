// An adapter's flash into a file, as `-b` can write it back.
#pragma once
#include <string>

#include "base/bytes.h"
#include "core/board/device.h"

int SaveFlashToFile(const SDMDevice& port, const std::string& path);

// 0, or kFileOpenFailed; then an older file of that name is as it was.
int DumpToFile(base::Bytes content, const std::string& path, u32 mode = 0644);
