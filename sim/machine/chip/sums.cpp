// The sums by which readers of the flash know that a region holds what was written.
#include "base/checksum.h"
#include "base/flash_regions.h"
#include "base/rom.h"
#include "base/vpd.h"
#include "sim/machine/chip/chip.h"
#include "sim/machine/chip/nvram.h"
#include "sim/machine/chip/tables.h"

namespace sim {
namespace {

bool boot_code(base::Bytes data) {
    base::RomWalk walk(data);
    while (auto image = walk.next())
        if (image->code == base::kRomBios && base::sum8(image->bytes) != 0) return false;
    const base::Bytes locator =
        data.subspan(walk.position()).first(16);  // of the layout table, on some chips
    return walk.complete() && (base::text_at(locator, 0, 4) != "VFLT" || base::sum16(locator) == 0);
}

// Two segments of big-endian words; the fourth word of each is its length in words.
bool fc_firmware(base::Bytes data) {
    for (int segment = 0; segment < 2; ++segment) {
        const u64 size = base::load_be32(data, 12) * u64{4};
        u32 sum = 0;
        for (u64 at = 0; at < size; at += 4) sum += base::load_be32(data, at);
        if (size < 16 || sum != 0) return false;
        data = data.subspan(size);
    }
    return true;
}

bool network_firmware(base::Bytes data) {
    auto image = base::part(data, 0, base::load_le32(data, 12));
    return image && base::sum32(*image) == 0;
}

bool layout_table(base::Bytes data) {
    auto table = base::part(data, 0, base::load_le16(data, 2) + 24);
    return table && base::sum16(*table) == 0;
}

bool product_data(base::Bytes data) {
    const auto last = base::find(data, "RV"), end = base::find(data, "\x78");  // readers take the first ones
    return last && end == *last + 4 && base::sum8(data.first(*end)) == 0;
}

// Parameter areas: their words sum to zero from one place to another. Where chips differ in that, the
// signature or the length tells them apart; what fits no row has no sum.
constexpr struct {
    u8 region;
    u32 from, to;
    u32 signature = 0, length = 0;  // 0: any
} kAreas[] = {
    {kRegionPreloadTable, 0, 10752, 0xCABA9130}, {kRegionPreloadTable, 0, 1024, 0xCABA3821},
    {kRegionPreloadTable, 0, 1024, 0xCABA4821},  {kRegionPreloadTable, 0, 1024, 0x4B4F5256},
    {kRegionPreloadJumpTable, 0, 256},           {kRegionTamberJumpTable, 0, 256},
    {kRegionFcBoardConfig, 0, 2048, 0x42434647}, {kRegionFcBoardConfig, 2048, 12288, 0x42434647},
    {kRegionFcBoardConfig, 0, 4608, 0x27464243}, {kRegionFcBoardConfig, 4608, 60928, 0x27464243},
    {kRegionBoardConfig, 0, 4096, 0, 4096},      {kRegionBoardConfig, 0, 20480, 0, 20480},
    {kRegionUserInfo, 0, 3072, 0x5A5A5A5A},      {kRegionFeatureConfig, 0, 256},
    {kRegionXtbBoardConfig, 0, 0x20000},         {kRegionIscsiFactoryDefaults, 0, 6176},
};

std::optional<bool> parameter_area(u32 region, base::Bytes data) {
    std::optional<bool> right;
    for (const auto& row : kAreas) {
        if (row.region != region || (row.length && row.length != data.size())) continue;
        if (row.signature && base::load_le32(data, 0) != row.signature) continue;
        const auto words = base::part(data, row.from, row.to - row.from);
        right = right.value_or(true) && words && base::sum32(*words) == 0;
    }
    return right;
}

std::optional<bool> partitions(base::Bytes data) {
    constexpr u32 kSignature = 0xFADEFADE, kRecord = 256;
    std::optional<bool> right;
    for (; data.size() >= kRecord && base::load_le32(data, 0) == kSignature; data = data.subspan(kRecord))
        right = right.value_or(true) && base::sum16(data.first(kRecord)) == 0;
    return right;
}

// The whole, and the sections of both ports: each begins with the sizes of its head and its data.
bool mpi_configuration(base::Bytes data) {
    return std::ranges::all_of(std::array{0, 1280, 2816}, [&](u64 at) {
        auto summed =
            base::part(data, at, u64{base::load_le32(data, at + 8)} + base::load_le32(data, at + 12));
        return summed && base::sum32(*summed) == 0;
    });
}

bool iscsi_parameters(base::Bytes data) { return data.size() >= 2048 && base::sum16(data.first(2048)) == 0; }

constexpr struct {
    std::initializer_list<u8> regions;
    bool (*is_right)(base::Bytes);
} kSums[] = {
    {{kRegionFcBoot, kRegionSecondaryFcBoot, kRegionNicBoot, kRegionIscsiBoot, kRegionFunction0Boot,
      kRegionFunction1Boot, kRegionFunction2Boot, kRegionFunction3Boot, kRegionFunction4Boot,
      kRegionFunction5Boot, kRegionFunction6Boot, kRegionFunction7Boot, kRegionFcoeBoot},
     boot_code},
    {{kRegionFcFirmware, kRegionSecondaryFcFirmware, kRegionFcoeFirmware}, fc_firmware},
    {{kRegionCrbInit, kRegionBootLoader, kRegionPegTune},
     [](base::Bytes data) { return base::sum32(data) == 0; }},
    {{kRegionOldNicFirmware, kRegionNicFirmware}, network_firmware},
    {{kRegionLayoutTable}, layout_table},
    {{kRegionMpiConfig}, mpi_configuration},
    {{kRegionPrimaryImageStatus, kRegionSecondaryImageStatus}, is_image_status},
    {{kRegionIscsiParameters}, iscsi_parameters},
    {{kRegionNvram0, kRegionNvram1, kRegionFcoeNvram0, kRegionFcoeNvram1}, has_right_checksum},
    {{kRegionGlobalNvram},
     [](base::Bytes data) { return data.size() >= kLargeNvram && has_right_checksum(data); }},
    {{kRegionVpd0, kRegionVpd1, kRegionNicVpd0, kRegionNicVpd1, kRegionSecondaryVpd0, kRegionSecondaryVpd1,
      kRegionAdapterVpd, kRegionVpd2, kRegionVpd3, kRegionSecondaryVpd2, kRegionSecondaryVpd3},
     product_data},
};

}  // namespace

std::optional<bool> has_right_sum(u32 region, base::Bytes data) try {
    for (const auto& row : kSums)
        if (std::ranges::count(row.regions, region)) return row.is_right(data);
    if (region == kRegionActivePartitions || region == kRegionDefaultPartitions) return partitions(data);
    return parameter_area(region, data);
} catch (const base::OutOfView&) {  // too short to hold its sum
    return false;
}

}  // namespace sim
