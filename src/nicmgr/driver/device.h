// One way to an interface's driver, open for as long as the object lives.
#pragma once
#include <linux/ethtool.h>
#include <linux/sockios.h>
#include <net/if.h>

#include "base/outside/cvcnic.h"
#include "nicmgr/driver/status.h"

namespace nic {

class Device {
  public:
    static Device node(Interface ifname);    // the interface's character device: all requests
    static Device socket(Interface ifname);  // an ordinary socket: the standard requests only
    Device() = default;
    Device(Device&& other) noexcept { *this = std::move(other); }
    Device& operator=(Device&& other) noexcept;
    ~Device();

    explicit operator bool() const { return descriptor_ >= 0; }
    Interface name() const { return name_; }

    // These are false when the request failed, with errno set, and on a device that did not open.
    bool request(unsigned long code, ifreq& record) const;  // fills in the name
    bool send(unsigned long code, void* data, std::size_t name_length = kWholeName) const;
    template <typename Record>
    bool ethtool(Record& record) const {
        return send(SIOCETHTOOL, &record);
    }

    // A private command. Its failure is the driver's own result, or CV_DEVICE_FAILED when it left none.
    CV_STATUS command(cvcnic_ioctl_data_t& data, std::size_t name_length = kNoName,
                      NicRequest code = kNicCommand) const;

    // How much of the interface's name a request carries. The node tells the interface; the driver expects
    // these all the same.
    static constexpr std::size_t kNoName = 0, kShortName = 4, kWholeName = IFNAMSIZ - 1;

  private:
    Device(Interface ifname, int descriptor) : name_(ifname), descriptor_(descriptor) {}

    std::string name_;
    int descriptor_ = -1;
};

}  // namespace nic
