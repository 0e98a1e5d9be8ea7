// What a port has to report, by the keys of its record:
//     aen      the codes of the events in the driver's queue; a read takes them out
//     dump     a file with the dump that the firmware holds; on a 7610 its start is the crash record
//     errors   how many failed connections it has logged; each has its number, from 1, in its first word
//     arp      the rows of the ARP table that are in use; row n is about 10.0.(n / 256).(n % 256)
#pragma once
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

constexpr u32 kLinkUpEvent = 0x8011;
void post_event(Port& port, u32 code);  // unless events are off, as they are at first
u32 switch_events(Port& port, Exchange& exchange);
u32 tell_events(Port& port, Exchange& exchange);

u32 tell_dump(Port& port, Exchange& exchange);
u32 get_dump_configuration(Port& port, Exchange& exchange);
u32 set_dump_configuration(Port& port, Exchange& exchange);
u32 read_crash_record(Port& port, u32 offset, base::MutableBytes data);

ConnErrorRing connection_errors(Port& port);
u32 read_arp_rows(Port& port, u32 first, base::MutableBytes data);

}  // namespace sim::iscsi
