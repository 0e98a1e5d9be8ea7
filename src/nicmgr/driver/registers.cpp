#include "nicmgr/driver/registers.h"

#include <iterator>
#include <utility>

#include "nicmgr/driver/family.h"

namespace nic {

namespace {
// Of the interface that the thread has open. Port tests run in threads of their own, each with its adapter.
thread_local Device gl_fd;

constexpr u32 crb_hub_agt[] = {
    0x000, 0x773, 0x000, 0x000, 0x000, 0x0D0, 0x0B2, 0x0E6, 0x0E0, 0x0E1, 0x0E2, 0x0E3, 0x420,
    0x417, 0x421, 0x34B, 0x405, 0x340, 0x341, 0x342, 0x343, 0x345, 0x344, 0x0B2, 0x280, 0x0D2,
    0x0D3, 0x000, 0x000, 0x410, 0x000, 0x0D1, 0x000, 0x773, 0x416, 0x000, 0x000, 0x000, 0x000,
    0x0B1, 0x417, 0x000, 0x089, 0x70A, 0x70B, 0x70C, 0x08D, 0x08E, 0x70F, 0x405, 0x420, 0x421,
    0x000, 0x088, 0x091, 0x712, 0x406, 0x407, 0x718, 0x419, 0x429, 0x000, 0x346, 0x000,
};
static_assert(std::size(crb_hub_agt) == 64);
}  // namespace

CV_STATUS cv_open_handle(Interface ifname, CV_ADAPTER_HANDLE& handle) {
    gl_fd = {};
    handle = ifname;
    if (ifname.empty()) return CV_BAD_ARGUMENT;
    ChipFamily family = ChipFamily::Unknown;
    if (CV_STATUS status = cv_internal_get_device(ifname, family)) return status;
    if (family == ChipFamily::Orvell || family == ChipFamily::Breska) return CV_OK;
    gl_fd = Device::node(ifname);
    return gl_fd ? CV_OK : CV_DEVICE_FAILED;
}

CV_STATUS cv_close_handle(CV_ADAPTER_HANDLE& handle) {
    gl_fd = {};
    ChipFamily family = ChipFamily::Unknown;
    return cv_internal_get_device(std::exchange(handle, {}), family);
}

Registers::Registers(Interface ifname) : ifname_(ifname), borrowed_(gl_fd && gl_fd.name() == ifname) {
    if (borrowed_) device_ = std::move(gl_fd);
}

Registers::~Registers() {
    if (borrowed_) gl_fd = std::move(device_);
}

CV_STATUS Registers::send(cvcnic_ioctl_data_t& data, std::size_t name_length) {
    if (!device_) device_ = Device::node(ifname_);
    const CV_STATUS status = device_.command(data, name_length);
    if (status != CV_OK) {
        device_ = {};
        borrowed_ = false;
    }
    return status;
}

std::optional<u32> Registers::tkm_crb_read_val(u32 address) {
    cvcnic_ioctl_data_t data = {.cmd = kReadRegister, .off = address, .size = 4};
    if (send(data, Device::kNoName) != CV_OK) return std::nullopt;
    return data.u[0];
}

CV_STATUS Registers::tkm_crb_writelit(u32 address, u32 value) {
    cvcnic_ioctl_data_t data = {.cmd = kWriteRegister, .off = address, .size = 4, .u = {value}};
    return send(data, Device::kShortName);
}

CV_STATUS orvell_crb_read(const Device& device, u32 address, u32& value) {
    const u32 block = address >> 20;
    if (block >= std::size(crb_hub_agt)) return CV_BAD_ARGUMENT;
    cvcnic_ioctl_data_t data = {
        .cmd = kReadRegister, .off = crb_hub_agt[block] << 20 | (address & 0xFFFFF), .size = 4};
    if (CV_STATUS status = device.command(data)) return status;
    value = data.u[0];
    return CV_OK;
}

}  // namespace nic
