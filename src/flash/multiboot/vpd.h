// A multiboot file carries no VPD: after an update the adapter's own gets the new versions, and keeps all
// else. Results are 0, a VPD status (CliStatusCode), or a status word of the FC library.
#pragma once
#include "flash/multiboot/run.h"

namespace flash::multiboot {

// Kallor keeps a copy for each port; one that is damaged is replaced by the other.
int UpdateAndRestoreFCVpds(Run& run);
int UpdateAndRestoreNicVpds(Run& run);

// The later families. Both wait up to 90 seconds for a region that cannot be read yet.
int CheckForValidVpdRegion(Run& run, u32 region);
int UpdateAndRestoreR7VVPD(Run& run);
int UpdateAndRestoreOrvellFcVPD(Run& run, u32 region);  // a blank one counts as updated

void UpdateVpdRetCode(int status);  // for last_vpd_status()

// Completes a line of the progress: 0, or kVpdUpdateFailed.
int tell_vpd_result(const Run& run, int status);

}  // namespace flash::multiboot
