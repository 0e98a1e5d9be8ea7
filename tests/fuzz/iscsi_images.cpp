// Every reader of first-generation image files gets the same bytes.
#include "tests/support/iscsi_images.h"
#include "base/checksum.h"
#include "iscsimgr/records/boot_code.h"
#include "iscsimgr/records/download_header.h"
#include "tests/fuzz/fuzz.h"

using namespace iscsi;

namespace {
// Else hardly any changed file would get beyond the checksums.
void mend_checksums(base::MutableBytes file) {
    // Goes from image to image by the length in each header. Where no header is found, the whole
    // rest counts as one image, which ends the loop.
    while (!file.empty()) {
        const auto header = cvutil_getBootcodeHeaderVals(file);
        const auto image =
            file.first(header ? std::min<std::size_t>(header->imageLength, file.size()) : file.size());
        // Taking the sum from the last byte brings the image to 0 modulo 256. With a sum of 5, a
        // last byte of 9 becomes 4.
        image.back() -= base::sum8(image);
        file = file.subspan(image.size());
    }
}
}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    const base::Bytes input(data, size);
    for (u32 model : {ISCSI_MODEL_7610, ISCSI_MODEL_7620, ISCSI_MODEL_7630, ISCSI_MODEL_9320}) {
        is_boot_rom_for(model, input);
        release_version(model, input);
        // The header is used without a test, so is_firmware_for may say yes only where
        // read_download_header finds one.
        if (model != ISCSI_MODEL_9320 && is_firmware_for(model, input))
            require(read_download_header(input)->version.size() < 32, "a version fits its field");

        // A fresh copy for each model, as both mending and fitting change the file.
        std::vector<u8> file(input.begin(), input.end());
        mend_checksums(file);
        // A refusal is a proper result. The checks below are for files that were accepted.
        if (fit_boot_code(file, {model, 0xC04A, 4, std::string(70, 'V')}) != ISCSI_OK) continue;
        require(file.size() <= size, "boot code does not grow");
        require(base::sum8(file) == 0, "boot code that was fitted has its checksum");
    }
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    return {support::iscsi_firmware(ISCSI_MODEL_7620, "3.0.1.2", 256),
            support::iscsi_boot_rom(ISCSI_MODEL_7610, 256), support::iscsi_boot_code(ISCSI_MODEL_7620, 512)};
}
