/*
 * Prints the program's version and build details, and the list of exit codes that it reads from a
 * file. Each has a text form and an XML form. The exit codes go through `read_exit_codes` in both,
 * which tells a file that cannot be read (no value) from one without entries (an empty list). The
 * XML list opens its own document and puts the version element in front; `XML_EmitAppBuildInfo`
 * alone relies on a document that is already open.
 */
#include "report/version.h"

#include <cstdlib>
#include <cstring>
#include <optional>
#include <vector>

#include "base/cli_status.h"
#include "base/file.h"
#include "base/maker.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/prompt.h"
#include "report/report.h"
#include "report/xml.h"

// The compiler fills these in when it translates this source, so a build that reuses the old
// object keeps the old date.
const char kBuildDate[] = __DATE__ " " __TIME__;

namespace {

constexpr char kBuildType[] = "Release";

struct ExitCode {
    int code;
    std::string name, description;
};

// Lines of code=NAME,description. What follows a comma within a description replaces it.
std::optional<std::vector<ExitCode>> read_exit_codes(const std::string& path) {
    VTCXLogMessage(kDebug, "DisplayAppExitCodes: file=%s\n", path.c_str());
    auto text = base::file::read_text(path);
    if (!text) return std::nullopt;
    std::vector<ExitCode> codes;
    for (std::string_view line : base::lines(*text, 255)) {
        line = base::trim(line);
        if (line.empty() || line[0] == '#' || line[0] == '-') continue;
        // An equals sign separates fields wherever it stands, so the description of "5=NAME,a=b"
        // becomes "b".
        auto fields = base::tokens(line, "=,\r\n");
        if (fields.empty()) continue;
        auto field = [&](std::size_t number) {
            return number < fields.size() ? std::string(base::trim(fields[number])) : "";
        };
        // The last field is the description, but not before the third: "12=NAME,one,two" has four
        // fields and takes index 3, "two", while "12=NAME" asks for index 2 and gets an empty
        // text.
        codes.push_back(
            {std::atoi(field(0).c_str()), field(1), field(std::max<std::size_t>(2, fields.size() - 1))});
    }
    return codes;
}

int emit_exit_codes() {
    const std::string& path = VTCXGetExitCodesFileName();
    auto codes = read_exit_codes(path);
    const XmlDocument document;
    XML_EmitAppBuildInfo();
    // The document is open by now, so the error becomes its status instead of a document of its
    // own.
    if (!codes) return report(kFileOpenFailed, "Unable to open file '" + path + "'!");
    const XmlElement element("\t<AppReturnCodes>");
    for (const ExitCode& row : *codes)
        xml_line("\t\t<ReturnCode Number=\"%d\" Name=\"%s\"  Description=\"%s\"/>", row.code,
                 row.name.c_str(), row.description.c_str());
    return 0;
}

}  // namespace

std::string version_text() {
    return base::format("v%d.%d.%d Build %d ", AppVersion.major, AppVersion.minor, AppVersion.sub,
                        AppVersion.build);
}

void DisplayVersion() {
    dkmoPrint(APP_NAME);
    dkmoPrint(version_text());
    dkmoPrint("");
    dkmoPrint(base::format("Build Type:  %s", kBuildType));
    dkmoPrint(base::format("Build Date:  %s", kBuildDate));
}

void XML_EmitAppBuildInfo() {
    const XmlElement element("    <VersionInfo>");
    xml_line("\t<Name>%s</Name>", APP_NAME);
    xml_line("\t<Version>%s</Version>", version_text().c_str());
    if (command.bXmlOutPut2)
        xml_line("\t<CopyRight>%s</CopyRight>", "Copyright (C) " MAKER_NAME "\nAll rights reserved");
    else
        dkmoPrint("");
    xml_line("\t<Desc>%s</Desc>", APP_DESCRIPTION);
    xml_line("\t<BuildType>%s</BuildType>", kBuildType);
    xml_line("\t<BuildDate>%s</BuildDate>", kBuildDate);
}

int DisplayAppExitCodes() {
    if (command.xml()) return emit_exit_codes();
    const std::string rule(79, '-');  // one shorter than kRule, as it always was
    const std::string& path = VTCXGetExitCodesFileName();
    dkmoPrint(rule);
    dkmoPrint("Return");
    dkmoPrint("Code    Name                    \t\tDescription");
    dkmoPrint(rule);
    // The heading is already out, so a file that cannot be opened leaves its message below it.
    auto codes = read_exit_codes(path);
    if (!codes) {
        dkmoPrint("Unable to open file '" + path + "'!");
        return kFileOpenFailed;
    }
    int shown = 0;
    for (const ExitCode& row : *codes) {
        // Testing before the row is printed avoids a prompt after the last one: 25 rows give none,
        // 60 rows give one before row 26 and one before row 51.
        if (command.bMenu && shown > 0 && shown % 25 == 0) press_enter_to_continue();
        dkmoPrint(base::format("%d\t%-39s %s", row.code, row.name.c_str(), row.description.c_str()));
        shown++;
    }
    return 0;
}
