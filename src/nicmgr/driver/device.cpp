#include "nicmgr/driver/device.h"

#include <fcntl.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>
#include <utility>

#include "base/host.h"

namespace nic {

Device Device::node(Interface ifname) {
    // Names come from host programs: none leads out of the folder of the nodes.
    if (ifname.empty() || ifname.find('/') != ifname.npos) {
        errno = ENOENT;
        return {};
    }
    return {ifname, base::host::open_node(std::string(kNicNodes) + "/" + ifname, O_RDWR)};
}

Device Device::socket(Interface ifname) { return {ifname, ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)}; }

Device& Device::operator=(Device&& other) noexcept {
    std::swap(name_, other.name_);
    std::swap(descriptor_, other.descriptor_);
    return *this;
}

Device::~Device() {
    if (descriptor_ < 0) return;
    const int error = errno;  // of a failed request, which the caller may still want to tell
    base::host::close_node(descriptor_);
    errno = error;
}

bool Device::request(unsigned long code, ifreq& record) const {
    std::memset(record.ifr_name, 0, sizeof record.ifr_name);
    name_.copy(record.ifr_name, kWholeName);
    return *this && base::host::control(descriptor_, code, &record) == 0;
}

bool Device::send(unsigned long code, void* data, std::size_t name_length) const {
    ifreq record = {};
    if (name_length != kNoName) name_.copy(record.ifr_name, name_length);
    record.ifr_data = static_cast<char*>(data);
    return *this && base::host::control(descriptor_, code, &record) == 0;
}

CV_STATUS Device::command(cvcnic_ioctl_data_t& data, std::size_t name_length, NicRequest code) const {
    if (send(code, &data, name_length)) return CV_OK;
    return data.rv != 0 ? data.rv : CV_DEVICE_FAILED;
}

}  // namespace nic
