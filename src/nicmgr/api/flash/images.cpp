// Multiboot images in memory: what they hold, and how they compare with an adapter.
#include <array>
#include <bit>
#include <cstdio>

#include "base/bytes.h"
#include "nicmgr/api/flash/library.h"
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/driver/family.h"
#include "nicmgr/flash.h"
#include "nicmgr/ground/memory.h"

namespace {
using Card = CNA_IMAGE_SUPPORTED_ADAPTER_ENTRY;
static_assert(sizeof(Card) == sizeof(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY));

std::optional<std::array<int, 3>> numbers_of(const std::string& version) {
    std::array<int, 3> numbers = {};
    if (std::sscanf(version.c_str(), "%9d.%9d.%9d", &numbers[0], &numbers[1], &numbers[2]) != 3)
        return std::nullopt;
    return numbers;
}

CNA_STATUS cnaFrValidateFlashImage(Adapter& adapter, const u8* image, int size, CNA_BOOLEAN* downgrade) {
    CachedPort cached;
    u32 revision = 0;  // stays so when it cannot be read
    if (CNA_STATUS status = cached_adapter(__func__, adapter, "validate", cached)) return status;
    if (adapter.accessMode == AccessMode::Fr)
        ASK_DRIVER(Use::Asks, adapter, cv_get_chip_revision_bin, revision);

    // A Kallor image names its cards by their FCoE functions, not by the NIC functions that adapters tell.
    const CHIPPROPERTY& chip = cached->DeviceChipProperty;
    const FlashLibrary library;
    if (CVFU_STATUS status = cvfuValidateFirmwareImage(chip.DeviceID, chip.SubSystemID, chip.SubVendorID,
                                                       revision, size, image))
        return library_result(__func__, "cvfuValidateFirmwareImage", status);
    if (!downgrade) return CNA_STATUS_OK;
    *downgrade = CNA_FALSE;
    CVFU_FW_IMAGE_VERSIONS versions = {};
    if (CVFU_STATUS status = cvfuGetFirmwareImageVersion(&versions, size, image))
        return library_result(__func__, "cvfuGetFirmwareImageVersion", status);
    const auto in_flash = numbers_of(base::field_text(cached->CnaAdapterProperty.FlashVersion));
    const auto in_image = numbers_of(base::field_text(versions.MultiBootVersion));
    *downgrade = in_flash && in_image && *in_image < *in_flash;
    return CNA_STATUS_OK;
}

CNA_STATUS compare_with_flash(CNA_HANDLE handle, const u8* image, int size) {
    constexpr const char* kCall = "cnaPostValidateFirmwareImage";
    const NparLock lock;
    Adapter adapter;
    if (CNA_STATUS status = checked_adapter(kCall, handle, adapter)) return status;
    if (adapter.accessMode != AccessMode::Fr) {
        LOG_ERROR("cnaPostValidateFirmwareImage() - not supported for non r7vseries adapters");
        return CNA_STATUS_NOT_SUPPORTED;
    }
    CachedPort cached;
    PciIds ids;
    u32 revision = 0;
    if (CNA_STATUS status = cached_adapter(kCall, adapter, "post validate", cached)) return status;
    if (CNA_STATUS status = ASK_DRIVER(Use::Asks, adapter, cv_get_chip_revision_bin, revision)) return status;
    if (CNA_STATUS status = STEP(kCall, getCacheAdapterDeviceID, adapter.serialNo, ids)) return status;
    const FlashLibrary library;
    return library_result(
        kCall, "cvfuPostValidateFirmwareImage",
        cvfuPostValidateFirmwareImage(port_id(adapter.netCfgGuid), ids.device, ids.subsystem, ids.sub_vendor,
                                      revision, cached->CnaAdapterProperty.Model, size, image));
}

template <typename... Arguments>
CNA_STATUS list_cards(const char* call, auto library_call, Card** cards, u32* count, Arguments... arguments) {
    if (!cards || !count) return CNA_STATUS_BAD_PARAMETER;
    return exported([&] {
        const FlashLibrary library;
        CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY* rows = nullptr;
        const CVFU_STATUS status = library_call(&rows, count, arguments...);
        *cards = reinterpret_cast<Card*>(rows);
        return library_result(call, "cvfuGetFirmwareImageSupportedAdapters", status);
    });
}
}  // namespace

CNA_STATUS cnaValidateFlashImage(CNA_HANDLE handle, const CNA_UINT8* image, CNA_UINT32 size,
                                 CNA_BOOLEAN* downgrade) {
    return when_loaded(image, [&] {
        const NparLock lock;
        Adapter adapter;
        if (CNA_STATUS status = checked_adapter("cnaValidateFlashImage", handle, adapter)) return status;
        return adapter.accessMode == AccessMode::Demo
                   ? CNA_STATUS_OK
                   : cnaFrValidateFlashImage(adapter, image, size, downgrade);
    });
}

CNA_STATUS cnaPostValidateFlashImage(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size) {
    return when_loaded(image, [&] { return compare_with_flash(adapter, image, size); });
}

CNA_STATUS cnaGetFlashImageVersion(CNA_IMAGEVERSIONS* versions, const CNA_UINT8* image, CNA_UINT32 size) {
    if (!image || !cleared(versions)) return CNA_STATUS_BAD_PARAMETER;
    return exported([&] {
        const FlashLibrary library;
        CVFU_FW_IMAGE_VERSIONS found = {};
        if (CVFU_STATUS status = cvfuGetFirmwareImageVersion(&found, size, image)) {
            LOG_ERROR("cnaGetFlashImageVersion: cvfuGetFirmwareImageVersion() returns error: %u", status);
            return cnaCVFUStatusToCNAStatus(status);
        }
        *versions = std::bit_cast<CNA_IMAGEVERSIONS>(found);
        LOG_DEBUG(
            "cnaGetFlashImageVersion: cvfuGetFirmwareImageVersion() returns versions.MultiBootVersionF2=[%s]",
            found.MultiBootVersionF2);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetFlashImageSupportedAdapters(Card** cards, CNA_UINT32* count, const CNA_UINT8* image,
                                             CNA_UINT32 size) {
    return list_cards(__func__, cvfuGetFirmwareImageSupportedAdapters, cards, count, image, size);
}

CNA_STATUS cnaGetFlashImageSupportedAdaptersV2(Card** cards, CNA_UINT32* count, char** chipIDs,
                                               const CNA_UINT8* image, CNA_UINT32 size) {
    return list_cards(__func__, cvfuGetFirmwareImageSupportedAdaptersV2, cards, count, chipIDs, image, size);
}

CNA_STATUS cnaGetFlashImageSupportedAdaptersV3(Card** cards, CNA_UINT32* count, char** chipIDs,
                                               const CNA_UINT8* image, CNA_UINT32 size) {
    return list_cards(__func__, cvfuGetFirmwareImageSupportedAdaptersV3, cards, count, chipIDs, image, size);
}
