#include "nicmgr/ground/memory.h"

#include "nicmgr/ground/trace.h"
#include "nicmgr/library.h"

u32 safeStrCpy(char* buffer, std::string_view text, std::size_t size) {
    if (!buffer || size == 0) return 0;
    const std::size_t length = text.copy(buffer, size - 1);
    buffer[length] = '\0';
    return static_cast<u32>(length);
}

CNA_STATUS hand_out_text(std::string_view text, char* buffer, std::size_t size) {
    std::memset(buffer, 0, size);
    safeStrCpy(buffer, text, size);
    return text.size() < size ? CNA_STATUS_OK : CNA_STATUS_BUFFER_TOO_SMALL;
}

void* cnaMalloc(CNA_UINT32 size) {
    if (size > 0) return std::malloc(size);
    LOG_DEBUG("CoreMalloc: Attempted to allocate ZERO bytes - returning NULL...");
    return nullptr;
}

void* cnaZMalloc(CNA_UINT32 size) {
    void* block = cnaMalloc(size);
    return block ? std::memset(block, 0, size) : nullptr;
}

CNA_STATUS cnaFreeMem(void* block) {
    if (!block) {
        LOG_DEBUG("CoreFree: Attempted to free NULL pointer...");
        return CNA_STATUS_BAD_PARAMETER;
    }
    std::free(block);
    return CNA_STATUS_OK;
}
