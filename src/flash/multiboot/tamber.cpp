// The updates of Tamber adapters. In both, the status records change only after every region is written, so
// that the adapter never starts half a set.
#include "base/cli_status.h"
#include "base/text.h"
#include "flash/lib/components.h"
#include "flash/multiboot/status_records.h"
#include "flash/multiboot/vpd.h"

namespace flash::multiboot {

namespace {

constexpr unsigned kSecondsAfterRecord = 2, kSecondsAfterVpd = 5;

// A record that cannot be read is nothing; one that is not valid is still a record.
std::optional<ImageStatusHeader> read_record(const Run& run, u32 region) {
    std::vector<u8> content(run.layout.size_of(region).value_or(0));
    if (content.size() < sizeof(ImageStatusHeader) || run.adapter.flash.read(region, content) != SDM_OK) {
        trace("%s: Unable to read image status region 0x%x", run.driver.name, region);
        return std::nullopt;
    }
    return ImageStatusHeader(content);
}

std::optional<StatusRecords> read_records(const Run& run) {
    auto primary = read_record(run, kRegionPrimaryImageStatus);
    auto secondary = read_record(run, kRegionSecondaryImageStatus);
    if (!primary || !secondary) return std::nullopt;
    return StatusRecords{*primary, *secondary};
}

// The record of the newly active set comes first. Until the other one follows, both sets are whole and
// active, and the newer one starts.
Stop write_records(Run& run, const StatusRecords& records, bool shown) {
    const struct {
        u32 region;
        const ImageStatusHeader& record;
        const char* text;
    } rows[] = {
        {kRegionPrimaryImageStatus, records.primary, "Updating Adapter Primary Image Status... "},
        {kRegionSecondaryImageStatus, records.secondary, "Updating Adapter Secondary Image Status... "},
    };
    for (const bool active : {true, false}) {
        const auto& [region, record, text] = rows[records.primary.is_active() != active];
        std::vector<u8> content(*run.layout.size_of(region), 0xFF);
        base::store_bytes(content, 0, record.bytes());
        const u32 status = run.write(shown ? text : nullptr, RomWriter::Ex3, region, content);
        pause(kSecondsAfterRecord);
        if (status != SDM_OK) return run.failure(kMbiStatusWriteFailed, status);
    }
    return {};
}

// The primary set's VPD, whichever set was written.
int renew_vpd(Run& run, unsigned seconds_between = 0) {
    constexpr u32 kRegions[] = {kRegionVpd0, kRegionVpd1, kRegionVpd2, kRegionVpd3};
    int failure = 0, listed = 0;
    for (std::size_t port = 0; port < std::size(kRegions); ++port) {
        if (!run.layout.size_of(kRegions[port])) continue;
        ++listed;
        int status = CheckForValidVpdRegion(run, kRegions[port]);
        if (status == 0) {
            run.progress.begin(base::format("Updating Adapter FC VPD %zu... ", port));
            status = tell_vpd_result(run, UpdateAndRestoreOrvellFcVPD(run, kRegions[port]));
            pause(seconds_between);
        }
        if (status != 0 && status != kVpdBlank && failure != kVpdUpdateFailed) failure = status;
    }
    if (failure) return failure;
    return run.lacks_vpd || listed == 0 ? kVpdUpdateFailed : 0;
}

// ---- Online ----

// While it lasts the library lets nobody else update the adapter.
class Session {
  public:
    explicit Session(const FcFlash& flash) : flash_(flash) {
        const u32 status = flash.calls.StartFlashUpdate(flash.handle, 0, &id_);
        trace("TamberOnlineFlashUpdate: SDStartFlashUpdate returns 0x%x (%s)", status, flash.text_of(status));
        open_ = status != SDM_FLASH_SESSION_BUSY;  // other failures do not stop an update
    }
    ~Session() {
        if (open_) end();
    }
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    bool is_open() const { return open_; }
    u32 end() {
        open_ = false;
        const u32 status = flash_.calls.EndFlashUpdate(flash_.handle, 0, id_);
        trace("TamberOnlineFlashUpdate: SDEndFlashUpdate returns 0x%x (%s)", status, flash_.text_of(status));
        return status;
    }

  private:
    const FcFlash& flash_;
    u32 id_ = 0;
    bool open_;
};

// The library must agree to the firmware before it is written.
u32 announce_firmware(const FcFlash& flash, const Write& write, base::Bytes content) {
    constexpr u32 kTamberEngine = 0x40, kAlways = 400;
    if (write.step->code != kRegionFcFirmware) return SDM_OK;
    const u64 attributes = GetFirmwareAttribute(content, kTamberEngine).value_or(0);
    const u32 status = flash.calls.SendFlashUpdateFWAttributes(flash.handle, 0, attributes, kAlways);
    trace("TamberOnlineFlashUpdate: SDSendFlashUpdateFWAttributes returns 0x%x (%s)", status,
          flash.text_of(status));
    return status;
}

Stop write_set(Run& run, const StatusRecords& records) {
    constexpr unsigned kSecondsBeforeVpd = 5;
    run.no_reset = true;  // the adapter goes on working
    Stop stop = run.write_regions(std::bind_front(announce_firmware, run.adapter.flash));
    if (!stop) stop = write_records(run, records, true);
    pause(kSecondsBeforeVpd);
    run.vpd_status = stop ? -1 : renew_vpd(run);
    UpdateVpdRetCode(run.vpd_status);
    return stop;
}

UpdateResult activate(const Run& run) {
    trace("TamberOnlineFlashUpdate: reboot required=%d", run.needs_reboot);
    int status = kSuccessRebootRequired;
    if (!run.needs_reboot) {
        const u32 result = run.adapter.flash.AppActivateOnlineFlashUpdate();
        if (result == SDM_OK)
            status = 0;
        else if (result == SDM_ACTIVATED_REBOOT)
            status = kActivatedRebootRequired;
        else if (result != SDM_WRITTEN_NOT_RESET)
            return run.failure(kActivationFailed, result);
    }
    if (run.vpd_status != 0)
        return {run.has_lost_vpd ? kVpdUpdateFailed : status,
                "Flash update complete with errors (Unable to update VPD version)."};
    return {status, completion_text(true, status != 0)};
}

// As offline, but the XTB firmware has a status of its own.
Driver online_driver(std::vector<Step>& steps) {
    Driver driver = kTamberDriver;
    steps.assign(driver.steps.begin(), driver.steps.end());
    std::ranges::find(steps, kRegionXtbFirmware, &Step::code)->failure = kMbiXtbWriteFailed;
    driver.name = "TamberOnlineFlashUpdate";
    driver.steps = steps;
    return driver;
}

UpdateResult update_online(Run& run) {
    constexpr int kSessionMinutes = 15;
    const FcFlash& flash = run.adapter.flash;
    u64 capabilities = 0;
    if (const u32 status = flash.calls.GetFlashUpdateCapabilities(flash.handle, 0, &capabilities)) {
        trace("%s: SDGetFlashUpdateCapabilities returns 0x%x (%s)", run.driver.name, status,
              flash.text_of(status));
        return {kFlashCapabilityFailed,
                base::format("Option is unsupported with this HBA (instance %u - %s)!", run.adapter.instance,
                             run.adapter.shown_model.c_str())};
    }
    if (Stop stop = run.read_layout()) return *stop;
    // Without both records nobody knows which set runs. The words are those that it always had.
    std::optional<StatusRecords> records = read_records(run);
    if (!records) return {kOutOfMemory, "Unable to allocate memory for read buffer!"};
    const ImageSet target = records->set_to_write();
    const ImageSet running = target == kPrimarySet ? kSecondarySet : kPrimarySet;
    trace("%s: updating image set %d", run.driver.name, target);
    records->activate(target);

    if (Stop stop = run.read_boot_code([&](u32 code) { return GetActualRegionToUpdate(code, running); }))
        return *stop;
    if (Stop stop =
            run.validate([&](u32 code) { return GetActualRegionToUpdate(code, target); }, kRegionFcFirmware))
        return *stop;
    run.announce();

    Session session(flash);
    if (!session.is_open())
        return {kFlashSessionBusy,
                base::format("Flash update session in progress, please wait %d minutes and try again.",
                             kSessionMinutes)};
    const Stop stop = write_set(run, *records);
    const u32 ended = session.end();
    if (stop) return *stop;
    return ended == SDM_OK ? activate(run) : run.failure(kActivationFailed, ended);
}

// ---- Offline ----

UpdateResult update_offline(Run& run, bool make_primary_active) {
    constexpr unsigned kSecondsBeforeVpd = 10;
    if (Stop stop = run.read_layout()) return *stop;
    if (Stop stop = run.read_boot_code()) return *stop;
    std::optional<StatusRecords> records;  // those to write
    if (make_primary_active) {
        records = read_records(run);
        if (!records) return {kFlashRegionReadFailed, "Unable to read the image status of the adapter!"};
        if (records->only_primary_is_active())
            records.reset();
        else
            records->activate(kPrimarySet);
    }
    if (Stop stop = run.validate(std::identity(), records ? kRegionFcFirmware : kRegionNone)) return *stop;
    run.announce();
    Stop stop = run.write_regions();
    if (!stop && records) stop = write_records(run, *records, false);
    pause(kSecondsBeforeVpd);
    run.vpd_status = stop ? kVpdUpdateFailed : renew_vpd(run, kSecondsAfterVpd);
    UpdateVpdRetCode(run.vpd_status);
    return stop ? *stop : run.complete();
}

}  // namespace

UpdateResult update_tamber_online(const Adapter& adapter, const Request& request) {
    std::vector<Step> steps;
    return run_update(online_driver(steps), adapter, request, update_online);
}

UpdateResult update_tamber_offline(const Adapter& adapter, const Request& request, bool make_primary_active) {
    return run_update(kTamberDriver, adapter, request,
                      [&](Run& run) { return update_offline(run, make_primary_active); });
}

}  // namespace flash::multiboot
