#include "cli/parse.h"

#include <cstdio>
#include <memory>

#include "base/host.h"
#include "base/text.h"
#include "cli/commands.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "report/report.h"

namespace {

using Words = std::vector<std::string>;

constexpr std::size_t kMostWords = 255;
constexpr std::size_t kLargestFile = 4094, kMostWordsInFile = 254, kLongestWordInFile = 255;

bool is_help(std::string_view word) { return is_switch(word, "-h"); }

// Switches that only set a value.
constexpr struct {
    const char* name;
    void (*set)();
} kSettings[] = {
    {"-fc", [] { typed.only_fc = true; }},          {"-orv", [] { command.bEnableOrvell = true; }},
    {"-r7v", [] { command.bEnableR7V = true; }},    {"-j9", [] { command.bEnableJ9 = true; }},
    {"-brk", [] { command.bEnableBreska = true; }}, {"-tmb", [] { command.bEnableTamber = true; }},
    {"-oxa", [] { typed.is_oxa = true; }},          {"--ports", [] { typed.all_ports = true; }},
    {"--prim", [] { typed.only_primary = true; }},  {"--force", [] { typed.force = true; }},
    {"--65xx", [] { typed.model = k65xx; }},        {"--66xx", [] { typed.model = k66xx; }},
    {"--92xx", [] { typed.model = k92xx; }},        {"--93xx", [] { typed.model = k93xx; }},
    {"--94xx", [] { typed.model = k94xx; }},        {"--67xx", [] { typed.model = k94xx; }},
    {"--675x", [] { typed.model = k675x; }},        {"--68xx", [] { typed.model = k68xx; }},
};

constexpr char kNoHelpInXml[] = "Online help is not available with XML output!";
constexpr char kTooManyWords[] = "Maximum number of command line options exceeded!";

Parsed refusing_long_names(const std::function<Parsed()>& parse) {
    try {
        return parse();
    } catch (const NameTooLong& error) {
        return refuse(kFileDataInvalid, error.what());
    }
}

Parsed ask_for_help() {
    typed.help = true;
    if (!command.xml()) return {};
    command.bXmlOutPut = command.bXmlOutPut2 = false;
    return refuse(kOptionDisabled, kNoHelpInXml);
}

Parsed choose_xml(bool second_schema) {
    if (typed.help) return refuse(kOptionDisabled, kNoHelpInXml);
    VTCXLogMessage(kDebug, "FirstPassParseArg: Output in XML format");
    command.bXmlOutPut = true;
    command.bXmlOutPut2 |= second_schema;
    return {};
}

Parsed name_command_file(const std::string& name, bool from_file) {
    if (from_file) return refuse(kInputMissing, kUnrecognized);
    typed.from_file.emplace();
    if (name.empty()) return refuse(kInputMissing, kMissingInput);
    return refusing_long_names([&] {
        if (!is_help(name)) typed.from_file = file_name(name);
        return Parsed{};
    });
}

Parsed open_output(const std::string& target) {
    if (target.empty()) return refuse(kInputMissing, kMissingInput);
    if (is_help(target))
        return refuse(kOptionDisabled, "Error: This option must be combined with other command!");
    bool system_log = base::same_word(target, "system");
    if (system_log && command.xml())
        return refuse(kOptionDisabled, "Error: Cannot generate xml output format to the system log file");
    const std::string name = system_log ? base::host::path("/var/adm/messages") : target;
    if (SetLogFileName(name) != name.size() || VTCXInitializeLogFile("a+") != 0)
        return refuse(kFileOpenFailed, "Unable to open file '" + name + "' for writing!");
    command.bSysLog |= system_log;
    return {};
}

// Takes the switches out and keeps all other words as the command. Of several mistakes the last one is shown.
Parsed FirstPassParseArg(const Words& words, bool from_file) {
    VTCXLogMessage(kDebug, "FirstPassParseArg: Enter...");
    Parsed outcome;
    for (std::size_t i = 0; i < words.size(); i++) {
        const std::string& word = words[i];
        const std::string next = i + 1 < words.size() ? words[i + 1] : "";
        auto setting = std::find_if(std::begin(kSettings), std::end(kSettings),
                                    [&](const auto& row) { return is_switch(word, row.name); });
        Parsed read;
        if (word.empty()) {
            typed.has_empty_word |= !typed.words.empty();
        } else if (setting != std::end(kSettings)) {
            setting->set();
        } else if (is_help(word) || is_switch(word, "-?")) {
            read = ask_for_help();
        } else if (is_switch(word, "-s")) {
            command.bSilent = true;
        } else if (is_switch(word, "-x") || is_switch(word, "-x2")) {
            read = choose_xml(word.back() == '2');
        } else if (is_switch(word, "-f")) {
            read = name_command_file(next, from_file);  // the name is looked at like any other word
        } else if (is_switch(word, "-o")) {
            read = open_output(next);
            i++;
        } else if (is_switch(word, "-pr")) {
            i += base::same_word(next, "fc");
        } else if (typed.words.size() == kMostWords) {
            outcome = refuse(kOptionUnrecognized, kTooManyWords);
            break;
        } else {
            typed.words.push_back(word);
        }
        if (read.refusal) outcome = read;
    }
    VTCXLogMessage(kDebug, "FirstPassParseArg: Exit %d", outcome.status);
    return outcome;
}

// One byte more than may be there: a device may have no end.
std::optional<std::string> start_of(const std::string& path) {
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rbe"), std::fclose);
    if (!file) return std::nullopt;
    std::string text(kLargestFile + 1, '\0');
    text.resize(std::fread(text.data(), 1, text.size(), file.get()));
    return std::ferror(file.get()) ? std::nullopt : std::optional(text);
}

// Words between blanks and line ends. There are no quotes and no comments, and a tab belongs to its word.
Parsed read_command_file(Words& words) {
    auto text = start_of(*typed.from_file);
    if (!text) return refuse(kFileOpenFailed, "Unable to open file '" + *typed.from_file + "'!");
    for (std::string_view word : base::tokens(std::string_view(*text).substr(0, kLargestFile), " \n\r\xFF")) {
        if (word.size() > kLongestWordInFile) return refuse(kFileDataInvalid, NameTooLong().what());
        if (words.size() == kMostWordsInFile) return refuse(kOptionUnrecognized, kTooManyWords);
        words.emplace_back(word);
    }
    return text->size() > kLargestFile ? refuse(kFileDataInvalid, "Maximum file size exceeded!") : Parsed{};
}

const Command* find_command(const std::string& word) {
    for (const Subject* subject : subjects())
        for (const Command& row : subject->commands)
            for (const char* name : row.words)
                if (name && is_switch(word, name)) return &row;
    return nullptr;
}

// Whoever names a model type beside "all" thinks that the other adapters are safe.
bool reaches_other_models(const Operation& operation) {
    return typed.all_adapters && typed.model != kAnyModel && !operation.takes_model;
}

// A closed gate takes the operation away, so that nothing can run.
void apply(const Verdict& verdict, Parsed& parsed) {
    if (verdict.runs || parsed.refusal) return;
    parsed.operation.reset();
    parsed.status = verdict.status;
}

Parsed parse_behind_gate(const Command& row, const Verdict& verdict) {
    if (!verdict.runs && row.gate.refusal) return refuse(verdict.status, row.gate.refusal);
    if (verdict.stops || (typed.help && !row.checked_for_help)) return {verdict.status};
    Parsed parsed = refusing_long_names(row.parse);
    if (parsed.operation && reaches_other_models(*parsed.operation))
        parsed = refuse(kOptionUnrecognized, "This command takes no model type!");
    apply(verdict, parsed);
    if (parsed.operation) apply(ask_gate(parsed.operation->gate), parsed);
    return parsed;
}

Parsed SecondPassParseArg() {
    VTCXLogMessage(kDebug, "SecondPassParseArg: Enter...");
    const Command* row = find_command(word(1));
    if (!row) return refuse(kOptionValueUnrecognized, kUnrecognized);

    const Verdict verdict = ask_gate(row->gate);
    typed.only_fc = false;
    Parsed parsed = parse_behind_gate(*row, verdict);
    if (parsed.operation) {
        parsed.operation->for_all = typed.all_adapters;
        parsed.operation->named = typed.port;
    }
    if (!parsed.page && verdict.has_page) parsed.page = row->page;
    return parsed;
}

}  // namespace

Parsed ParseArg(const Words& words) {
    VTCXLogMessage(kDebug, "ParseArg: enter...");
    typed = {};
    if (words.empty() || base::same_word(words[0], "int")) {
        command.bMenu = true;
        return {};
    }
    Parsed parsed = FirstPassParseArg(words, false);
    bool bad_file = false;
    if (!parsed.refusal && typed.from_file) {
        typed.has_empty_word = false;
        typed.words.clear();
        Words file_words;
        if (!typed.from_file->empty()) parsed = read_command_file(file_words);
        bad_file = parsed.refusal.has_value();
        if (!parsed.refusal) parsed = FirstPassParseArg(file_words, true);
    }
    if (!parsed.refusal && !typed.words.empty()) parsed = SecondPassParseArg();
    typed.words.clear();

    if (parsed.refusal) {
        parsed.operation.reset();
        if (bad_file)  // was always said as text
            dkmoPrint(*parsed.refusal);
        else
            report(kInputMissing, *parsed.refusal);
    }
    VTCXLogMessage(kDebug, "ParseArg: exit %d", parsed.status);
    return parsed;
}
