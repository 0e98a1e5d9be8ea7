// The default machine for tests of the NIC layer. Each test ends with no descriptor open.
#pragma once
#include <gtest/gtest.h>

#include "base/file.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/chip/serial_flash.h"
#include "tests/support/machine.h"

class Network : public testing::Test {
  protected:
    // The first and the second port of each family.
    const std::string r7 = "eth4", r7v = "eth6", orvell = "eth8", breska = "eth10", kallor = "eth2";
    const std::string r7_b = "eth5", r7v_b = "eth7", orvell_b = "eth9", breska_b = "eth11";

    ~Network() override { EXPECT_EQ(open_nodes(), nodes_); }

    // Requests of a kind fail from the `nth` on, once or (0) for ever; `item` narrows them down.
    void fail(std::string_view call, std::optional<u32> item = {}, u32 nth = 1, u32 times = 1,
              std::string_view key = "errno", u32 value = EIO) {
        char hex[16] = "";
        if (item) std::snprintf(hex, sizeof hex, "%x", *item);
        faults_.push_back("network" + std::to_string(++fault_count_));
        machine.add("fault", faults_.back(),
                    {{"call", call},
                     {"region", hex},
                     {"nth", std::to_string(nth)},
                     {"times", std::to_string(times)},
                     {key, std::to_string(value)}});
    }
    void heal() {
        for (const std::string& fault : std::exchange(faults_, {})) machine.remove(fault);
    }

    // The card's flash as its file holds it, past the driver.
    std::vector<u8> flash(const std::string& ifname) const;
    void poke(const std::string& ifname, u32 address, base::Bytes data) const;
    static bool semaphore_is_free(const std::string& ifname) {
        nic::Registers registers(ifname);
        return registers.tkm_crb_read_val(kRomLock) == 1u && registers.tkm_crb_read_val(kRomUnlock);
    }

    static constexpr std::string_view kReads = "nic:0x89F1/1", kWrites = "nic:0x89F1/2",
                                      kInstructions = "nic:rom";
    Machine machine;

  private:
    static int open_nodes();
    const int nodes_ = open_nodes();
    std::vector<std::string> faults_;
    u32 fault_count_ = 0;
};

// What a query answers: its text or number, or "status N".
template <typename Value>
std::string answer(auto query, const std::string& ifname) {
    Value value = {};
    if (CV_STATUS status = query(ifname, value)) return "status " + std::to_string(status);
    if constexpr (std::is_same_v<Value, std::string>)
        return value;
    else
        return std::to_string(value);
}
