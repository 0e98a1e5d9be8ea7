// What users type: a command line, which is only parsed, and each of its words as an address.
#include "base/address.h"
#include "base/text.h"
#include "cli/commands.h"
#include "cli/parse.h"
#include "core/runtime/gates.h"
#include "tests/fuzz/fuzz.h"
#include "tests/support/folder.h"
#include "tests/support/installation.h"

namespace {

// Some are rows of the gates file, others keys of the preference file.
void open_all_gates() {
    // The pointer is static, so the lambda can use it without a capture; atexit takes only a plain
    // function pointer.
    static const auto* const folder = new Folder;
    std::atexit([] { delete folder; });
    const Installation installation(folder->path);
    std::size_t row = 0;
    for (const Subject* subject : subjects())
        for (const Command& one : subject->commands) {
            if (!one.gate.name) continue;
            // The row is raised before it is used, so the first gate lands in row 1 and row 0 is
            // left alone. A gate that two commands share takes two rows.
            ParserConfig.at(++row) = {one.gate.name, 1};
            installation.prefer(one.gate.name, 1);
        }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    // The initialiser of a static runs once, so only the first input pays for the gates; the comma
    // makes it yield true.
    [[maybe_unused]] static const bool opened = (open_all_gates(), true);
    // The bytes from the fuzzer have no terminator, so they are copied into a string first.
    // Through c_str() the words end at the first zero byte.
    const std::string line(reinterpret_cast<const char*>(data), size);
    std::vector<std::string> words;
    // The slash is looked for from the second character on: "/x" goes through, while "a/b" ends
    // the whole input before anything is parsed.
    for (const std::string_view typed : base::tokens(line.c_str(), " ")) {
        // These would open whatever file the next word names, on this host.
        if (is_switch(typed, "-o") || is_switch(typed, "-f") || typed.find('/', 1) != typed.npos) return 0;
        words.emplace_back(typed);
        base::inet_aton1(typed);
        base::validate_ip(typed);
        const base::Address address = base::parse_address(typed);
        require(address.type != base::AddressType::Ipv6 || address.message.empty(),
                "a good address has no complaint");
    }
    // Parsing leaves its findings in this global. Without the reset, options of the previous input
    // would still be set and a failure could not be repeated from its input alone.
    command = {};
    const Parsed parsed = ParseArg(words);
    // Both may be missing, but they must not come together.
    require(!parsed.operation || !parsed.refusal, "a refused line runs nothing");
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    std::vector<std::string> lines = {
        "-n 0 DR 2 HardLoopID 12 -x",
        "-p 21-00-B4-C0-4A-04-00-00 20-00-C4-E5-1A-01-00-00 22-00-C4-E5-1A-01-00-00 01-20-00 3",
        "-kl 0 DP 01-02-03-04-05-06-07-08 TC 5 -x2",
        "-fcoe 0 --setparam --port0 pm 0,3,7 FM 0e-fc-01",
        "-sw 10.0.0.1 -u admin -p word -newaddr fe80::1:2/64 -netmask 0xff.0377.255.0",
        "-qos 0 --vp 21A1B4C04A040000 --bwspd 2.5 Mbps --lock 1 --vp 21A2B4C04A040000 --enable 0",
        "-qos 0 --vf 1 --pri 7",
        "-pn 0 SN CVN2504B10004 MP 1",
        "-xmfgoem -orv all --nvl file",
    };
    // Each known command adds a line of its own, so a new one gets a seed without a change here.
    for (const Subject* subject : subjects()) {
        for (const Command& one : subject->commands) lines.push_back(std::string(one.words[0]) + " 0 view");
        for (const CnaKeyword& keyword : subject->cna) lines.push_back(std::string("-cna 0 ") + keyword.word);
    }
    std::vector<std::vector<u8>> seeds;
    for (const std::string& line : lines) seeds.emplace_back(line.begin(), line.end());
    return seeds;
}
