// -xmfgoem: whole images, bare firmware and raw regions, where adapters are built or serviced. Only the
// update from a multiboot image knows XML.
#pragma once
#include "base/bytes.h"
#include "core/board/device.h"
#include "port/regions/factory.h"
#include "port/templates/data_file.h"

// A multiboot image for the adapters of the request's family; none is reset.
int XMFGUpdateFlashFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request);
int XMFGUpdateFlashFromFileToAllHBAs(const FactoryRequest& request);

// Bare firmware for Orvell adapters.
int XMFGUpdateFCFirmwareFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request);
int XMFGUpdateFCFirmwareFromFileToAllHBAs(const FactoryRequest& request);
int XMFGUpdateFCoEFirmwareFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request);
int XMFGUpdateFCoEFirmwareFromFileToAllHBAs(const FactoryRequest& request);
int XMFGUpdateSoftROMFirmwareFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request);
int XMFGUpdateSoftROMFirmwareFromFileToAllHBAs(const FactoryRequest& request);

// Any region as it is. For all adapters each has a file of its own, with model and serial number in front of
// the name.
int XMFGSaveAdapterFlashRegionToFile(const SDMDevice& port, u32 region, const std::string& file);
int XMFGSaveAllAdaptersFlashRegionToFile(u32 region, const std::string& file);
int XMFGUpdateAdapterFlashRegionFromBinFile(const SDMDevice& port, u32 region, const DataFile& file);
int XMFGUpdateAllAdaptersFlashRegionFromBinFile(u32 region, const std::string& file, FactoryFamily family);
