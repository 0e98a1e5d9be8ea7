// The entry points of the host program. No exception leaves them.
#include <csignal>
#include <cstdio>

#include "cli/arguments.h"
#include "cli/dispatch.h"
#include "cli/events.h"
#include "cli/help.h"
#include "cli/pages.h"
#include "cli/parse.h"
#include "cli/signals.h"
#include "core/model/database.h"
#include "core/model/model.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/per_command.h"
#include "core/runtime/prefs.h"
#include "core/runtime/settings.h"
#include "core/runtime/terminal.h"
#include "core/runtime/text.h"
#include "core/runtime/trace_file.h"
#include "core/runtime/writing.h"
#include "hbacli/commands.h"
#include "hbacli/menus.h"
#include "menus/frame/menu.h"
#include "menus/main_menu.h"
#include "report/report.h"
#include "report/version.h"
#include "report/xml.h"

namespace {

void InitializeParameters() {
    hold_standard_files();
    std::signal(SIGPIPE, SIG_IGN);  // a reader who has seen enough must not end the host program
    stop_event_thread();
    release_device_model();  // first: its owners may still look at the old command
    reset_command_state();
    forget_preferences();
    int quiet = CoreSetQuietMode(VTCXPreferenceGetKeyValue("node.app.core.messages.disable"));
    VTCXLogMessage(kDebug, "QuietModeDisable=%d", quiet);
    int trace = VTCXPreferenceGetKeyValue("node.app.messages.trace.enable");
    prefer_debug_messages(trace != 0);
    VTCXLogMessage(kDebug, "iDebugTraceEnable=%d", trace);
    if (trace) SetAppTraceFileName();
}

// The model must not be released here: the parse has filled lists and opened the output file by now.
void CmdInit() {
    VTCXLogMessage(kDebug, "CmdInit: Starting initialization...");
    install_signal_handlers();
    int terminal = get_terminfo();
    VTCXLogMessage(kDebug, "CmdInit: get_terminfo() returns %d", terminal);
    if (terminal != 0) VTCXLogMessage(kWarning, "CmdInit: Unable to get terminal attribute!");
    OSSInitialize();
    build_device_model();
    VTCXLogMessage(kDebug, "CmdInit completed.");
}

void start_menu_mode() {
    const bool silent = command.bSilent;  // as the host has set it
    InitializeParameters();
    command.bSilent = silent;
    command.bMenu = true;
    VTCXLogMessage(kDebug, "Starting initialization...");
    install_signal_handlers();
    int terminal = get_terminfo();
    VTCXLogMessage(kDebug, "initialize: get_terminfo() returns %d", terminal);
    if (terminal != 0) VTCXLogMessage(kWarning, "Unable to get terminal attribute!");
    OSSInitialize();
    CoreInitialize();
    VTCXLogMessage(kDebug, "CoreInitialize completed.");
    build_device_model();
    VTCXLogMessage(kDebug, "g_Initialized=%d", g_Initialized.load());
}

// A reader who has closed his pipe has all that he wanted.
bool is_console_written() {
    return (std::fflush(stdout) == 0 && !std::ferror(stdout)) || !has_reader(stdout);
}

int run(const Operation& operation) {
    try {
        return ProcessArg(operation);
    } catch (const CannotHoldOthersOff& refusal) {
        if (xml_tells_refusal()) return kFileOpenFailed;
        if (xml_has_begun()) throw;  // no second document
        return report(kFileOpenFailed, refusal.what());
    }
}

int run(const std::vector<std::string>& words) {
    InitializeParameters();
    const Parsed parsed = ParseArg(words);
    auto show_page = [&] {
        if (!command.xml()) ProcessHelpArg(parsed.page.value_or(Page{}));
    };
    if (typed.help) {
        show_page();
        return kSuccess;
    }
    if (typed.version) {
        const XmlDocument document;
        command.xml() ? XML_EmitAppBuildInfo() : DisplayVersion();
        return kSuccess;
    }
    if (parsed.refusal) {
        show_page();
        return kInputMissing;
    }
    if (!parsed.operation && !typed.only_fc) {
        report_disabled();
        return parsed.status;
    }
    CmdInit();
    return parsed.operation ? run(*parsed.operation) : kInputMissing;
}

}  // namespace

int RunFCCommandLine(int argc, char** argv) {
    const AtWork until_all_is_written;
    if (!until_all_is_written) return kNotDone;
    follow_users_language();
    std::clearerr(stdout);
    int status = at_work([&] { return run({argv + std::min(argc, 1), argv + argc}); });
    if (int unwritten = VTCXUnInitializeLogFile()) {  // the disk is full
        std::fprintf(stderr, "Unable to write file '%s'!\n", GetLogFileName().c_str());
        if (status == 0) status = unwritten;
    }
    if (!is_console_written()) {
        std::fputs("Unable to write to standard output!\n", stderr);
        if (status == 0) status = kFileWriteFailed;
    }
    return exit_status(status);
}

void initialize(int, char**) {
    at_work([] {
        start_menu_mode();
        start_event_thread();
        return 0;
    });
}

int DKMO_Interactive() {
    follow_users_language();
    const int failed = menus::exported_page([] {
        menus::run_menus(DisplayUsage);
        return 0;
    });
    return failed ? -1 : 0;
}

// The one at work may wait for its user, or watch a port for ever, and an exit handler must not wait for
// that.
void cleanup() {
    const AtWork alone(std::try_to_lock);
    if (!alone) return;
    at_work([] {
        stop_event_thread();
        release_device_model();
        return 0;
    });
}
