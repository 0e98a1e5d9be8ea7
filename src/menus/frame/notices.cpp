/*
 * Says and asks what pages share: a notice that must be read before the next screen goes out
 * through say() and then wait_for_enter(), so the end of the input leaves these functions as
 * EndOfInput.
 */
#include "menus/frame/notices.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "flash/update/request.h"
#include "menus/frame/prompts.h"

namespace menus {

void say_and_wait(const std::string& text) {
    say(text);
    wait_for_enter();
}

void say_not_supported(const SDMDevice& port) {
    say_and_wait(base::format("Option is not supported with selected adapter (%u - %s)!\n", port.DeviceNumber,
                              model_text(port).c_str()));
}

bool confirmed(const std::string& warning) {
    // Only Yes passes: No and a typed 0, which comes as kNotAnswered, both count as aborted.
    if (GetConfirmation(warning) == kYes) return true;
    say(kAbortedByUser);
    return false;
}

bool readable_file(const std::string& name) {
    u32 size = 0;
    const int status = measure_file(name, size);
    if (status == kSuccess) return true;
    say_and_wait(status == kFileOpenFailed ? "Cannot open file " + name + "!\n"
                                           : "File " + name + " is corrupted!\n");
    return false;
}

}  // namespace menus
