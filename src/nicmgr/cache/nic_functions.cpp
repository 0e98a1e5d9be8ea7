// Discovery through the network driver.
#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "nicmgr/backend/fr/ports.h"
#include "nicmgr/backend/npar_call.h"
#include "nicmgr/cache/adapter_facts.h"
#include "nicmgr/cache/discovery.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/vpd.h"

namespace {
constexpr const char* kRule = "==========================================";

constexpr std::pair<u32, const char*> kChipVersions[] = {
    {1, "A0"}, {2, "B0"}, {0x42, "B2"}, {0x50, "A0"}, {0x54, "B0"}, {0x55, "B1"}, {0x58, "C0"}, {0x5C, "D0"}};

// What a build reads once.
struct Known {
    std::optional<std::string> pci_devices = base::file::read_text(base::host::path("/proc/bus/pci/devices"));
    std::string flash_serial, flash_version;  // of the adapter before
};

bool answered(CV_STATUS status, const char* call, LogLevel level = LogLevel::Debug) {
    if (status) LOG_AT(level, "%s() failed", call);
    return !status;
}

bool answered_or_why(CV_STATUS status, const char* call, LogLevel level = LogLevel::Debug) {
    if (status) LOG_AT(level, "%s() failed with error %d", call, status);
    return !status;
}

// What makes a port known. The driver may be busy for a moment.
template <typename Query, typename Answer>
CV_STATUS ask_twice(const Query& query, const std::string& ifname, Answer& answer) {
    const CV_STATUS status = query(ifname, answer);
    return status ? query(ifname, answer) : status;
}

bool is_late_vmkernel() {
    const utsname system = base::host::identity().system;
    return base::same_word(system.sysname, "VMkernel") && std::strtol(system.release, nullptr, 10) > 4;
}

// False without the chip's own: what a port can do depends on it.
bool read_ids(const std::string& ifname, CHIPPROPERTY& chip) {
    u32 device = 0;
    if (!answered(ask_twice(nic::cv_get_chip_model, ifname, device), "cv_get_chip_model")) return false;
    chip.DeviceID = static_cast<u16>(device);
    LOG_DEBUG("DeviceID=%4.4x", chip.DeviceID);
    if (u32 ids = 0; answered(nic::cv_get_ssys_id(ifname, ids), "cv_get_ssys_id")) {
        chip.SubSystemID = static_cast<u16>(ids >> 16);
        chip.VendorID = chip.SubVendorID = static_cast<u16>(ids);  // until the kernel's list tells better
        LOG_DEBUG("SubSystemID=%4.4x", chip.SubSystemID);
        LOG_DEBUG("SubVendorID=%4.4x", chip.SubVendorID);
    }
    return true;
}

void take_location(const PciLocation& at, const Known& known, CHIPPROPERTY& chip) {
    chip.PciBusNumber = at.bus;
    LOG_DEBUG("PciBusNumber=%u", at.bus);
    LOG_DEBUG("deviceNo=%u", at.device);
    LOG_DEBUG("functionID=%u", at.function);
    const auto vendor = known.pci_devices ? getLinuxVendorID(*known.pci_devices, is_late_vmkernel(), at.bus,
                                                             at.device, at.function)
                                          : 0;
    if (!vendor) return LOG_WARNING("getLinuxVendorID failed");
    chip.VendorID = *vendor;
    LOG_DEBUG("vendorID=%4.4x", chip.VendorID);
}

void read_place(const std::string& ifname, const Known& known, CacheCNAPort& record) {
    u32& function = record.CnaPortProperties.FunctionID;
    std::string text;
    const bool has_text = !nic::cv_get_pci_location(ifname, text);
    if (const auto at = parse_pci_location(text)) {
        function = at->function;
        take_location(*at, known, record.DeviceChipProperty);
    } else {
        if (has_text)
            LOG_WARNING("Unable to parse string [%s]", text.c_str());
        else
            LOG_DEBUG("cv_get_pci_location( %s ) failed", ifname.c_str());
        if (nic::cv_get_functn_id(ifname, function)) {
            record.PortNumber = function = record.CnaPortProperties.PhysPortNo;
            return;
        }
        LOG_DEBUG(" function_id=%u", function);
    }
    // From R7V on, an adapter's functions alternate between its two ports.
    record.PortNumber = record.DeviceChipProperty.DeviceID != kR7Nic ? function & 1 : function;
}

bool cna_get_cached_fw_flash_version(const std::string& ifname, const std::string& serial, Known& known) {
    if (!serial.empty() && serial == known.flash_serial) return true;
    std::string version;
    if (CV_STATUS status = nic::cv_get_fw_flash_version(ifname, version)) {
        LOG_ERROR("cna_get_cached_fw_flash_version( sn=%s ) - cv_get_fw_flash_version() returned error %u",
                  serial.c_str(), status);
        LOG_WARNING("cv_get_fw_flash_version() failed");
        return false;
    }
    known.flash_serial = serial;
    known.flash_version = version;
    return true;
}

void read_versions(const std::string& ifname, Known& known, CacheCNAPort& record) {
    CNA_ADAPTER_PROPERTIES& adapter = record.CnaAdapterProperty;
    if (std::string text; answered(nic::cv_get_active_fw_version(ifname, text), "cv_get_active_fw_version",
                                   LogLevel::Warning)) {
        base::set_field(record.DeviceNodeProperty.FirmwareVersion, reformat_version(text));
        base::set_field(adapter.MPIFirmwareVersion, reformat_version(text));
        LOG_DEBUG(" active_fw_version=%s=%s", text.c_str(), adapter.MPIFirmwareVersion);
    }
    if (cna_get_cached_fw_flash_version(ifname, adapter.SerialNumber, known)) {
        base::set_field(adapter.FlashFWVersion, reformat_version(known.flash_version, "%d.%2.2d.%2.2d"));
        LOG_DEBUG(" fw_flash_version=%s=%s", known.flash_version.c_str(), adapter.FlashFWVersion);
    }
    if (CNA_VPD_INFO vpd; answered_or_why(frGetVPDInfo2(ifname, vpd), "frGetVPDInfo2", LogLevel::Warning)) {
        const std::string text = vpd_text(vpd, {"RM", "V9"}).value_or("");
        base::set_field(adapter.FlashVersion,
                        text.size() == 6 ? flash_version_text(text).value_or(text) : text);
        LOG_DEBUG(" FlashVersion=%s", adapter.FlashVersion);
    }
    if (std::string text; answered(nic::cv_get_driver_version(ifname, text), "cv_get_driver_version")) {
        base::set_field(adapter.DriverVersion, text.substr(0, text.find_first_of(" \t\r\n")));
        LOG_DEBUG(" driver_version=%s", adapter.DriverVersion);
    }
    if (u32 revision = 0;
        answered(nic::cv_get_chip_revision_bin(ifname, revision), "cv_get_chip_revision_bin")) {
        LOG_DEBUG(" chip_revision=%u", revision);
        const auto row = std::ranges::find(kChipVersions, revision, &std::pair<u32, const char*>::first);
        base::set_field(adapter.ChipVersion,
                        row != std::end(kChipVersions) ? row->second : base::format("0x%x", revision));
        base::store_le16(adapter.reserved1, 0, static_cast<u16>(revision));
    }
}

// The address that an R7V function left the factory with.
void read_default_address(const std::string& ifname, CNA_PORT_PROPERTIES& port) {
    u8 board[sizeof(CNA_NPAR_BOARD_INFO_T)] = {};
    if (port.FunctionID > 7 || get_npar_board_info(ifname, board)) return;
    const u8* lowest = board + offsetof(CNA_NPAR_BOARD_INFO_T, mac_address_0_lo) + 8 * port.FunctionID;
    std::reverse_copy(lowest, lowest + sizeof port.DefaultPhysicalAddr.Data, port.DefaultPhysicalAddr.Data);
    if (is_set(port.DefaultPhysicalAddr))
        LOG_DEBUG("DefaultPhysicalAddr=%s", text_of(port.DefaultPhysicalAddr).c_str());
}

// Null for a function that does not tell which port of which adapter it is, or which chip it has.
std::shared_ptr<CacheCNAPort> read_function(const std::string& ifname, Known& known) {
    u32 port_number = 0;
    std::string serial;
    if (!answered_or_why(ask_twice(nic::cv_get_port_number, ifname, port_number), "cv_get_port_number") ||
        !answered_or_why(ask_twice(nic::cv_get_serial_id, ifname, serial), "cv_get_serial_id"))
        return nullptr;
    LOG_DEBUG(" port_number=%d", port_number);
    LOG_DEBUG(" serial_id=%s", serial.c_str());

    auto record = std::make_shared<CacheCNAPort>();
    record->PortType = AccessMode::Fr;
    record->known_to_nic_driver = record->isAnEthernetAdapter = true;
    record->WMI_GuidInstName = ifname;
    record->CnaPortProperties.PhysPortNo = port_number;
    base::set_field(record->DeviceNodeProperty.Manufacturer, "Corvane Corp.");
    base::set_field(record->DeviceNodeProperty.SerialNumber, serial);
    base::set_field(record->CnaAdapterProperty.SerialNumber, serial);
    if (!read_ids(ifname, record->DeviceChipProperty)) return nullptr;
    read_place(ifname, known, *record);
    read_versions(ifname, known, *record);
    if (std::string model; answered(nic::cv_get_adapter_model(ifname, model), "cv_get_adapter_model")) {
        base::set_field(record->DeviceNodeProperty.Model, model);
        LOG_DEBUG(" adapter_model=%s", model.c_str());
    }
    if (answered(cna_get_permanent_mac(ifname, record->CnaFlashMacAddr), "cna_get_permanent_mac"))
        LOG_DEBUG(" perm_macaddr=%s", text_of(record->CnaFlashMacAddr).c_str());
    if (record->DeviceChipProperty.DeviceID == kR7VNic)
        read_default_address(ifname, record->CnaPortProperties);
    return record;
}
}  // namespace

CNA_STATUS buildCacheFrCNAPortList(CacheDraft& cache) {
    Profile profile(__func__);
    nic::InterfaceList names;
    if (CV_STATUS status = nic::cv_get_adapter_ports(names)) {
        LOG_ERROR("cv_get_adapter_ports() failed with error %d", status);
        return cnaCVStatusToCNAStatus(status);
    }
    LOG_DEBUG("cv_get_adapter_ports() return %zu guids", names.size());
    Known known;
    for (const std::string& ifname : names) {
        LOG_DEBUG("%s", kRule);
        LOG_DEBUG(" port_guid=%s", ifname.c_str());
        LOG_DEBUG("%s", kRule);
        const nic::OpenInterface open(ifname);
        if (open.status())
            LOG_ERROR("cna_open_handle( %s ) failed with error %d", ifname.c_str(), open.status());
        const auto record = open.status() ? nullptr : read_function(ifname, known);
        if (!record) continue;
        if (record->DeviceChipProperty.DeviceID == kOrvellNic &&
            has_feature(CNA_API_FEATURE_BM1_SUPPRESS_ORVELL))
            LOG_DEBUG(
                "buildCacheFrCNAPortList() CNA_API_FEATURE_BM1_SUPPRESS_ORVELL - dropping orvell adapter");
        else
            cache.add(record);
    }
    if (cache.ports.empty()) LOG_DEBUG("buildCacheFrCNAPortList() no R7 adapters found");
    return CNA_STATUS_OK;
}
