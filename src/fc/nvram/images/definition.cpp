#include "fc/nvram/images/definition.h"

#include <unistd.h>

#include "base/maker.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/paths.h"

namespace {
std::string definition_in(const std::string& folder, const char* number) {
    return base::format("%s/%s/nvram%s.dat", installed_folder("nvramdefs").c_str(), folder.c_str(), number);
}
}  // namespace

std::string default_definition(const char* number) { return definition_in("default", number); }

Definition FindNVRAMDir(const SDMDevice& port, SubsystemIds ids) {
    const std::string folder = ids.vendor == MakerPciVendorId
                                   ? base::format("x%04x", ids.device)
                                   : base::format("x%04xx%04x", ids.vendor, ids.device);
    const std::string own = definition_in(folder, chip_of(port).nvram.own_definition);
    if (access(own.c_str(), R_OK) == 0) return {own, IdCheck::Compare};
    return {default_definition(chip_of(port).nvram.default_definition), IdCheck::Skip};
}
