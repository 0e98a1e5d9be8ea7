#include "cna/general_info.h"

#include "core/model/port_state.h"
#include "core/runtime/command.h"
#include "port/nvram/fcf.h"
#include "report/fields.h"

namespace {

struct FcoeInfo {
    Value mpi, edc, address, vlan;
    Value frame_size = "2500 Baby Jumbo";
    Value addressing = "FPMA";  // no adapter tells of another mode
};

constexpr Field<FcoeInfo> kText[] = {
    {"MPI FW Version", &FcoeInfo::mpi},          {"EDC FW Version", &FcoeInfo::edc},
    {"VN Port MAC Address", &FcoeInfo::address}, {"VLAN ID", &FcoeInfo::vlan},
    {"Max Frame Size", &FcoeInfo::frame_size},   {"Addressing Mode", &FcoeInfo::addressing},
};
constexpr Field<FcoeInfo> kXml[] = {
    {"MPIFwVersion", &FcoeInfo::mpi},         {"EDCFwVersion", &FcoeInfo::edc},
    {"VNPortMacAddress", &FcoeInfo::address}, {"VLANId", &FcoeInfo::vlan},
    {"MaxFrameSize", &FcoeInfo::frame_size},  {"AddressingMode", &FcoeInfo::addressing},
};

constexpr u32 kFirmwareHead = 36, kEdcVersionAt = 17;

Value firmware_version(const SDMDevice& port, u32 region, u32 at) {
    std::vector<u8> head;
    if (read_flash_region(port, region, kFirmwareHead, head) != SDM_OK) return std::nullopt;
    return base::format("%02d.%02d.%02d", base::load_u8(head, at), base::load_u8(head, at + 1),
                        base::load_u8(head, at + 2));
}

// The fabric gives it at the login: its FC-MAP, which is the standard's everywhere, and the port id.
base::Mac fabric_provided_address(const SDMDevice& port) {
    const base::PortId id = port.port_id();
    return id.empty() ? base::Mac() : base::Mac({0x0E, 0xFC, 0x00, id.bytes[0], id.bytes[1], id.bytes[2]});
}

Obstacle collect(SDMDevice& port, FcoeInfo& info) {
    if (port.DeviceStatus == 0) GetHBADevicePortStatus(port);
    const ChipConverged& chip = chip_of(port).converged;
    if (!isVirtualPortHBA(port) && chip.mpi_firmware != kRegionNone) {
        const bool has_edc = isEDCUpdateSupported(port);
        info.mpi = firmware_version(port, chip.mpi_firmware, chip.mpi_version_at);
        if (has_edc) info.edc = firmware_version(port, kRegionEdcFirmware, kEdcVersionAt);
        if (!info.mpi || (has_edc && !info.edc))
            return Told{kFlashRegionReadFailed, about(port, kRegionUnreadable)};
    }
    FcfVlan vlan;
    if (has_fcf_settings(port) && getFCFPrimVLANConfig(port, vlan) != kSuccess)
        return Told{kFcfVlanReadFailed,
                    about(port, "Failed to retrieve FCF VLAN ID settings of HBA instance %d (%s)!")};
    info.vlan = std::to_string(vlan.id);
    info.address = base::hex_pairs(fabric_provided_address(port).bytes, ":");
    return {};
}

void XML_EmitPrintFCoEGenInfo(const FcoeInfo& info) {
    const XmlElement element("FCoE");
    xml_line("<GenenalInfo ");  // scripts know it so
    xml_fields(kXml, info, "/>", "");
}

}  // namespace

int DisplayCNAGeneralInfo(SDMDevice& port, Frame frame) {
    if (auto obstacle = refuse_other_adapter(port)) return report(*obstacle);
    FcoeInfo info;
    if (auto obstacle = collect(port, info)) return report(*obstacle);
    const ConvergedPage page(port, frame);
    command.xml() ? XML_EmitPrintFCoEGenInfo(info) : print_fields(kText, info);
    return kSuccess;
}
