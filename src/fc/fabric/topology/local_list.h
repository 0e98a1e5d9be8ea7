// The elements that a host program knows already (hbacli/fabric.h).
#pragma once
#include <list>

#include "base/types.h"
#include "hbacli/fabric.h"

extern std::list<InterConnectLocalEntry> g_interConnectElementList;
bool is_same(const u8 (&name)[8], const u8* other);
