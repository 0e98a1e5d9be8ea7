// The exported calls about beacon, transceiver, parity and minidumps.
#include <utility>

#include "nicmgr/api/port_call.h"
#include "nicmgr/backend/sd/transceiver.h"

GETTER(cnaGetParityInfo, ParityInfo)
GETTER(cnaGetMiniDumpPhase2Caps, MiniDumpPhase2Caps)
GETTER(cnaGetFwMiniDumpState, FwMiniDumpState)
SETTER(cnaSetFwMiniDumpState, FwMiniDumpState)
GETTER(cnaGetFwMiniDumpCaptureMask, FwMiniDumpCaptureMask)
SETTER(cnaSetFwMiniDumpCaptureMask, FwMiniDumpCaptureMask)
GETTER(cnaGetPortBeaconStatus, PortBeaconStatus)

CNA_STATUS cnaSetParityControl(CNA_HANDLE port, CNA_UINT32 value) {
    if (value > CVTOOLS_PARITY_ALL) return refuse(CNA_STATUS_OUT_OF_RANGE);
    return set_setting(__func__, setting::ParityControl, port, value);
}

CNA_STATUS cnaGetBoardTemperature(CNA_HANDLE port, CNA_UINT32* temperature, CNA_UINT32*) {
    return get_setting(__func__, setting::BoardTemperature, port, temperature);
}

CNA_STATUS cnaSetPortBeaconStatus(CNA_HANDLE port, CNA_UINT32 beacon) {
    if (beacon != CNA_BEACON_ON && beacon != CNA_BEACON_OFF) return refuse(CNA_STATUS_BAD_PARAMETER);
    return set_setting(__func__, setting::PortBeaconStatus, port, beacon);
}

CNA_STATUS cnaGetPortBeaconCapabilities(CNA_HANDLE handle, CNA_BOOLEAN* allowGet, CNA_BOOLEAN* allowSet) {
    return when_loaded(allowGet && allowSet, [&] {
        if (Port port; gDemoEnabled) {
            Place place;
            if (CNA_STATUS status = check_port("cnaGetPortBeaconCapabilities", handle, kParseOnly, port))
                return status;
            if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
        }
        *allowGet = gDemoEnabled;
        *allowSet = CNA_TRUE;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetDMIDiagTestCaps(CNA_HANDLE handle, CNA_DIAG_TEST_CAPS* caps) {
    return on_port(__func__, handle, 0, cleared(caps), [&](Port& port) {
        caps->support = port.accessMode == AccessMode::Sd;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetTransceiverDMIData(CNA_HANDLE handle, CNA_SIZE* size, void* buffer) {
    if (!size || !buffer) return CNA_STATUS_BAD_PARAMETER;
    return on_port(__func__, handle, kParseOnly | kProfiled, true, [&](Port& port) {
        base::transceiver::Image pages;
        if (CNA_STATUS status = sdGetTransceiverDMIData(port, pages)) return status;
        const std::size_t room = std::exchange(*size, pages.size());
        std::memset(buffer, 0, room);
        std::memcpy(buffer, pages.data(), std::min(room, pages.size()));
        return room < pages.size() ? CNA_STATUS_BUFFER_TOO_SMALL : CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetParsedTransceiverDMIData(CNA_HANDLE handle, CNA_DMI_MEDIA* media,
                                          CNA_DMI_ENVIRONMENT* sensors) {
    return on_port(__func__, handle, kParseOnly, true, [&](Port& port) {
        base::transceiver::Image pages;
        if (CNA_STATUS status = sdGetTransceiverDMIData(port, pages)) {
            LOG_ERROR("cnaGetTransceiverDMIData() failed with error %d:%s", WITH_TEXT(status));
            return status;
        }
        if (media) *media = media_of(pages);
        if (sensors) *sensors = sensors_of(pages);
        return CNA_STATUS_OK;
    });
}
