// agent.properties: lines of a key, "=" and a value. The one in /etc holds aliases and default settings for
// all processes; one in the working directory can switch demo mode on, and then describes the adapters.
#pragma once
#include <functional>

#include "base/preferences.h"
#include "nicmgr/types.h"

// A key may stand anywhere on a line: its value is what follows it there.
struct PropertyFile : base::Preferences {
    PropertyFile() = default;  // one that did not open
    explicit PropertyFile(std::string text);
};

void cnaInitDemo();  // decides gDemoEnabled

PropertyFile cnaDemoOpen();  // the one of the mode
// Always the one in /etc, to be read. A missing one is empty; CNA_STATUS_FILE_ACCESS for one that cannot be
// read.
CNA_STATUS openPropertyFile(PropertyFile& file);

// Reads the file of the mode, lets `change` work on it and writes what it has set, while other writers wait.
// The result is that of `change`; CNA_STATUS_FILE_ACCESS without a file; CNA_STATUS_NO_PROPERTY when it could
// not be written, and then it is as it was.
CNA_STATUS change_properties(const std::function<CNA_STATUS(PropertyFile&)>& change);
