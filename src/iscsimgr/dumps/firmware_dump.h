// Dumps of the firmware's state.
#pragma once
#include <vector>

#include "iscsimgr/dumps.h"
#include "iscsimgr/dumps/dump_file.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// From the first source that has one: the saved dumps of this port and of the other, then their firmware.
Status get_newest_dump(Slot& port, u64 not_before, const char* path);
Status read_dump_from_firmware(const Slot& port, u64 not_before, const char* path);

Status trigger_dump(Slot& port);
Status get_dump_configuration(const Slot& port, MiniDumpConfig& config);
Status set_dump_configuration(const Slot& port, const MiniDumpConfig& config);

Status read_crash_record(const Slot& port, const DumpFile& file, std::vector<u8>& dump);  // for the file

}  // namespace iscsi
