// A machine with one card, and files to flash on it.
#pragma once
#include "base/cli_status.h"
#include "base/file.h"
#include "flash/update/dispatch.h"
#include "port/regions/access.h"
#include "port/regions/request.h"
#include "tests/support/card_images.h"
#include "tests/support/ports.h"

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
        freeUserOptionROMReq();
        addUserOptionROMRequest(region, file);
        machine.forget_calls();
        return updateOptionROMSingleHBA(*adapter, file).status;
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

    const std::string file = machine.directory + "/image.bin";
    sim::ChipFacts chip;
    SDMDevice* adapter = nullptr;
};
