#include "flash/regions/switches/credit_status.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"
#include "report/xml.h"

namespace {

const char* on_or_off(u8 state) { return state == 1 ? "Enabled" : "Disabled"; }

Obstacle refuse_display(const SDMDevice& port) {
    if (!isFirmwareWithBBCRSupport(CleanStr(base::field_text(port.DeviceNodeProperty.FirmwareVersion))))
        return Told{kBbcrFirmwareUnsupported, about(port, "Unsupported firmware on HBA %d (%s)")};
    return has_credit_recovery(port) ? Obstacle() : Told{kHbaNotSupported, unsupported_feature(port)};
}

constexpr char kUnread[] = "Unable to read current BB CR of HBA instance %d %s";

// Whether that was told in place of the port's state.
bool tell_unread(const BBCRSupportInfo& info, int number) {
    const auto unread = info.Unread.find(number);
    if (unread == info.Unread.end()) return false;
    report(kBbcrReadFailed, unread->second);
    return true;
}

void CopyBBCreditData(const SDMDevice& port, BBCRData live, BBCRSupportInfo& info) {
    const int number = GetPortIndex(&port);
    BBCRData& state = info.PortStatus[is_port_number(number) ? number - 1 : 0];
    if (is_port_number(number)) live.ConfiguredCount = state.ConfiguredCount;
    state = live;
}

void print_state(const BBCRData& state, bool live) {
    dkmoPrint(base::format("BB Credits Status: %s", on_or_off(state.RecoveryEnabled)));
    if (state.RecoveryEnabled != 1) return;
    dkmoPrint(base::format("Configured Count : %d", state.ConfiguredCount));
    if (!live) return;
    if (state.RecoveryOnline == 1) {
        dkmoPrint("BB Credits State : Online");
        dkmoPrint(base::format("Negotiated Count : %d", state.NegotiatedCount));
    } else {
        dkmoPrint("BB Credits State : Offline");
        dkmoPrint(
            base::format("Offline Reason   : %s", GetBBCreditOfflineReasonCodeString(state.OfflineReason)));
    }
}

void print_port_heading(const SDMDevice& port, const std::string& adapter) {
    dkmoPrint(kShortRule);
    dkmoPrint(adapter + ": ");
    dkmoPrint(base::format("Port %d: Instance %d", GetPortIndex(&port), port.DeviceNumber));
    dkmoPrint(kShortRule);
}

void print_states(const SDMDevice& port, const BBCRSupportInfo& info, bool live) {
    if (is_port_number(info.PortNumber)) {
        print_port_heading(port, model_text(port) + " (SN " + info.SerialNumber + ")");
        print_state(info.PortStatus[info.PortNumber - 1], live);
    }
    if (info.PortNumber != 0) return;
    for (const SDMDevice* shown : physical_ports_of(port)) {
        const int number = GetPortIndex(shown);
        print_adapter_heading(port, info, number);
        if (!tell_unread(info, number) && is_port_number(number))
            print_state(info.PortStatus[number - 1], live);
    }
}

void XML_EmitDisplayAdapterBBCreditsInfo(const SDMDevice& port, const BBCRSupportInfo& info, bool live) {
    xml_selected_ports(port, info, "BBCRInfo", [&](int number) {
        if (tell_unread(info, number)) return;
        const BBCRData& state = info.PortStatus[number - 1];
        xml_line("<BBCredits>%s</BBCredits>", on_or_off(state.RecoveryEnabled));
        if (info.PortNumber != 0) return xml_line("<Count>%d</Count>", state.ConfiguredCount);
        xml_line("<ConfiguredCount>%d</ConfiguredCount>", state.ConfiguredCount);
        if (!live) return;
        xml_line("<BBCRState>%s</BBCRState>", state.RecoveryOnline == 1 ? "Online" : "Offline");
        if (state.RecoveryOnline == 1)
            xml_line("<NegotiatedCount>%d</NegotiatedCount>", state.NegotiatedCount);
        else  // readers know the element by this spelling
            xml_line("<OfflineReasion>%s</OfflineReasion>",
                     GetBBCreditOfflineReasonCodeString(state.OfflineReason));
    });
}

void XML_EmitDisplayAdapterBBCreditsStats(const SDMDevice& port, u8 online, u32 received, u32 transmitted) {
    const XmlDocument document;
    const XmlPort adapter(&port);
    const XmlElement page("BBCRStats"), element("Port");
    xml_line("<PortNumber>%d</PortNumber>", GetPortIndex(&port));
    xml_line("<Model>%s</Model>", model_text(port).c_str());
    xml_line("<BBCrState>%s</BBCrState>", on_or_off(online));
    xml_line("<TransmittedCreditsLoss>%u</TransmittedCreditsLoss>", transmitted);
    xml_line("<ReceivedCreditsLoss>%u</ReceivedCreditsLoss>", received);
}

void print_losses(const std::string& transmitted = "Disabled", const std::string& received = "Disabled") {
    dkmoPrint("Transmitted Credits Loss: " + transmitted);
    dkmoPrint("Received Credits Loss   : " + received);
}

}  // namespace

int GetAdapterBBCreditInfo(const SDMDevice& port, BBCRData& live) {
    if (!has_credit_recovery(port)) return kHbaNotFound;
    const u32 status = SDGetBBCRData(port.DeviceHandle, 0, &live);
    VTCXLogMessage(kDebug, "GetAdapterBBCreditInfo: SDGetBBCRData() return 0x%x (%s)", status,
                   SDGetErrorString(status));
    return status == SDM_OK ? kSuccess : status == SDM_UNKNOWN ? kBbcrLinkDown : kBbcrReadFailed;
}

int GetAdapterBBCreditData(const SDMDevice& port, BBCRSupportInfo& info, bool allPorts) {
    if (!has_credit_recovery(port)) return kHbaFeatureUnsupported;
    int result = kSuccess;
    for (const SDMDevice* asked : physical_ports_of(port)) {
        if (!allPorts && asked != &port) continue;
        BBCRData live;
        const int status = GetAdapterBBCreditInfo(*asked, live);
        VTCXLogMessage(kDebug, "GetAdapterBBCreditData: GetAdapterBBCreditInfo(HBA instance %d) return %d",
                       asked->DeviceNumber, status);
        if (status == kSuccess) CopyBBCreditData(*asked, live, info);
        if (status == kSuccess || (allPorts && status == kBbcrLinkDown)) continue;
        if (!allPorts) return status;
        info.Unread[GetPortIndex(asked)] = about(*asked, kUnread);
        result = kBbcrReadFailed;
    }
    return result;
}

int GetAdapterFwPrivateStats(const SDMDevice& port, u32& received, u32& transmitted) {
    constexpr u32 kSize = 512, FpmRcvdBufCrLost = 240, FpmXmtBufCrLost = 244;
    if (!has_credit_recovery(port)) return kHbaNotFound;
    std::array<u8, kSize> statistics{};
    if (SDGetPrivStats(port.DeviceHandle, 0, statistics.data(), kSize) != SDM_OK)
        return kBbcrStatisticsFailed;
    received = base::load_le32(statistics, FpmRcvdBufCrLost);
    transmitted = base::load_le32(statistics, FpmXmtBufCrLost);
    VTCXLogMessage(kDebug, " GetAdapterFwPrivateStats:  FpmRcvdBufCrLost=0x%x", received);
    VTCXLogMessage(kDebug, " GetAdapterFwPrivateStats:  FpmXmtBufCrLost=0x%x", transmitted);
    return kSuccess;
}

const char* GetBBCreditOfflineReasonCodeString(u8 code) {
    static constexpr const char* kReasons[] = {"Unknown",
                                               "Unsupported Port Speed",
                                               "Unsupported Peer Port",
                                               "Unsupported Switch Port",
                                               "Login Reject",
                                               "Link Down",
                                               "No Fabric",
                                               "Firmware not ready",
                                               "ID Not Found"};
    if (code < std::size(kReasons)) return kReasons[code];
    VTCXLogMessage(kDebug, "GetBBCreditOfflineReasonCodeString: 0x%X", code);
    return "Error";
}

void PrintBBCrData(const BBCRData& live) {
    dkmoPrint(base::format("Configured BBSCN: 0x%X", live.ConfiguredCount));
    print_state(live, true);
}

int DisplayAdapterBBCreditsInfo(const SDMDevice& port, bool allPorts, bool live) {
    if (auto obstacle = refuse_display(port)) return report(*obstacle);
    BBCRSupportInfo info(port, allPorts, PortSelection::kRead);
    VTCXLogMessage(kDebug, "DisplayAdapterBBCreditsInfo: HBA %d (%s) Port=%d", port.DeviceNumber,
                   info.Model.c_str(), info.PortNumber);
    VTCXLogMessage(kDebug, "DisplayAdapterBBCreditsInfo: bEnableBBCr=%d", live);
    int status = GetAdapterBBCRInfo(port, info);
    if (status == kSuccess && live) status = GetAdapterBBCreditData(port, info, allPorts);
    if (status == kBbcrLinkDown)
        VTCXLogMessage(kDebug, "DisplayAdapterBBCreditsInfo:\t Link down, use config data");
    else if (status != kSuccess && info.Unread.empty())
        return report(status, about(port, kUnread));
    (command.xml() ? XML_EmitDisplayAdapterBBCreditsInfo : print_states)(port, info, live);
    return status;
}

int DisplayAllAdaptersBBCreditsInfo(bool allPorts, bool live) {
    return display_all_adapters(has_credit_recovery, allPorts, [&](auto& port) {
        return DisplayAdapterBBCreditsInfo(port, allPorts, live);
    });
}

int DisplayAdapterBBCreditsStats(const SDMDevice& port) {
    if (auto obstacle = refuse_display(port)) return report(*obstacle);
    BBCRData live;
    int status = GetAdapterBBCreditInfo(port, live);
    VTCXLogMessage(kDebug, "DisplayAdapterBBCreditsStats: GetAdapterBBCreditInfo() return %d", status);
    if (status != kSuccess) {
        print_losses();
        return status;
    }
    u32 received = 0, transmitted = 0;
    status = GetAdapterFwPrivateStats(port, received, transmitted);
    VTCXLogMessage(kDebug, "DisplayAdapterBBCreditsStats: GetAdapterFwPrivateStats() return %d", status);
    if (status != kSuccess) return tell({status});

    if (command.xml()) {
        XML_EmitDisplayAdapterBBCreditsStats(port, live.RecoveryOnline, received, transmitted);
        return kSuccess;
    }
    print_port_heading(port, model_text(port));
    if (live.RecoveryEnabled == 1)
        print_losses(std::to_string(transmitted), std::to_string(received));
    else
        print_losses();
    return kSuccess;
}
