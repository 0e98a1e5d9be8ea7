// The way to the FCoE bridge engine, through an FC port of its adapter. Converged adapters answer the request
// for their Ethernet counters the same way. Each call holds the core lock, and tells the user nothing.
#pragma once
#include <string>
#include <vector>

#include "base/outside/vestra.h"
#include "core/board/device.h"

struct VestraStatusRecord {
    int Status = 0;
    std::string Message = {};  // of a failure
};
struct VestraVersion : VestraStatusRecord {
    u32 FwVersion = 0;
    bool GoldenImage = false;
};
struct VestraReply : VestraStatusRecord {
    std::vector<u8> Data;  // as much as the engine returned
};

VestraStatusRecord ResetVestraASIC(const SDMDevice& port);
VestraVersion GetVestraFWVersion(const SDMDevice& port);
VestraStatusRecord UpdateVestraFirmware(const SDMDevice& port, base::Bytes image);  // waits up to 20 seconds

VestraReply read_engine_memory(const SDMDevice& port, u32 address, u32 size);
VestraReply write_engine_memory(const SDMDevice& port, u32 address, base::Bytes data);
VestraReply engine_information(const SDMDevice& port, VestraInfo type, u32 context = 0);

// All requests are sent, also behind one that failed.
struct VestraConfig {
    VestraConfigId ConfigParamID;
    u32 ConfigParamData0, ConfigParamData1;
};
VestraStatusRecord VestraManage_V2(const SDMDevice& port, const std::vector<VestraConfig>& requests);

// The counters of a converged adapter's Ethernet port, laid out as counters.h tells. 0, or
// kEngineXgmacFailed.
int GetLinuxXGMACStats(const SDMDevice& port, std::vector<u8>& counters);
