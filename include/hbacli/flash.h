// An adapter's flash and its image files, for what no command does. Results are exit codes where nothing else
// is said; texts go to the console as those of a command do.
#ifndef HBACLI_FLASH_H
#define HBACLI_FLASH_H
#include <stdint.h>

#include "flash_update.h"
#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// ---- Updates ----

// Updates every adapter that the installation's flashcfg.properties names, whatever its versions. Only the
// updates themselves print; all else goes to the log.
int ZUPupdateFlashWizard(uint16_t disableReset);
// The port through which an adapter is managed: its first or third. Null when there is none.
SDMDevice* GetAdapterMgmtPort(SDMDevice* port);

// A whole image of 1 MB for an adapter of 8 Gb or less, in one write.
int doOptionROMUpdate(SDMDevice* port, const char* imageFile);
// Writes one region as it is, and resets the adapter. 0, 19 without port or buffer, or the FC library's
// status.
int FCUpdateOrvellOptionRom(SDMDevice* port, const uint8_t* buffer, uint32_t region, uint32_t size);
// Carries the BIOS settings of the current boot code into a new one of the same size. 0 or -1.
int PreserveFlashDefaultArea(SDMDevice* port, const uint8_t* currentImage, uint8_t* newImage, uint32_t size);
// How the VPD came out of the last update of an Orvell or Tamber adapter: 0 when it has the new version.
int GetVpdUpdateRetCode(void);

// ---- Versions ----

int DisplayAdapterFlashComponentVersions(SDMDevice* port);
void PrintCNAFlashImageVersionFromAdapter(SDMDevice* port);
// The New versions of a record; the two are alike.
int DisplayFlashComponentVersions(const MultibootVersions* versions);
int DisplayCNAR7VFlashComponentVersions(const MultibootVersions* versions);
// The New multiboot version from the version block of a whole image; 1201 when the file has none.
int getMBImageVersionInFirmwareFromFile(const char* path, MultibootVersions* versions);

// ---- Files and images; what these find goes to the log ----

int scanOptionROMFile(void* ignored, const char* path);
int ReadImagePciHeader(SDMDevice* port, const uint8_t* image);  // 0; 22, 23 for a missing signature
int ReadFirmwareHeaderFile(const char* path, uint32_t supportWord);
int SaveBufferToFile(const uint8_t* buffer, uint32_t size, const char* path);
// Also reads the file back into the buffer.
int dumpFlashBufferToFile(void* ignored, uint8_t* buffer, uint32_t size, const char* path);

// ---- The flash layout table of a Kallor or R7V adapter, by a handle of the FC library ----

// 0 and 4096 bytes that the caller frees with CoreFree(). Else null and: 1 no memory; 11, 12 the boot code
// cannot be read or is broken; 21 no locator behind it; 13, 22 the table cannot be read or is damaged.
uint8_t CreateFlashLayout(uint32_t handle, uint16_t portNumber, uint8_t** table);
uint8_t CreateR7VFlashLayout(uint32_t handle, uint16_t deviceID, uint8_t** table);

// ---- The two image sets of Tamber adapters ----

int isSecuredFlashUpdateSupported(SDMDevice* port);
uint32_t GetTamberFlashImageILTRegion(uint32_t region, int imageSet);

// Region codes in their order: 2, 10, 12 and 4 of them, at most `count`; all but the last clear the rest.
void InitImageStatusFlashUpdateSequence(uint32_t* sequence, uint32_t count);
void InitTamberFlashUpdateSequence(uint32_t* sequence, uint32_t count);
void InitTamberSecuredOnlineFlashUpdateSequence(uint32_t* sequence, uint32_t count, uint16_t chipRevision,
                                                int imageSet);
void InitTamberVpdUpdateSequence(uint32_t* sequence, uint32_t count, uint16_t chipRevision, int imageSet);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
