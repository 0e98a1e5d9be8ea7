// Open interfaces, and the chip registers behind them.
#pragma once
#include <optional>

#include "nicmgr/driver/device.h"

namespace nic {

// A handle is a copy of the interface's name, and every operation takes either.
using CV_ADAPTER_HANDLE = std::string;

// A thread has one interface open at a time: the last one that it opened. On R7 and R7V it holds the node
// open for register requests.
CV_STATUS cv_open_handle(Interface ifname, CV_ADAPTER_HANDLE& handle);
CV_STATUS cv_close_handle(CV_ADAPTER_HANDLE& handle);

// The two around a scope.
class OpenInterface {
  public:
    explicit OpenInterface(Interface ifname) : status_(cv_open_handle(ifname, handle_)) {}
    ~OpenInterface() {
        if (status_ == CV_OK) cv_close_handle(handle_);
    }
    OpenInterface(const OpenInterface&) = delete;
    OpenInterface& operator=(const OpenInterface&) = delete;

    CV_STATUS status() const { return status_; }
    Interface handle() const { return handle_; }

  private:
    CV_ADAPTER_HANDLE handle_;
    CV_STATUS status_;
};

// The registers of an R7 or R7V chip, for one operation. Requests go over the thread's open interface if it
// is this one, else, and after a request has failed there, over a node of their own.
class Registers {
  public:
    explicit Registers(Interface ifname);
    ~Registers();
    Registers(const Registers&) = delete;
    Registers& operator=(const Registers&) = delete;

    std::optional<u32> tkm_crb_read_val(u32 address);  // nothing when the request failed
    CV_STATUS tkm_crb_writelit(u32 address, u32 value);

  private:
    CV_STATUS send(cvcnic_ioctl_data_t& data, std::size_t name_length);

    const std::string ifname_;
    Device device_;
    bool borrowed_ = false;
};

// Orvell and Breska number their registers by hub and agent; `address` is in the older chips' form.
CV_STATUS orvell_crb_read(const Device& device, u32 address, u32& value);

}  // namespace nic
