// The engine's layer over the operating system: its start and end, the core lock, the host's identity.
#pragma once
#include <string>

int OSSInitialize();  // ends the process when it does not run as root
int OSSUninitialize();

// The core lock is held around a refresh of the device database and around calls into the FC library that
// change an adapter. It belongs to the thread that entered it; entering twice fails instead of blocking.
int OSSEnterCriticalSection();  // 0, or -1 on misuse
int OSSLeaveCriticalSection();
int OSSInitCriticalSection();
int OSSDeleteCriticalSection();  // -1 while it is held

// Holds the core lock for a scope; false when it could not be entered.
class CoreLockGuard {
  public:
    CoreLockGuard() : held_(OSSEnterCriticalSection() == 0) {}
    ~CoreLockGuard() {
        if (held_) OSSLeaveCriticalSection();
    }
    CoreLockGuard(const CoreLockGuard&) = delete;
    CoreLockGuard& operator=(const CoreLockGuard&) = delete;
    explicit operator bool() const { return held_; }

  private:
    bool held_;
};

// As OSSInitialize() found them.
struct HostIdentity {
    std::string name = "<unknown>", type, version, agent_type, agent_version;
};
const HostIdentity& OSSGetHostIdentity();
const std::string& OSSGetHostName();
std::string name_for_file(const std::string& prefix, const std::string& extension);  // host, prefix, time
const std::string& OSSGetConfigPath();
