#include "hbacli/regions.h"

#include "core/board/board.h"
#include "core/runtime/at_work.h"
#include "core/runtime/console.h"
#include "core/runtime/writing.h"
#include "flash/regions/areas/loads.h"
#include "flash/regions/factory.h"
#include "flash/regions/switches/credit_recovery.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/save.h"
#include "flash/regions/tables/versions.h"
#include "report/report.h"

namespace {

std::string name_of(const char* file) { return file ? file : ""; }

int load(const SDMDevice* port, const char* name, const base::Borrowed<Told(const DataFile&)>& operation) {
    return at_work([&] {
        if (!port) return report_no_such_port();
        if (isVirtualPortHBA(*port)) return report_virtual_port(*port);
        const DataFile file(name_of(name));
        const WritingAdapter writing;
        return tell(operation(file));
    });
}

int run_for_port(const FactoryForm& form, const SDMDevice* port, const char* file, int family) {
    return at_work([&] {
        if (port && isVirtualPortHBA(*port)) return report_virtual_port(*port);
        if (port) return run_factory_form(form, *port, {name_of(file), static_cast<FactoryFamily>(family)});
        dkmoPrint(kNoSuchPortText);
        return form.one.other_chip;
    });
}

}  // namespace

int SaveDbgFwAreaDataToFile(SDMDevice* port, u32 region, const char* imageFile, const char* file) {
    return at_work([&]() -> int {
        return port ? save_dumped_table(*port, region, name_of(imageFile), name_of(file)) : kHbaNotFound;
    });
}

int GetFwPreloadVersionFromFile(SDMDevice* port, const char* file) {
    return at_work(
        [&]() -> int { return port ? GetFwPreloadVersionFromFile(*port, name_of(file)) : kHbaNotFound; });
}

int GetSerdesVersionFromFile(SDMDevice* port, const char* file) {
    return at_work(
        [&]() -> int { return port ? GetSerdesVersionFromFile(*port, name_of(file)) : kHbaNotFound; });
}

void PrintFwPreloadVersionFromFile(const SDMDevice* port) {
    at_work([port] {
        print_preload("\n    Firmware Preload Table (File): ", port, &FwPreloadVersionRecord::file);
        return kSuccess;
    });
}

void PrintSerdesPreloadVersionFromFile(const SDMDevice* port) {
    at_work([port] {
        print_serdes("\n    Firmware Serdes Table (File): ", port, &SerdesVersionRecord::file);
        return kSuccess;
    });
}

int AccessAdapterBBCRSettings(SDMDevice* port, BBCRSettingsRequest* request, u8* image, u32 size) {
    if (!port) return kHbaNotFound;
    if (!request) return kFecRequestMissing;
    return at_work([&]() -> int {
        if (isVirtualPortHBA(*port)) return report_virtual_port(*port);
        BBCRSupportInfo info;
        info.PortNumber = request->PortNumber;
        if (request->Operation == PortSelection::kWrite) info.AccessMode = PortSelection::kWrite;
        const int status = AccessAdapterBBCRSettings(*port, info, {image, image ? size : 0});
        for (int number = 1; status == kSuccess && number <= kMostPorts; ++number) {
            if (!info.selects(number)) continue;
            request->Port[number - 1].Enabled = info.PortStatus[number - 1].RecoveryEnabled;
            request->Port[number - 1].Count = info.PortStatus[number - 1].ConfiguredCount;
        }
        return status;
    });
}

u16 Compute16BitsChecksum(u8* data, u32 length) {
    const u32 whole = length - length % sizeof(u16);
    if (!data || whole == 0) return 0;
    const base::MutableBytes words(data, whole);
    store_sum16(words, whole - sizeof(u16), 0, whole);
    return base::load_le16(words, whole - sizeof(u16));
}

int UpdateSpecificFlashRegionFromFile(SDMDevice* port, u32 region, const char* file) {
    return load(port, file,
                [&](const DataFile& content) { return load_specific_region(*port, region, content); });
}

int UpdateAdapterFeatureConfigFromDatFile(SDMDevice* port, const char* file) {
    return load(port, file, [&](const DataFile& content) {
        return UpdateOrvellAdapterFeatureConfigAreaFromFile(*port, content);
    });
}

int XMFGSaveFCBoardConfigToFile(SDMDevice* port, const char* file, int family) {
    return run_for_port(kSaveFcBoardConfig, port, file, family);
}

int XMFGSaveAllFCBoardConfigToFiles(const char* file, int family) {
    return at_work([&] {
        return run_factory_form(kSaveFcBoardConfig, {name_of(file), static_cast<FactoryFamily>(family)});
    });
}

int XMFGUpdatePopuldateiSCSIFCBFromiSCSIFactoryDefaultRegion(SDMDevice* port, int family) {
    return run_for_port(kPopulateControlBlocks, port, nullptr, family);
}
