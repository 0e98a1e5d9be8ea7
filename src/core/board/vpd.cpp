/*
 * Reads a port's VPD image, takes single keywords out of it as text and checks its tags and
 * checksum. A keyword lookup reads the whole image anew, wants a start tag and an end tag, and
 * only then searches for the item. getVpdTagField decides by the item's name how much of its text
 * is given out.
 */
#include "core/board/vpd.h"

#include <algorithm>

#include "base/cli_status.h"
#include "base/text.h"
#include "base/vpd.h"
#include "core/board/board.h"
#include "core/runtime/log.h"

namespace {
// Keywords whose text is shown without the blanks around it.
constexpr std::string_view kTrimmed[] = {"V1", "V2", "V3", "V4", "V5", "V9", "VV", "RM", "YA", "FC", "FN"};
constexpr std::string_view kAsTheyAre[] = {"PN", "EC", "SN", "V0", "MN"};

template <typename List>
bool has(const List& list, std::string_view name) {
    return std::find(std::begin(list), std::end(list), name) != std::end(list);
}
}  // namespace

std::string getVpdTagField(const base::VpdItem& item) {
    std::string text = base::text_at(item.data, 0, item.data.size());
    if (has(kTrimmed, item.name)) return std::string(base::trim(text));
    if (item.name.empty() || has(kAsTheyAre, item.name)) return text;
    // These two give at most their first two characters. Keywords in neither list give an empty
    // string.
    return item.name == "RV" || item.name == "RW" ? text.substr(0, 2) : "";
}

u32 read_vpd(const SDMDevice& port, std::vector<u8>& image) {
    // The buffer has at least 512 bytes, even for a chip whose vpd_size is smaller or 0.
    image.assign(std::max<u16>(chip_of(port).vpd_size, 512), 0);
    u32 size = static_cast<u32>(image.size());
    return SDGetVpd(port.DeviceHandle, 0, image.data(), &size);
}

int retrieveSpecificVpdField(const SDMDevice& port, std::string_view keyword, std::string& text) {
    std::vector<u8> image;
    if (u32 status = read_vpd(port, image); status != SDM_OK) {
        VTCXLogMessage(kDebug, "Unable to read VPD of this HBA (Instance %u). Error=(x%x) (%s)!",
                       port.DeviceNumber, status, SDGetErrorString(status));
        // A failed read and a missing keyword give the same code; only the log tells them apart.
        return kVpdKeywordNotFound;
    }
    if (int status = verifyVpdStartTag(image)) return status;
    if (int status = verifyVpdEndTag(image)) return status;
    const auto item = base::find_vpd_item(image, keyword);
    if (!item) return kVpdKeywordNotFound;
    text = getVpdTagField(*item);
    return 0;
}

int verifyVpdStartTag(base::Bytes image) { return base::has_vpd_tag(image, base::kVpdIdentifier) ? 0 : 1; }
int verifyVpdEndTag(base::Bytes image) { return base::has_vpd_tag(image, base::kVpdEnd) ? 0 : 2; }

int verifyVpdChecksum(base::Bytes image) {
    if (verifyVpdEndTag(image) != 0) return kVpdCorrupted;
    // The sum must come out as 0. An empty result means that there is no checksum to test, which
    // counts as corrupted.
    if (auto sum = base::vpd_sum(image)) return *sum == 0 ? 0 : kVpdChecksumIncorrect;
    VTCXLogMessage(kDebug, "verifyVpdChecksum: no checksum tag found");
    return kVpdCorrupted;
}
