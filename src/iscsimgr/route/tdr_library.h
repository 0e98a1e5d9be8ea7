// Loading the low-level driver library. It is loaded at the first open, and only when the host asks for it.
#pragma once
#include <string_view>

#include "iscsimgr/ground/status.h"
#include "iscsimgr/library.h"
#include "iscsimgr/route/tdr_entries.h"

namespace iscsi::tdr {

void set_install_directory(std::string_view directory);

Status initialise(TdrInitRecord& record);
Status clean_up(void* argument);  // and unloads it
Status read_features(TdrFeatures& features);

void* entry_point(Number entry);  // null when the library is not loaded or lacks it

// Whether the library has said, when it was initialised, that the driver cannot do this.
bool is_masked(Group group);
u32 supported_groups();

}  // namespace iscsi::tdr
