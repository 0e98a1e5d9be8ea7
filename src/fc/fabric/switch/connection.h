// A login to a switch, for the calls of hbacli/switch.h. Passwords go to the switch-management library and
// nowhere else.
#pragma once
#include "base/guard.h"
#include "base/names.h"
#include "base/outside/cvsw.h"
#include "core/runtime/log.h"
#include "hbacli/switch.h"

class Connection {
  public:
    explicit Connection(const SwitchLoginInfo& login)
        : error_(cvsw_IPConnect(base::field_text(login.address).c_str(), base::field_text(login.user).c_str(),
                                base::field_text(login.password).c_str(), &handle_)) {
        if (error_) VTCXLogMessage(kDebug, "Connection error: %x", error_);
    }
    ~Connection() {
        if (!error_) cvsw_Disconnect(handle_);
    }
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    void* handle() const { return handle_; }
    i32 error() const { return error_; }  // the library's

  private:
    void* handle_ = nullptr;
    i32 error_;
};

// What `work` answers, or why there is no connection.
template <typename Work>
int connected(const SwitchLoginInfo& login, Work work) {
    return base::guarded(kSwitchSocketError, [&]() -> int {
        const Connection connection(login);
        const i32 error = connection.error();
        if (!error) return work(connection.handle());
        if (error < CVSW_ADDRESS_UNUSABLE || error > CVSW_CONNECTION_LOST) return kSwitchSocketError;
        return error - CVSW_ADDRESS_UNUSABLE + kSwitchAddressUnusable;
    });
}

// Whether such a call went well; the log tells of one that did not.
bool succeeded(i32 status, const char* call, const char* purpose = "");
