// What other machines say to an iSCSI port, read as a portal's text and as an iSNS server's answer.
#include "iscsimgr/network/isns_answer.h"
#include "iscsimgr/targets/target_text.h"
#include "tests/fuzz/fuzz.h"

using namespace iscsi;

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    // Small, so that an input with a third entry already asks for more than there is room for.
    constexpr u32 kRoom = 2;
    u32 count = 0;
    std::vector<SendTargetsRecord> addresses(kRoom);
    Status status = cvutil_ParseTextCommandPDU({data, size}, {}, addresses, count);
    require(status != ISCSI_OK || count <= kRoom, "a success has stored all addresses");
    // Holds after a failure as well, for the vector starts with its records zeroed.
    for (const SendTargetsRecord& record : addresses)
        require(record.targetName[224] == 0, "a name has an end");

    // Cleared so that the second check does not see the first reader's count.
    count = 0;
    std::vector<IsnsDiscoveredTarget> portals(kRoom);
    status = cvutil_parseiSNSBuffer({data, size}, portals, count);
    require(status != ISCSI_OK || count <= kRoom, "a success has stored all portals");
    for (const IsnsDiscoveredTarget& record : portals)
        require(record.iscsiName[255] == 0 && record.alias[31] == 0, "texts have ends");
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    using namespace std::literals;
    constexpr auto kText =
        "TargetName=a\0TargetAddress=10.0.0.5:3260,1\0TargetAddress=[fe80::2],2\0TargetName=b\0"sv;
    // The upper half of the second word is the length after the header of 12 bytes: 23 words are
    // 92 bytes, and 92 - 12 is 80. It must follow when words are added.
    const u32 words[] = {0x18002, 80 << 16, 0, 0, 0,      0, 32, 4, 0x61000000, 33, 4, 1,
                         16,      16,       0, 0, 0xFFFF, 1, 17, 4, 3260,       34, 0};
    std::vector<u8> answer(sizeof words);
    // Stores the high byte first, whatever the order of the machine that runs this.
    for (u32 i = 0; i < std::size(words); ++i) base::store_be32(answer, 4 * i, words[i]);
    return {{kText.begin(), kText.end()}, answer};
}
