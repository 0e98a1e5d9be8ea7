// What targets and their LUNs answer to SCSI commands, whatever road these take.
#pragma once
#include <array>

#include "sim/machine/machine.h"

namespace sim {

enum class ScsiStatus : u8 { Good = 0, CheckCondition = 2, NoAnswer = 0xFF };

struct ScsiAnswer {
    ScsiStatus status = ScsiStatus::Good;
    std::vector<u8> data = {};
    std::array<u8, 18> sense = {};  // fixed format
};

ScsiAnswer run_scsi(Session& session, Record& target, u16 lun, base::Bytes command, base::Bytes data_out);

}  // namespace sim
