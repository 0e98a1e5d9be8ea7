#include "base/file.h"
#include "base/maker.h"
#include "tests/transcripts/runner/host.h"

namespace {

// engine-firmware NAME 0x010600 70000: a file for the bridge engine, of this version and size
std::string firmware(Host& host, const Words& words) {
    std::vector<u8> image(128);
    base::store_le32(image, 8, static_cast<u32>(std::stoul(words.at(1), nullptr, 0)));
    base::store_text(image, 82, BRIDGE_CHIP_FAMILY " Firmware");
    image.resize(std::stoul(words.at(2)));
    return base::file::replace(host.dir / words.at(0), image) ? "" : "(cannot write)\n";
}

const Directive kFirmware("engine-firmware", firmware);

}  // namespace
