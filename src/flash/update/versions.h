// The versions of an adapter's flash image and of an image file, so that an update can be judged before it
// runs.
#pragma once
#include "flash_update.h"
#include "port/regions/image_version.h"

// Fills the Existing fields that the adapter tells. The status of reading the version of the whole image.
int GetExistingCNAFlashImageVersions(const SDMDevice& port, MultibootVersions& versions);

// Positive when the New version of the whole image is the higher one, 0 when both are the same.
int CompareCNAFlashImageVersion(const MultibootVersions& versions);

// The Existing fields and the New version of a multiboot file. 1 when the two differ, 0 when not; -1 for a
// file that cannot be opened, -2 for one without a layout table.
int GetFlashImageVersionPreUpdateInfo(const SDMDevice& port, const std::string& file,
                                      MultibootVersions& versions);

// From the file's layout table, else from the version block of a whole image; nothing when it has neither.
// 0, kFileOpenFailed, kFileReadFailed; kOutOfMemory for an empty file.
enum class VersionPlace { TableOrBlock, Block };
int getMBImageVersionInFromFile(const std::string& file, VersionPlace place,
                                std::optional<ImageVersion>& version);
// The same as "01.02.03"; zeros for a file without a version, empty after a failure.
int RetrieveFirmwareMBImageVersionFromFile(const std::string& file, std::string& text);

// -mbiv
int DisplayMBImageVersionFromFile(const std::string& file);
int DisplayMBImageVersionFromAdapter(SDMDevice& port);
int DisplayCRBInitVersionFromAdapter(SDMDevice& port);
