#include "flash/multiboot/run.h"

#include <set>
#include <utility>

#include "base/cli_status.h"
#include "base/host.h"
#include "base/patience.h"
#include "base/rom.h"
#include "base/text.h"
#include "flash/lib/rom_chain.h"
#include "flash/multiboot/status_records.h"

namespace flash::multiboot {

using base::format;
using Stage = UpdateResult::Stage;

namespace {
constexpr char kNoMemory[] = "Unable to allocate memory for read buffer!";

bool tells_of_other_hardware(int refusal) {
    return refusal == kMbiSignatureMismatch || refusal == kMbiCardTypeMissing ||
           refusal == kMbiCardTypeUnknown || refusal == kMbiChipRevisionMismatch;
}
}  // namespace

void pause(unsigned seconds) { base::host::wait(std::chrono::seconds(seconds)); }

std::string write_failure_text(const FcFlash& flash, u32 instance, u32 status) {
    return format("Flash update failed on this HBA (Instance %u) with error (0x%x) (%s)!", instance, status,
                  flash.text_of(status));
}

std::string layout_failure_text(const FcFlash& flash, u32 instance, u32 status) {
    return format("Unable to get flash update layout of this HBA (Instance %u). Error=(x%x) (%s)!", instance,
                  status, flash.text_of(status));
}

std::string please_wait_text(u32 instance, const std::string& model, bool has_several_ports) {
    if (has_several_ports) return format("Updating Flash on HBA port(s) - %s. Please wait...", model.c_str());
    return format("Updating Flash on HBA instance %u - %8s. Please wait...", instance, model.c_str());
}

// "All ports" is said of a board with one.
const char* completion_text(bool has_several_ports, bool needs_reboot) {
    if (needs_reboot)
        return "Flash update complete. Changes have been saved to all ports of this HBA. You must reboot in "
               "order for the changes to become effective.";
    return has_several_ports ? "Flash update complete. Changes have been saved to the HBA port(s)."
                             : "Flash update complete. Changes have been saved to all ports of this HBA.";
}

UpdateResult run_update(const Driver& driver, const Adapter& adapter, const Request& request,
                        const std::function<UpdateResult(Run&)>& steps) {
    Run run(driver, adapter, request);
    try {
        return run.finish(steps(run));
    } catch (const std::bad_alloc&) {
        return run.finish({kOutOfMemory, kNoMemory, Stage::File});
    }
}

Run::Run(const Driver& driver, const Adapter& adapter, const Request& request)
    : driver(driver),
      adapter(adapter),
      progress(request.progress),
      image(driver, adapter),
      no_reset(request.no_reset),
      needs_reboot(request.no_reset),
      log_(adapter.flash.logs),
      request_(request) {
    trace("%s: Enter...", driver.name);
}

UpdateResult Run::finish(UpdateResult result) const {
    trace("%s: %s", driver.name, result.message.c_str());
    trace("%s: exit (FlashUpdStat=%d, VpdUpdStat=%d)", driver.name, result.status, vpd_status);
    return result;
}

// ---- Before the first write ----

Stop Run::read_layout() {
    if (request_.image.empty())
        return UpdateResult{kOutOfMemory, kNoMemory, Stage::File};  // as it always was

    const u32 status = adapter.flash.read_layout(layout);
    if (status != SDM_OK && driver.two_sets)
        return UpdateResult{kMbiLayoutInvalid,
                            format("Unable to validate flash layout tables of HBA instance %u - %s!",
                                   adapter.instance, adapter.shown_model.c_str())};
    if (status != SDM_OK)
        return UpdateResult{kFlashLayoutReadFailed,
                            layout_failure_text(adapter.flash, adapter.instance, status)};
    for (auto [code, size] : layout.regions) trace("%s: Region No=0x%02x Size=%u.", driver.name, code, size);

    // No family writes a single region from such a file; R7V finds that out by its count.
    const bool single_region = request_.region != kRegionWholeFlash && !driver.needs_all_regions;
    if (layout.regions.empty() || single_region)
        return UpdateResult{kFlashRegionInvalid, "Specified flash update region is invalid!", Stage::Update,
                            !layout.regions.empty()};
    return {};
}

// A write that was cut has lost the board's own settings. The boot code of the other image set has them, too.
void Run::find_settings(u32 code, BootCode& held) const {
    if (!driver.two_sets || base::has_bios_defaults(held.content)) return;
    const u32 other = GetActualRegionToUpdate(code, held.region == code ? kSecondarySet : kPrimarySet);
    std::vector<u8> content(layout.size_of(other).value_or(0));
    if (adapter.flash.read(other, content) == SDM_OK && base::has_bios_defaults(content))
        held = {other, std::move(content)};
}

Stop Run::read_boot_code(const std::function<u32(u32)>& source_of) {
    for (const Step& step : driver.steps) {
        const u32 source = source_of(step.code);
        const auto size = layout.size_of(source);
        if (!(step.flags & kKeepsSettings) || !size) continue;
        BootCode& held = boot_code_[step.code] = {source, std::vector<u8>(*size)};
        const u32 status = adapter.flash.read(source, held.content);
        if (status == SDM_OK) {
            find_settings(step.code, held);
            continue;
        }
        for (auto log : {core_log, trace})
            log("%s: SDGetOptionRomEx return 0x%x (%s)!", driver.name, status, adapter.flash.text_of(status));
        return UpdateResult{kFlashRegionReadFailed,
                            format("Unable to read %s region of adapter %u (%s)!", step.held,
                                   adapter.instance, adapter.shown_model.c_str()),
                            driver.boot_code_unread};
    }
    return {};
}

UpdateResult Run::refusal(int status) const {
    const std::string ids = format("(Instance=%u ssdid=0x%x ssvid=0x%x)!", adapter.instance,
                                   adapter.subsystem_device, adapter.subsystem_vendor);
    const std::string other =
        format("Incorrect multiboot image for adapter instance %u (Invalid SSDID/SSVID)!", adapter.instance);
    switch (status) {
        case kMbiSignatureMismatch:
            return {status, "File signature or layout does not match with current adapter " + ids};
        case kMbiCardTypeMissing:
            if (driver.two_sets) return {kFlashUpdateFailed, other};
            [[fallthrough]];
        case kMbiComponentInvalid:
        case kMbiCardTypeUnknown:
        case kMbiValidationFailed:
            return {status, "Selected flash image file does not match with current adapter " + ids};
        case kMbiModifyFailed:
        case kMbiCombineFailed:
            return {status, format("Failed to modify multiboot image file '%s'!", request_.file.c_str())};
        case kMbiChipRevisionMismatch:
            return {status,
                    "Incorrect flash image (Adapter chip revision does not match with image chip revision)!"};
        case kMbiTableVersionUnknown:
            return {status, "Incompatible flash image (Unknown flash layout table version)!"};
        default:
            return {status, driver.broken_table ? driver.broken_table : other};
    }
}

// False when the adapter's BIOS settings cannot be carried over.
bool Run::make_content(const Write& write) {
    image.make_content(write, content_);
    if (!(write.step->flags & kKeepsSettings)) return true;
    const auto held = boot_code_.find(write.step->code);
    return held != boot_code_.end() && preserve_defaults(held->second.content, content_);
}

// Two components for one region do not make up for a region without any.
bool Run::brings_all_regions() const {
    std::set<u32> regions;
    for (const Write& write : writes_) regions.insert(write.region);
    trace("%s: the file brings %zu components for %zu of %d regions", driver.name, writes_.size(),
          regions.size(), driver.regions);
    return std::cmp_equal(writes_.size(), driver.regions) && regions.size() == writes_.size();
}

Stop Run::validate(const std::function<u32(u32)>& target_of, u32 needed) {
    auto failed = [this](UpdateResult result, bool is_for_other_hardware) {
        progress.line("Failed");
        result.is_for_other_hardware = is_for_other_hardware;
        return result;
    };
    progress.begin("Validating Flash Image File... ");
    if (int status = image.validate(request_.image))
        return failed(refusal(status), tells_of_other_hardware(status));

    auto writes = image.plan(layout, target_of);
    // This message completes the line itself.
    if (!writes)
        return UpdateResult{kFlashUpdateFailed, "Incompatible flash image (Region size mismatched)!"};
    if (request_.region == kRegionWholeFlash) writes_ = std::move(*writes);
    if (driver.needs_all_regions && !brings_all_regions())
        return failed(incomplete(), image.is_for_other_revision());
    const bool is_missing =
        needed != kRegionNone &&
        !std::ranges::count(writes_, needed, [](const Write& write) { return u32{write.step->code}; });
    if (writes_.empty() || is_missing)
        return failed(refusal(driver.two_sets ? kMbiValidationFailed : kMbiComponentInvalid), true);
    for (const Write& write : writes_)
        if (write.step->flags & kKeepsSettings && !make_content(write))
            return failed(settings_lost(*write.step), false);
    progress.line("Success");
    return {};
}

// ---- Writing ----

void Run::announce() const {
    progress.line(please_wait_text(adapter.instance, adapter.shown_model, adapter.has_several_ports()));
}

u32 Run::write(const char* text, RomWriter writer, u32 region, base::Bytes content, base::Bytes old) {
    if (text) progress.begin(text);
    const base::OneWait together;
    u32 status = adapter.flash.write(writer, region, content, no_reset);
    if (!old.empty()) adapter.flash.settle(status, writer, region, old, content);
    if (status == SDM_WRITTEN_NOT_RESET) {
        no_reset = needs_reboot = true;
        status = SDM_OK;
    }
    if (text) progress.line(status == SDM_OK ? "Success" : "Failed");
    if (status != SDM_OK)
        trace("%s: Unable to update region 0x%x (0x%x - %s).", driver.name, region, status,
              adapter.flash.text_of(status));
    return status;
}

Stop Run::write_region(const Write& next, const Gate& gate) {
    const Step& step = *next.step;
    make_content(next);  // as in the trial
    if (const u32 status = gate ? gate(next, content_) : SDM_OK) {
        progress.begin(step.progress);
        progress.line("Failed");
        return failure(step.failure, status);
    }
    if (step.writer->name)
        (step.writer->call == RomWriter::Ex ? core_log : trace)(
            "%s: Updating region 0x%x (size=%u) of HBA instance %u (handle=%u) - %s", step.writer->name,
            next.region, next.size, adapter.instance, adapter.flash.handle, adapter.shown_model.c_str());
    // The board's own BIOS settings stand in its boot code alone, unless the other image set runs.
    const auto held = boot_code_.find(step.code);
    const bool is_replaced = held != boot_code_.end() && held->second.region == next.region;
    if (const u32 status = write(step.progress, step.writer->call, next.region, content_,
                                 is_replaced ? held->second.content : base::Bytes()))
        return step.failure ? failure(step.failure, status) : incomplete();
    trace("%s: Region 0x%x successfully updated (%d of %d).", driver.name, next.region, ++written,
          driver.regions);
    return {};
}

Stop Run::write_regions(const Gate& gate) {
    Stop stop;
    for (const Write& next : writes_) {
        stop = write_region(next, gate);
        pause(next.step->pause);
        if (stop) break;
    }
    pause(driver.pause);
    trace("%s: %d of %d regions updated, status=%d", driver.name, written, driver.regions,
          stop ? stop->status : 0);
    return stop;
}

// ---- Results ----

UpdateResult Run::failure(int status, u32 library_status) const {
    return {status, write_failure_text(adapter.flash, adapter.instance, library_status)};
}

UpdateResult Run::incomplete() const {
    return {kFlashUpdateFailed,
            format("Unable to complete flash update on HBA Instance %u. Not all regions updated (%d of %d).",
                   adapter.instance, written, driver.regions)};
}

UpdateResult Run::settings_lost(const Step& step) const {
    if (!step.failure) return incomplete();
    const std::string text =
        format("Unable to preserve BIOS default area of HBA (Instance %u)!", adapter.instance);
    return {step.failure, driver.two_sets ? text : driver.name + (": " + text)};
}

UpdateResult Run::complete() const {
    if (vpd_status == 0 && !lacks_vpd) return {0, completion_text(adapter.has_several_ports(), needs_reboot)};
    return {has_lost_vpd ? kVpdUpdateFailed : 0,
            adapter.has_several_ports()
                ? "Flash update complete with errors (Unable to update VPD version)."
                : format("Flash update complete on HBA instance %u - %s (Unable to update VPD version).",
                         adapter.instance, adapter.shown_model.c_str())};
}

}  // namespace flash::multiboot
