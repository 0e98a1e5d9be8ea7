#include "flash/regions/switches/fec.h"

#include "base/text.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "report/xml.h"

namespace {

constexpr u8 kFieldBit = 0x02, kSecondBit = 0x01, kAbsentPort = 0xFF;

bool has_fec(const SDMDevice& port) { return !chip_of(port).regions.fec.empty(); }

// A number that begins there is the port's field: by its key, or any as long as no line has had that key.
bool has_field(const Template& layout, u64 offset) {
    bool keyed = false;
    for (const TemplateLine& line : layout.lines()) {
        if (line.offset > offset) break;
        if (line.kind != TemplateLine::Kind::Number) continue;
        const bool has_key = line.key == FieldKey::ErrorCorrection;
        keyed |= has_key;
        if (line.offset == offset && (has_key || !keyed)) return true;
    }
    return false;
}

void store_state(base::MutableBytes image, const FecBits& bits, bool enabled) {
    if (bits.may_be_absent && image[bits.field] == kAbsentPort) return;
    for (const auto& [place, bit] : {std::pair(bits.field, kFieldBit), std::pair(bits.second, kSecondBit)})
        image[place] = static_cast<u8>(enabled ? image[place] | bit : image[place] & ~bit);
}

int access_region(const char* caller, const SDMDevice& port, FECSupportInfo& info) {
    if (!has_fec(port)) {
        VTCXLogMessage(kDebug, "%s: Unsupported adapter.", caller);
        return kHbaFeatureUnsupported;
    }
    VTCXLogMessage(kDebug, "%s: regionNo=0x%x", caller, kRegionFcBoardConfig);
    const int status = access_board_config(port, info, [&](base::MutableBytes image) {
        VTCXLogMessage(kDebug, "%s: ispType=%d Region=0x%x regionRetSize=0x%zx", caller, CoreGetKXPType(port),
                       kRegionFcBoardConfig, image.size());
        return AccessAdapterFECSettings(port, info, image);
    });
    VTCXLogMessage(kDebug, "%s: returns %d", caller, status);
    return status;
}

// Null for a port that was not read.
const char* state_word(const FECSupportInfo& info, int number) {
    const u8 state = is_port_number(number) ? info.FecState[number - 1] : FECSupportInfo::kNotRead;
    return state == 1 ? "Enabled" : state == 0 ? "Disabled" : nullptr;
}

void XML_EmitDisplayAdapterFECInfo(const SDMDevice& port, const FECSupportInfo& info) {
    xml_selected_ports(port, info, "FECInfo", [&](int number) {
        xml_line("<FEC>%s</FEC>", info.FecState[number - 1] == 1 ? "Enabled" : "Disabled");
    });
}

void print_states(const SDMDevice& port, const FECSupportInfo& info) {
    if (info.PortNumber != 0) {
        if (const char* word = state_word(info, info.PortNumber))
            dkmoPrint(base::format("HBA %d %s Port %d %s FEC setting: %s", port.DeviceNumber,
                                   model_text(port).c_str(), info.PortNumber, info.SerialNumber.c_str(),
                                   word));
        return;
    }
    for (const SDMDevice* shown : physical_ports_of(port)) {
        print_adapter_heading(port, info, GetPortIndex(shown));
        if (const char* word = state_word(info, GetPortIndex(shown))) dkmoPrint(std::string("FEC: ") + word);
    }
}

}  // namespace

int AccessAdapterFECSettings(const Board& board, FECSupportInfo& info, base::MutableBytes image) {
    const bool change = info.AccessMode == PortSelection::kWrite;
    return access_by_template(board, info, image, [&](const Overlay& layout) {
        if (change) layout.fill_texts(image);
        int number = 0;
        for (const FecBits& bits : board.chip.fec) {
            u8& state = info.FecState[number++];
            if (!info.selects(number) || !has_field(layout.fields(), bits.field)) continue;
            if (change)
                store_state(image, bits, state != 0);
            else
                state = (image[bits.field] & kFieldBit) && (image[bits.second] & kSecondBit);
        }
    });
}

int GetAdapterFECSupportInfo(const SDMDevice& port, FECSupportInfo& info) {
    info.AccessMode = PortSelection::kRead;
    return access_region("GetAdapterFECSupportInfo", port, info);
}

int ConfigureAdapterFECSupport(const SDMDevice& port, FECSupportInfo& info) {
    info.AccessMode = PortSelection::kWrite;
    return access_region("ConfigureAdapterFECSupport", port, info);
}

int DisplayAdapterHostFECSupportInfo(const SDMDevice& port, bool allPorts) {
    if (!has_fec(port)) return report_unsupported_feature(port, kHbaNotSupported);
    FECSupportInfo info(port, allPorts, PortSelection::kRead);
    VTCXLogMessage(kDebug, "DisplayAdapterHostFECSupportInfo: HBA %d (%s) Port=%d", port.DeviceNumber,
                   info.Model.c_str(), info.PortNumber);
    if (int status = GetAdapterFECSupportInfo(port, info))
        return report(status, about(port, "Unable to read current FEC settings of HBA instance %d %s"));
    (command.xml() ? XML_EmitDisplayAdapterFECInfo : print_states)(port, info);
    return kSuccess;
}

int DisplayAllAdaptersHostFECSupportInfo(bool allPorts) {
    return display_all_adapters(has_fec, allPorts,
                                [&](auto& port) { return DisplayAdapterHostFECSupportInfo(port, allPorts); });
}

int ConfigureAdapterHostFECSupport(const SDMDevice& port, bool enable, bool allPorts) {
    if (!has_fec(port)) return report_unsupported_feature(port, kHbaNotSupported);
    FECSupportInfo info(port, allPorts, PortSelection::kWrite);
    info.FecState.fill(enable);
    return change_switch(port, [&] { return ConfigureAdapterFECSupport(port, info); });
}

int ConfigureAllAdaptersHostFECSupport(bool enable, bool allPorts) {
    return change_all_adapters(has_fec, allPorts, [&](auto& port) {
        return ConfigureAdapterHostFECSupport(port, enable, allPorts);
    });
}
