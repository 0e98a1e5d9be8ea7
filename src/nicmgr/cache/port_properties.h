// All that a port tells, in one record.
#pragma once
#include <vector>

#include "nicmgr/ground/handles.h"
#include "nicmgr/ports.h"

// With the mutex between processes held. Members that the back end lacks stay as they were. A failed read is
// logged, its setting is added to `unread`, and the next one follows; the result is that of the last.
CNA_STATUS read_port_properties(Port& port, CNA_PORT_PROPERTIES& properties, bool force_non_cache,
                                std::vector<std::string_view>* unread = nullptr);
