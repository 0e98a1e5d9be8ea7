#include "fc/nvram/images/serial.h"

#include "base/text.h"
#include "core/board/vpd.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/definition.h"
#include "fc/nvram/told.h"
#include "port/nvram/write.h"

namespace {

constexpr std::size_t kSerialLength = 13, kDateCodeAt = 3, kNumberAt = 7;

constexpr Message kOutcomes[] = {
    {kFileOpenFailed, "Cannot open default/template file!"},
    {kFileReadFailed, "Cannot read default/template file!"},
    {kFileForOtherAdapter, kIncorrectFile},
    {kFileCorrupted, kWrongSize},
    {kAnyOther, kFailedToProgram},
};

SerialFault refused(SerialFault fault, const char* reason) {
    VTCXLogMessage(kDebug, "validateSerialNumber: %s", reason);
    return fault;
}

// The letter counts hundreds of thousands.
SerialFault read_number(const std::string& text, u32& number) {
    if (text.size() < kSerialLength) return refused(SerialFault::TooShort, "Missing digits Serial Number!");
    const char letter = base::lower(text)[kNumberAt];
    if (letter < 'a' || letter > 'u')
        return refused(SerialFault::BadLetter, "Serial Number must be between a00000 - u97151");
    const std::string digits = text.substr(kNumberAt + 1, 5);
    if (!std::ranges::all_of(digits, base::is_digit))
        return refused(SerialFault::BadDigits, "The last 5 characters must be numberic values");
    number = static_cast<u32>((letter - 'a') * 100000 + std::stoi(digits));
    return number < 1u << 21 ? SerialFault::None
                             : refused(SerialFault::TooLarge, "Serial Number must be less then u97152");
}

int number_in_vpd(const SDMDevice& port, u32& number) {
    std::string text;
    if (int status = retrieveSpecificVpdField(port, "SN", text)) return status;
    return read_number(text, number) == SerialFault::None ? kSuccess : kSerialNumberInvalid;
}

int loadModifiedNVRAMToHBA(SDMDevice& port, const NovramOptions& options) {
    if (!isAdapterSupported(&port)) return kHbaNotFound;
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return kNvramPreserveFailed;
    const SubsystemIds ids(port);
    const Definition found = FindNVRAMDir(port, ids);
    if (found.check == IdCheck::Skip) {
        VTCXLogMessage(kDebug,
                       "loadModifiedNVRAMToHBA: Unable to find the matched NVRAM template file for "
                       "SSDID=0x%04X, SSVID=0x%04X",
                       ids.device, ids.vendor);
        return kNvramTemplateMissing;
    }
    const NvramFile file(found.path);
    if (file.status) return file.status;

    SerialNumber serial{options.serial.value_or(0), options.date_code, options.multi_port};
    if (int status = options.serial ? kSuccess : number_in_vpd(port, serial.value)) return status;
    NvramImage image(port);
    if (int status = updateNvramBuffer(file.lines, ids, IdCheck::Compare, image, serial)) return status;
    announce(port, kUpdating);
    return updateNVRam(port, image,
                       options.multi_port ? Preserve::NewSerialOfMultiPort : Preserve::NewSerial);
}

}  // namespace

SerialFault validateSerialNumber(const std::string& text, NovramOptions& options) {
    if (text.size() > kSerialLength)
        return refused(SerialFault::TooLong, "Serial Number must be a 13 characters!");
    u32 number = 0;
    if (SerialFault fault = read_number(text, number); fault != SerialFault::None) return fault;
    options.serial = number;
    options.date_code = 0;
    for (std::size_t at = kDateCodeAt; base::is_digit(text[at]); ++at)  // the letter ends it
        options.date_code = options.date_code * 10 + (text[at] - '0');
    VTCXLogMessage(kDebug, "Adding option %s=%u...", "SN", number);
    VTCXLogMessage(kDebug, "Adding option %s=%u...", "DC", options.date_code);
    return SerialFault::None;
}

int programAdapterNOVRAM(SDMDevice& port, const NovramOptions& options) {
    const WritingAdapter writing;
    const int status = loadModifiedNVRAMToHBA(port, options);
    const Told told = status == kSuccess           ? update_complete(port)
                      : status == kNvramReadFailed ? written_but_not_read(port)
                                                   : told_by(kOutcomes, status, port);
    return report(told.status(), told.text);  // the words alone ask for a reboot
}

void updateNOVRAMBuffer(NvramImage& image, const SerialNumber& serial) {
    base::Wwn name = image.name(NvramVariable::PortName);
    if (serial.store(name.bytes, kSerialBytes)) image.set_name(NvramVariable::PortName, name);
}
