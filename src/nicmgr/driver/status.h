// What the operations on a network interface answer.
#pragma once
#include <string>

#include "base/types.h"

// A refusal of the driver comes back as the driver's own number, so any other value may occur, too.
using CV_STATUS = u32;

namespace nic {

// Every operation is told the name of the interface behind which its adapter lies.
using Interface = const std::string&;

enum : CV_STATUS {
    CV_OK = 0,
    CV_BAD_ARGUMENT = 1,
    CV_R7_READ_FAILED = 1,
    CV_NOT_ON_R7 = 2,
    CV_NOT_LISTED = 5,  // a region in the layout table, a board among the R7 models
    CV_R7_LOCK_FAILED = 9,
    CV_NOT_SUPPORTED = 10,
    CV_FOREIGN_INTERFACE = 11,
    CV_UNKNOWN_VALUE = 12,
    CV_DEVICE_FAILED = 14,
    CV_NOT_MANAGEMENT = 15,
    CV_NULL_ARGUMENT = 17,
    CV_NOT_FOUND = 19,  // a VPD keyword, a minidump
    CV_FLASH_PROTECTED = 23,
    CV_ROM_LOCK_FAILED = 24,
    CV_FLASH_READ_FAILED = 26,
    CV_FLASH_WRITE_FAILED = 27,
    CV_BAD_LAYOUT = 28,
    CV_FORBIDDEN = 29,  // by the board's configuration
    CV_NO_PORT_NUMBER = 28,
    CV_NO_SERIAL_NUMBER = 43,
    CV_LAST_WORD_READ_FAILED = 52,
    CV_WORD_WRITE_FAILED = 53,
    CV_WORD_READ_FAILED = 55,
    CV_BUFFER_TOO_SMALL = 60,
    CV_NO_DRIVER_INFO = 71,
    CV_NO_COUNTERS = 94,
    CV_NO_COUNTER_NAMES = 96,
    CV_NO_COUNTER_VALUES = 97,
    CV_NO_HARDWARE_ADDRESS = 97,
};

// What a test finds; no statuses. The tests that the driver runs have further results of their own.
enum TestResult : u32 {
    kTestPassed = 0,
    kWrongVendor = 1,
    kLinkDown = 15,
    kTestReadFailed = 26,
    kTestWriteFailed = 27,
    kTestDataDiffer = 32,
    kTestRestoreFailed = 33,
};

}  // namespace nic
