#include "fc/nvram/phy/firmware.h"

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/nvram/phy/hex_file.h"
#include "fc/nvram/told.h"
#include "hbacli/numbers.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

using base::format;

constexpr int kPauseMs = 100;  // after each write
constexpr u64 kLargestFile = 16 << 20;

struct Register {
    u16 address, option;
};
constexpr Register kBootLoader{0x7F, 49153}, kCommand{0, 32769}, kData{0, 32768};
constexpr struct {
    char name;
    Register place;
} kVersions[] = {{'B', {0x37, 49152}}, {'A', {0x01, 49152}}};

// One byte to one register.
struct Step {
    const char* title;
    Register place;
    u8 byte;
    const char* wait;
};
constexpr Step kBeforeRecords[] = {
    {"Starting Boot Loader Mode sequences #1:", kBootLoader, 0xAA,
     "Wait %d ms for Boot Loader to initialize (seq #1)..."},
    {"Starting Boot Loader Mode sequences #2:", kBootLoader, 0x55,
     "Wait %d ms for Boot Loader to initialize (seq #2) ..."},
    {"Starting Boot Loader Mode sequences #3:", kBootLoader, 0x12,
     "Wait %d ms for Boot Loader to initialize (seq #3)..."},
    {"Erasing Validators (Invalidate Mode):", kCommand, 0x03, "Wait %d ms for rerase flash..."},
};
constexpr Step kAfterRecords[] = {
    {"Validate newly downloaded Application Firmware:", kCommand, 0x04,
     "Wait %d ms for validate newly downloaded flash..."},
    {"Start running newly downloaded Applications Firmware:", kCommand, 0x05,
     "Wait %d ms for commit newly downloaded flash (Done)..."},
};

void pause_for_phy() { base::host::wait(std::chrono::milliseconds(kPauseMs)); }

using PhyStatus = std::array<u8, 3>;  // the first byte counts errors
std::string status_text(const char* pattern, const PhyStatus& status) {
    return format(pattern, status[0], status[1], status[2]);
}

// The requests to one PHY, each shown as it is made. They answer with the library's status.
struct Phy {
    const SDMDevice& port;
    u16 address;
    const char* caller;  // in the log

    u32 request(decltype(SDReadSFPData) call, const std::string& title, Register place,
                base::MutableBytes data) const {
        VTCXLogMessage(kDebug, "%s: %s", caller, title.c_str());
        VTCXLogMessage(kDebug,
                       data.size() == 1 ? "%s: Address=0x%x Option bit=0x%x DataLen=%zx"
                                        : "%s: Address=0x%x Option bit=0x%x DataCount=%zu",
                       caller, place.address, place.option, data.size());
        if (!command.xml()) HexDump(data.data(), static_cast<int>(data.size()));
        u16 result = 0;
        return call(port.DeviceHandle, 0, address, data.data(), static_cast<u32>(data.size()), place.address,
                    place.option, &result);
    }

    u32 write(const std::string& title, Register place, base::MutableBytes data, const char* wait) const {
        if (u32 status = request(SDWriteSFPData, title, place, data)) return status;
        print_unless_xml(format(wait, kPauseMs));
        pause_for_phy();
        return SDM_OK;
    }

    u32 take(std::span<const Step> steps) const {
        for (Step step : steps)
            if (u32 status = write(step.title, step.place, {&step.byte, 1}, step.wait)) return status;
        return SDM_OK;
    }

    u32 send(EdcImageRecord record, int index) const {
        if (!command.xml() && !command.bSilent)
            std::printf("%5d: %hx %hx %zx %x\r", index, kData.address, record[0], record.size(),
                        kData.option);
        return write(format("Sending new firmware to flash (i=%5d):", index), kData, record,
                     "Wait %d ms for write to flash...");
    }

    u32 read_status(PhyStatus& status) const {
        status = {};
        return request(SDReadSFPData, "Checking status:", kData, status);
    }

    u32 show_versions() const {
        for (const auto& [name, place] : kVersions) {
            std::array<u8, 2> version{};
            print_unless_xml(
                format("Read Version: %hx %hx %zx %x", place.address, 0, version.size(), place.option));
            const u32 status =
                request(SDReadSFPData, format("Start reading firmware version %c:", name), place, version);
            print_unless_xml(format("Version -> %c: %02x.%02x", name, version[0], version[1]));
            if (status != SDM_OK) return status;
        }
        return SDM_OK;
    }

    Told failure(int status, const std::string& what, u32 error) const {
        return {status, format("HBA instance %d: %s: error 0x%x (%s)", port.DeviceNumber, what.c_str(), error,
                               SDGetErrorString(error))};
    }
};

// The user's file. It is read before the turn to write begins: a pipe or a stalled mount may keep it waiting.
struct FirmwareFile {
    const std::string path;
    const std::optional<std::string> text = base::file::read_text(path, kLargestFile);
};

Told read_firmware(const FirmwareFile& file, std::vector<EdcImageRecord>& records) {
    if (!file.text) return {kFileOpenFailed, "Unable to open edc firmware image file (" + file.path + ")!"};
    if (int status = read_edc_records(*file.text, records)) {
        CoreLogMessage(kDebug, "UpdateAdapterEDCChipset:  bAbortUpdate=%d", 1);
        return {status, format(status == kEdcChecksumInvalid ? "File %s has invalid check sum!"
                                                             : "File %s has invalid record!",
                               file.path.c_str())};
    }
    CoreLogMessage(kDebug, "UpdateAdapterEDCChipset: Edc firmware binary file size=%zu iFileSize=%zu",
                   records.size() * sizeof(EdcImageRecord), file.text->size());
    if (records.empty())
        return {kOutOfMemory, "Failed to allocate memory for edc binary buffer!"};  // as it always was
    return {};
}

Told load(const Phy& phy, const std::vector<EdcImageRecord>& records) {
    const std::string what = "Failed to update Vitesse edc firmware";
    announce(phy.port, "HBA instance %d: Updating Vitesse edc firmware, please wait...");
    if (u32 error = phy.take(kBeforeRecords)) return phy.failure(kEdcUpdateFailed, what, error);
    int index = 0;
    for (const EdcImageRecord& record : records) {
        if (u32 error = phy.send(record, index))
            return phy.failure(kEdcUpdateFailed, what + format(" (idx=%d)", index), error);
        index += sizeof record;
    }
    PhyStatus status;
    if (u32 error = phy.read_status(status)) return phy.failure(kEdcUpdateFailed, what, error);
    print_unless_xml(status_text("Status => %x (%x %x)", status));
    if (status[0] != 0) return {kEdcUpdateFailed, "Status error count is nonzero!"};
    if (u32 error = phy.take(kAfterRecords)) return phy.failure(kEdcUpdateFailed, what, error);
    if (u32 error = phy.show_versions()) return phy.failure(kEdcUpdateFailed, what, error);
    return {kSuccess, about(phy.port, "HBA instance %d: EDC firmware updated successfully."), true};
}

Told update(const SDMDevice& port, u16 address, const FirmwareFile& file) {
    VTCXLogMessage(kDebug, "UpdateAdapterEDCChipset: Enter...");
    if (!isSupportedLinuxSdmApi())
        return {kEdcLibraryTooOld, "Selected option is unsupported with current libcvsdm version!"};
    std::vector<EdcImageRecord> records;
    Told told = read_firmware(file, records);
    if (told.status() == kSuccess) told = load({port, address, "UpdateAdapterEDCChipset"}, records);
    VTCXLogMessage(kDebug, "UpdateAdapterEDCChipset: exit %d", told.status());
    return told;
}

Told query_version(const SDMDevice& port, u16 address) {
    const Phy phy{port, address, "DisplayAdapterEDCChipsetVersion"};
    announce(port, "HBA instance %d: Querying Vitesse edc firmware version, please wait...");
    if (u32 error = phy.show_versions())
        return phy.failure(kEdcVersionReadFailed, "Failed to read Vitesse edc firmware version", error);
    return {kSuccess, about(port, "HBA instance %d:Read edc firmware version completed successfully."), true};
}

Told query_status(const SDMDevice& port, u16 address) {
    const Phy phy{port, address, "DisplayAdapterEDCChipsetStatus"};
    announce(port, "HBA instance %d: Querying Vitesse edc firmware status, please wait...");
    PhyStatus status;
    u32 error = phy.read_status(status);
    if (error == SDM_OK && status[0] != 0) {
        pause_for_phy();
        error = phy.read_status(status);
    }
    if (error != SDM_OK)
        return phy.failure(kEdcStatusReadFailed, "Failed to read Vitesse edc firmware status", error);
    if (status[0] != 0)
        return {kEdcStatusError, status_text("Status error count is nonzero  %x (%x %x)!", status)};
    return {kSuccess, status_text("Status => %x (%x %x)", status), true};
}

using Work = std::function<Told(const SDMDevice&)>;

int on_one_port(const SDMDevice& port, const Work& work) {
    const XmlDocument document;
    const XmlPort element(&port);
    if (!isVitesseEDCUpdateSupported(port))
        return report(kEdcUnsupported, format("Option is unsupported with selected HBA (%s - %s)!",
                                              base::to_text(port.port()).c_str(), model_text(port).c_str()));
    return isVirtualPortHBA(port) ? report_virtual_port(port) : report(work(port));
}

// `summary` takes the number of ports that succeeded, and that of all.
Tally on_all_ports(const Work& work, bool only_flash_ports, const char* summary) {
    const XmlDocument document;
    const Change change = [&](SDMDevice& port) {
        if (isVirtualPortHBA(port) || isFCOeHBA(port) || !isVitesseEDCUpdateSupported(port))
            return passed_over();
        if (only_flash_ports && &FindSDMDeviceToUpdateFlash(port) != &port) return passed_over();
        const Told told = work(port);
        if (!command.xml()) return Outcome(report(told));
        { const XmlPort element(&port); }
        const bool failed = told.status() != kSuccess;
        xml_status_in_place({failed, failed ? std::optional(told.text) : std::nullopt, std::nullopt});
        return told.outcome;
    };
    const Tally tally = (only_flash_ports ? change_all_flash : change_all_ports)(change, print_unsupported);
    if (command.xml())
        report(tally.result(kFlashUpdateFailed),
               format(summary, tally.done, static_cast<int>(GetMyDeviceList().size())), true);
    return tally;
}

int query_all(Told (*query)(const SDMDevice&, u16), u16 address) {
    const Tally tally = on_all_ports([&](const SDMDevice& port) { return query(port, address); }, false,
                                     "Unable to update Flash to all HBAs (%d of %d completed)!");
    return tally.done > 0 ? kSuccess : tally.result(kFlashUpdateFailed);
}

}  // namespace

int UpdateAdapterEDCChipset(SDMDevice& port, u16 address, const std::string& path) {
    const FirmwareFile file{path};
    const WritingAdapter writing;
    return on_one_port(port, [&](const SDMDevice&) { return update(port, address, file); });
}
int DisplayAdapterEDCChipsetVersion(SDMDevice& port, u16 address) {
    return on_one_port(port, [&](const SDMDevice&) { return query_version(port, address); });
}
int DisplayAdapterEDCChipsetStatus(SDMDevice& port, u16 address) {
    return on_one_port(port, [&](const SDMDevice&) { return query_status(port, address); });
}

int UpdateEDCChipsetAllHBAs(u16 address, const std::string& path) {
    const FirmwareFile file{path};
    const Tally tally = on_all_ports([&](const SDMDevice& port) { return update(port, address, file); }, true,
                                     "Unable to update edc firmware to all HBAs (%d of %d completed)!");
    return tally.result(kFlashUpdateFailed);
}
int DisplayEDCChipsetVersiontAllHBAs(u16 address) { return query_all(query_version, address); }
int DisplayEDCChipsetStatusAllHBAs(u16 address) { return query_all(query_status, address); }
