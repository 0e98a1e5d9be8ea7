// Parameter regions of an adapter's flash, for what no command does. All answer with a command's status, and
// all but the first tell their result as a command does. `family` is 3 for Orvell, the only one that they
// serve.
#ifndef HBACLI_REGIONS_H
#define HBACLI_REGIONS_H
#include <stdint.h>

#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// The text form of a preload table (region 0x13), serdes table (0x2B) or FC board configuration (0xBA) whose
// bytes `imageFile` holds.
int SaveDbgFwAreaDataToFile(SDMDevice* port, uint32_t region, const char* imageFile, const char* file);

// Loads a region from a text file: on 8 Gb chips as a preload or serdes table, on Orvell and Tamber chips as
// an FC board configuration, whatever region is named.
int UpdateSpecificFlashRegionFromFile(SDMDevice* port, uint32_t region, const char* file);

// The feature configuration area of an Orvell adapter, from a text file.
int UpdateAdapterFeatureConfigFromDatFile(SDMDevice* port, const char* file);

// The FC board configuration as text. For all adapters, model and instance stand before each file's name.
int XMFGSaveFCBoardConfigToFile(SDMDevice* port, const char* file, int family);
int XMFGSaveAllFCBoardConfigToFiles(const char* file, int family);

// Renews the iSCSI firmware's control blocks from the factory defaults in the adapter's flash.
int XMFGUpdatePopuldateiSCSIFCBFromiSCSIFactoryDefaultRegion(SDMDevice* port, int family);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
