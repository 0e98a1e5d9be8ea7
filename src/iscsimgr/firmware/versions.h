// Versions in an adapter's flash and in image files.
#pragma once
#include "base/bytes.h"
#include "iscsimgr/firmware.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/properties.h"

namespace iscsi {

Status get_firmware_property(const Slot& port, HbaFirmwareProperty& firmware);

// These answer the flash-update library's own status.
Status get_card_versions(Slot& port, SubcomponentVersions& versions);
Status get_image_versions(base::Bytes image, SubcomponentVersions& versions);

Status get_image_model(const char* path, IscsiImageModel& result);
Status get_file_version(u32 model, const char* path, std::span<char, 32> version);

Status get_supported_adapters(const char* path, std::span<CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY> entries,
                              u32& count, std::span<char> chip_revisions);

}  // namespace iscsi
