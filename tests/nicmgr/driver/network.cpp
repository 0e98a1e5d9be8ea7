/*
 * Reads and changes a card's flash through a simulator session of its own, so that a test can
 * compare the driver's doings with the chip's bytes, and counts the descriptors a test may have
 * left open. Both flash methods find the chip by interface name in a fresh session.
 */
#include "tests/nicmgr/driver/network.h"

#include "sim/machine/card/cards.h"

namespace {
base::MutableBytes flash_of(sim::Session& session, const std::string& ifname) {
    return chip_of(session, *session->description.find("nic", ifname)).chip.bytes();
}
}  // namespace

std::vector<u8> Network::flash(const std::string& ifname) const {
    sim::Session session;
    const base::Bytes bytes = flash_of(session, ifname);
    // Copied while the session that gave the bytes still exists.
    return {bytes.begin(), bytes.end()};
}

void Network::poke(const std::string& ifname, u32 address, base::Bytes data) const {
    sim::Session session;
    base::store_bytes(flash_of(session, ifname), address, data);
}

// The machine's nodes are /dev/null in disguise.
int Network::open_nodes() {
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        // With an error code, a link that cannot be read gives an empty target instead of an
        // exception, so such an entry adds 0.
        std::error_code gone;
        const std::string target = std::filesystem::read_symlink(entry, gone);
        count += target == "/dev/null" || target.starts_with("socket:");
    }
    return count;
}
