#include "port/info/temperature.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/version_gates.h"
#include "core/runtime/log.h"

namespace {
bool has_reading(const SDMDevice& port) {
    Temperature kind = chip_of(port).temperature;
    return kind == Temperature::Read || (kind == Temperature::SomeBoards && isOstrikHBA(port));
}

int code_of(u32 status) {
    switch (status) {
        case SDM_OK:
            return 0;
        case SDM_BUFFER_TOO_SMALL:
            return kTemperatureBuffer;
        case SDM_MAILBOX_FAILED:
            return kTemperatureMailboxFailed;
        case SDM_NOT_SUPPORTED:
            return kTemperatureMailboxUnsupported;
        default:
            return kTemperatureReadFailed;
    }
}
}  // namespace

int GetAdapterAsicBoardTemperature(const SDMDevice& port, ThermalTemperatureInfo& reading) {
    if (chip_of(port).temperature == Temperature::None) return kHbaNotFound;
    if (!has_reading(port)) {
        reading.code = 601;
        reading.status = kHbaNotSupported;
        return kHbaFeatureUnsupported;
    }
    u32 status = SDM_MAILBOX_FAILED;  // what firmware would say that is too old to be asked
    reading.code = kTemperatureMailboxFailed;
    if (isFirmwareWithTemperatureReadSupport(running_firmware(port)))
        status = read_board_temperature(port, reading);
    VTCXLogMessage(kWarning, "GetAdapterAsicBoardTemperature: SDGetBoardTemp() return 0x%x (%s)", status,
                   SDGetErrorString(status));
    return reading.code;
}

u32 read_board_temperature(const SDMDevice& port, ThermalTemperatureInfo& reading) {
    struct {
        i16 degrees;
        u16 fraction;
        u8 rest[60];
    } answer{};
    static_assert(sizeof(answer) == 64);
    const u32 status = SDGetBoardTemp(port.DeviceHandle, 0, &answer, sizeof(answer));
    if (status == SDM_OK) {
        reading.temperature = answer.degrees;
        reading.fraction = static_cast<i16>(answer.fraction);
    }
    reading.code = static_cast<i16>(code_of(status));
    return status;
}
