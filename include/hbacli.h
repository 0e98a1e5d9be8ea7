/* The management engine, libhbacli: all that it exports, a header for each subject. They need C11 or C++11.
 *
 * A host program calls SetAppPath() once, then for each command RunFCCommandLine() and cleanup(): for that,
 * hbacli/commands.h is enough.
 *
 * What may surprise:
 * - A command takes over SIGINT, SIGHUP and SIGTERM, which then end the process with 255 once no adapter is
 *   being written. It ignores SIGPIPE and sets the locale from the environment.
 * - It ends the process, with 1, when that is not root's.
 * - "-o FILE" appends to the file, and "-a" switches the LED over instead of on.
 * - A command that menu.properties has closed does nothing and mostly returns 0.
 * - Statuses go above 255. As an exit code only their lowest byte arrives, which is 0 for success alone. */
#ifndef HBACLI_H
#define HBACLI_H

#include "flash_update.h"
#include "hbacli/address.h"
#include "hbacli/agent.h"
#include "hbacli/alarms.h"
#include "hbacli/bindings.h"
#include "hbacli/commands.h"
#include "hbacli/driver_features.h"
#include "hbacli/events.h"
#include "hbacli/fabric.h"
#include "hbacli/fabric_menus.h"
#include "hbacli/failover.h"
#include "hbacli/failover_tables.h"
#include "hbacli/files.h"
#include "hbacli/flash.h"
#include "hbacli/host.h"
#include "hbacli/ip_address.h"
#include "hbacli/log.h"
#include "hbacli/menus.h"
#include "hbacli/numbers.h"
#include "hbacli/nvram.h"
#include "hbacli/persist_menus.h"
#include "hbacli/ports.h"
#include "hbacli/preferences.h"
#include "hbacli/qos.h"
#include "hbacli/regions.h"
#include "hbacli/runtime.h"
#include "hbacli/scsi.h"
#include "hbacli/survey.h"
#include "hbacli/switch.h"
#include "hbacli/text.h"
#include "hbacli/virtual_ports.h"
#include "hbacli/vpd.h"

#endif
