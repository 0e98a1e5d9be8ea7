// Readers for the words of a command. Nothing here touches an adapter: whether what is named exists shows
// later.
//
// A reader answers with a refusal, or with nothing and its result in the last argument:
//     if (auto bad = ParseHBAId(word(2))) return *bad;
#pragma once
#include <functional>
#include <initializer_list>
#include <optional>
#include <stdexcept>
#include <string>

#include "cli/operation.h"
#include "core/runtime/command.h"
#include "core/runtime/parameters.h"
#include "flash/update/request.h"

using Refusal = std::optional<Parsed>;

// What ParseArg() has read of the line. Parsers hand their operations what they need of it.
struct TypedLine {
    std::vector<std::string> words;  // the command and its operands; empty again when the parse has ended
    bool has_empty_word = false;     // behind the command; it is none of them

    bool all_adapters = false;
    std::optional<PortKey> port;  // the named one

    // Switches that may stand anywhere.
    bool all_ports = false, only_primary = false, force = false, is_oxa = false;
    ModelType model = kAnyModel;

    // What the user asks for in place of an operation.
    bool help = false, version = false;
    bool only_fc = false;                  // -fc and no command
    std::optional<std::string> from_file;  // -f
};
extern TypedLine typed;

// The command word is number 1; behind the last word all are empty.
const std::string& word(std::size_t number);
std::size_t word_count();

// Upper and lower case are alike. For a switch "/" may stand in place of its dashes.
bool is_one_of(std::string_view word, std::initializer_list<std::string_view> names);
bool is_switch(std::string_view word, std::string_view name);

constexpr char kUnrecognized[] = "Unrecognized command line option!";
constexpr char kMissingInput[] = "Option requires additional input(s)!";
constexpr char kNameOneAdapter[] = "Please specify the HBA instance or WWPN number!";
Parsed refuse_word(int status, const std::string& word);  // "Unrecognized command line option '...'!"
inline Parsed refuse_missing_input() { return refuse(kInputMissing, kMissingInput); }

// The adapter: "all", or a port by name or instance number.
Refusal ParseHBAId(const std::string& word);
Refusal parse_one_hba(const std::string& word);  // the same without "all"

// Targets and LUNs.
Refusal RetrieveTargetWWPN(const std::string& word, base::Wwn& name);
Refusal RetrieveTargetWWNN(const std::string& word, base::Wwn& name);
Refusal RetrieveTargetPortId(const std::string& word, base::PortId& id);
Refusal ParseTargetWWN(const std::string& node_word, const std::string& port_word, base::Wwn& node,
                       base::Wwn& port);
Refusal ParseLunId(const std::string& word, u16& lun);
Refusal parse_target_number(const std::string& word, u16& number);  // the id under which a driver lists it

struct TargetChoice {  // with neither: all targets
    std::optional<base::Wwn> port_name;
    std::optional<base::PortId> port_id;
};
Refusal ParseTargetId(const std::string& word, TargetChoice& target);  // an empty word chooses all

// Files. A name that is too long is refused by whoever called the parser: cut, it would be another file's.
struct NameTooLong : std::length_error {
    NameTooLong() : std::length_error("Command line options exceeded maximum length limit!") {}
};
std::string file_name(const std::string& word);
std::string dat_file_name(const std::string& word);  // with ".dat" in place of its extension
Refusal check_image_file(const std::string& word);   // it can be opened and measured

// The pairs of a name and a value from word `first` on, up to one that is refused. A last word alone is left.
Refusal read_pairs(std::size_t first,
                   const std::function<Refusal(const std::string& name, const std::string& value)>& read);

// One such pair of a table's parameters: an unknown name, a value that is no decimal number and one that the
// parameter may not hold are refused, the last in the parameter's own words.
Refusal read_parameter(const std::string& name, const std::string& value, UserParameters& given);
Refusal read_parameters(std::size_t first, UserParameters& given);
