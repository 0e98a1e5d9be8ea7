/*
 * Builds VPD images by hand, writes them to the flash of a simulated card and checks what the
 * printing code shows and returns for them, as text and as XML. The fixture limits the machine to
 * one card before it lists the ports, and its port pointer is good until the destructor releases
 * the device model. The XML switch sits in the global command, which outlives a test and is
 * therefore reset there too.
 */
#include "fc/info/vpd.h"

#include <gtest/gtest.h>

#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "port/info/general_info.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

using namespace std::string_literals;

namespace {

class Vpd : public testing::Test {
  protected:
    Vpd() {
        machine.only({"card9"});  // keeps the data of its first port in a flash region
        build_device_model();
        port = GetMyDeviceList()[0].get();
    }
    ~Vpd() override {
        release_device_model();
        command = {};
    }

    void store(std::string keywords) {
        constexpr u32 kRegion = 0x14;
        // A tag is followed by its length in two bytes, low byte first: 0x2C is 44, the number of
        // Cs. The keywords thus start at offset 50, and zeros fill the image up to 0x400.
        std::string image = "\x82\x2C\0"s + std::string(44, 'C') + "\x90\xFF\0"s + keywords;
        image.resize(0x400);
        ASSERT_EQ(SDUpdateOptionRomEx(port->DeviceHandle, 0, image.data(), 0x400, kRegion), SDM_OK);
    }
    std::string shown(int expected) {
        testing::internal::CaptureStdout();
        EXPECT_EQ(GetHBAVPDData(*port), expected);
        return testing::internal::GetCapturedStdout();
    }

    Machine machine;
    Installation installation{machine.directory};
    SDMDevice* port = nullptr;
};

std::size_t count(const std::string& text, const std::string& part) {
    std::size_t found = 0;
    // The search moves on by one character after a hit, so overlapping hits count: "aa" is found
    // twice in "aaa".
    for (std::size_t at = 0; (at = text.find(part, at)) != text.npos; ++at) ++found;
    return found;
}

TEST_F(Vpd, ShowsEachImageVersionButNamesAnAttributeOnce) {
    // The literals are split where a hex digit follows a hex escape, which would otherwise swallow
    // it.
    store("V9\x08 01.02  VV\x0B"s + "FFV02.14.06V3\x05" + "08.05" + "RM\x06" + "021406\x78");
    std::string text = shown(0);
    EXPECT_EQ(count(text, "Flash Image Version            : 01.02\n"), 1u);
    EXPECT_EQ(count(text, "Flash Image Version (Vorn)     : 021406\n\n"), 1u);
    EXPECT_EQ(count(text, "Flash Image Version            : 021406\n"), 1u);
    EXPECT_EQ(count(text, "Firmware Version"), 0u);
    command.bXmlOutPut = true;
    EXPECT_EQ(count(shown(0), "FlashImageVersion="), 1u);

    testing::internal::CaptureStdout();
    PrintHBAInformation(*port);  // RM before all others
    EXPECT_EQ(count(testing::internal::GetCapturedStdout(), "Flash Image Version            : 021406\n"), 1u);
}

TEST_F(Vpd, SaysWhyThereIsNone) {
    machine.fault("SDGetVpd", "fc13", SDM_MAILBOX_FAILED, 1, 2);
    EXPECT_EQ(count(shown(164), "Unable to read VPD of this HBA (Instance 0). Error=(x2000006f) ("), 1u);
    command.bXmlOutPut = true;
    EXPECT_EQ(count(shown(160), "<ErrorMsg> Unable to read VPD of this HBA (Instance 0)."), 1u);

    // No 0x78 ends these keywords; zeros follow the serial number instead. The fault above has to
    // be used up by now, or 161 would not show.
    store("SN\x04"s + "1234");
    for (bool xml : {false, true}) {
        command.bXmlOutPut = xml;
        EXPECT_EQ(count(shown(161), "VPD data of this HBA appears to be corrupted (Instance 0)!"), 1u);
    }
}

}  // namespace
