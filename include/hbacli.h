/* The management engine, libhbacli: all that it exports, a header for each subject.
 *
 * A host program calls SetAppPath() once, then for each command RunFCCommandLine() and cleanup(): for that,
 * hbacli/commands.h is enough. */
#ifndef HBACLI_H
#define HBACLI_H

#include "flash_update.h"
#include "hbacli/address.h"
#include "hbacli/alarms.h"
#include "hbacli/commands.h"
#include "hbacli/driver_features.h"
#include "hbacli/failover.h"
#include "hbacli/failover_tables.h"
#include "hbacli/files.h"
#include "hbacli/host.h"
#include "hbacli/log.h"
#include "hbacli/numbers.h"
#include "hbacli/nvram.h"
#include "hbacli/ports.h"
#include "hbacli/preferences.h"
#include "hbacli/runtime.h"
#include "hbacli/scsi.h"
#include "hbacli/text.h"

#endif
