// The engine's parameters: some for each of its two ports, the others for both.
#pragma once
#include <optional>
#include <string>

#include "core/board/device.h"
#include "core/runtime/parameters.h"

enum EnginePauseType : u32 { kStandardPause = 1, kPriorityFlowControl = 2 };

struct VestraParams {
    u32 PortSelection = 0;
    u32 PortType = 0;  // 0 access, 1 trunk
    u32 PauseType = 0;
    u32 FCoECOS = 0;
    u32 FirmwareUpdateTimeOut = 0, VestraTimeOut = 0;  // 100 ms
    u32 RetryCount = 0;
    u32 PriorityPauseMask = 0;  // a bit for each priority
    u32 FCoEConfig = 0, FCoEConfigMin = 0,
        FCoEConfigMax = 0;  // frame formats: 0 before T11, 1 T11 revision 0
    u32 FCoEConfigEnable = 0;
    u32 FCMap = 0;               // three bytes
    std::size_t reply_size = 0;  // what lay beyond it has been taken for 0
};

// The rows of what a user may give, for the command line and the menus.
enum EngineParameter : std::size_t {
    kEnginePortSelection,
    kEnginePortType,
    kEnginePauseType,
    kEngineCos,
    kEngineRetryCount,
    kEngineUpdateTimeOut,
    kEngineTimeOut,
    kEnginePauseMask,
    kEngineFrameFormat,
    kEngineLeastFormat,
    kEngineMostFormat,
    kEngineFormatEnable,
    kEngineFcMap,
};
UserParameters InitializeVestraParamTable();  // with nothing given
u32 engine_parameter(const VestraParams& parameters, EngineParameter row);
std::optional<u32> GetVestraPauseBitMask(std::string_view priorities);  // "0,3,7"
std::string pause_mask_text(u32 mask);                                  // "0[x] 1[ ] ..."
std::string fc_map_text(u32 map);

// Reading and writing tell the user nothing; the merge says what it refuses.
int GetVestraParams(const SDMDevice& port, VestraParams& parameters, int engine_port);
VestraParams UpdateVestraLocalParams(base::Bytes reply, int engine_port);
bool IsVestraConfigChanged(const UserParameters& given, const VestraParams& parameters);
int UpdateUserVestraParamsConfig(const SDMDevice& port, const UserParameters& given,
                                 VestraParams& parameters);
int UpdateVestraParams(const SDMDevice& port, const VestraParams& parameters, int engine_port);

int DisplayVestraParameters(SDMDevice& port, int engine_port);
int SetVestraParameters(SDMDevice& port, int engine_port, const UserParameters& given);

// The two forms of the display, the second as an element alone.
void PrintVestraParams(const SDMDevice& port, const VestraParams& parameters, int engine_port);
void XML_EmitVestraParametersSettingInfo(const VestraParams& parameters);

// Preferences without which a parameter is neither shown nor set.
constexpr char kRetryCountKey[] = "node.vestra.params.retrycount.enable";
constexpr char kUpdateTimeOutKey[] = "node.vestra.params.updatefwtimeout.enable";
constexpr char kTimeOutKey[] = "node.vestra.params.timeout.enable";
constexpr char kFcMapKey[] = "node.vestra.params.fcmap.enable";
