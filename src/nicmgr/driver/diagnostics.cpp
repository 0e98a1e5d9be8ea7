#include "nicmgr/driver/diagnostics.h"

#include <cerrno>
#include <cstdio>

#include "base/host.h"
#include "base/replacement.h"
#include "nicmgr/driver/device.h"

namespace nic {

namespace {
using namespace std::chrono_literals;

CV_STATUS reset_chip(Interface ifname, std::size_t name_length) {
    const Device device = Device::node(ifname);
    cvcnic_ioctl_data_t data = {.cmd = kResetOrCapture, .off = 1, .size = 4};
    if (CV_STATUS status = device.command(data, name_length)) return status;
    base::host::wait(25s);
    return CV_OK;
}

struct DumpCommands {
    NicCommand capture, size, chunk;
};

CV_STATUS save_dump(Interface ifname, DumpCommands commands, const std::string& path, u64& size,
                    bool capture) {
    const Device device = Device::node(ifname);
    if (capture) {
        cvcnic_ioctl_data_t start = {.cmd = commands.capture};
        if (CV_STATUS status = device.command(start)) return status;
        base::host::wait(40s);
    }
    cvcnic_ioctl_data_t measure = {.cmd = commands.size};
    if (CV_STATUS status = device.command(measure)) return status;
    size = measure.size;
    if (size == 0) return CV_NOT_FOUND;

    base::file::Replacement file(path, 0666);
    u8 chunk[kDumpChunkSize] = {};
    for (u64 offset = 0; file && offset < size; offset += sizeof chunk) {
        const auto length = static_cast<u32>(std::min<u64>(sizeof chunk, size - offset));
        cvcnic_ioctl_data_t read = {.cmd = commands.chunk, .off = offset, .size = length, .ptr = chunk};
        if (device.command(read) != CV_OK) {
            file.commit_if_first();
            return CV_DEVICE_FAILED;
        }
        file.write({chunk, length});
    }
    return file.commit() ? CV_OK : CV_DEVICE_FAILED;
}

// The driver ends a test that found something with EIO. Without a result, though, that is no test that
// passed.
CV_STATUS run_test(Interface ifname, cvcnic_ioctl_data_t data, u32& result, bool tell_failure = false) {
    const Device device = Device::node(ifname);
    if (!device) return CV_DEVICE_FAILED;
    if (!device.send(kNicCommand, &data)) {
        const int error = errno;
        if (tell_failure) std::printf("ret %d\n", -error);
        if (error != EIO || data.rv == 0) return CV_DEVICE_FAILED;
    }
    result = data.rv;
    return CV_OK;
}
}  // namespace

CV_STATUS cv_r7v_nic_chip_reset(Interface ifname) { return reset_chip(ifname, Device::kShortName); }
CV_STATUS cv_orvell_nic_chip_reset(Interface ifname) { return reset_chip(ifname, Device::kWholeName); }

CV_STATUS cv_internal_get_fw_mini_dump(Interface ifname, const std::string& path, u64& size, bool capture) {
    return save_dump(ifname, {kResetOrCapture, kDumpSize, kDumpChunk}, path, size, capture);
}
CV_STATUS cv_r7_get_fw_mini_dump(Interface ifname, const std::string& path, u64& size, bool capture) {
    return save_dump(ifname, {kR7Capture, kR7DumpSize, kR7DumpChunk}, path, size, capture);
}

CV_STATUS cv_orvell_lb_test(Interface ifname, u32& result, LoopbackMode mode) {
    cvcnic_ioctl_data_t data = {.cmd = kLoopback, .off = mode};
    if (!Device::node(ifname).send(kNicCommand, &data)) return CV_DEVICE_FAILED;
    result = data.rv;
    return CV_OK;
}

CV_STATUS cv_orvell_diag_test(Interface ifname, u32& result, NicTest code) {
    return run_test(ifname, {.cmd = kDiagnose, .off = code}, result, true);
}

CV_STATUS cv_orvell_led_test(Interface ifname, u32& result) {
    NicTestArgument argument = {0, NicTestArgument::kBlink};
    return run_test(ifname, {.cmd = kDiagnose, .off = kLedTest, .size = 4, .ptr = &argument}, result);
}

CV_STATUS cv_orvell_get_beacon(Interface ifname, u32& state) {
    NicTestArgument argument = {0, NicTestArgument::kGet};
    return run_test(ifname, {.cmd = kDiagnose, .off = kBeaconTest, .ptr = &argument}, state);
}

CV_STATUS cv_orvell_toggle_beacon(Interface ifname, bool on) {
    NicTestArgument argument = {on, NicTestArgument::kSet};
    u32 result = kTestPassed;
    if (CV_STATUS status = run_test(ifname, {.cmd = kDiagnose, .off = kBeaconTest, .ptr = &argument}, result))
        return status;
    return result == kTestPassed ? CV_OK : CV_DEVICE_FAILED;
}

}  // namespace nic
