// The exported calls about data center bridging.
#include "nicmgr/api/port_call.h"

GETTER(cnaGetDCBXEnabled, DCBXEnabled)
SETTER(cnaSetDCBXEnabled, DCBXEnabled)
GETTER(cnaGetOperDCBXEnabled, OperDCBXEnabled)
GETTER(cnaGetDCBXConfig, DCBXConfig)
GETTER(cnaGetDCBXTLVParams, DCBXTLVParams)
GETTER(cnaGetBandwidthConfig, BandwidthConfig)
GETTER(cnaGetFCTrafficCOS, FCTrafficCOS)
SETTER(cnaSetFCTrafficCOS, FCTrafficCOS)

CNA_STATUS cnaSetDCBXConfig(CNA_HANDLE port, CNA_DCBX_PORT_CONFIG* config) {
    return config ? set_setting(__func__, setting::DCBXConfig, port, *config)
                  : refuse(CNA_STATUS_BAD_PARAMETER);
}

CNA_STATUS cnaGetDCBXFlashParams(CNA_HANDLE port, void* record) {
    return get_setting(__func__, setting::DCBXFlashParams, port, static_cast<DcbxFlashRecord*>(record));
}

CNA_STATUS cnaGetDCBXCapabilities(CNA_HANDLE handle, CNA_DCBX_CAPABILITIES* caps) {
    return on_port(__func__, handle, setting::DCBXCapabilities.flags, caps, [&](Port& port) {
        std::memset(caps, 0, offsetof(CNA_DCBX_CAPABILITIES, reserved1));
        caps->GetDCBXEnabled = caps->SetDCBXEnabled = caps->GetBandwidthConfig = caps->SetBandwidthConfig =
            caps->GetOperBandwidthConfig = CNA_TRUE;
        return setting::DCBXCapabilities.get(port, *caps);
    });
}

CNA_STATUS cnaGetRawDCBXTLVParams(CNA_HANDLE handle, CNA_UINT8* buffer, CNA_UINT32* size, CNA_UINT64*) {
    return on_port(__func__, handle, kParseOnly, size, [&](Port& port) {
        return port.accessMode == AccessMode::Fr ? frGetRawDCBXTLVParams(port, buffer, *size)
                                                 : CNA_STATUS_NOT_SUPPORTED;
    });
}

// No back end knows what is in operation.
CNA_STATUS cnaGetOperBandwidthConfig(CNA_HANDLE handle, CNA_BANDWIDTH_CONFIG* config) {
    return on_port(__func__, handle, kProfiled, cleared(config), [&](Port& port) {
        if (port.accessMode != AccessMode::Sd)
            for (base::MutableBytes list :
                 {base::MutableBytes(config->FCoEPriorityList), base::MutableBytes(config->NICPriorityList)})
                base::store_text(list, 0, "None");
        return CNA_STATUS_NOT_SUPPORTED;
    });
}

CNA_STATUS cnaSetBandwidthConfig(CNA_HANDLE port, CNA_BANDWIDTH_CONFIG config) {
    if (config.FCoEBandwidthPercent > 100) {
        LOG_ERROR("FCoEBandwidthPercent (%d) is out of range (0..100)", config.FCoEBandwidthPercent);
        return refuse(CNA_STATUS_OUT_OF_RANGE);
    }
    if (config.FCoEStrictCOS > 7) {
        LOG_ERROR("FCoEStrictCOS (%d) is out of range (0..7)", config.FCoEStrictCOS);
        return refuse(CNA_STATUS_OUT_OF_RANGE);
    }
    return set_setting(__func__, setting::BandwidthConfig, port, config);
}

CNA_STATUS cnaGetFCoELinkage(CNA_HANDLE handle, CNA_FCOE_LINKAGE** rows, CNA_UINT32* count) {
    return on_port(__func__, handle, setting::FCoELinkage.flags, cleared(rows) && cleared(count),
                   [&](Port& port) {
                       CNA_FCOE_LINKAGE row{};
                       if (CNA_STATUS status = setting::FCoELinkage.get(port, row)) return status;
                       *rows = hand_out_rows<CNA_FCOE_LINKAGE>({&row, 1});
                       *count = 1;
                       return CNA_STATUS_OK;
                   });
}
