/*
 * Prepares both sides of a transcript: answers become input lines, and menu screens in the output
 * shrink to their titles once they have been shown. The screens seen are kept between calls, so
 * outputs must be passed in the order in which they arose.
 */
#include "tests/transcripts/runner/dialogue.h"

#include "base/maker.h"
#include "base/text.h"

std::string typed_lines(const std::string& text) {
    std::string lines;
    // "1 | 2|0" becomes three lines: 1, 2 and 0.
    for (const std::string& line : base::split(text, '|')) lines += std::string(base::trim(line)) + "\n";
    return lines;
}

std::string Screens::shortened(const std::string& output) {
    const std::string banner = "\n\t" APP_NAME "\n\n\tv",
                      prompt = "\tEnter Selection: ", note = "\tNote: 0 to return to Main Menu\n";
    std::string result;
    std::size_t at = 0;
    for (std::size_t begin; (begin = output.find(banner, at)) != output.npos;) {
        const std::size_t title = output.find("\n\n    ", begin + banner.size()),
                          end = output.find(prompt, title);
        // Also covers a missing title, as a search from npos finds nothing. An unfinished screen
        // stays whole in the rest.
        if (end == output.npos) break;
        result += output.substr(at, begin - at);
        if (!result.empty() && !result.ends_with('\n')) result += '\n';

        std::string screen = output.substr(title + 6, end - title - 6);
        if (screen.ends_with(note)) screen.resize(screen.size() - note.size());
        const std::size_t title_end = screen.find('\n');
        result += "[" + screen.substr(0, title_end) + "]";
        // The whole text is compared, not the title, so a menu with one changed entry is shown in
        // full again.
        if (seen_.insert(screen).second)
            result += base::trim_end(std::string_view(screen).substr(title_end + 1));
        result += '\n';
        at = end + prompt.size();
    }
    return result + output.substr(at);
}
