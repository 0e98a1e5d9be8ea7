#include "cli/arguments.h"

#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/text.h"

namespace {

constexpr int kLastInstance = 128;

bool has_length_of_name(const std::string& word) { return word.size() == 16 || word.size() == 23; }

Parsed RetrieveAdapterWWN(const std::string& word) {
    if (!read_typed_name(word, command.deviceWWPortName.bytes))
        return refuse(
            130, "Unable to find the specified HBA (WWPN " + base::to_text(command.deviceWWPortName) + ")!");
    command.bSearchByDevWWPN = true;
    return {};
}

Parsed RetrieveAdapterNumber(const std::string& word) {
    auto number = base::parse_number(word);
    if (!number) return refuse(111, "Invalid HBA number!");
    if (*number > kLastInstance)
        return refuse(111, base::format("HBA instance number must be from 0 to %d!", kLastInstance));
    command.deviceNumber = static_cast<i32>(*number);
    command.bSearchByDevNumber = true;
    return {};
}

}  // namespace

Parsed refuse_word(int status, const std::string& word) {
    return refuse(status, "Unrecognized command line option '" + word + "'!");
}

Parsed ParseHBAId(const std::string& word) {
    if (base::same_word(word, "all")) {
        command.bAllHBA = true;
        return {};
    }
    return has_length_of_name(word) ? RetrieveAdapterWWN(word) : RetrieveAdapterNumber(word);
}

Parsed parse_one_hba(const std::string& word) {
    if (base::same_word(word, "all")) return refuse(130, "Please specify the HBA instance or WWPN number!");
    return ParseHBAId(word);
}
