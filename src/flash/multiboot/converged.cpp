// The updates of converged adapters: the regions of the file, then the versions in the VPD, in which the
// families differ.
#include "base/cli_status.h"
#include "flash/multiboot/vpd.h"

namespace flash::multiboot {

namespace {

Stop write_file(Run& run) {
    if (Stop stop = run.read_layout()) return stop;
    if (Stop stop = run.read_boot_code()) return stop;
    if (Stop stop = run.validate()) return stop;
    run.announce();
    return run.write_regions();
}

// The VPD that all functions of a chip share.
int renew_adapter_vpd(Run& run, const char* text, bool may_be_blank) {
    if (!run.layout.size_of(kRegionAdapterVpd)) {
        core_log("%s: GetFlashLayoutEntryByRegionCode() returned %d", run.driver.name, kMbiLayoutInvalid);
        return kMbiLayoutInvalid;
    }
    run.progress.begin(text);
    const int status = UpdateAndRestoreR7VVPD(run);
    if (status == kVpdBlank && may_be_blank) {
        run.progress.line("N/A");
        return status;
    }
    if (status != 0) core_log("%s: Unable to UpdateAndRestoreR7VVPD (error=%d", run.driver.name, status);
    return tell_vpd_result(run, status);
}

int renew_fc_vpd(Run& run, u32 region) {
    if (!run.layout.size_of(region)) return kMbiLayoutInvalid;
    run.progress.begin("Updating Adapter FC VPD... ");
    return tell_vpd_result(run, UpdateAndRestoreOrvellFcVPD(run, region));
}

}  // namespace

UpdateResult update_kallor(const Adapter& adapter, const Request& request) {
    return run_update(kKallorDriver, adapter, request, [](Run& run) {
        if (Stop stop = write_file(run)) return *stop;
        run.progress.begin("Updating Adapter FCoE VPD... ");
        const int fc = tell_vpd_result(run, UpdateAndRestoreFCVpds(run));
        run.progress.begin("Updating Adapter NIC VPD... ");
        const int nic = tell_vpd_result(run, UpdateAndRestoreNicVpds(run));
        run.vpd_status = fc ? fc : nic;
        return run.complete();
    });
}

UpdateResult update_r7v(const Adapter& adapter, const Request& request) {
    return run_update(kR7vDriver, adapter, request, [](Run& run) {
        if (Stop stop = write_file(run)) return *stop;
        run.vpd_status = renew_adapter_vpd(run, "Updating Adapter VPD... ", false);
        return run.complete();
    });
}

UpdateResult update_orvell(const Adapter& adapter, const Request& request) {
    return run_update(kOrvellDriver, adapter, request, [](Run& run) {
        constexpr unsigned kSecondsBetween = 5;
        if (Stop stop = write_file(run)) return *stop;
        // The last region decides, since boards use either the first or the other two; but a failure stays.
        run.vpd_status = renew_adapter_vpd(run, "Updating Adapter NIC/CNA VPD... ", true);
        for (u32 region : {kRegionVpd0, kRegionVpd1}) {
            pause(kSecondsBetween);
            const int status = renew_fc_vpd(run, region);
            if (run.vpd_status != kVpdUpdateFailed) run.vpd_status = status;
        }
        UpdateVpdRetCode(run.vpd_status);
        return run.complete();
    });
}

UpdateResult update_breska(const Adapter& adapter, const Request& request) {
    return run_update(kBreskaDriver, adapter, request, [](Run& run) {
        if (Stop stop = write_file(run)) return *stop;
        run.vpd_status = renew_adapter_vpd(run, "Updating Adapter NIC/CNA VPD... ", true);
        return run.complete();
    });
}

}  // namespace flash::multiboot
