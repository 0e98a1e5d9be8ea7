// A refresh of libnicmgr's cache on hosts with more and more ports. The requests for each port must not grow.
// The times include the simulated machine's own.
#include <chrono>
#include <cstdio>

#include "base/text.h"
#include "nicmgr.h"
#include "tests/support/machine.h"

namespace {

struct Kind {
    const char *card, *nic, *fc;  // records of the default machine to copy
};
constexpr Kind kKinds[] = {{"card7", "eth2", "fc9"}, {"card12", "eth8", "fc20"}};

// Adds a card with two network and two FC ports. Family, versions and the like are copied from the
// kind's records, while names, bus and addresses come from number, so that no two copies collide.
void add_card(Machine& machine, const Kind& kind, u32 number) {
    using base::format;
    auto like = [&](const char* record, const char* key) { return machine.get(record, key); };
    const std::string card = format("copy%u", number);
    // Card 2 gets serial CVN2502B20002 and bus 66, the decimal form of the 0x42 in its addresses.
    machine.add(
        "card", card,
        {{"serial", format("CVN25%02uB200%02u", number, number)}, {"bus", format("%u", 0x40 + number)}});
    for (const char* key : {"family", "model", "firmware", "bios", "efi", "fcode", "multiboot", "subvendor",
                            "subdevice", "revision", "slot", "description"})
        machine.set(card, key, like(kind.card, key));
    for (u32 port = 0; port < 2; ++port) {
        // Card 2 has eth104 and eth105, with addresses that end in 42-00-00 and 42-00-01; the FC
        // ports below use the same numbers and endings.
        const std::string ifname = format("eth%u", 100 + 2 * number + port),
                          own = format("%02X-00-0%u", 0x40 + number, port);
        machine.add("nic", ifname,
                    {{"card", card},
                     {"ifname", ifname},
                     {"port", format("%u", port)},
                     {"function", format("%u", port)},
                     {"driver", like(kind.nic, "driver")},
                     {"device", like(kind.nic, "device")},
                     {"driver_version", like(kind.nic, "driver_version")},
                     {"mac", "B4-C0-4A-" + own}});
        machine.add("fcport", format("fc%u", 100 + 2 * number + port),
                    {{"card", card},
                     {"port", format("%u", port)},
                     {"function", format("%u", std::stoi(like(kind.fc, "function")) + port)},
                     {"device", like(kind.fc, "device")},
                     {"wwpn", "21-00-B4-C0-4A-" + own},
                     {"wwnn", "20-00-B4-C0-4A-" + own}});
    }
}

// The requests for each port; nothing when an adapter is missing.
std::optional<double> measure(u32 cards) {
    Machine machine;
    machine.only({kKinds[0].card, kKinds[1].card});
    // Two cards of the default machine are kept, so the copies start at 2 and cards must be at
    // least 2. Even numbers copy the first kind and odd ones the second, which keeps the mix the
    // same at each size.
    for (u32 number = 2; number < cards; ++number) add_card(machine, kKinds[number % 2], number);
    cnaSetCacheDataMode(1);
    cnaLoadLibrary();
    cnaRefreshCacheData();  // the machine makes its flash files
    // Drops the calls of loading and of the first refresh, so that only the second one is counted
    // and timed.
    machine.forget_calls();

    const auto start = std::chrono::steady_clock::now();
    cnaRefreshCacheData();
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    // Each card has two ports, so 4 cards make the divisor 8.
    const double ports = 2 * cards, requests = machine.calls().size() / ports;
    u32 found = 0;
    cnaGetNumberOfAdapters(&found);
    std::printf("%2.0f ports of %2u adapters: %6.1f requests and %5.2f ms each\n", ports, found, requests,
                took.count() / ports);
    cnaDeleteCacheData();
    cnaFreeLibrary();
    return found == cards ? std::optional(requests) : std::nullopt;
}

}  // namespace

int main() {
    const auto few = measure(2);
    bool linear = few.has_value();
    for (u32 cards : {4, 8, 16, 32}) {
        const auto many = measure(cards);
        // Ten percent of slack: with 20 requests for a port on two cards, up to 22 pass. When the
        // first measurement failed, linear is already false and few is not read; the larger hosts
        // are still measured and printed.
        linear = linear && many && *many <= *few * 1.1;
    }
    return linear ? 0 : 1;
}
