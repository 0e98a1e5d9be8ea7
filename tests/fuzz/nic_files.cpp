// The text files that libnicmgr reads: properties, descriptions, and those of the host's network. Every
// reader gets each input.
#include "nicmgr/ground/properties.h"
#include "nicmgr/hostinfo/descriptions.h"
#include "nicmgr/hostinfo/network_files.h"
#include "tests/fuzz/fuzz.h"

namespace {

void properties(std::string_view text) {
    PropertyFile file{std::string(text)};
    std::vector<Place> places;
    // The counts come from the text, so a file may claim any number of adapters and ports. The
    // check holds the list to a fixed product.
    listed_ports(file, places);
    require(places.size() <= kMostListed * kMostListed, "counts are bounded");
    const std::string key = Place{}.key("mac.address");
    // Reads the same key once as each type given, so one text goes through the parsers of numbers,
    // addresses and names alike.
    auto read = [&](auto... values) { (cnaDemoGet(file, key, values), ...); };
    read(u32{}, u64{}, CNA_BOOLEAN{}, CNA_MACADDR{}, CNA_WWN{}, CNA_IPADDR{});
    // Kept short so that an alias of ordinary length already meets the end of the buffer.
    char alias[8];
    read_alias(file, key, alias, sizeof alias);
}

void network(std::string_view text) {
    getDefaultGateway(text, "eth2");
    getIPv6Addresses(text, "eth2");
    getRedHatDHCPServers(text);
    getSlesDHCPServers(text);
    getRedHatDHCPEnabled(text);
    for (const CNA_IPADDR& server : getDNSServers(text)) require(server.Type, "a server has an address");
    // The numbers 0x17, 0 and 1 are the bus, device and function that the last seed writes as
    // 1701.
    for (bool extra_column : {false, true}) getLinuxVendorID(text, extra_column, 0x17, 0, 1);
}

}  // namespace

std::vector<std::vector<u8>> fuzz_seeds() {
    std::vector<std::vector<u8>> seeds;
    for (std::string_view text : {
             "host.cna.ethernet.hba.count=1\nhost.cna.ethernet.hba.0.port.count=2\n"
             "host.cna.ethernet.hba.0.port.0.mac.address=b4c04a070000\n",
             "0x0180,0xC04A,KXP8000,A board,more\n",
             "eth2\t00000000\t017100CB\t0003\t0\n",
             "fe80000000000000b6c04afffe070000 02 40 20 80     eth2\n",
             "lease {\n  option dhcp-server-identifier 192.0.2.1;\n}\nDHCPSID='192.0.2.1'\n",
             "nameserver 2001:db8::53\nBOOTPROTO=dhcp\n",
             "1701\tc04a8000\t0\n",
         })
        seeds.emplace_back(text.begin(), text.end());
    return seeds;
}

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    // The view has no closing zero, so readers have to go by its length.
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    properties(text);
    get_adapter_description(text, 0xC04A, 0x0180, 0x8000);
    network(text);
    return 0;
}
