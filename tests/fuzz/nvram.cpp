// Every reader of NVRAM files, templates, transceiver images and PHY firmware gets the same bytes.
#include "base/checksum.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "fc/nvram/phy/hex_file.h"
#include "fc/nvram/transceiver/pages.h"
#include "port/templates/builders.h"
#include "port/templates/writer.h"
#include "tests/fuzz/fuzz.h"
#include "tests/support/phy_firmware.h"

namespace {

// Images of both sizes. They are made once, for that asks the machine.
const std::vector<NvramImage>& blank_images() {
    static const std::vector<NvramImage> images = [] {
        // Set before the model is built, so that building it already runs silently.
        command.bSilent = true;
        build_device_model();
        return std::vector{NvramImage(*FindDeviceInDeviceListByDeviceNumber(0)),
                           NvramImage(*FindDeviceInDeviceListByDeviceNumber(4))};
    }();
    return images;
}

void build_images(const std::string& text) {
    // Taken from the first blank image and kept for later inputs.
    static const SubsystemIds own(blank_images().front());
    const Template file(text, kNvramDialect);
    // Copies each image on purpose: the blank ones serve every later input and must stay as they
    // are.
    for (NvramImage image : blank_images())
        if (updateNvramBuffer(file, own, IdCheck::Skip, image, SerialNumber{12345, 600, true}) == 0)
            require((image.is_large() ? base::sum32(image.bytes()) : base::sum8(image.bytes())) == 0,
                    "a port's image sums to 0");
    std::array<u8, kLargeNvram> global{};
    if (updateGlobalNvramBuffer(file, own, global) == 0)
        require(base::sum32(global) == 0, "a global image sums to 0");
}

void save_and_load(const std::string& text, const Dialect& dialect) {
    const Template file(text, dialect);
    std::vector<u8> image(600);
    // A text that does not fill the image has no saved form to compare with.
    if (!file.fill(image)) return;
    const TemplateText saved = text_of(file, image);
    require(saved.invalid || saved.text.size() + 1 >= file.lines().size(), "every line is written");
}

void read_firmware(const std::string& text) {
    std::vector<EdcImageRecord> records;
    // The records are checked only if the whole text was read. The converter below gets the text
    // either way.
    if (read_edc_records(text, records) == 0)
        for (const EdcImageRecord& record : records)
            require(ValidateSFPBuffer(record) == 0, "a record has its sum");
    convert_hex_file(text);
}

void show_transceiver(base::Bytes bytes) {
    base::transceiver::Image image{};
    // Anything but an image of the exact size is passed over, which also makes the access to byte
    // 511 valid.
    if (bytes.size() != image.size()) return;
    base::store_bytes(image, 0, bytes);
    // The lowest bit of the last byte chooses between XML and plain text. The setting is shared by
    // the whole program, so it is put back below.
    command.bXmlOutPut = bytes[511] & 1;
    PrintSFP(image);
    PrintSFPDMI(image, true);
    command.bXmlOutPut = false;
}

// The fields make up the given number of 32-bit words if each takes the bits of its range. The
// name is one word; flag, rest and three serial numbers are another; the two IDs a third and the
// two sums the last. That is why the loop adds words - 4.
std::string definition(int words) {
    std::string text = "; a comment\nName [\"4\"] = \"KXP \"\nFlag [0-1] = 1\nRest [0-127] = 0\n";
    for (int i = 0; i < 3; ++i) text += "serial number [0-255] = 7\n";
    text += "subsystem vendor ID [0-65535] = 0\nsubsystem device ID [0-65535] = 0\n";
    for (int i = 0; i < words - 4; ++i) text += "W [0-4294967295] = 9\n";
    return text + "Sum [0-65535] = 0\nchecksum [0-65535] = 0\n";
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    const std::string text(data, data + size);
    build_images(text);
    save_and_load(text, kNvramDialect);
    // The same text again with its numbers read as hexadecimal, which gives digits and ranges
    // another meaning.
    save_and_load(text, {Dialect::Radix::Hexadecimal, kNvramDialect.keys});
    read_firmware(text);
    show_transceiver({data, size});
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    std::vector<std::vector<u8>> seeds;
    // Definitions of 64 and 128 words, 256 and 512 bytes, stand for the two image sizes. The last
    // seed is for show_transceiver: its final byte 0x5A has the lowest bit clear, so it is shown
    // as plain text.
    for (const std::string& text :
         {definition(64), definition(128), std::string("Signature [0-FFFFFFFFh] = 0xCABA3821\n"),
          phy_firmware(2, 7), std::string(512, '\x5A')})
        seeds.emplace_back(text.begin(), text.end());
    return seeds;
}
