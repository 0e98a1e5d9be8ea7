// Data center bridging as the adapter's flash holds it for a port: how FCoE and Ethernet share the link.
#pragma once
#include "cna/page.h"
#include "core/runtime/parameters.h"

int DisplayNicMpiParameters(SDMDevice& port, Frame frame = Frame::Whole);

// Only Kallor adapters can be changed. "PortAccessNo" names the board's port, where the other one is meant.
std::span<const Parameter> mpi_parameters();
int SetCNADataCenterBridgingParameters(const SDMDevice& port, const UserParameters& given);
