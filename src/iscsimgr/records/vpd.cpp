/*
 * Reads the product data of an adapter: lists the fields with their descriptions, finds the
 * version of the flash package and checks the checksum. Fields are found in two ways, by a walk
 * that follows their lengths and by GetVpdFieldFromBuf, which scans the bytes for a keyword and so
 * does not depend on intact lengths before it. list_vpd takes the walk's fields first and lets the
 * search add the keywords that are still missing. Both ways need an end tag somewhere in the data;
 * without one only the identifier can be listed.
 */
#include "iscsimgr/records/vpd.h"

#include "base/vpd.h"
#include "iscsimgr/ground/record.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
// Searched for, in this order, when the walk has not met them.
constexpr std::string_view kKnownKeywords[] = {"PN", "EC", "MN", "RM", "V2", "V0", "CC", "SN", "V1",
                                               "V3", "V4", "V5", "V9", "YA", "RW", "FN", "FC"};
// Any of these may hold the package version as "FFV02.14.07". VW is not among them.
constexpr std::string_view kVendorKeywords[] = {"VV", "VA", "VB", "VC", "VD", "VE", "VF", "VG", "VH",
                                                "VI", "VJ", "VK", "VL", "VM", "VN", "VO", "VP", "VQ",
                                                "VR", "VS", "VT", "VU", "VX", "VY", "VZ"};
constexpr std::string_view kVersionMark = "FFV";
// Taken from the array in the API's structure, so the limit follows if its size changes.
constexpr std::size_t kListRoom = std::extent_v<decltype(_cvfu_vpd_info::Entries)>;

// Holds copies, so it does not depend on the buffer it was read from. The identifier has no
// keyword and goes under the tag "00".
struct Item {
    std::string tag, text;
};

// The place of the last byte that looks like one.
std::optional<std::size_t> VerifyVpdEndTag(base::Bytes vpd) {
    std::optional<std::size_t> end;
    for (std::size_t at = 0; at < vpd.size(); ++at) {
        // A byte of this value inside a text counts as well. The callers here only ask whether
        // there is one at all.
        if (vpd[at] != base::kVpdEnd) continue;
        end = at;
        TRACE(kData, "**VerifyVpdEndTag:End Tag Found Location:%zu::%zu\n", at, vpd.size());
    }
    return end;
}

// "FFV02.14.07" gives "021407"; a text that ends early gives less.
std::string version_digits(std::string text) {
    // Fills a short text with NULs, since substr throws for a start behind the end. The c_str()
    // then cuts the result at the first NUL: "FFV02.1" gives "021".
    text.resize(11);
    return (text.substr(3, 2) + text.substr(6, 2) + text.substr(9, 2)).c_str();
}

// "0214" gives "02.14.00".
std::string dotted(std::string digits) {
    // Both fills and cuts: an empty text gives "00.00.00", and digits after the sixth are dropped.
    digits.resize(6, '0');
    return digits.substr(0, 2) + "." + digits.substr(2, 2) + "." + digits.substr(4, 2);
}

std::optional<std::string> cvutil_GetVPDEmbeddedFlashPackageVersion(base::Bytes vpd) {
    // The order of the keywords decides, not the place in the data: with a version in both VA and
    // VB, the one in VA is returned. A value without the mark is passed over.
    for (std::string_view keyword : kVendorKeywords)
        if (auto value = GetVpdFieldFromBuf(vpd, keyword); value && value->starts_with(kVersionMark)) {
            TRACE(kDetails, "Found Embedded Flash Package Version: %.2s=%s\n", keyword.data(),
                  value->c_str());
            return version_digits(*value);
        }
    TRACE(kDetails, "Did NOT Find Embedded Flash Package Version\n");
    return std::nullopt;
}

// The identifier and the fields behind it, as far as their lengths lead.
std::vector<Item> walk(const RawVpd& vpd, u32 identifier_length, bool has_end) {
    // The text starts at 3, behind the tag and its two bytes of length, and is cut to 255 bytes.
    // It is taken even when the end tag is missing.
    std::vector<Item> items = {{"00", base::text_at(vpd, 3, std::min(identifier_length, 255u))}};
    if (!has_end) return items;
    for (const base::VpdItem& item : base::read_only_section(vpd).items)
        items.push_back({std::string(item.name), base::text_at(item.data, 0, item.data.size())});
    // Only ever shortens the list; a plain resize to the list's room would add empty items to a
    // short one.
    items.resize(std::min(items.size(), kListRoom));
    return items;
}

bool cvutil_IsVPDTagAlreadyDiscovered(const std::vector<Item>& items, std::string_view tag) {
    return std::ranges::count(items, tag, &Item::tag) > 0;
}

void cvutil_ManualVpdSearchIfNeeded(std::vector<Item>& items, base::Bytes vpd, std::string_view keyword) {
    // A tag that is already listed keeps its first value, so what the walk found wins over the
    // search. Once the list is full, the remaining keywords are dropped, which makes their order
    // matter.
    if (items.size() >= kListRoom || cvutil_IsVPDTagAlreadyDiscovered(items, keyword)) return;
    const auto value = GetVpdFieldFromBuf(vpd, keyword);
    if (!value) return;
    items.push_back({std::string(keyword), *value});
    TRACE(kDetails, "** Added Entry: Tag=%s; Field=%s\n", items.back().tag.c_str(), value->c_str());
}
}  // namespace

std::optional<std::string> GetVpdFieldFromBuf(base::Bytes vpd, std::string_view keyword) {
    constexpr u8 kLongestValue = 31;
    TRACE(kData, "GetVpdFieldFromBuf: Enter opcode=%.2s\n", keyword.data());
    if (const bool has_start = base::has_vpd_tag(vpd, base::kVpdIdentifier);
        !has_start || !VerifyVpdEndTag(vpd)) {
        TRACE(kWarnings, has_start ? "GetVpdFieldFromBuf: No end tag found\n"
                                   : "GetVpdFieldFromBuf: No start tag found\n");
        return std::nullopt;
    }

    std::optional<std::string> value;
    // A match needs room for two bytes of keyword and one of length. The next search starts one
    // byte further on, so matches inside other data are tried, too.
    for (auto at = base::find(vpd, keyword); at && *at + 3 <= vpd.size();
         at = base::find(vpd, keyword, *at + 1)) {
        const u8 length = vpd[*at + 2];
        // Sorts out most chance matches in running text: in "SNAP" the byte behind "SN" is 'A',
        // which is 65 and too long for a length.
        if (length > kLongestValue || !base::holds(vpd, *at + 3, length)) {
            TRACE(kDetails, "** GetVpdFieldFromBuf Matched Tag, but length too long- Tag:%.2s, Length:0x%x\n",
                  keyword.data(), length);
            continue;
        }
        // A later match replaces an earlier one, so the last that fits is returned.
        value = base::text_at(vpd, *at + 3, length);
        TRACE(kDetails, "** GetVpdFieldFromBuf- TagField:%.2s, Value:%s\n", keyword.data(), value->c_str());
    }
    if (value)
        TRACE(kData, "GetVpdFieldFromBuf: Exit, status=%d\n", ISCSI_OK);
    else
        TRACE(kData, "GetVpdFieldFromBuf: Unable to Find VPD data! Field:%.2s\n", keyword.data());
    return value;
}

Status list_vpd(const RawVpd& vpd, _cvfu_vpd_info& list) {
    constexpr u32 kLongestIdentifier = 1014;
    // Done before the first check, so a failure hands back an empty list.
    list = {};
    const u32 identifier_length = base::load_le16(vpd, 1);
    if (identifier_length > kLongestIdentifier)
        return FAIL(ISCSI_FAILED, kErrors,
                    "SDGetVPDInfoV2() - Error NON-VALID VPD Data: fieldLen=0x%x, rc=0x%x\n",
                    identifier_length, ISCSI_FAILED);

    const auto end_tag = VerifyVpdEndTag(vpd);
    // Kept whole beside the shortened copy, so that the version is still found in a field that had
    // to make room.
    const std::vector<Item> walked = walk(vpd, identifier_length, end_tag.has_value());
    std::vector<Item> items = walked;
    items.resize(std::min(items.size(), kListRoom - 1));  // one place is kept for what the search finds
    for (std::string_view keyword : kKnownKeywords) cvutil_ManualVpdSearchIfNeeded(items, vpd, keyword);
    for (std::string_view keyword : kVendorKeywords) cvutil_ManualVpdSearchIfNeeded(items, vpd, keyword);

    // Looks only at the walked fields, but at every tag that starts with V, which is wider than
    // kVendorKeywords.
    const auto version = std::ranges::find_if(walked, [](const Item& item) {
        return item.tag.starts_with('V') && item.text.starts_with(kVersionMark);
    });
    // Data without an RM field get one made from the version: "FFV02.14.07" is listed as RM with
    // "021407".
    if (version != walked.end() && items.size() < kListRoom && !cvutil_IsVPDTagAlreadyDiscovered(items, "RM"))
        items.push_back({"RM", version_digits(version->text)});

    // The steps above never let the items exceed kListRoom, which keeps this index inside Entries.
    for (const Item& item : items) {
        _cvfu_vpd_entry& entry = list.Entries[list.NumEntries++];
        base::set_field(entry.Tag, item.tag);
        give_text(reinterpret_cast<char*>(entry.FieldData), sizeof entry.FieldData, item.text);
        base::set_field(entry.Description, describe_keyword(item.tag));
        TRACE(kDetails, "Tag:%.2s Data:%s \n", entry.Tag, item.text.c_str());
    }
    trace::dump(kData, vpd);
    return end_tag ? ISCSI_OK : ISCSI_VPD_CORRUPT;
}

std::string flash_package_version(const RawVpd& vpd) {
    // RM and V9 are taken as bare digits, "021406" for "02.14.06", while the vendor fields carry
    // the mark and the dots. An RM that is there but empty still ends the search and gives
    // "00.00.00".
    auto found = GetVpdFieldFromBuf(vpd, "RM");
    if (!found) found = GetVpdFieldFromBuf(vpd, "V9");
    if (!found) found = cvutil_GetVPDEmbeddedFlashPackageVersion(vpd);
    return dotted(found.value_or(""));
}

std::optional<std::string> cvutil_UpdateVPDEmbeddedFlashPackageVersion(base::Bytes vpd, std::string digits) {
    if (!cvutil_GetVPDEmbeddedFlashPackageVersion(vpd)) return std::nullopt;  // traces keyword and old value
    // dotted always gives 8 characters, so with the mark the field has 11, just what
    // version_digits reads back.
    const std::string field = std::string(kVersionMark) + dotted(std::move(digits));
    TRACE(kDetails, "New Embedded Flash Package Version: %s\n", field.c_str());
    return field;
}

const char* describe_keyword(std::string_view keyword) {
    // The copy gives the C function a terminator, which a view need not have.
    return cvfuGetVPDFieldDescripton(std::string(keyword.substr(0, 2)).c_str());
}

Status VerifyVpdChecksum(base::Bytes vpd) {
    if (!VerifyVpdEndTag(vpd))
        return FAIL(ISCSI_VPD_CORRUPT, kWarnings, "verifyVpdChecksum: No end tag found\n");
    // No sum at all means that the checksum field is missing, and the data count as corrupt. A sum
    // that is there must come to 0; any other value is reported as a bad checksum.
    const auto sum = base::vpd_sum(vpd);
    if (!sum) return FAIL(ISCSI_VPD_CORRUPT, kWarnings, "verifyVpdChecksum: no checksum tag found\n");
    if (*sum != 0)
        return FAIL(ISCSI_VPD_BAD_CHECKSUM, kWarnings,
                    "verifyVpdChecksum: checksum verification failed, chk_sum=0x%x \n", *sum);
    return ISCSI_OK;
}

}  // namespace iscsi
