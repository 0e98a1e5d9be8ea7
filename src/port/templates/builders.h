// Images from files in the decimal text form, which describe every byte of them.
//
// All answer 0; kFileSizeIncorrect for a file shorter than the image; kFileDataInvalid; kFileForOtherAdapter;
// kFileCorrupted when the fields do not fill the image exactly. After a refusal the image is of no use.
#pragma once
#include "core/board/subsystem.h"
#include "port/nvram/image.h"
#include "port/templates/template.h"

extern const Dialect kNvramDialect;

struct SubsystemIds : Subsystem {
    explicit SubsystemIds(const NvramImage& image);
    explicit SubsystemIds(const SDMDevice& port);  // by its NVRAM; by the PCI function when that is damaged
};

// Without the check, a file whose ids are 0 gets the adapter's own.
enum class IdCheck { Compare, Skip };

struct SerialNumber {
    u32 value;  // 21 bits
    u32 date_code;
    bool multi_port;

    // Into three bytes from `offset` on, and a mark four bytes before them. False when they lie outside.
    [[nodiscard]] bool store(base::MutableBytes image, u64 offset) const;
};

// With a serial number, it takes the place of the file's.
int updateNvramBuffer(const Template& file, SubsystemIds own, IdCheck check, NvramImage& image,
                      const std::optional<SerialNumber>& serial = {});

// Ids of 0 fit every adapter.
int updateGlobalNvramBuffer(const Template& file, SubsystemIds own, std::array<u8, kLargeNvram>& image);

// The values as they stand: no ids, no checksum.
int build_plain_image(const Template& file, base::MutableBytes image);
inline int updateIscsiNvramBuffer(const Template& file, base::MutableBytes image) {
    return build_plain_image(file, image);
}
