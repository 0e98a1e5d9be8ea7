/* libiscsimgr: the iSCSI ports of a host, their settings, their flash and their targets.
 *
 * Open a port by its instance number (0, 1, 2 ...) with SDOpenDeviceiSCSI; every other call takes the handle.
 * Calls answer a status word (iscsimgr/status.h) and write into records that the caller owns. They may come
 * from any thread: one lock lets a single call of all processes of the host talk to the adapters at a time.
 * docs/iscsi.md shows a whole program. */
#ifndef ISCSIMGR_H
#define ISCSIMGR_H

#include "iscsimgr/boot.h"
#include "iscsimgr/bridging.h"
#include "iscsimgr/chap.h"
#include "iscsimgr/diagnostics.h"
#include "iscsimgr/discovery.h"
#include "iscsimgr/dumps.h"
#include "iscsimgr/entries.h"
#include "iscsimgr/events.h"
#include "iscsimgr/firmware.h"
#include "iscsimgr/items.h"
#include "iscsimgr/library.h"
#include "iscsimgr/low_level.h"
#include "iscsimgr/network.h"
#include "iscsimgr/properties.h"
#include "iscsimgr/scsi.h"
#include "iscsimgr/settings.h"
#include "iscsimgr/statistics.h"
#include "iscsimgr/status.h"
#include "iscsimgr/targets.h"
#include "iscsimgr/trace.h"

#endif
