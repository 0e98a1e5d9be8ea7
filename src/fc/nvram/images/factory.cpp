#include "fc/nvram/images/factory.h"

#include "base/checksum.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/text.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/load.h"
#include "fc/nvram/images/save.h"
#include "port/nvram/preserve.h"
#include "port/regions/access.h"
#include "port/regions/replace.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

struct FamilyLoad {
    FactoryFamily code;
    FlashRegionCode fcoe[2], fc[2];  // of the first and the second port
    bool fc_without_address;
    int not_done;  // for a port of another family
};
// R7V and Breska have no FC image of their own; production lines know where theirs lands.
// clang-format off
constexpr FamilyLoad kFamilies[] = {
    {kFactoryR7V,    {kRegionNvram0, kRegionNvram1},         {kRegionNvram1, kRegionNvram1},         false, kNvramUpdateFailed},
    {kFactoryOrvell, {kRegionFcoeNvram0, kRegionFcoeNvram1}, {kRegionNvram0, kRegionNvram1},         true,  kHbaNotFound},
    {kFactoryBreska, {kRegionFcoeNvram0, kRegionFcoeNvram1}, {kRegionFcoeNvram0, kRegionFcoeNvram0}, true,  kHbaNotFound},
};
// clang-format on

// Null for the FC families, whose NVRAM is loaded like a user's.
const FamilyLoad* find_family(FactoryFamily code) {
    auto found = std::ranges::find(kFamilies, code, &FamilyLoad::code);
    return found == std::end(kFamilies) ? nullptr : found;
}

bool is_of_family(const SDMDevice& port, FactoryFamily code) {
    return code != kNoFactoryFamily && chip_of(port).nvram.family == code && !isVirtualPortHBA(port);
}
bool can_load(const SDMDevice& port, FactoryFamily code, NvramKind kind) {
    return is_of_family(port, code) && (find_family(code) || kind == NvramKind::Fc);
}
bool can_save(const SDMDevice& port, FactoryFamily code) {
    return code == kFactoryOrvell && is_of_family(port, code);
}

int say_no_adapters() { return report_as_text(kHbaNotFound, kNoAdaptersText); }

struct Region {
    FlashRegionCode code;
    u32 size = kLargeNvram;  // unless the layout knows better
};

bool is_second_port(const SDMDevice& port) {
    AdapterPCIProperty pci{};
    CoreGetAdapterPCIProperty(&port, pci);
    return pci.Port == 2;
}

std::optional<Region> find_region(const SDMDevice& port, const FamilyLoad& family, NvramKind kind) {
    Region region{(kind == NvramKind::Fc ? family.fc : family.fcoe)[is_second_port(port)]};
    FlashLayout layout;
    const bool read = read_flash_layout(port, layout) == SDM_OK;
    region.size = layout.size_of(region.code).value_or(region.size);
    if (read && region.size >= kLargeNvram) return region;
    dkmoPrint(about(port, "Unable to get option rom flash layout of HBA instance %d!"));
    return std::nullopt;
}

// What the new image takes over: the region's own image; when that is damaged, as on a new board, the port's.
std::optional<NvramImage> own_image(SDMDevice& port, base::Bytes region) {
    if (NvramImage image(port, region); image.is_sound()) return image;
    for (NvramSet which : {NvramSet::Initial, NvramSet::Current}) read_nvram(port, which);
    return sound_nvram(port);
}

struct Source {
    const FamilyLoad& family;
    const NvramFile& file;
    NvramKind kind;
    bool for_all;  // ports
};

std::optional<NvramImage> build(SDMDevice& port, const Source& source, const Region& region,
                                base::Bytes content) {
    // Some FC images land in the NVRAM of the board's other port, whose names nobody here knows.
    const bool of_other_port = region.code == source.family.fcoe[!is_second_port(port)];
    if (of_other_port && !NvramImage(port, content).is_sound()) return std::nullopt;

    const std::optional<NvramImage> own = own_image(port, content);
    const SubsystemIds ids = own ? SubsystemIds(*own) : SubsystemIds(port);
    NvramImage image(port);
    if (source.file.status || updateNvramBuffer(source.file.lines, ids, IdCheck::Skip, image))
        return std::nullopt;
    if (source.for_all) forget_names(image, true);
    if (own) XMFGPreserveNvramData(port, image, *own);
    if (source.kind == NvramKind::Fc && source.family.fc_without_address)
        std::ranges::fill(image.area(kEnodeMacArea), 0);
    else if (!of_other_port && !settle_address(port, image))
        return std::nullopt;
    return make_writable(port, image) ? std::optional(image) : std::nullopt;
}

int load_converged(SDMDevice& port, const Source& source) {
    const WritingAdapter writing;
    auto fail = [&] { return report_as_text(kNvramUpdateFailed, about(port, kFailedToUpdate)); };
    const auto region = find_region(port, source.family, source.kind);
    if (!region) return kFlashRegionReadFailed;
    std::vector<u8> content;
    if (read_flash_region_to_change(port, region->code, region->size, content) != SDM_OK) return fail();
    const std::optional<NvramImage> image = build(port, source, *region, content);
    if (!image) return fail();

    const std::vector<u8> before = content;
    base::store_bytes(content, 0, image->bytes());
    ComputeNVRAMDataChecksum(content);
    if (const u64 last = content.size() - sizeof(u32);
        last >= kLargeNvram)  // a larger region has a sum of its own
        base::store_le32(content, last, -base::sum32(base::Bytes(content).first(last)));

    announce(port, source.kind == NvramKind::Fc ? "Updating FC NVRAM Data on HBA instance %d (%s)..."
                                                : "Updating FCoE NVRAM Data on HBA instance %d (%s)...");
    if (replace_flash_region(port, region->code, before, content) != SDM_OK) return fail();
    return report_as_text(kSuccess, "Success");
}

int save(const SDMDevice& port, const std::string& file, NvramKind kind) {
    const auto region = find_region(port, *find_family(kFactoryOrvell), kind);
    if (!region) return kFlashRegionReadFailed;
    std::vector<u8> content;
    if (u32 status = read_flash_region(port, region->code, region->size, content))
        return report_as_text(static_cast<int>(status), base::format(kInvalidFile, file.c_str()));
    if (!NvramImage(port, content).is_sound())
        return report_as_text(kNvramReadFailed, about(port, kCannotRetrieve));
    announce_saving(port, file);
    const NvramFile definition(default_definition(kind == NvramKind::Fc ? "94fc" : "94fe"));
    const Told dumped = DumpNVRAMtoFile({port, content}, definition, file);
    return dumped.text.empty() ? dumped.status() : report_as_text(dumped.status(), dumped.text);
}

}  // namespace

int XMFGUpdateNVRAMFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request, NvramKind kind) {
    if (isVirtualPortHBA(port)) return report_as_text(kHbaNotFound, kNoSuchPortText);
    const FamilyLoad* family = find_family(request.family);
    if (!can_load(port, request.family, kind)) return family ? family->not_done : kHbaNotFound;
    return family ? load_converged(port, {*family, NvramFile(request.file), kind, false})
                  : UpdateAdapterNVRAMFromFile(port, request.file);
}

int XMFGUpdateNVRAMFromFileToAllHBAs(const FactoryRequest& request, NvramKind kind) {
    if (GetMyDeviceList().empty()) return say_no_adapters();
    const NvramFile file(request.file);
    if (file.status == kFileOpenFailed)
        return report_as_text(file.status, "Unable to open file '" + file.path + "'!");
    if (file.status) return report_as_text(kFileCorrupted, base::format(kCorruptedFile, file.path.c_str()));
    if (request.family == kNoFactoryFamily)
        return report_as_text(kSuccess, "Option is unsupported with selected HBA!");

    auto is_meant = [&](const SDMDevice& port) { return can_load(port, request.family, kind); };
    const FamilyLoad* family = find_family(request.family);
    const Tally tally = !family ? load_into_each(file, is_meant) : change_all_ports([&](SDMDevice& port) {
        return is_meant(port) ? Outcome(load_converged(port, {*family, file, kind, true})) : passed_over();
    });
    return tally.result(kNvramUpdateFailed);
}

int XMFGSaveAdapterNVRAMToFile(SDMDevice& port, const FactoryRequest& request, NvramKind kind) {
    return can_save(port, request.family) ? save(port, request.file, kind) : kHbaNotFound;
}

int XMFGSaveAllAdapterNVRAMToFiles(const FactoryRequest& request, NvramKind kind) {
    if (GetMyDeviceList().empty()) return say_no_adapters();
    const Tally tally = change_all_ports([&](SDMDevice& port) -> Outcome {
        if (!can_save(port, request.family)) return passed_over(kHbaNotFound);
        const std::string prefix = base::format("%s_%d_", model_text(port).c_str(), port.DeviceNumber);
        return save(port, with_name_prefix(request.file, prefix), kind);
    });
    return tally.result(kNvramUpdateFailed);
}
