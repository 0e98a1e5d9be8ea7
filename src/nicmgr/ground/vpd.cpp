#include "nicmgr/ground/vpd.h"

#include <bit>

#include "base/vpd.h"
#include "flash_update.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr std::size_t kLongestProperty = 31;

// Any byte of the right value counts. Null when both are there.
const char* missing_tag(base::Bytes vpd) {
    if (!base::has_vpd_tag(vpd, base::kVpdIdentifier)) return "No start tag found";
    return base::has_vpd_tag(vpd, base::kVpdEnd) ? nullptr : "No end tag found";
}
}  // namespace

CNA_STATUS cnaGetVPDInfoFromBuf(base::Bytes vpd, CNA_VPD_INFO& info) {
    if (const char* complaint = missing_tag(vpd)) {
        LOG_ERROR("cnaGetVPDInfoFromBuffer() : %s", complaint);
        return CNA_STATUS_VPD_PARSE;
    }
    LOG_DEBUG("cnaGetVPDInfoFromBuffer() : endData @ %td",
              std::ranges::find(vpd, base::kVpdEnd) - vpd.begin());
    _cvfu_vpd_info parsed{};  // the same record under the flash-update library's name
    if (cvfuGetVPDInfoFromBuf(vpd.data(), static_cast<u32>(vpd.size()), &parsed)) return CNA_STATUS_VPD_PARSE;
    info = std::bit_cast<CNA_VPD_INFO>(parsed);
    for (const CNA_VPD_ENTRY& entry : std::span(info.Entries, info.NumEntries))
        LOG_DEBUG("Tag: %.3s=Descripion: %sData: %s \n", entry.Tag, entry.Description,
                  base::field_text(entry.FieldData).c_str());
    LOG_DEBUG("cnaGetVPDInfoFromBuffer() : %u entries", info.NumEntries);
    return CNA_STATUS_OK;
}

CNA_STATUS cnaGetVpdFieldFromBuf(base::Bytes vpd, const char* keyword, std::string& text) {
    if (const char* complaint = missing_tag(vpd)) {
        LOG_ERROR("cnaGetVpdFieldFromBuf(%s) : %s", keyword, complaint);
        return CNA_STATUS_VPD_PARSE;
    }
    const auto found = base::search_vpd_text(vpd, keyword);
    if (!found) return CNA_STATUS_NOT_FOUND;
    text = *found;
    LOG_DEBUG("cnaGetVpdFieldFromBuf(%s) : found [%s]", keyword, text.c_str());
    return CNA_STATUS_OK;
}

std::optional<std::string> vpd_text(const CNA_VPD_INFO& info, std::initializer_list<std::string_view> tags) {
    std::optional<std::string> text;
    for (const CNA_VPD_ENTRY& entry : std::span(info.Entries, info.NumEntries))
        if (std::ranges::find(tags, entry.Tag) != tags.end())
            text = base::field_text(entry.FieldData).substr(0, kLongestProperty);
    return text;
}

std::optional<std::string> checked_fru(std::string_view text) {
    std::string fru;
    for (unsigned char c : text.substr(0, kLongestProperty)) {
        if (c >= 0x80) break;
        if (c < ' ' || c == 0x7F) return std::nullopt;
        fru += static_cast<char>(c);
    }
    return fru;
}

CNA_BOOLEAN cnaIsBlankVpdBuf(const CNA_UINT8* buffer, CNA_UINT32 length) {
    return buffer && base::IsBlankVpd({buffer, length});
}
