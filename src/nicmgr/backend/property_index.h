// The places of adapters and ports in agent.properties. Real ones have a place too, under which their aliases
// are kept: one that the file lacks is entered, and keeps its place for all processes.
#pragma once
#include "nicmgr/ground/handles.h"
#include "nicmgr/ground/properties.h"

CNA_STATUS getAdapterDemoIndex(Adapter& adapter, u32& index);
CNA_STATUS demoGetPortIndex(Port& port, Place& place);

inline bool is_alias(std::string_view text) { return text.size() < 32 && base::is_preference_value(text); }

// A real port without an alias has an empty one.
CNA_STATUS get_port_alias(Port& port, char* alias, u32 size);
CNA_STATUS set_port_alias(Port& port, const std::string& alias);
