#include "cna/factory.h"

#include "base/dcbx.h"
#include "cna/page.h"
#include "port/regions/factory_forms.h"
#include "port/templates/overlay.h"

u32 EportRegionCode = kRegionNone;

namespace {

// These regions have neither ids nor sums. What the file leaves out stays, but it must describe something.
int build_settings(const SDMDevice&, const DataFile& file, base::MutableBytes image) {
    return updateBufferFromHex32File(file, image, 1);
}

Told load_eport(const SDMDevice& port, const DataFile& file) {
    const RegionLoad row = {
        .serves = of_family<kFactoryOrvell, kFactoryBreska>,
        .region = EportRegionCode,
        .build = build_settings,
        .progress = "Updating EPort parameters of HBA instance %d - %s...",
        .name = "EPort Parameters",
        .write_failed = kRegionUpdateFailed,
    };
    return load_region(row, port, file);
}

Told load_dcbx(const SDMDevice& port, const DataFile& file, u32 index) {
    const RegionLoad row = {
        .serves = of_family<kFactoryR7V>,
        .region = base::dcbx::region_of(Family::R7V, index),
        .image_size = base::dcbx::kRegionSize,
        .build = build_settings,
        .progress = index == 0 ? "Updating DCBX parameters of port 1 of HBA instance %d - %s..."
                               : "Updating DCBX parameters of port 2 of HBA instance %d - %s...",
        .name = "DCBX Parameters",
        .write_failed = kRegionUpdateFailed,
        .success = kRebootPlease,
    };
    return load_region(row, port, file);
}

Told load_own_port(const SDMDevice& port, const DataFile& file) {
    return load_dcbx(port, file, port_on_board(port));
}

Told load_both_ports(const SDMDevice& port, const DataFile& file) {
    const Told first = load_dcbx(port, file, 0);
    return first.status() == kSuccess ? load_dcbx(port, file, 1) : first;
}

constexpr FactoryMember kOwnPort[] = {{kFactoryR7V, load_own_port}},
                        kBothPorts[] = {{kFactoryR7V, load_both_ports}};
constexpr FactoryMember kEport[] = {{kFactoryOrvell, load_eport}, {kFactoryBreska, load_eport}};

// Where nothing was loaded, the status says so.
constexpr FactoryForm form_of(std::span<const FactoryMember> members) {
    return {.members = members,
            .one = {kRegionUpdateFailed, kRegionUpdateFailed},
            .all = {kRegionUpdateFailed, kHbaNotFound, kHbaNotFound}};
}

}  // namespace

int XMFGUpdateDCBXParametersFromFileToR7VHBAPort(SDMDevice& port, const FactoryRequest& request) {
    return run_factory_form(form_of(kOwnPort), port, request);
}

int XMFGUpdateDCBXParametersFromFileToAllR7VHBAs(const FactoryRequest& request) {
    return run_factory_form(form_of(kBothPorts), request);
}

int XMFGUpdateEportParamsFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request) {
    return EportRegionCode == kRegionNone ? report_disabled()
                                          : run_factory_form(form_of(kEport), port, request);
}

int XMFGUpdateEportParamsFromFileToAllHBAs(const FactoryRequest& request) {
    return EportRegionCode == kRegionNone ? report_disabled() : run_factory_form(form_of(kEport), request);
}
