#include "flash/lib/components.h"

#include "base/checksum.h"
#include "base/maker.h"
#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/log.h"

static_assert(sizeof(Fw_Header_t) == 120 && sizeof(EDC_Header_t) == 36 && sizeof(Mpi_Header_t) == 36);
static_assert(sizeof(MpiCfg_Header_t) == 32 && sizeof(sFlashSectionHeader) == 32);
static_assert(sizeof(MultibootVersions) == 112 && offsetof(MultibootVersions, BuildDateByte1) == 108);

namespace flash {

namespace {

u32 big_endian(u32 word) { return cvfuHLPR_BEndian4(reinterpret_cast<const u8*>(&word)); }

// The exported readers take a length on trust.
template <typename Header>
Header header_of(const Component& component, void (*read)(Header*, const u8*)) {
    if (!base::holds(component.bytes, 0, sizeof(Header))) throw base::OutOfView();
    Header header;
    read(&header, component.bytes.data());
    return header;
}

bool names_version(const ILT_Region_t& entry, u32 major, u32 minor, u32 sub) {
    return entry.regionVerMajor == major && entry.regionVerMinor == minor && entry.regionVerUpdate == sub;
}

// Components of the NIC processor. All but the firmware have their header in the last 32 bytes and sum to 0
// as a whole; the firmware begins with it and sums to 0 over the length that it names.
struct Section {
    u32 signature;
    bool header_first;
    std::size_t version;
    const char *check, *image, *refused;  // in the log: "Validate...", and what it is called there
};
constexpr u32 signature(u32 kind) { return NicChipVendorId * 0x10000u + kind; }

constexpr Section kCrbInit = {signature(0), false, NEW_VERSION(CRBinit), "CRBinit", "CRBinit", "CRBinit"};
constexpr Section kPegTune = {signature(1), false, NEW_VERSION(Pegtune), "Pegtune", "pegtune", "Pegtune"};
constexpr Section kBootLoader = {signature(2), false,        NEW_VERSION(Bootlaoder),
                                 "Bootloader", "Bootloader", "Bootloader"};
constexpr Section kNicFirmware = {signature(3),  true,       NEW_VERSION(R7VFirmware),
                                  "R7VFirmware", "Firmware", "Firmware"};
constexpr Section kLaterFirmware = {signature(3),  true,       NEW_VERSION(R7VFirmware),
                                    "NicFirmware", "Firmware", "Firmware"};

// `form` follows the check's name in the log.
bool is_good(const Section& section, base::Bytes bytes, MultibootVersions& versions, const char* form = "") {
    constexpr u64 kHeader = sizeof(sFlashSectionHeader);
    const auto log = section.header_first ? core_log : trace;
    auto header =
        base::load_record<sFlashSectionHeader>(bytes, section.header_first ? 0 : bytes.size() - kHeader);
    if (&section == &kCrbInit) log("ValidateCRBinit%s: Signature=0x%x", form, header.Signature);
    auto summed = base::part(bytes, 0, (section.header_first ? header.Length : bytes.size()) / 4 * 4);
    if (header.Signature != section.signature || !summed || summed->size() < kHeader ||
        cvfuHLPR_Sum32(summed->data(), static_cast<u32>(summed->size() / 4)) != 0) {
        log("Validate%s%s: [ERROR] %s Image validation failed.\n", section.check, form, section.image);
        return false;
    }
    const u8 version[] = {header.Version[0], header.Version[1], header.Version[2]};
    log("Validate%s%s: [Debug] %s Image version %d.%d.%d\n", section.check, section.header_first ? " " : form,
        section.image, version[0], version[1], version[2]);
    file_version(versions, section.version, version);
    return true;
}

bool check_section(const Section& section, base::Bytes bytes, MultibootVersions& versions,
                   const char* form = "") {
    if (is_good(section, bytes, versions, form)) return true;
    trace("Validate%sImage%s: [ERROR] Unable to validate %s image.\n", section.check, form, section.refused);
    return false;
}

}  // namespace

bool check_boot_loader(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kBootLoader, component.bytes, versions);
}
bool check_crbinit(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kCrbInit, component.bytes, versions);
}
bool check_pegtune(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kPegTune, component.bytes, versions);
}
bool check_nic_firmware(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kNicFirmware, component.bytes, versions);
}

bool check_generic_boot_loader(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kBootLoader, component.bytes, versions, "Generic");
}
bool check_generic_crbinit(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kCrbInit, component.bytes, versions, "Generic");
}
bool check_generic_pegtune(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kPegTune, component.bytes, versions, "Generic");
}
bool check_generic_nic_firmware(const Component& component, u16, MultibootVersions& versions) {
    return check_section(kLaterFirmware, component.bytes, versions);
}
bool check_generic_risc_firmware(const Component& component, u16 supported, MultibootVersions& versions) {
    if (check_risc_header(component, supported, versions)) return true;
    trace("ValidateRiscFirmwareImageGeneric:  Unable to validate Risc Firmware.");
    return false;
}

// The engine's form of the line.
static void PrintFirmwareHeader(const Fw_Header_t& fw) {
    trace("PrintFirmwareHeader: Fw Version : %d.%d.%d Code 0x%X", big_endian(fw.revision[0]),
          big_endian(fw.revision[1]), big_endian(fw.revision[2]), big_endian(fw.supported));
}

std::optional<u64> GetFirmwareAttribute(base::Bytes firmware, u32 supported) {
    const auto header = base::load_record<Fw_Header_t>(firmware);
    PrintFirmwareHeader(header);
    if (big_endian(header.supported) != supported) return std::nullopt;
    const u64 attributes = u64{big_endian(header.reserved)} << 32 | big_endian(header.attribute);
    trace("GetFirmwareAttribute: attributes=0x%llx", static_cast<unsigned long long>(attributes));
    return attributes;
}

bool check_risc_header(const Component& component, u32 supported, MultibootVersions& versions) {
    auto header = header_of(component, cvfuGetFirmwareHeader);
    cvfuGetRiscVersion(header, &versions);
    component.rules == kLibraryRules ? cvfuPrintFirmwareHeader(header) : PrintFirmwareHeader(header);
    bool good = cvfuValidateFirmware(header, &component.entry, supported);
    cvfuLogMessage(kDebug, good ? "ValidateImages:  validate FC Firmware CVFU_STATUS_SUCCESSfully."
                                : "ValidateImages:  Unable to validate FC Firmware.");
    return good;
}

bool check_edc_firmware(const Component& component, u16, MultibootVersions& versions) {
    auto header = base::load_record<EDC_Header_t>(component.bytes);
    cvfuGetEdcFirmwareVersion(header, &versions);
    cvfuPrintEdcFirmwareHeader(header);
    if (cvfuValidateEdcFirmware(header, &component.entry)) return true;
    cvfuLogMessage(kDebug, "ValidateEdcFirmwareImage: Unable to validate EDC Firmware.");
    return false;
}

bool check_mpi_firmware(const Component& component, u16, MultibootVersions& versions) {
    auto header = base::load_record<Mpi_Header_t>(component.bytes);
    cvfuGetMpiFirmwareVersion(header, &versions);
    cvfuPrintMpiFirmwareHeader(header);
    if (cvfuValidateMpiFirmware(header, &component.entry)) return true;
    cvfuLogMessage(kDebug, "ValidateMpiFirmwareImage: Unable to validate Mpi Firmware image.");
    return false;
}

bool check_mpi_configuration(const Component& component, u16, MultibootVersions& versions) {
    constexpr std::size_t kLargest = 65536;
    auto failed = [](const char* reason) {
        cvfuLogMessage(kDebug, "ValidateMpiConfigParamImage: %s", reason);
        return false;
    };
    auto header = header_of(component, cvfuGetMpiCfgParamsHeader);
    cvfuGetMpiCfgParamsVersion(header, &versions);
    cvfuPrintMpiCfgParamsHeaderInfo(header);
    if (!cvfuValidateMpiCfgParamsSignature(header, &component.entry))
        return failed("Unable to validate Mpi config param image (Signature mismatched)");
    if (component.bytes.size() > kLargest) return failed("Unable to get MPI Cfg data");
    log_component(component.entry);
    if (!cvfuVerifyMpiCfgParamsHeaderChkSum(header, component.bytes.data(),
                                            static_cast<u32>(component.bytes.size())))
        return failed("Unable to validate Mpi config param image (Invalid checksum)");
    cvfuLogMessage(kDebug, "ValidateMpiConfigParamImage: Mpi config param image OK");
    return true;
}

}  // namespace flash

using namespace flash;

// ---- RISC firmware ----

void cvfuGetFirmwareHeader(Fw_Header_t* fw, const uint8_t* buffer) {
    cvfuLogMessage(kDebug, "GetFirmwareHeader:  Enter....");
    std::memcpy(fw, buffer, sizeof *fw);
    cvfuLogMessage(kDebug, "GetFirmwareHeader:  .....Exit.");
}

void cvfuGetRiscVersion(Fw_Header_t fw, MultibootVersions* pVersions) {
    // The last byte of each big-endian word.
    const u8 version[] = {cvfuHLPR_GetByte3(fw.revision[0]), cvfuHLPR_GetByte3(fw.revision[1]),
                          cvfuHLPR_GetByte3(fw.revision[2])};
    cvfuLogMessage(kDebug, "GetRiscVersion:  Enter....");
    file_version(*pVersions, NEW_VERSION(RiscFw), version);
    cvfuLogMessage(kDebug, "GetRiscVersion: %x.%x.%x", version[0], version[1], version[2]);
    cvfuLogMessage(kDebug, "GetRiscVersion:  .....Exit");
}

void cvfuPrintFirmwareHeader(Fw_Header_t fw) {
    cvfuLogMessage(kDebug, "PrintFirmwareHeader: Fw Version : %d.%d.%d", big_endian(fw.revision[0]),
                   big_endian(fw.revision[1]), big_endian(fw.revision[2]));
}

int cvfuValidateFirmware(Fw_Header_t fw, const ILT_Region_t* region, uint32_t supported_value) {
    return names_version(*region, big_endian(fw.revision[0]), big_endian(fw.revision[1]),
                         big_endian(fw.revision[2])) &&
           big_endian(fw.supported) == supported_value;
}

// ---- EDC firmware ----

void cvfuGetEdcFirmwareHeader(EDC_Header_t* edc, const uint8_t* buffer) {
    std::memcpy(edc, buffer, sizeof *edc);
}

void cvfuGetEdcFirmwareVersion(EDC_Header_t edc, MultibootVersions* pVersions) {
    file_version(*pVersions, NEW_VERSION(EdcFw), {edc.revision[1], edc.revision[2], edc.revision[3]});
}

void cvfuPrintEdcFirmwareHeader(EDC_Header_t edc) {
    cvfuLogMessage(kDebug, "PrintEdcFirmwareHeader: Cookie  : %lX", static_cast<unsigned long>(edc.cookie));
    cvfuLogMessage(kDebug, "PrintEdcFirmwareHeader: EDC Version : %d.%d.%d", edc.revision[1], edc.revision[2],
                   edc.revision[3]);
}

int cvfuValidateEdcFirmware(EDC_Header_t edc, const ILT_Region_t* region) {
    return names_version(*region, edc.revision[1], edc.revision[2], edc.revision[3]) &&
           edc.cookie == 0x5555BBBB && big_endian(edc.supported) == 0x20000008;
}

// ---- MPI firmware ----

void cvfuGetMpiFirmwareHeader(Mpi_Header_t* mpi, const uint8_t* buffer) {
    std::memcpy(mpi, buffer, sizeof *mpi);
}

void cvfuGetMpiFirmwareVersion(Mpi_Header_t mpi, MultibootVersions* pVersions) {
    file_version(*pVersions, NEW_VERSION(MpiFw), {mpi.revision[1], mpi.revision[2], mpi.revision[3]});
}

void cvfuPrintMpiFirmwareHeader(Mpi_Header_t mpi) {
    cvfuLogMessage(kDebug, "PrintMpiFirmwareHeader: MPI Version : %d.%d.%d", mpi.revision[1], mpi.revision[2],
                   mpi.revision[3]);
    cvfuLogMessage(kDebug, "PrintMpiFirmwareHeader: Supported   : %lX",
                   static_cast<unsigned long>(big_endian(mpi.supported)));
}

int cvfuValidateMpiFirmware(Mpi_Header_t mpi, const ILT_Region_t* region) {
    return names_version(*region, mpi.revision[1], mpi.revision[2], mpi.revision[3]) &&
           big_endian(mpi.supported) == 0x10000008;
}

// ---- MPI configuration ----

void cvfuGetMpiCfgParamsHeader(MpiCfg_Header_t* mpiCfg, const uint8_t* buffer) {
    cvfuLogMessage(kDebug, "GetMpiCfgParamsHeader: mpiCfg struct size=0x%zx", sizeof *mpiCfg);
    std::memcpy(mpiCfg, buffer, sizeof *mpiCfg);
}

void cvfuGetMpiCfgParamsVersion(MpiCfg_Header_t mpiCfg, MultibootVersions* pVersions) {
    file_version(*pVersions, NEW_VERSION(MpiCfg),
                 {mpiCfg.revision[2], mpiCfg.revision[1], mpiCfg.revision[0]});
}

void cvfuPrintMpiCfgParamsHeaderInfo(MpiCfg_Header_t mpiCfg) {
    core_log("PrintMpiCfgParamsHeaderInfo: Signature   : %x", mpiCfg.cookie);
    core_log("PrintMpiCfgParamsHeaderInfo: Checksum    : %x", mpiCfg.checksum);
    core_log("PrintMpiCfgParamsHeaderInfo: header size : %x", mpiCfg.start);
    core_log("PrintMpiCfgParamsHeaderInfo: data size   : %x", mpiCfg.length);
    core_log("PrintMpiCfgParamsHeaderInfo: Port 0 offset: %x", mpiCfg.port0_offset);
    core_log("PrintMpiCfgParamsHeaderInfo: port 1 offset: %x", mpiCfg.port1_offset);
    core_log("PrintMpiCfgParamsHeaderInfo: ssvid : %x", mpiCfg.vendor_id);
    core_log("PrintMpiCfgParamsHeaderInfo: ssdid : %x", mpiCfg.device_id);
    core_log("PrintMpiCfgParamsHeaderInfo: MPI Version : %d.%d.%d", mpiCfg.revision[2], mpiCfg.revision[1],
             mpiCfg.revision[0]);
}

int cvfuValidateMpiCfgParamsSignature(MpiCfg_Header_t mpiCfg, const ILT_Region_t* region) {
    constexpr char kName[] = "ValidateMpiCfgParamsSignature";
    cvfuLogMessage(kDebug, "%s: ILT region->regionVerMajor= %d", kName, region->regionVerMajor);
    cvfuLogMessage(kDebug, "%s: ILT region->regionVerMinor= %d", kName, region->regionVerMinor);
    cvfuLogMessage(kDebug, "%s: ILT region->regionVerSubMinor= %d", kName, region->regionVerUpdate);
    cvfuLogMessage(kDebug, "%s: MPI Signature=%x", kName, mpiCfg.cookie);
    cvfuLogMessage(kDebug, "%s: MPI VerMajor= %d", kName, mpiCfg.revision[2]);
    cvfuLogMessage(kDebug, "%s: MPI VerMinor= %d", kName, mpiCfg.revision[1]);
    cvfuLogMessage(kDebug, "%s: MPI VerSubMinor= %d", kName, mpiCfg.revision[0]);
    return mpiCfg.cookie == 0x5555AAAA;
}

int cvfuVerifyMpiCfgParamsHeaderChkSum(MpiCfg_Header_t mpiCfg, const uint8_t* buffer, uint32_t bufsize) {
    constexpr char kName[] = "VerifyMpiCfgParamsHeaderChkSum";
    constexpr std::size_t kSummed = 1280, kChecksum = 4;
    base::Bytes data(buffer, std::min<std::size_t>(bufsize, kSummed));  // what is missing counts as zeros
    return answer(0, [&] {
        u32 stored = base::load_le32(data, kChecksum);
        u32 computed = stored - base::sum32(data);  // the checksum itself counts as zero
        cvfuLogMessage(kDebug, "%s: signature=0x%x", kName, base::load_le32(data, 0));
        cvfuLogMessage(kDebug, "%s: Mpi buffer checksum=0x%x", kName, stored);
        cvfuLogMessage(kDebug, "%s: Mpi Cfg header checksum=0x%x", kName, mpiCfg.checksum);
        cvfuLogMessage(kDebug, "%s: MPI buffer (calculated) checksum =0x%x", kName, computed);
        return int{computed == mpiCfg.checksum};
    });
}

// ---- The NIC processor's components ----

int cvfuValidateBootloader(const uint8_t* bootloader, const ILT_Region_t*, MultibootVersions* pVersions,
                           uint32_t BootLoaderSize) {
    return answer(0, [&] { return int{is_good(kBootLoader, {bootloader, BootLoaderSize}, *pVersions)}; });
}
int cvfuValidateCRBinit(const uint8_t* crbinit, const ILT_Region_t*, MultibootVersions* pVersions,
                        uint32_t CrbInitSize) {
    return answer(0, [&] { return int{is_good(kCrbInit, {crbinit, CrbInitSize}, *pVersions)}; });
}
int cvfuValidatePegtune(const uint8_t* pegtune, const ILT_Region_t*, MultibootVersions* pVersions,
                        uint32_t pegTuneSize) {
    return answer(0, [&] { return int{is_good(kPegTune, {pegtune, pegTuneSize}, *pVersions)}; });
}
int cvfuValidateR7VFirmware(const uint8_t* firmware, const ILT_Region_t*, MultibootVersions* pVersions) {
    return answer(0, [&] { return int{is_good(kNicFirmware, {firmware, kLargestRegion}, *pVersions)}; });
}
int cvfuValidateR7VFirmwareBuffer(const uint8_t* firmware) {
    MultibootVersions scratch = {};
    return cvfuValidateR7VFirmware(firmware, nullptr, &scratch);
}
