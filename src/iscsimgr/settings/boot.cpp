#include "iscsimgr/settings/boot.h"

#include "iscsimgr/firmware/boot_images.h"
#include "iscsimgr/firmware/flash_host.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/records/fields.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"
#include "iscsimgr/settings/parameter_area.h"

namespace iscsi {

namespace {
using BootcodeSettings = std::array<u8, 20>;
constexpr Field kBootFields[] = {
    {0, MEMBER(BootcodeInfo, BootOptions)},   {2, MEMBER(BootcodeInfo, PrimaryTargetId)},
    {3, MEMBER(BootcodeInfo, PrimaryLun)},    {11, MEMBER(BootcodeInfo, SecondaryTargetId)},
    {12, MEMBER(BootcodeInfo, SecondaryLun)},
};

// The region of a converged card has settings for four ports, but the image that is written holds two.
constexpr i32 kPortsInImage = 2, kPortsInRegion = 4;

Status settings_place(Slot& port, i32 ports, u32& offset) {
    constexpr u32 kInOwnFunction = 0x1B0;
    offset = nvram_places(port.hbaModel).boot_settings;
    if (port.hbaModel == ISCSI_MODEL_7610) return ISCSI_OK;
    if (takes_single_parameters(port)) {
        offset = kNvramOfOwnFunction | kInOwnFunction;
        return ISCSI_OK;
    }
    learn_port_number(port);
    if (port.physicalPortNum == -1)
        return FAIL(
            ISCSI_INVALID_PARAMETER, kErrors,
            "Error globalDevice[Device].physicalPortNum not Initialized with cvutil_GetR7Params1() data\n");
    if (port.physicalPortNum >= ports)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors,
                    "Error globalDevice[Device].physicalPortNum value is not valid=%d\n",
                    port.physicalPortNum);
    offset += kNvramPortDistance * static_cast<u32>(port.physicalPortNum);
    return ISCSI_OK;
}

Status read_settings(Slot& port, BootcodeSettings& settings) {
    u32 offset = 0;
    if (Status status = settings_place(port, port.converged() ? kPortsInRegion : kPortsInImage, offset))
        return status;
    if (port.converged()) {
        const Status status = read_from_region(port, kRegionIscsiParameters, offset, settings);
        if (status) TRACE(kErrors, "Error Reading Bootcode config in Flash, status=0x%x\n", status);
        return status;
    }
    const MailboxReply reply = read_nvram(port, offset, settings);
    if (reply.sent) TRACE(kErrors, "SDM: Get BootcodeInfo mbx failed! statusRet: %x \n", reply.sent);
    const Status status =
        status_of(reply, {"Enter: SDGetBootcodeInfo, get passthru failed, statusRet = %#x\n",
                          "Enter: SDGetBootcodeInfo, get passthru failed, failureCode = %#x\n"});
    return status ? ISCSI_FAILED : ISCSI_OK;
}

Status cvutil_GetBootcodeInfo(Slot& port, BootcodeInfo& info) {
    constexpr u16 kErased = 0xFFFF;
    TRACE(kDetails, "Enter cvutil_GetBootcodeInfo()\n");
    BootcodeSettings settings;
    if (Status status = read_settings(port, settings)) return status;
    if (base::load_le16(settings, 0) == kErased)
        TRACE(kErrors, "****WARNING **** SDGetBootcodeInfo, Boot Parameter FLASH/NVRAM Not Initialized\n");
    else
        fields_to_record(kBootFields, 0, settings, room_of(info));
    TRACE(kDetails, "Exit cvutil_GetBootcodeInfo() - RC=0x%x\n", ISCSI_OK);
    return ISCSI_OK;
}

u8 fc_boot_ports(const Slot& port) {
    const i32 told = port.PhysPortCount;
    const u32 ports = told >= 0 && told <= kPortsInRegion ? static_cast<u32>(told) : kPortsInImage;
    FlashPortId id(port);
    u32 sum = 0;
    for (u32 number = 0; number < ports; ++number) {
        CVFU_BOOTINFO_T boot{};
        cvfuGetPortBootInfo(id, port.DeviceID, number, &boot);
        sum += (number + 1) * boot.FCBFSEnabled;
    }
    return static_cast<u8>(sum);
}
}  // namespace

Status get_boot_info(Slot& port, BootcodeInfo& info) {
    info = {};
    const Status status = cvutil_GetBootcodeInfo(port, info);
    if (status == ISCSI_OK) cvutil_GetBootcodeVersion(port, info);
    if (port.converged()) info.FcBootPorts = fc_boot_ports(port);
    return status;
}

Status set_boot_info(Slot& port, const BootcodeInfo& info) {
    if (BootcodeInfo now; get_boot_info(port, now) == ISCSI_OK && std::memcmp(&now, &info, sizeof now) == 0)
        return ISCSI_OK;

    BootcodeSettings settings;
    fields_to_block(kBootFields, 0, base::bytes_of_record(info), settings);
    Parameter change = {0, settings};
    if (Status status = settings_place(port, kPortsInImage, change.offset)) return status;
    return store_parameters(
        port, {&change, 1},
        {.not_sent = "SDSetBootcodeInfo: set passthru failed, ret = %x.\n",
         .not_done = "SDSetBootcodeInfo: get passthru failed, ret = %x.\n",
         .not_read =
             "SDSetBootcodeInfo() exit -Error Reading iSCSI Parameters config in Flash, status=0x%x\n",
         .unread = ISCSI_MAILBOX_FAILED});
}

}  // namespace iscsi
