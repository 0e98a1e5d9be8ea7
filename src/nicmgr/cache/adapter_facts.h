// Parts of an adapter's properties, as the refresh and an uncached call both fill them.
#pragma once
#include <optional>
#include <string>

#include "base/outside/sdm.h"
#include "nicmgr/adapters.h"

void take_node_facts(const DEVICENODEPROPERTY& node, CNA_ADAPTER_PROPERTIES& adapter);
void take_fcoe_versions(const DEVICENODEPROPERTY& node,
                        CNA_ADAPTER_PROPERTIES& adapter);  // and the FC library's
void take_chip_facts(const CHIPPROPERTY& chip, CNA_ADAPTER_PROPERTIES& adapter);
void take_driver_facts(const char* ifname, CNA_ADAPTER_PROPERTIES& adapter);

// Three decimal numbers in another pattern; any other text as it is.
std::string reformat_version(const std::string& text, const char* pattern = "%d.%d.%d");
std::optional<std::string> flash_version_text(const std::string& digits);  // "030106" is "3.1.06"
