// What crosses to the caller: texts into its buffers, and blocks that it gives back with cnaFreeMem().
#pragma once
#include <cstdlib>
#include <cstring>
#include <new>
#include <span>
#include <string_view>

#include "base/types.h"
#include "nicmgr/types.h"

// As much as fits, always with its NUL; the number of characters copied.
u32 safeStrCpy(char* buffer, std::string_view text, std::size_t size);
// The same, with the rest of the buffer cleared: CNA_STATUS_BUFFER_TOO_SMALL when the text was cut.
CNA_STATUS hand_out_text(std::string_view text, char* buffer, std::size_t size);

// A new block with the rows; null for none.
template <typename Row>
Row* hand_out_rows(std::span<const Row> rows) {
    if (rows.empty()) return nullptr;
    void* block = std::malloc(rows.size_bytes());
    if (!block) throw std::bad_alloc();
    return static_cast<Row*>(std::memcpy(block, rows.data(), rows.size_bytes()));
}

// Zeroes an output; false when there is none.
template <typename Record>
bool cleared(Record* output) {
    if (output) std::memset(output, 0, sizeof *output);
    return output != nullptr;
}
