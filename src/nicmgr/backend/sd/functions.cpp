#include "nicmgr/backend/sd/functions.h"

#include "nicmgr/backend/flash_regions.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/ground/vpd.h"

namespace {
// In kRegionMac0 and kRegionMac1.
struct regionEntry {
    u8 macDataType, macDataSize, macData[6];
    u8 clpMacDataType, clpMacDataSize, clpMacData[6];
    u8 vlanDataType, vlanDataSize;
    u16 vlanData;
    u8 lastEntryDataType, lastEntryDataSize;
    u16 lastEntryData;
};
static_assert(sizeof(regionEntry) == 24);

std::optional<regionEntry> findRegionEntry(base::Bytes region) {
    constexpr u32 kPlace = 16, kHasAddress = 1;
    if (!base::holds(region, kPlace, sizeof(regionEntry))) return std::nullopt;
    const auto entry = base::load_record<regionEntry>(region, kPlace);
    return entry.macDataType == kHasAddress || entry.clpMacDataType ? std::optional(entry) : std::nullopt;
}

u32 read_vpd(const FcDevice& device, std::vector<u8>& vpd) {
    vpd.assign(1024, 0);
    auto size = static_cast<u32>(vpd.size());
    return sdSDGetVpd(device.handle(), 0, vpd.data(), &size);
}
}  // namespace

bool sdIsEthernetAdapter(const FcDevice& device) {
    Profile profile(__func__);
    CHIPPROPERTY chip{};
    if (u32 status = sdSDGetHbaDeviceChipProperty(device.handle(), &chip)) {
        LOG_DEBUG(
            "sdIsEthernetAdapter::sdSDGetHbaDeviceChipProperty() Failed Status=0x%x, Handle=%d, ErrorMsg=%s",
            status, device.handle(), sdSDGetErrorString(status));
        return false;
    }
    const bool matched = chip.DeviceID == kKallorFcoe;
    LOG_DEBUG(matched ? "sdIsEthernetAdapter::chipProperty.DeviceID==0x%x; @Handle=%d - MATCHED"
                      : "sdIsEthernetAdapter::chipProperty.DeviceID==0x%x @Handle=%d - NOT MATCHED",
              chip.DeviceID, device.handle());
    return matched;
}

std::string sdGetNodeSerialNo(const FcDevice& device, DEVICENODEPROPERTY& node) {
    Profile profile(__func__);
    std::string serial;
    if (sdGetVPDField2(device, "SN", serial)) serial = base::field_text(node.SerialNumber);
    serial = serial.substr(0, sizeof node.SerialNumber - 1);
    if (!std::ranges::all_of(serial, [](char c) { return c >= ' ' && c <= '~'; })) serial = "invalid sn";
    base::set_field(node.SerialNumber, serial);
    return serial;
}

CNA_STATUS sdGetVPDField2(const FcDevice& device, const char* keyword, std::string& text) {
    std::vector<u8> vpd;
    if (read_vpd(device, vpd)) return CNA_STATUS_FLASH_READ;
    const CNA_STATUS status = cnaGetVpdFieldFromBuf(vpd, keyword, text);
    if (status)
        LOG_ERROR("sdGetVPDField2(%s) : cnaGetVpdFieldFromBuf() failed with error %u", keyword, status);
    return status;
}

CNA_STATUS sdGetVPDInfo2(const FcDevice& device, CNA_VPD_INFO& info) {
    Profile profile(__func__);
    std::vector<u8> vpd;
    if (u32 status = read_vpd(device, vpd)) {
        LOG_ERROR("sdGetVPDInfo2() : sdSDGetVpd() failed with error %u", status);
        return CNA_STATUS_FLASH_READ;
    }
    const CNA_STATUS status = cnaGetVPDInfoFromBuf(vpd, info);
    if (status) LOG_ERROR("sdGetVPDInfo2() : cnaGetVPDInfoFromBuffer() failed with error %u", status);
    return status;
}

CNA_MACADDR FlashAddresses::current() const { return is_set(configured) ? configured : permanent; }

CNA_STATUS sdGetDeviceFlashMacAddrs(const FcDevice& device, u32 port, FlashAddresses& addresses) {
    Profile profile(__func__);
    addresses = {};
    std::vector<u8> region;
    const CNA_STATUS status = port > 1 ? CNA_STATUS_OUT_OF_RANGE
                                       : cnaGetFlashRegion(device, port ? kRegionMac1 : kRegionMac0, region);
    if (status) LOG_DEBUG("sdGetDevicePhysMacAddr() failed with error %u:%s", WITH_TEXT(status));
    const auto entry = findRegionEntry(region);
    if (!entry) return status;
    addresses.permanent = address_at<CNA_MACADDR>(entry->macData);
    if (entry->clpMacDataType) addresses.configured = address_at<CNA_MACADDR>(entry->clpMacData);
    LOG_DEBUG(
        "Device#: %u; Port#=%u, MacDataType=%d; MacDataSize=%d; FLASH_MAC=%s, ClpMacDataType=%d; "
        "ClpMacDataSize=%d; FLASH_ClpMAC=%s",
        device.handle(), port, entry->macDataType, entry->macDataSize, colon_text(entry->macData).c_str(),
        entry->clpMacDataType, entry->clpMacDataSize, colon_text(entry->clpMacData).c_str());
    LOG_DEBUG(
        "Device#: %u; Port#=%u, vlanDataType=%d; vlanDataSize=%d; vlan=%d; lastEntryDataType=%d, "
        "lastEntryDataSize=%d; lastEntry=%d",
        device.handle(), port, entry->vlanDataType, entry->vlanDataSize, entry->vlanData,
        entry->lastEntryDataType, entry->lastEntryDataSize, entry->lastEntryData);
    return CNA_STATUS_OK;
}

CNA_STATUS read_fcoe_names(const FcDevice& device, u32 port, FcoeNames& names) {
    constexpr u32 kPortName = 20, kAddress = 64, kShortest = 96;
    std::vector<u8> nvram;
    CNA_STATUS status = cnaGetFlashRegion(device, port == 0 ? kRegionNvram0 : kRegionNvram1, nvram);
    if (!status && nvram.size() < kShortest) status = CNA_STATUS_FLASH_READ;
    if (status)
        LOG_ERROR("Error reading FcOE data from Flash: %u:%s", WITH_TEXT(status));
    else
        names = {address_at<CNA_WWN>(nvram, kPortName), address_at<CNA_MACADDR>(nvram, kAddress)};
    return status;
}

std::optional<KallorFunction> KallorScan::next() {
    while (instance_ < instances_) {
        KallorFunction function{};
        function.instance = instance_++;
        if (u32 status = open_fc_device(function.instance, function.device)) {
            LOG_DEBUG("%s::sdSDOpenDevice() ***No Device At Instance=%d, error %d:%s", caller_,
                      function.instance, WITH_FC_TEXT(status));
            out_of_handles_ |= status == SDM_INVALID_HANDLE;
            continue;
        }
        LOG_DEBUG("%s::sdSDOpenDevice() ***Successfully Opened Instance=%d, Handle=%d", caller_,
                  function.instance, function.device->handle());
        if (u32 status = sdSDGetHbaDeviceNodeProperty(function.device->handle(), &function.node)) {
            LOG_DEBUG("%s::sdSDGetHbaDeviceNodeProperty() Failed Status=0x%x at Instance=%d, ErrorMsg=%s",
                      caller_, status, function.instance, sdSDGetErrorString(status));
            continue;
        }
        if (!sdIsEthernetAdapter(*function.device)) continue;
        function.serial = sdGetNodeSerialNo(*function.device, function.node);
        number(function);
        return function;
    }
    return std::nullopt;
}

void KallorScan::number(KallorFunction& function) {
    const auto [row, is_new] =
        met_.try_emplace(function.serial, Met{static_cast<u32>(met_.size()), function.instance, 0});
    Met& met = row->second;
    function.adapter = met.adapter;
    function.port = met.functions++;
    if (is_new)
        LOG_DEBUG("New Adapter(devIndex=%d) serialNoChange from \"%s\" to \"%s\", model=%s",
                  function.instance, last_serial_.c_str(), function.serial.c_str(),
                  base::field_text(function.node.Model).c_str());
    else if (function.serial != last_serial_)
        LOG_DEBUG("Duplicate Adapter(thisDevIndex=%d, matchDevIndex=%d) serialNo = \"%s\", model=%s",
                  function.instance, met.first_instance, function.serial.c_str(),
                  base::field_text(function.node.Model).c_str());
    last_serial_ = function.serial;
}
