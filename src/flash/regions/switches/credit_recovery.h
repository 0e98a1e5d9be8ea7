// Buffer-to-buffer credit recovery of Tamber ports, as their flash has it. A change takes effect at the next
// reboot.
#pragma once
#include <array>
#include <map>

#include "flash/regions/switches/frame.h"

// As the FC library tells it, too.
struct BBCRData {
    u8 RecoveryEnabled = 0, RecoveryOnline = 0;
    u8 ConfiguredCount = 0, NegotiatedCount = 0;  // BB_SC_N: credits are counted every 2^n frames
    u8 OfflineReason = 0;
};
static_assert(sizeof(BBCRData) == 5);

struct BBCRSupportInfo : PortSelection {
    using PortSelection::PortSelection;
    std::array<BBCRData, kMostPorts> PortStatus{};
    std::map<int, std::string> Unread{};  // by port number: what is told in place of its state
};

bool has_credit_recovery(const SDMDevice& port);

// Silently. A read fills all ports of the adapter, whichever is selected.
int GetAdapterBBCRInfo(const SDMDevice& port, BBCRSupportInfo& info);
int ConfigureAdapterBBCR(const SDMDevice& port, BBCRSupportInfo& info);
int AccessAdapterBBCRConfigData(const SDMDevice& port, BBCRSupportInfo& info, base::MutableBytes image);
// Reads the selected ports where the chip's template names them. A write changes nothing but the sums.
int AccessAdapterBBCRSettings(const Board& board, BBCRSupportInfo& info, base::MutableBytes image);

// The commands. Four bits of the count are stored, also with recovery off.
int ConfigureAdapterBBCRSCN(const SDMDevice& port, bool enable, u8 count, bool allPorts);
int ConfigureAllAdaptersBBCRSCN(bool enable, u8 count, bool allPorts);
