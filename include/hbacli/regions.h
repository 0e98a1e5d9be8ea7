// Parameter regions of an adapter's flash, for what no command does. Results are a command's status.
// `family` is 3 for Orvell, the only one that is served.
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

// Reads the version in the text file of a preload or serdes table that fits the port. It is kept until the
// next command, and printed under a heading; "N/A" before the first read, and for chips without such tables.
int GetFwPreloadVersionFromFile(SDMDevice* port, const char* file);
int GetSerdesVersionFromFile(SDMDevice* port, const char* file);
void PrintFwPreloadVersionFromFile(const SDMDevice* port);
void PrintSerdesPreloadVersionFromFile(const SDMDevice* port);

typedef struct BBCRSettingsRequest {
    uint8_t PortNumber;  // 1 to 4, or 0 for all
    uint8_t Operation;   // 1 renews the image's two sums, too
    struct {
        uint8_t Enabled, reserved1;
        uint8_t Count, reserved2[2];  // BB_SC_N
    } Port[4];
} BBCRSettingsRequest;

// Fills in the credit recovery of the selected ports from the bytes of an FC board configuration.
int AccessAdapterBBCRSettings(SDMDevice* port, BBCRSettingsRequest* request, uint8_t* image, uint32_t size);

// Sets the last whole 16-bit word so that all of them sum to 0, and returns it; 0 when there is none.
uint16_t Compute16BitsChecksum(uint8_t* data, uint32_t length);

// ---- These tell their result as a command does ----

// Loads a region from a text file: the preload table, on 8 Gb chips the serdes table, on Orvell and Tamber
// chips the FC board configuration. Any other region is refused.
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
