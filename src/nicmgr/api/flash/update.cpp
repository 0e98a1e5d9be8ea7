// The exported forms of an update: from a file or from memory, each in three generations.
#include "nicmgr/api/flash/routes.h"
#include "nicmgr/api/flash/steps.h"

namespace {
bool is_on(i32 option) { return (option & 0xFF) != 0; }

CNA_STATUS load_image(const char* call, CNA_HANDLE handle, ImageSource image, const UpdateOptions& options) {
    // Already for the check of the handle, which reads the flash that another update may be writing.
    std::optional<WriteLock> lock(std::in_place);
    CNA_BOOLEAN can_reset = CNA_FALSE;
    if (options.reset_chip && (cnaIsChipResetSupported(handle, &can_reset) != CNA_STATUS_OK || !can_reset))
        return CNA_STATUS_NOT_SUPPORTED;
    Adapter adapter;
    if (CNA_STATUS status = checked_adapter(call, handle, adapter)) return status;
    if (!*lock) return CNA_STATUS_MUTEX;
    switch (adapter.accessMode) {
        case AccessMode::Demo:
            return CNA_STATUS_OK;
        case AccessMode::Sd:
            return load_kallor_image(adapter, image);
        case AccessMode::Fr:
            return cnaFrLoadFlashImage(adapter, image, options, [&] { lock.reset(); });
        default:
            return CNA_STATUS_NOT_SUPPORTED;
    }
}
}  // namespace

CNA_STATUS cnaLoadFlashImageV3(CNA_HANDLE adapter, const char* path, CNA_INT32 resetChip,
                               CNA_INT32 disableHealthM, CNA_INT32 postValidate,
                               CNA_FLASH_PROGRESS progress) {
    const char* call = __func__;
    return when_loaded(path, [&] {
        return load_image(call, adapter, ImageSource(path),
                          {is_on(resetChip), is_on(disableHealthM), is_on(postValidate), progress});
    });
}

CNA_STATUS cnaLoadFlashImageBufferV3(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                     CNA_INT32 resetChip, CNA_INT32 disableHealthM, CNA_INT32 postValidate,
                                     CNA_FLASH_PROGRESS progress) {
    const char* call = __func__;
    return when_loaded(image && size != 0, [&] {
        return load_image(call, adapter, ImageSource({image, size}),
                          {is_on(resetChip), is_on(disableHealthM), is_on(postValidate), progress});
    });
}

CNA_STATUS cnaLoadFlashImageV2(CNA_HANDLE adapter, const char* path, CNA_INT32 resetChip,
                               CNA_FLASH_PROGRESS progress) {
    return STEP(__func__, cnaLoadFlashImageV3, adapter, path, resetChip, false, false, progress);
}

CNA_STATUS cnaLoadFlashImageBufferV2(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                     CNA_INT32 resetChip, CNA_FLASH_PROGRESS progress) {
    return STEP(__func__, cnaLoadFlashImageBufferV3, adapter, image, size, resetChip, false, false, progress);
}

CNA_STATUS cnaLoadFlashImage(CNA_HANDLE adapter, const char* path, CNA_UINT32 region) {
    return region == CNA_FLASH_WHOLE_IMAGE ? cnaLoadFlashImageV2(adapter, path, false, nullptr)
                                           : CNA_STATUS_BAD_PARAMETER;
}

CNA_STATUS cnaLoadFlashImageBuffer(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                   CNA_UINT32 region) {
    return region == CNA_FLASH_WHOLE_IMAGE ? cnaLoadFlashImageBufferV2(adapter, image, size, false, nullptr)
                                           : CNA_STATUS_BAD_PARAMETER;
}
