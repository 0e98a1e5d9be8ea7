// Vital product data, as either back end has read it.
#pragma once
#include <optional>
#include <string>

#include "base/bytes.h"
#include "nicmgr/adapters.h"

// Both: CNA_STATUS_VPD_PARSE without a start and an end tag.
CNA_STATUS cnaGetVPDInfoFromBuf(base::Bytes vpd, CNA_VPD_INFO& info);
// Looks for the two letters anywhere, in other keywords' texts too; CNA_STATUS_NOT_FOUND without them.
CNA_STATUS cnaGetVpdFieldFromBuf(base::Bytes vpd, const char* keyword, std::string& text);

// The text of the last entry with one of the tags, as much as a property holds.
std::optional<std::string> vpd_text(const CNA_VPD_INFO& info, std::initializer_list<std::string_view> tags);

// A FRU number ends where ASCII ends; nothing when it has a control character.
std::optional<std::string> checked_fru(std::string_view text);
