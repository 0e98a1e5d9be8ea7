// What host programs call and no command does.
#include "core/runtime/at_work.h"
#include "core/runtime/console.h"
#include "core/runtime/writing.h"
#include "flash/regions/areas/loads.h"
#include "flash/regions/factory.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/save.h"
#include "hbacli/regions.h"
#include "report/report.h"

namespace {

std::string name_of(const char* file) { return file ? file : ""; }

int load(const SDMDevice* port, const std::function<Told()>& operation) {
    return at_work([&] {
        const WritingAdapter writing;
        return port ? tell(operation()) : report_no_such_port();
    });
}

int run_for_port(const FactoryForm& form, const SDMDevice* port, const char* file, int family) {
    return at_work([&] {
        if (port)
            return run_factory_form(form, *port, {name_of(file), static_cast<FactoryFamily>(family), ""});
        dkmoPrint(kNoSuchPortText);
        return form.other_chip;
    });
}

}  // namespace

int SaveDbgFwAreaDataToFile(SDMDevice* port, u32 region, const char* imageFile, const char* file) {
    return at_work([&]() -> int {
        return port ? save_dumped_table(*port, region, name_of(imageFile), name_of(file)) : kHbaNotFound;
    });
}

int UpdateSpecificFlashRegionFromFile(SDMDevice* port, u32 region, const char* file) {
    return load(port, [&] { return load_specific_region(*port, region, name_of(file)); });
}

int UpdateAdapterFeatureConfigFromDatFile(SDMDevice* port, const char* file) {
    return load(port, [&] { return UpdateOrvellAdapterFeatureConfigAreaFromFile(*port, name_of(file)); });
}

int XMFGSaveFCBoardConfigToFile(SDMDevice* port, const char* file, int family) {
    return run_for_port(kSaveFcBoardConfig, port, file, family);
}

int XMFGSaveAllFCBoardConfigToFiles(const char* file, int family) {
    return at_work([&] {
        return run_factory_form(kSaveFcBoardConfig, {name_of(file), static_cast<FactoryFamily>(family), ""});
    });
}

int XMFGUpdatePopuldateiSCSIFCBFromiSCSIFactoryDefaultRegion(SDMDevice* port, int family) {
    return run_for_port(kPopulateControlBlocks, port, nullptr, family);
}
