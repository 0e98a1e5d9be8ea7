#include "iscsimgr/settings/adapter.h"

#include <bit>

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"
#include "iscsimgr/settings/parameter_area.h"

namespace iscsi {

namespace {
using base::bytes_of_record;

constexpr u32 kFirstLink = 48, kSecondLink = 80, kValueA = 148, kValueB = 154;
u32 alias_place(const Slot& port) { return port.converged() ? 159 : 160; }

// Value B is stored with its high half first.
u32 halves_swapped(u32 value) { return std::rotl(value, 16); }

Status get_converged_parameters(Slot& port, HbaLevelParams& params) {
    params = {};
    ParameterImage image;
    if (Status status = read_from_region(port, kRegionIscsiParameters, 0, image))
        return FAIL(status, kErrors, "Error Reading iSCSI Parameters config in Flash, status=0x%x\n", status);
    TRACE(kDetails, "INFO Only: iSCSI Params, Flash Cksum=0x%x, Calculated Cksum=0x%x\n",
          base::load_le16(image, image.size() - 2), cvutil_bufferCheckSum(image));
    base::store_text(room_of(params.alias), 0, base::text_at(image, alias_place(port), sizeof params.alias));
    return ISCSI_OK;
}
}  // namespace

Status get_adapter_parameters(Slot& port, HbaLevelParams& params) {
    if (port.converged()) return get_converged_parameters(port, params);
    if (Status status = cvutil_GetHBA_NVRAM(port, room_of(params.TCPMaxWindowSize),
                                            nvram_places(port.hbaModel).window_size))
        return status;
    if (port.hbaModel == ISCSI_MODEL_7630) {
        if (Status status = cvutil_GetHBA_NVRAM(port, room_of(params.valueA), kValueA)) return status;
        if (Status status = cvutil_GetHBA_NVRAM(port, room_of(params.valueB), kValueB)) return status;
        params.valueB = halves_swapped(params.valueB);
    }
    return cvutil_GetHBA_NVRAM(port, room_of(params.alias), alias_place(port));
}

Status set_adapter_parameters(Slot& port, const HbaLevelParams& params) {
    if (port.isTDRAPIMode) TRACE(kDetails, "Enter: SDSetHBALevelParams TDRAPI\n");
    const u32 value_b = halves_swapped(params.valueB);
    std::vector<Parameter> changes = {
        {nvram_places(port.hbaModel).window_size, bytes_of_record(params.TCPMaxWindowSize)}};
    if (port.hbaModel == ISCSI_MODEL_7630) changes.push_back({kValueA, bytes_of_record(params.valueA)});
    if (port.hbaModel == ISCSI_MODEL_7630 && value_b != 0)
        changes.push_back({kValueB, bytes_of_record(value_b)});
    changes.push_back({alias_place(port), bytes_of_record(params.alias)});
    return store_parameters(port, changes,
                            {"SDSetHBALevelParams set passthru failed! statusRet: %x \n",
                             "SDSetHBALevelParams get passthru failed! statusRet: %x \n"});
}

Status set_window_size(Slot& port, u16 size) {
    if (port.isTDRAPIMode) TRACE(kDetails, "Enter: SDSetTCPMaxWindowSize() TDRAPI\n");
    const Parameter change = {nvram_places(port.hbaModel).window_size, bytes_of_record(size)};
    return store_parameters(port, {&change, 1},
                            {"SDSetTCPMaxWindowSize set passthru failed! statusRet: %x \n",
                             "SDSetTCPMaxWindowSize get passthru failed! statusRet: %x \n"});
}

Status set_alias(Slot& port, std::string_view alias) {
    char field[sizeof HbaLevelParams::alias] = {};  // a text that fills it has no terminator
    alias.copy(field, sizeof field);
    const Parameter change = {alias_place(port), bytes_of_record(field)};
    return store_parameters(
        port, {&change, 1},
        {"SDSetHBAAlias: set passthru failed, ret = %x.\n", "SDSetHBAAlias: get passthru failed, ret = %x.\n",
         "Error Reading (HBA Alias)/iSCSI Parameters config in Flash, status=0x%x\n",
         "Error Writing (HBA Alias)/iSCSI Parameters config in Flash, status=0x%x\n"});
}

Status get_link_settings(const Slot& port, u16& settings) {
    bool first = false;
    if (Status status = is_first_port(port, first)) return status;
    return cvutil_GetHBA_NVRAM(port, room_of(settings), first ? kFirstLink : kSecondLink);
}

Status set_link_settings(Slot& port, u16 settings) {
    bool first = port.physicalPortNum == 0;
    if (port.physicalPortNum < 0) {
        if (port.mac_addr.empty())
            return FAIL(ISCSI_INVALID_INIT_DATA, kErrors,
                        "SDSetAutoNegFlowCntlLinkSpd: without its address, the port may be either.\n");
        if (Status status = is_first_port(port, first)) return status;
    }
    const Parameter change = {first ? kFirstLink : kSecondLink, bytes_of_record(settings)};
    return store_parameters(port, {&change, 1},
                            {.not_sent = "SDSetAutoNegFlowCntlLinkSpd: Set passthru failed.\n",
                             .not_done = "SDSetAutoNegFlowCntlLinkSpd mbx failed! statusRet: %x mbx: %x\n",
                             .checksums = "iSCSI NVRAM, Prior Cksum=0x%x, New Cksum=0x%x\n"});
}

}  // namespace iscsi
