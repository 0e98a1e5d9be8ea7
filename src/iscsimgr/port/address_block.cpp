#include "iscsimgr/port/address_block.h"

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/driver_names.h"
#include "iscsimgr/route/items.h"

namespace iscsi {

Status read_running_acb(const Slot& port, InitBlock& block) {
    block = {};
    return ask(port,
               {.code = EXT_CC_GET_DATA, .sub_code = EXT_SC_GET_ACB, .out = block, .least = sizeof block},
               tdr::GetACB, 0u, block.data());
}

Status read_stored_block(const Slot& port, InitBlock& block, u32 options) {
    return read_item(port, PASSTHRU_INIT_FW_FLASH, block, 0, options);
}

Status get_acb(Slot& port, AddressControlBlock& record) {
    if (!has_address_block(port.hbaModel))
        return FAIL(ISCSI_INCOMPATIBLE, kChecks, "SDGetACB: 7610 hba model.\n");
    InitBlock block;
    if (Status status = read_running_acb(port, block))
        return FAIL(status, kErrors, "SDGetACB: ioctl or TDRAPI function failed, ret = %x\n", status);
    port.acbNotSupported = ISCSI_OK;
    to_record(port, block, record);
    if (Status status = read_stored_block(port, block))
        return FAIL(status, kErrors, "SDGetACB: get passthru failed, ret = %x\n", status);
    record.acbWord52 = with_boot_options(record.acbWord52, block);
    return ISCSI_OK;
}

Status learn_address_block(Slot& port) {
    // A driver that seems too old may only have failed, and is asked again.
    if (port.acbNotSupported.value_or(ISCSI_WRONG_DRIVER) != ISCSI_WRONG_DRIVER) return ISCSI_OK;
    InitBlock scratch;
    Status reason = ISCSI_OK;
    if (!has_address_block(port.hbaModel)) {
        reason = FAIL(ISCSI_WRONG_MODEL, kChecks, "SDGetACBNotSupported: wrong model.\n");
    } else if (Status status = read_running_acb(port, scratch)) {
        if (isBusy(status))
            return FAIL(status, kErrors, "SDGetACBNotSupported: the port does not tell, ret = %x\n", status);
        reason = FAIL(ISCSI_WRONG_DRIVER, kChecks, "SDGetACBNotSupported: wrong driver version.\n");
    }
    port.acbNotSupported = reason;
    return ISCSI_OK;
}

}  // namespace iscsi
