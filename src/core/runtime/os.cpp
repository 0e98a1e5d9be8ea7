#include "core/runtime/os.h"

#include <pthread.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "base/file.h"
#include "base/forks.h"
#include "base/host.h"
#include "base/maker.h"
#include "base/outside/hbaapi.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"

namespace {
HostIdentity host;

// A mutex that knows its owner and refuses misuse.
class CoreLock {
  public:
    CoreLock() { make(); }
    int enter() { return pthread_mutex_lock(&mutex_); }
    int leave() { return pthread_mutex_unlock(&mutex_); }
    int destroy() { return pthread_mutex_destroy(&mutex_); }

  private:
    void make() {
        pthread_mutexattr_t kind;
        pthread_mutexattr_init(&kind);
        pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_ERRORCHECK);
        pthread_mutex_init(&mutex_, &kind);
        pthread_mutexattr_destroy(&kind);
    }

    pthread_mutex_t mutex_;
    const base::AtForks at_forks_{this, [](void* lock) { static_cast<CoreLock*>(lock)->make(); }};
};
std::unique_ptr<CoreLock> core_lock;

// "Linux - " and the distribution's release line up to its first parenthesis; nothing on other distributions.
std::string GetLinuxDistributionType() {
    for (const char* file : {"/etc/SuSE-release", "/etc/redhat-release"})
        if (auto text = base::file::read_text(base::host::path(file)))
            return text->empty()
                       ? ""
                       : "Linux - " + text->substr(0, std::min<std::size_t>(text->find_first_of("\n("), 126));
    return "";
}

HostIdentity identify() {
    HostIdentity found;
    utsname names = base::host::identity().system;
    found.agent_type = "Remote Agent for Linux";
    found.agent_version = AGENT_VERSION;
    found.type = "Unknown Linux OS";
    found.version = "Unknown Version";
    if (!names.sysname[0]) return found;  // the system did not answer

    std::string distribution = GetLinuxDistributionType();
    found.name = names.nodename;
    found.type = (distribution.empty() ? names.sysname : distribution) + " " + names.machine;
    found.version = names.release;
    return found;
}

[[noreturn]] void give_up(const char* why) {
    std::fputs(why, stderr);
    std::exit(1);
}
}  // namespace

int OSSInitialize() {
    g_bOperateInQuietMode = CoreGetQuietMode();
    CoreClearSingleRefresh();
    CoreLoadPollingInterval();
    if (HBA_FreeLibrary() == HBA_STATUS_OK)
        VTCXLogMessage(kDebug, "HBAAPI library was successfully unloaded.");
    if (HBA_LoadLibrary() != HBA_STATUS_OK)
        VTCXLogMessage(kDebug, "Unable to load the HBAAPI library, may already be loaded.");
    VTCXLogMessage(kDebug, "Configuration Path (%s)...", OSSGetConfigPath().c_str());
    host = identify();
    if (base::host::identity().real_uid != 0) give_up("Error: You must be root to use this program.\n");
    if (OSSInitCriticalSection() != 0) give_up("*** UNABLE TO INITIALIZE...TERMINATING...\n\n");
    return 0;
}

int OSSUninitialize() {
    OSSDeleteCriticalSection();
    HBA_FreeLibrary();
    std::fflush(stdout);
    return 0;
}

int OSSInitCriticalSection() {
    core_lock.reset(new (std::nothrow) CoreLock);
    if (core_lock) return 0;
    CoreLogMessage(kError, "OSSInitCriticalSection: Unable to allocate memory for mutex");
    return -1;
}

int OSSDeleteCriticalSection() {
    if (!core_lock) return 0;
    if (int failed = core_lock->destroy()) {
        if (failed == EBUSY)
            CoreLogMessage(kError, "OSSDeleteCriticalSection: The mutex is currently locked!");
        return -1;
    }
    core_lock.reset();
    return 0;
}

int OSSEnterCriticalSection() {
    int failed = core_lock ? core_lock->enter() : EINVAL;
    if (failed == EINVAL)
        CoreLogMessage(kError, "OSSEnterCriticalSection: The mutex has not been properly initialized!");
    if (failed == EDEADLK)
        CoreLogMessage(kError, "OSSEnterCriticalSection: The mutex is already locked by the caller!");
    return failed ? -1 : 0;
}

int OSSLeaveCriticalSection() {
    int failed = core_lock ? core_lock->leave() : EINVAL;
    if (failed == EINVAL)
        CoreLogMessage(kError, "OSSLeaveCriticalSection: The mutex has not been properly initialized!");
    if (failed == EPERM)
        CoreLogMessage(kError, "OSSLeaveCriticalSection: The caller does not own the mutex!");
    return failed ? -1 : 0;
}

const HostIdentity& OSSGetHostIdentity() { return host; }
const std::string& OSSGetHostName() { return host.name; }
std::string name_for_file(const std::string& prefix, const std::string& extension) {
    return host.name + prefix + base::host::time_text("_%m%d%Y_%H%M%S.") + extension;
}
const std::string& OSSGetConfigPath() {
    static const std::string path = base::host::path("/etc") + "/";
    return path;
}
