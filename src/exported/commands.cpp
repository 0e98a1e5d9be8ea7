#include "hbacli/commands.h"

#include "base/maker.h"
#include "core/model/database.h"
#include "core/model/model.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/prefs.h"
#include "core/runtime/settings.h"
#include "fc/info/general.h"
#include "report/version.h"

int GetAppVersion(char* buffer, unsigned length) {
    if (buffer)
        std::snprintf(buffer, length, "%d.%d.%d.%d %s", AppVersion.major, AppVersion.minor, AppVersion.sub,
                      AppVersion.build, kBuildDate);
    return AppVersion.number();
}

void SetDisplayMode(int mode) { command.bSilent = mode == 1; }
int GetDisplayMode() { return command.bSilent; }

void VTCXOSSInitialize(int, char**) {
    at_work([] {
        VTCXLogMessage(kDebug, "VTCXOSSInitialize: Starting initialization...");
        if (int quiet = VTCXPreferenceGetKeyValue("node.app.core.messages.disable")) CoreSetQuietMode(quiet);
        OSSInitialize();
        VTCXLogMessage(kDebug, "VTCXOSSInitialize: OSSInitialize completed.");
        CoreInitialize();
        VTCXLogMessage(kDebug, "VTCXOSSInitialize: CoreInitialize completed.");
        return 0;
    });
}

int DisplayHBAGeneralInformation(int instance) {
    return at_work([=] { return display_board_information(instance); });
}
