// The LUNs of a target: which there are, what they are called, and how large disks are.
#include <bitset>

#include "base/host.h"
#include "core/model/discovery.h"
#include "core/model/ready_test.h"
#include "core/runtime/log.h"

namespace {

constexpr int kTries = 3;  // of REPORT LUNS and READ CAPACITY
// Masks for the first INQUIRY byte. 0x05 is a connected device of type 5; 0x7F has a qualifier bit
// set (0x7F & 0xC0 = 0x40), so nothing is connected there.
constexpr u8 kDirectAccess = 0, kTypeBits = 0x1F, kQualifierBits = 0xC0;

void log_sense(int level, const char* pattern, const scsi::Answer& answer) {
    if (answer.check()) VTCXLogMessage(level, pattern, answer.key, answer.code, answer.qualifier);
}

// The target's list: a length in bytes, then eight bytes for each LUN.
scsi::Answer ask_for_luns(const scsi::Lun& lun, base::MutableBytes list) {
    scsi::Answer answer;
    // Busy and attention are passing states and are tried again after a second; whatever else
    // comes back ends the loop. After the third try the last answer is returned as it is, so the
    // caller still has to test it.
    for (int tries = 0; tries < kTries; ++tries) {
        answer = scsi::report_luns(lun, list);
        if (answer.status == SDM_BUSY)
            VTCXLogMessage(kDebug, "Target returns SCSI status [Device Busy]: Retrying RLC (Zzz)...");
        else if (answer.attention())
            VTCXLogMessage(kDebug, "Target returns SCSI check [Attention]: Retrying RLC (Zzz)...");
        else
            break;
        base::host::wait(std::chrono::seconds(1));
    }
    if (!answer.check() && GetCoreEnableDebugMessage())
        VTCXLogMessage(kDebug, "Target returns [Attention] 0x%x...(%s)", answer.status,
                       SDGetErrorString(answer.status));
    return answer;
}

void log_size(const SDMLun& lun) {
    u32 size = size_in_mib(lun.LunMaxLogicalBlockAddress, lun.LunBytesPerBlock);
    VTCXLogMessage(kDebug, "The LUN size is (0x%x, %d) MBs", size, size);
}

// Reads a disk's size into its record; false when the LUN must be left out. A disk that is reserved, or
// refuses to tell, is kept with an unknown size. `large` is set once the target has a disk beyond 32 bits of
// block addresses.
bool read_capacity(const scsi::Lun& at, bool& large, SDMLun& lun) {
    std::array<u8, 16> small_data;
    std::array<u8, 32> large_data;
    scsi::Answer answer;
    // Only attention uses up a try. The change to the large command goes round the loop once more
    // without counting.
    for (int tries = 0; tries < kTries;) {
        // Cleared for each attempt, so that the test for 0xFFFFFFFF below cannot see bytes of an
        // earlier answer.
        small_data = {};
        answer = large ? scsi::read_capacity_large(at, large_data) : scsi::read_capacity(at, small_data);
        if (answer.attention()) {
            VTCXLogMessage(kDebug, "Target/Lun returns SCSI check [Attention]: Retrying RC (Zzz)...");
            ++tries;
            base::host::wait(std::chrono::seconds(1));
            continue;
        }
        log_sense(kDebug, "Target/Lun returns SCSI check - sense key:  0x%x, asc:  0x%x, ascq:  0x%x",
                  answer);
        // The short command reports 0xFFFFFFFF when the last block address does not fit into 32
        // bits; with blocks of 512 bytes that is at about 2 TiB. The large command is then sent to
        // the same LUN, and because `large` belongs to the caller, the target's later disks are
        // asked with it straight away.
        if (answer.check() || large || base::load_be32(small_data, 0) != 0xFFFFFFFF) break;
        VTCXLogMessage(kDebug, "Need to issue the Read Capacity(16) command >= 2TB...\n");
        large = true;
    }

    // A wrong transfer length still counts as an answer: just the first 8 bytes are used, or the
    // first 12 of the large form.
    switch (answer.status) {
        case SDM_OK:
        case SDM_DATA_OVERRUN:
        case SDM_DATA_UNDERRUN:
            // This is the address of the last block, one less than the number of blocks.
            lun.LunMaxLogicalBlockAddress =
                large ? base::load_be64(large_data, 0) : base::load_be32(small_data, 0);
            lun.LunBytesPerBlock = large ? base::load_be32(large_data, 8) : base::load_be32(small_data, 4);
            log_size(lun);
            return true;
        case SDM_RESERVATION_CONFLICT:
            VTCXLogMessage(kDebug, "SCSI RESERVATION with Lun (%d)", at.number);
            return true;
        case SDM_CHECK_CONDITION:
            VTCXLogMessage(kDebug, "SCSI RC Check Condition with LUN (%d) allowing LUN to be created.",
                           at.number);
            return true;
        default:
            VTCXLogMessage(kDebug, "Skipping Lun (%d) - RC failed (0x%x) (%s)", at.number, answer.status,
                           SDGetErrorString(answer.status));
            return false;
    }
}

// A page of product data, by what it holds. `supported` is false when the LUN says that it has none.
bool read_page(const scsi::Lun& at, u8 page, const char* content, scsi::PageData& data, bool& supported) {
    scsi::Answer answer = scsi::inquiry_page(at, page, data);
    // Becomes false only when the LUN refuses the page. After another failure it stays true, so
    // the caller does not conclude that the page is lacking.
    supported = !answer.unsupported_page();
    if (!supported) {
        VTCXLogMessage(kDebug, "Lun (%d) does not support %s via inquiry", at.number, content);
    } else if (!answer.good()) {
        VTCXLogMessage(kDebug, "Unable to issue %s inquiry command (0x%x) (%s)", content, answer.status,
                       SDGetErrorString(answer.status));
        log_sense(kDebug, "    Device id page sense key:  0x%x, asc:  0x%x, ascq:  0x%x", answer);
    }
    // Byte 1 of a product data page repeats the page code. The test rejects a LUN that reports
    // success but sends other data.
    return answer.good() && data[1] == page;
}

// The name by which a LUN is known on every path.
void RetrieveWWULunNumberForLun(const scsi::Lun& at, SDMTarget& target, SDMLun& lun) {
    if (!(target.TargetAbilityFlags & kTargetHasLunNames)) return;
    scsi::PageData page;
    bool supported = true;
    if (read_page(at, 0x83, "WWULN", page, supported)) {
        // Only the first descriptor of the page is used. It starts at byte 4, with its length in
        // byte 7 and the name from byte 8 on: a length of 16 takes bytes 8 to 23. A longer name
        // than the record can hold is cut, and LunWWULNSize tells how much was kept.
        const u8 length = page[7];
        if (length > sizeof lun.WWULN)
            VTCXLogMessage(kDebug, "Lun (%d) WWULN may not be complete, Buffer too small need %d", at.number,
                           length);
        lun.LunWWULNSize = std::min<u8>(length, sizeof lun.WWULN);
        std::copy_n(&page[8], lun.LunWWULNSize, lun.WWULN);
    }
    if (!supported) target.TargetAbilityFlags &= ~kTargetHasLunNames;  // nor do its other LUNs have names
}

void RetrieveSerialNumberForTarget(const scsi::Lun& at, SDMTarget& target) {
    scsi::PageData page;
    bool supported = true;
    if (!read_page(at, 0x80, "Serial Number", page, supported)) return;
    // The page has a header of 4 bytes whose last one is the length of the text. The smaller of
    // length and room is taken, so nothing is read past the buffer.
    std::size_t length = page[3], room = page.size() - 4;
    if (length > page.size())
        VTCXLogMessage(kDebug, "Target SerialNumber may not be complete, Buffer too small need %d", page[3]);
    target.SerialNumber = base::text_at(page, 4, std::min(length, room));
}

// Asks one LUN about itself; nothing when it is not to be listed.
std::optional<SDMLun> discover(const SDMDevice& port, SDMTarget& target, const scsi::Lun& at,
                               const LunZero& known, bool& large) {
    SDMLun lun;
    lun.LunID = at.number;
    // LUN 0 may have passed this test when its target was found. The passive-path mark is then
    // left at its default, as no new answer exists.
    if (!known.ready) {
        ReadyAnswer answer = CheckLunReady(at);
        if (!answer.ready) {
            VTCXLogMessage(kDebug, "Continuing with the next LUN...LUN %d skipped\n", at.number);
            return std::nullopt;
        }
        lun.LunOnPassivePath = answer.passive;
        if (answer.passive) VTCXLogMessage(kDebug, "Found a passive path for LUN %d...\n", at.number);
    }

    // Set only once a LUN has passed the ready test, so after discovery it holds the last LUN that
    // got as far as INQUIRY.
    target.lunNumberForInquiry = at.number;
    scsi::InquiryData inquiry;
    if (known.inquiry) {
        inquiry = *known.inquiry;
    } else if (scsi::Answer answer = scsi::inquiry(at, inquiry); !answer.good()) {
        VTCXLogMessage(kInfo, "Lun (%d) - Unable to issue Inquiry Command (0x%x) (%s)", at.number,
                       answer.status, SDGetErrorString(answer.status));
        log_sense(kInfo, "    Sense key:  0x%x, asc:  0x%x, ascq:  0x%x", answer);
        return std::nullopt;
    }
    if (inquiry[0] & kQualifierBits) return std::nullopt;  // nothing is connected there
    // Each connected LUN overwrites the type of the target, so the last one decides it.
    target.TargetType = inquiry[0] & kTypeBits;
    scsi::store_inquiry(inquiry, lun.LunInquiryHeader, lun.LunVendorID, lun.LunProductID, lun.LunRevision);

    if (target.TargetType == kDirectAccess && !read_capacity(at, large, lun)) return std::nullopt;
    RetrieveWWULunNumberForLun(at, target, lun);
    // The list is still empty for the first LUN that is kept, since the caller adds it after this
    // call. No step below rejects the LUN, so the serial number is asked for once per target.
    if (target.LunList.empty()) RetrieveSerialNumberForTarget(at, target);
    lun.LunOSSDeviceName = GetSingleTargetsOSMapping(port, target, at.number);
    return lun;
}

void log_lun(const SDMLun& lun) {
    const char* type = GetSCSIPeripheralType(lun.LunInquiryHeader[0]);
    if (lun.LunInquiryHeader[0] != kDirectAccess)
        VTCXLogMessage(kInfo, "Adding Lun (%d) [%s]", lun.LunID, type);
    else if (!lun.has_capacity())
        VTCXLogMessage(kInfo,
                       "Adding Lun (%d) [%s -- "
                       "(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]",
                       lun.LunID, type, NAME_BYTES(lun.WWULN), NAME_BYTES(lun.WWULN + 8));
    else
        VTCXLogMessage(
            kInfo,
            "Adding Lun (%d) [%s -- "
            "(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) (%d MB)]",
            lun.LunID, type, NAME_BYTES(lun.WWULN), NAME_BYTES(lun.WWULN + 8),
            size_in_mib(lun.LunMaxLogicalBlockAddress, lun.LunBytesPerBlock));
}

}  // namespace

// Builds the target's LUNs anew. ListedLuns takes the numbers that the target reports, LunList the
// LUNs that could be described. The result is -1 when the report fails or when no LUN is left; in
// the first case both lists stay empty.
int RetrieveLunsForTarget(const SDMDevice& port, SDMTarget& target, LunZero known) {
    constexpr std::size_t kMostLuns = 4095, kEntry = 8;
    target.LunList.clear();
    target.ListedLuns.clear();
    target.lunNumberForInquiry = 0;
    // Notes the id under which discover() looks up the device names, so that
    // RetrieveTargetDataForTargets() can tell whether they still hold.
    target.LunsNamedForID = target.DiscTargetProperty.TargetID;
    std::size_t limit = port.DeviceDriverProperty.LunsPerTarget;
    if (limit == 0) {
        limit = kMostLuns;
        VTCXLogMessage(kDebug, "RetrieveLunsForTarget: LunsPerTarget is 0, using %zu", limit);
    }

    scsi::Lun at{port.DeviceHandle, target.port(), 0};
    // Eight bytes of header and eight for each LUN: a limit of 256 needs 2056 bytes.
    std::vector<u8> list(kEntry + limit * kEntry);
    scsi::Answer answer = ask_for_luns(at, list);
    if (!answer.good() && answer.status != SDM_REPORT_LUNS_DONE) {
        VTCXLogMessage(kInfo, "Unable to send SCSI Report Luns Command (0x%x) (%s)", answer.status,
                       SDGetErrorString(answer.status));
        return -1;
    }

    scsi::InquiryData inquiry;
    // Kept in `known`, so that discover() does not send the same INQUIRY to LUN 0 again.
    if (!known.inquiry && scsi::inquiry(at, inquiry).good()) known.inquiry = inquiry;
    bool connected = known.inquiry && !((*known.inquiry)[0] & kQualifierBits);
    // 999 lies outside the five type bits and so cannot be mistaken for a real type. It stays
    // unless discover() finds a connected LUN.
    target.TargetType = connected ? (*known.inquiry)[0] & kTypeBits : 999;

    // The header holds the length of the list in bytes, without the header itself: 40 stands for 5
    // LUNs. It may exceed what fitted into the buffer, so the count is cut to the limit before
    // entries are read.
    std::size_t count = base::load_be32(list, 0) / kEntry;
    const bool all_fit = count <= limit;
    if (!all_fit) {
        VTCXLogMessage(kDebug, "Leaving early *Not* adding Lun (%d) no Memory", static_cast<int>(limit));
        count = limit;
    }
    std::bitset<0x10000> asked;  // a list that is too long repeats LUN 0
    bool large = false;
    for (std::size_t i = 0; i < count; ++i) {
        constexpr u16 kFlatAddressing = 0x4000;
        // The number is in the first two bytes of an entry. Clearing the flat addressing bit turns
        // 0x4005 into 5, so both ways of writing LUN 5 meet in `asked` and the second is dropped.
        at.number = base::load_be16(list, kEntry + i * kEntry) & ~kFlatAddressing;
        if (asked[at.number]) {
            VTCXLogMessage(kDebug, "*Not* adding duplicate Lun (%d)", at.number);
            continue;
        }
        asked.set(at.number);
        // Recorded before the LUN is asked, so LUNs that discover() rejects are listed too. If the
        // report was cut, nothing is recorded, and an incomplete list cannot pass for a whole one.
        if (all_fit) target.ListedLuns.push_back(at.number);
        // What is known holds for LUN 0 alone; the others start with an empty LunZero and go
        // through the ready test and INQUIRY.
        auto lun = discover(port, target, at, at.number == 0 ? known : LunZero{}, large);
        if (!lun) continue;
        log_lun(*lun);
        target.LunList.push_back(std::move(*lun));
    }
    return target.LunList.empty() ? -1 : 0;
}

std::string GetSingleTargetsOSMapping(const SDMDevice& port, const SDMTarget& target, u16 lun) {
    constexpr std::size_t kShortest = 8;
    std::array<char, 257> name{};
    u32 status = cva_get_os_device_name_by_handle(port.DeviceHandle, target.DiscTargetProperty.TargetID, lun,
                                                  name.data());
    name.back() = 0;
    std::string text = name.data();
    if (GetCoreEnableDebugMessage())
        VTCXLogMessage(kDebug, "GetSingleTargetsOSMapping: 0x%x (%s), %d characters: %s", status,
                       SDGetErrorString(status), static_cast<int>(text.size()), text.c_str());
    // A text under 8 characters is not taken for a device name; "/dev/sda" has exactly 8 and
    // passes.
    return status == SDM_OK && text.size() >= kShortest ? text : "";
}
