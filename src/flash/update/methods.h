// The way in which a port's flash is written, by its chip, its board and the host.
#pragma once
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "flash/update/request.h"
#include "flash/update/result.h"
#include "port/templates/data_file.h"

constexpr char kNoUpdateOfAdapter[] = "Flash update is not supported with this HBA (Instance %u - %s)!";

FlashUpdateMethod doKXPCheckForOptionROM(const SDMDevice& port);
bool has_vmware_inbox_driver(const SDMDevice& port);

// Whether a menu offers the flash commands: an UpdatePort as a number, or kFlashUpdateUnsupported.
int disableOptionROMCmdOnHBA(const SDMDevice& port);
inline UpdatePort update_role(const SDMDevice& port) {
    return static_cast<UpdatePort>(disableOptionROMCmdOnHBA(port));
}

// Writes the region of the port's chip from a file, and shows how that went.
UpdateResult run_method(FlashUpdateMethod method, const SDMDevice& port, const DataFile& file,
                        const UpdateOptions& options);
