// The counters of the engine's blocks of statistics: 8 bytes each, one behind the other.
#pragma once
#include "port/bridge/field_table.h"

const FieldTable& ASICPortStatTable();
const FieldTable& CPU_LIF_StatTable();
const FieldTable& EthernetLIFStatTable();
const FieldTable& FCLIFStatTable();
const FieldTable& EthernetPortStatTable();  // of converged adapters, too
const FieldTable& NSL_PORT_StatTable();
const FieldTable& FCPortStatTable();
