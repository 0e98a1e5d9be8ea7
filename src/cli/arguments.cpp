#include "cli/arguments.h"

#include "base/text.h"
#include "core/runtime/per_command.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "flash/update/request.h"

namespace {

constexpr int kLastInstance = 128;
constexpr u64 kLastLun = 65534, kLastTargetNumber = 255;
constexpr std::size_t kLongestFileName = 255;

bool has_length_of_name(const std::string& word) { return word.size() == 16 || word.size() == 23; }

Refusal RetrieveAdapterWWN(const std::string& word) {
    base::Wwn name;
    if (!read_typed_name(word, name.bytes))
        return refuse(kHbaNotGiven, "Unable to find the specified HBA (WWPN " + base::to_text(name) + ")!");
    typed.port = name;
    return {};
}

Refusal RetrieveAdapterNumber(const std::string& word) {
    auto number = base::parse_number(word);
    if (!number) return refuse(kTargetIdInvalid, "Invalid HBA number!");
    if (*number > kLastInstance)
        return refuse(kTargetIdInvalid,
                      base::format("HBA instance number must be from 0 to %d!", kLastInstance));
    typed.port = static_cast<u32>(*number);
    return {};
}

}  // namespace

TypedLine typed;
static const AnewInChildren anew(typed);

const std::string& word(std::size_t number) {
    static const std::string none;
    return number >= 1 && number <= word_count() ? typed.words[number - 1] : none;
}

std::size_t word_count() { return typed.words.size(); }

bool is_one_of(std::string_view word, std::initializer_list<std::string_view> names) {
    return std::ranges::any_of(names, [&](std::string_view name) { return base::same_word(word, name); });
}

bool is_switch(std::string_view word, std::string_view name) {
    if (base::same_word(word, name)) return true;
    return word.starts_with('/') && base::same_word(word.substr(1), name.substr(name.find_first_not_of('-')));
}

Parsed refuse_word(int status, const std::string& word) {
    return refuse(status, "Unrecognized command line option '" + word + "'!");
}

Refusal ParseHBAId(const std::string& word) {
    if (base::same_word(word, "all")) {
        typed.all_adapters = true;
        return {};
    }
    return has_length_of_name(word) ? RetrieveAdapterWWN(word) : RetrieveAdapterNumber(word);
}

Refusal parse_one_hba(const std::string& word) {
    if (base::same_word(word, "all")) return refuse(kHbaNotGiven, kNameOneAdapter);
    return ParseHBAId(word);
}

Refusal RetrieveTargetWWPN(const std::string& word, base::Wwn& name) {
    if (read_typed_name(word, name.bytes)) return {};
    return refuse(kTargetNameInvalid, "Invalid World Wide Port Name!");
}

Refusal RetrieveTargetWWNN(const std::string& word, base::Wwn& name) {
    if (read_typed_name(word, name.bytes)) return {};
    return refuse(kTargetNameInvalid, "Invalid World Wide Node Name!");
}

Refusal RetrieveTargetPortId(const std::string& word, base::PortId& id) {
    if (read_typed_name(word, id.bytes)) return {};
    return refuse(kPortIdInvalid, "Invalid Port ID!");
}

Refusal ParseTargetWWN(const std::string& node_word, const std::string& port_word, base::Wwn& node,
                       base::Wwn& port) {
    if (auto bad = RetrieveTargetWWNN(node_word, node)) return bad;
    return RetrieveTargetWWPN(port_word, port);
}

Refusal ParseLunId(const std::string& word, u16& lun) {
    auto number = base::parse_number(word);
    if (!number || *number > kLastLun) return refuse(kLunIdInvalid, "Invalid LUN ID!");
    lun = static_cast<u16>(*number);
    return {};
}

Refusal parse_target_number(const std::string& word, u16& number) {
    auto given = base::parse_number(word);
    if (!given) return refuse(kTargetIdInvalid, "Invalid number!");
    if (*given > kLastTargetNumber)
        return refuse(kTargetIdInvalid, "Target ID value must be 0-254!");  // 255 passes
    number = static_cast<u16>(*given);
    return {};
}

Refusal ParseTargetId(const std::string& word, TargetChoice& target) {
    if (word.empty()) return {};
    return has_length_of_name(word) ? RetrieveTargetWWPN(word, target.port_name.emplace())
                                    : RetrieveTargetPortId(word, target.port_id.emplace());
}

std::string file_name(const std::string& word) {
    if (word.size() > kLongestFileName) throw NameTooLong();
    return word;
}

std::string dat_file_name(const std::string& word) { return with_extension(file_name(word), "dat"); }

Refusal check_image_file(const std::string& word) {
    u32 size = 0;
    const int status = measure_file(word, size);
    if (status == kFileOpenFailed)
        return refuse(status, "Unable to open boot/multi-boot image file (" + word + ")!");
    if (status) return refuse(status, "Selected file (" + word + ") appears to be corrupted!");
    return {};
}

Refusal read_pairs(std::size_t first,
                   const std::function<Refusal(const std::string&, const std::string&)>& read) {
    for (std::size_t at = first; at < word_count(); at += 2)
        if (auto bad = read(word(at), word(at + 1))) return bad;
    return {};
}

Refusal read_parameter(const std::string& name, const std::string& value, UserParameters& given) {
    const auto row = find_parameter(given.table(), name);
    const Parameter* parameter = row ? &given.table()[*row] : nullptr;
    if (!parameter || (parameter->preference && !VTCXPreferenceGetKeyValue(parameter->preference)))
        return refuse(kOptionUnrecognized, "Invalid option '" + name + "'!");
    const auto number = base::parse_number(value);
    if (!number || !parameter->takes(*number)) return refuse(kOptionValueUnrecognized, parameter->refusal);
    given[*row] = static_cast<u32>(*number);
    return {};
}

Refusal read_parameters(std::size_t first, UserParameters& given) {
    return read_pairs(
        first, [&](const auto& name, const auto& value) { return read_parameter(name, value, given); });
}
