#include "flash/regions/switches/credit_recovery.h"

#include "core/model/board_ports.h"
#include "core/runtime/log.h"
#include "flash/regions/tables/builders.h"

namespace {

constexpr u32 kBoardChecksum = 8, kSerdesChecksum = 4616;
constexpr u32 kFirstPortsByte = 818, kPortDistance = 960;
constexpr u8 kOtherSettings = 0x07, kEnabled = 0x08, kCountShift = 4;
constexpr u8 kReasonBeforeAsking = 1;

u32 byte_of_port(int number) { return kFirstPortsByte + static_cast<u32>(number - 1) * kPortDistance; }

void read_setting(u8 byte, BBCRData& state) {
    state.RecoveryEnabled = (byte & kEnabled) != 0;
    state.ConfiguredCount = byte >> kCountShift;
}

u8 with_setting(u8 current, const BBCRData& wanted) {
    const auto next = static_cast<u8>((current & kOtherSettings) | (wanted.RecoveryEnabled ? kEnabled : 0) |
                                      wanted.ConfiguredCount << kCountShift);
    for (const auto& [when, byte] : {std::pair("Current", current), std::pair("New", next)}) {
        VTCXLogMessage(kDebug, "AccessAdapterBBCRConfigData: %s BB SCN Enable Mask=0x%x", when,
                       byte & kEnabled);
        VTCXLogMessage(kDebug, "AccessAdapterBBCRConfigData: %s BB SCN Number=0x%x", when,
                       byte >> kCountShift);
    }
    VTCXLogMessage(kDebug, "AccessAdapterBBCRConfigData: Setting BB CR SCN to new value 0x%x", next);
    return next;
}

int access_region(const SDMDevice& port, BBCRSupportInfo& info, PortSelection::Access access) {
    info.AccessMode = access;
    return access_board_config(
        port, info, [&](base::MutableBytes image) { return AccessAdapterBBCRConfigData(port, info, image); });
}

}  // namespace

bool has_credit_recovery(const SDMDevice& port) { return chip_of(port).regions.credit_recovery; }

int AccessAdapterBBCRConfigData(const SDMDevice& port, BBCRSupportInfo& info, base::MutableBytes image) {
    if (!has_credit_recovery(port)) return kHbaNotSupported;
    const SerdesForm& form = *chip_of(port).regions.serdes;
    if (image.size() < form.end) return kFlashRegionReadFailed;
    VTCXLogMessage(kDebug, "AccessAdapterBBCRConfigData: Signature=0x%x", base::load_le32(image, 0));
    if (base::load_le32(image, 0) != kTamberBoardSignature) return kBbcrSignatureInvalid;

    const bool change = info.AccessMode == PortSelection::kWrite;
    for (int number = 1; number <= kMostPorts; ++number) {
        u8& byte = image[byte_of_port(number)];
        BBCRData& state = info.PortStatus[number - 1];
        if (change) {
            if (info.selects(number)) byte = with_setting(byte, state);
        } else if (port_of_board(port, number)) {
            read_setting(byte, state);
            state.OfflineReason = kReasonBeforeAsking;
        }
    }
    return change ? ComputeFCBoardConfigAreaChecksum(form, image, kBoardChecksum, kSerdesChecksum) : kSuccess;
}

int AccessAdapterBBCRSettings(const Board& board, BBCRSupportInfo& info, base::MutableBytes image) {
    return access_by_template(board, info, image, [&](const Overlay& layout) {
        for (const TemplateLine& line : layout.fields().lines()) {
            if (line.key != FieldKey::CreditRecovery || line.kind != TemplateLine::Kind::Number) continue;
            for (int number = 1; number <= kMostPorts; ++number)
                if (line.offset == byte_of_port(number) && info.selects(number))
                    read_setting(base::load_u8(image, line.offset), info.PortStatus[number - 1]);
        }
    });
}

int GetAdapterBBCRInfo(const SDMDevice& port, BBCRSupportInfo& info) {
    if (!chip_of(port).regions.fec.empty()) return access_region(port, info, PortSelection::kRead);
    VTCXLogMessage(kDebug, "GetAdapterBBCRInfo: Unsupported adapter.");
    return kHbaFeatureUnsupported;
}

int ConfigureAdapterBBCR(const SDMDevice& port, BBCRSupportInfo& info) {
    return has_credit_recovery(port) ? access_region(port, info, PortSelection::kWrite)
                                     : kHbaFeatureUnsupported;
}

int ConfigureAdapterBBCRSCN(const SDMDevice& port, bool enable, u8 count, bool allPorts) {
    if (!has_credit_recovery(port)) return report_unsupported_feature(port, kHbaNotSupported);
    BBCRSupportInfo info(port, allPorts, PortSelection::kWrite);
    info.PortStatus.fill({.RecoveryEnabled = enable, .ConfiguredCount = count});
    return change_switch(port, [&] { return ConfigureAdapterBBCR(port, info); });
}

int ConfigureAllAdaptersBBCRSCN(bool enable, u8 count, bool allPorts) {
    return change_all_adapters(has_credit_recovery, allPorts, [&](auto& port) {
        return ConfigureAdapterBBCRSCN(port, enable, count, allPorts);
    });
}
