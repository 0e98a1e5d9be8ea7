// A machine with one card, and files to flash on it.
#pragma once
#include "base/cli_status.h"
#include "base/file.h"
#include "flash/multiboot/status_records.h"
#include "flash/update/dispatch.h"
#include "port/regions/access.h"
#include "tests/support/card_images.h"
#include "tests/support/ports.h"

// Of a Tamber adapter: a generation; negative for a record that is not active, 0 for one that is not valid.
inline flash::multiboot::ImageStatusHeader record(int state) {
    flash::multiboot::ImageStatusHeader header({});
    if (state) header.set(state > 0, static_cast<u16>(std::abs(state)));
    return header;
}

class Flashing : public WithPorts {
  protected:
    Flashing() { installation.prefer("node.hba.utility.flash.enable", 1); }

    void use(std::string_view card) {
        machine.only({card});
        auto description =
            sim::Description::parse(*base::file::read_text(machine.directory + "/machine.txt"));
        chip = support::chip_of_card(description, card);
        adapter = &port(0);
    }

    int flash(base::Bytes content, const char* region = "all") {
        base::file::replace(file, content);
        addUserOptionROMRequest(options, region, file);
        machine.forget_calls();
        return updateOptionROMSingleHBA(*adapter, file, options).status;
    }

    // Since the last flash() began.
    std::vector<Machine::Call> writes() const {
        std::vector<Machine::Call> calls = machine.calls();
        std::erase_if(calls, [](const Machine::Call& call) { return !call.name.starts_with("SDUpdate"); });
        return calls;
    }

    std::vector<u8> region(u32 code) const {
        std::vector<u8> content;
        EXPECT_EQ(GetOptionROMRegionData(*adapter, content, code), kSuccess);
        return content;
    }
    void put(u32 code, base::Bytes content) const {
        EXPECT_EQ(AppUpdateOptionRomEx2(*adapter, content, code, true), SDM_OK);
    }

    void put_records(int primary, int secondary) const {
        put(kRegionPrimaryImageStatus, record(primary).bytes());
        put(kRegionSecondaryImageStatus, record(secondary).bytes());
    }

    // The next writes of a region fail after so many bytes, and the rest is erased.
    void cut_write(std::string_view region, int bytes, int times = 1,
                   std::string_view call = "SDUpdateOptionRomEx2") {
        machine.add("fault", "cut" + std::to_string(++cuts_),
                    {{"call", call},
                     {"region", region},
                     {"status", "0x2000006F"},
                     {"after", "1"},
                     {"short", std::to_string(bytes)},
                     {"times", std::to_string(times)}});
    }

    const std::string file = machine.directory + "/image.bin";
    UpdateOptions options;  // of the next updates
    sim::ChipFacts chip;
    SDMDevice* adapter = nullptr;

  private:
    int cuts_ = 0;
};
