#include "nicmgr/ground/access_mutex.h"

#include <unistd.h>

#include <map>

#include "base/checksum.h"
#include "base/cut_writes.h"
#include "nicmgr/chip/regions.h"
#include "nicmgr/chip/undo.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr std::string_view gsNPARMutexKey = "NPARMutexKey";
constexpr int kIdleCount = 1000;

// By their keys. They outlast the load, because a thread may still hold one.
struct Mutexes {
    base::Guard<> guard;
    std::map<u32, base::AccessLock> by_key;
} mutexes;

u32 key_of(std::string_view name) { return base::crc32(base::bytes_of(name)); }

base::AccessLock& mutex_with_key(u32 key) {
    using enum base::AccessLock::For;
    std::scoped_lock guard(mutexes.guard);
    const auto users = key == key_of(gsNPARMutexKey) ? Owner : All;
    return mutexes.by_key.try_emplace(key, kIdleCount, users).first->second;
}

base::AccessLock& npar_mutex() { return mutex_with_key(key_of(gsNPARMutexKey)); }

base::AccessLock* getLockInfo(u32 id) {
    std::scoped_lock guard(mutexes.guard);
    for (auto& [key, mutex] : mutexes.by_key)
        if (mutex.id() == static_cast<int>(id)) return &mutex;
    return nullptr;
}

// Others may destroy the set, even while we wait for it.
bool take_npar_mutex() {
    for (int tries = 0; tries < 3; ++tries) {
        if (npar_mutex().take(~u32{0})) return true;
        create_npar_mutex();
    }
    return false;
}

[[maybe_unused]] const bool g_has_log = (
    nic::tell_administrator = [](const std::string& text) { LOG_WARNING("%s", text.c_str()); }, true);

// Before anything is read from an adapter: one that was cut in the midst of a write may not even be listed.
void finish_cut_writes() {
    if (base::cut_writes().empty()) return;
    const base::AdapterWrite turn;
    if (turn) nic::put_back_cut_writes();
}

template <typename Operation>
CNA_STATUS on_mutex(const char* call, u32 id, Operation succeeds) {
    Profile profile(call);
    return profile.leave(exported([&] {
        base::AccessLock* mutex = getLockInfo(id);
        return mutex && succeeds(*mutex) ? CNA_STATUS_OK : CNA_STATUS_MUTEX;
    }));
}
}  // namespace

void create_npar_mutex() { cnaCreateNicMgrAccessMutex(gsNPARMutexKey.data(), gsNPARMutexKey.size()); }

bool keeps_others_from_adapters() {
    return npar_mutex().is_held_here() || base::AdaptersLock::is_held_here();
}

// Who has the adapters, through any library, has his turn. Others may hold the mutex and wait for him.
NparLock::NparLock(Use use) {
    if (use == Use::Asks || use == Use::Sets) return;
    const bool nested = base::AdaptersLock::is_held_here();
    taken_ = !nested && take_npar_mutex();
    if (taken_) stops_wait_.emplace();
    if (!nested) finish_cut_writes();
    if (use == Use::Writes)
        writing_.emplace();
    else
        reading_.emplace();
    may_write_ = (nested || taken_) && writing_ && *writing_;
}

NparLock::~NparLock() {
    writing_.reset();
    reading_.reset();
    if (taken_) npar_mutex().release();
}

CNA_UINT32 cnaCreateNicMgrAccessMutex(const char* name, CNA_UINT32 length) {
    Profile profile(__func__);
    if (!name) return 0;
    return base::guarded(0u, [&] {
        const u32 key = key_of({name, length});
        base::AccessLock& mutex = mutex_with_key(key);
        return mutex.open(key) ? static_cast<u32>(*mutex.id()) : 0u;
    });
}

CNA_STATUS cnaLockNicMgrAccessMutex(CNA_UINT32 id, CNA_UINT32 timeout) {
    return on_mutex(__func__, id, [&](base::AccessLock& mutex) { return mutex.take(timeout); });
}

CNA_STATUS cnaUnlockNicMgrAccessMutex(CNA_UINT32 id) {
    return on_mutex(__func__, id, [](base::AccessLock& mutex) {
        return mutex.release() == base::AccessLock::Release::Done;
    });
}

CNA_STATUS cnaDestroyNicMgrAccessMutex(CNA_UINT32 id) {
    return on_mutex(__func__, id, [](base::AccessLock& mutex) { return mutex.remove(); });
}
