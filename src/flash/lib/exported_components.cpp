// Steps that hosts may call: whole image files and their components, checked and made fit for an adapter.
#include "flash/lib/boot_chains.h"
#include "flash/lib/components.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/make.h"
#include "flash/lib/validate.h"

using namespace flash;

static_assert(sizeof(cvfuHbaIdentifiers) == 1308);

// ---- Checks ----

CVFU_STATUS cvfuValidateFlash(uint32_t deviceID, uint32_t ssDeviceID, uint32_t ssVendorID,
                              uint16_t chipVersion, uint32_t imageBufSize, const uint8_t* imageBuf,
                              MultibootVersions* pVersions, uint16_t* pCardType,
                              const CVFU_FLASH_LAYOUT_TABLE* pFLT) {
    return status(CVFU_INVALID_IMAGE, [&] {
        std::vector<FlashRegion> flash;
        if (pFLT) flash.assign(pFLT->Region, pFLT->Region + pFLT->NoOfRegions);
        std::optional<FittingImage> image;
        CVFU_STATUS result =
            validate(given(imageBuf, imageBufSize), adapter(deviceID, ssDeviceID, ssVendorID, chipVersion),
                     pFLT ? &flash : nullptr, image);
        if (result) return result;
        if (pCardType) *pCardType = static_cast<u16>(image->card_type);
        // Callers may have the record without the build date.
        if (pVersions) std::memcpy(pVersions, &image->versions, offsetof(MultibootVersions, BuildDateByte1));
        return result;
    });
}

CVFU_STATUS cvfuValidateFirmwareImage(uint32_t deviceID, uint32_t ssDeviceID, uint32_t ssVendorID,
                                      uint32_t chipVersion, int imageBufSize, const uint8_t* imageBuf) {
    if (!imageBuf) return CVFU_FAILED;
    find_host(deviceID);  // for its log alone
    if (!rules_of(deviceID)) return CVFU_UNKNOWN_DEVICE;
    return cvfuValidateFlash(deviceID, ssDeviceID, ssVendorID, static_cast<u16>(chipVersion),
                             static_cast<u32>(std::max(imageBufSize, 0)), imageBuf, nullptr, nullptr,
                             nullptr);
}

int8_t cvfuHowManyImagesForCardType(const uint8_t* buffer, int16_t cardType, uint16_t chipVersion) {
    return answer(i8{0}, [&] {
        auto table = read_vouched_table(buffer);
        return static_cast<i8>(table ? std::min(count_components(*table, cardType, chipVersion), INT8_MAX)
                                     : 0);
    });
}
int8_t cvfuValidateImageComponents(uint32_t deviceID, uint16_t chipVersion, const uint8_t* buffer, uint16_t,
                                   int16_t cardType, MultibootVersions* pVersions) {
    return answer(i8{-1}, [&] {
        auto table = read_vouched_table(buffer);
        int count =
            table ? check_components(rules_of(deviceID), *table, cardType, chipVersion, *pVersions) : -1;
        return static_cast<i8>(std::min(count, INT8_MAX));
    });
}

#define FAMILY_CHECK(name, family)                                                                       \
    int8_t name(const ILT_Region_t* region, const uint8_t* buffer, MultibootVersions* pVersions) {       \
        return answer(i8{-1}, [&] {                                                                      \
            return check_component(*rules_of(family), *region, file_up_to(buffer, *region), *pVersions); \
        });                                                                                              \
    }
FAMILY_CHECK(cvfuValidateImages, Family::Kallor)
FAMILY_CHECK(cvfuValidateR7VImages, Family::R7V)
FAMILY_CHECK(cvfuValidateOrvellImages, Family::Orvell)
FAMILY_CHECK(cvfuValidateBreskaImages, Family::Breska)

static Component component_at(const uint8_t* file, const ILT_Region_t& region) {
    return {region, bytes_of(file_up_to(file, region), region)};
}
static int check_for_host(Check check, const uint8_t* buffer, const ILT_Region_t* region, u16 subject,
                          MultibootVersions* versions) {
    return answer(0, [&] { return int{check(component_at(buffer, *region), subject, *versions)}; });
}
int cvfuValidateRiscFirmwareImage(const uint8_t* buffer, const ILT_Region_t* region,
                                  MultibootVersions* pVersions, uint32_t supported_value) {
    return answer(0, [&] {
        return int{check_risc_header(component_at(buffer, *region), supported_value, *pVersions)};
    });
}
#define COMPONENT_CHECK(name, check)                                                            \
    int name(const uint8_t* buffer, const ILT_Region_t* region, MultibootVersions* pVersions) { \
        return check_for_host(check, buffer, region, 0, pVersions);                             \
    }
COMPONENT_CHECK(cvfuValidateEdcFirmwareImage, check_edc_firmware)
COMPONENT_CHECK(cvfuValidateMpiFirmwareImage, check_mpi_firmware)
COMPONENT_CHECK(cvfuValidateMpiConfigParamImage, check_mpi_configuration)
COMPONENT_CHECK(cvfuValidateBootloaderImage, check_boot_loader)
COMPONENT_CHECK(cvfuValidateCRBinitImage, check_crbinit)
COMPONENT_CHECK(cvfuValidatePegtuneImage, check_pegtune)
COMPONENT_CHECK(cvfuValidateR7VFirmwareImage, check_nic_firmware)

#define BOOT_CHECK(name, check)                                                        \
    int name(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,     \
             MultibootVersions* pVersions) {                                           \
        return check_for_host(check_boot<check>, buffer, region, deviceID, pVersions); \
    }
BOOT_CHECK(cvfuValidateNICBootCode, kKallorNic)
BOOT_CHECK(cvfuValidateFCoEBootCode, kKallorFcoe)
BOOT_CHECK(cvfuValidateR7VNICBootCode, kR7vNic)
BOOT_CHECK(cvfuValidateR7VFCoEBootCode, kR7vFcoe)
BOOT_CHECK(cvfuValidateR7ViSCSIBootCode, kR7vIscsi)
BOOT_CHECK(cvfuValidateOrvellNICBootCode, kOrvellNic)
BOOT_CHECK(cvfuValidateOrvellFCBootCode, kOrvellFc)
BOOT_CHECK(cvfuValidateOrvellFCoEBootCode, kOrvellFcoe)
BOOT_CHECK(cvfuValidateOrvelliSCSIBootCode, kOrvellIscsi)

// ---- Components as an adapter gets them ----

static u8 make_for_host(Family family, u8* combined, const ILT_Region_t* region, const u8* file,
                        const cvfuHbaIdentifiers& ids) {
    return answer(kNotMade, [&] {
        base::MutableBytes place = {combined + offset_of(*region), size_of(*region)};
        return make_component(*rules_of(family), *region, file_up_to(file, *region), ids, place);
    });
}
// The number of components, or the failure value of the first that could not be made.
static i16 combine_for_host(Family family, u8* combined, const u8* file, i16 card_type,
                            const cvfuHbaIdentifiers& ids) {
    return answer(i16{0}, [&]() -> i16 {
        auto table = read_vouched_table(file);
        if (!table) return 0;
        Made made = make_all(*rules_of(family), *table, card_type, ids, [&](std::size_t component) {
            const ILT_Region_t& region = table->regions[component];
            return base::MutableBytes(combined + offset_of(region), size_of(region));
        });
        if (made.failed) return made.failed;
        stamp_layout_table(*table, {combined, kLongestTable});
        return made.count;
    });
}
#define FAMILY_COMBINE(all, one, family)                                                              \
    int16_t all(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer, uint16_t, int16_t cardType, \
                cvfuHbaIdentifiers subSystemInfo) {                                                   \
        return combine_for_host(family, pUpdatedFlashImageBuffer, buffer, cardType, subSystemInfo);   \
    }                                                                                                 \
    uint8_t one(uint8_t* updateBuffer, const ILT_Region_t* region, const uint8_t* buffer,             \
                cvfuHbaIdentifiers subSystemInfo) {                                                   \
        return make_for_host(family, updateBuffer, region, buffer, subSystemInfo);                    \
    }
FAMILY_COMBINE(cvfuCombineR7VImageComponentsInBuffer, cvfuCombineR7VImage, Family::R7V)
FAMILY_COMBINE(cvfuCombineOrvellImageComponentsInBuffer, cvfuCombineOrvellImage, Family::Orvell)
FAMILY_COMBINE(cvfuCombineBreskaImageComponentsInBuffer, cvfuCombineBreskaImage, Family::Breska)

static int make_for_host(const Maker& maker, u8* combined, const u8* file, const ILT_Region_t* region,
                         const cvfuHbaIdentifiers& ids, u16 function) {
    return answer(0, [&] {
        base::MutableBytes place = {combined + offset_of(*region), size_of(*region)};
        base::store_bytes(place, 0, bytes_of(file_up_to(file, *region), *region));
        return int{make(maker, place, function, ids)};
    });
}
#define DATA_UPDATE(name, maker)                                                                     \
    int name(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer, const ILT_Region_t* region) { \
        return make_for_host(maker, pUpdatedFlashImageBuffer, buffer, region, {}, 0);                \
    }
DATA_UPDATE(cvfuUpdateR7VFirmware, kAnyData)
DATA_UPDATE(cvfuUpdateGeneric, kAnyData)
DATA_UPDATE(cvfuUpdateR7VCRBInitRegion, kCrbInit)
DATA_UPDATE(cvfuUpdateR7VPegTuneRegion, kPegTune)
DATA_UPDATE(cvfuUpdateR7VBoardConfigRegion, kBoardConfig)
DATA_UPDATE(cvfuUpdateR7VBootLoaderRegion, kBootLoader)
DATA_UPDATE(cvfuUpdateOrvellNICBootCode, kNicBoot)
DATA_UPDATE(cvfuUpdateR7VNICPartition, kNicPartition)
DATA_UPDATE(cvfuUpdateR7VNICBootCode, kNicBootR7v)

#define BOOT_UPDATE(name, maker)                                                                        \
    int name(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer, const ILT_Region_t* region,      \
             cvfuHbaIdentifiers subSystemInfo, uint16_t deviceID) {                                     \
        return make_for_host(maker, pUpdatedFlashImageBuffer, buffer, region, subSystemInfo, deviceID); \
    }
BOOT_UPDATE(cvfuUpdateR7VFCoEBootCode, kFcoeBootR7v)
BOOT_UPDATE(cvfuUpdateOrvellFCoEBootCode, kFcoeBoot)
BOOT_UPDATE(cvfuUpdateR7ViSCSIBootCode, kIscsiBootR7v)
BOOT_UPDATE(cvfuUpdateOrvelliSCSIBootCode, kIscsiBoot)

#if FLASH_ENGINE_VARIANT
// No reader knows the versions of this function, so that every chain of boot code is refused.
int cvfuValidateR7VNICPartition(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                MultibootVersions* pVersions) {
    constexpr BootCheck kPartition = {"ValidateR7VNICPartition",
                                      ChainKind::NicPartition,
                                      "ValidateAllPciHeaders",
                                      Family::R7V,
                                      Protocol::Rdma,
                                      false};
    return answer(0, [&] {
        return int{check_boot_code(kPartition, component_at(buffer, *region), deviceID, *pVersions)};
    });
}
#endif
