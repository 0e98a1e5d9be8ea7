/*
 * Keeps the list of known ports and finds records in it by address, name, serial number or
 * position. A refresh fills a CacheDraft through add(), which rejects duplicates and keeps each
 * adapter's records together, and publish() then replaces the shared list as a whole. The look-ups
 * get their list from GetCacheCNAPortList(), which gives the thread's own draft while there is one
 * and the published list otherwise. Most run through search(), and the counting functions use it,
 * too, with a test that never fits.
 */
#include "nicmgr/backend/port_cache.h"

#include <utility>

#include "base/maker.h"
#include "base/text.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
// A search looks at no more than this many records. Names and serial numbers count up to 31
// characters.
constexpr std::size_t kMostSearched = 129, kLongestKey = 31;

// One for each thread: a refresh sees its unfinished list while other threads go on with the
// published one.
thread_local const CacheDraft* draft = nullptr;

Shared<CacheCNAPortList> g_CacheCNAPortList;

// `describe` says what was sought, in the line about a search that gave up.
template <typename Fits, typename Describe>
CachedPort search(Fits fits, Describe describe) {
    const auto list = GetCacheCNAPortList();
    // With 200 records, those at 0 to 128 are tried and the rest are not. The line below is logged
    // only when nothing fitted and records were left over.
    for (std::size_t i = 0; i < std::min(list->size(), kMostSearched); ++i)
        if (fits(*(*list)[i])) return (*list)[i];
    if (list->size() > kMostSearched)
        LOG_DEBUG("FindCacheCNAPort: Bad %s  Search: Current Count: %zu", describe().c_str(), kMostSearched);
    return nullptr;
}

// The serial must match in full. A record's own is cut at 31 characters, so a longer one given
// here fits nothing.
template <typename Fits>
CachedPort search_adapter(std::string_view serial, Fits fits) {
    return search([&](const CacheCNAPort& one) { return one.serial() == serial && fits(one); },
                  [&] { return "adapter Search SN=" + std::string(serial); });
}

// Records from different back ends are never the same port. For the network driver a set permanent
// address decides, so two ports without an address both stay. For the others the WWNs must agree
// and also an address, where one record's current address may equal the other's permanent one, as
// when an address was changed between the two readings.
bool is_same_port(const CacheCNAPort& fresh, const CacheCNAPort& listed) {
    if (fresh.PortType != listed.PortType || fresh.PortType == AccessMode::None) return false;
    const bool same_permanent = fresh.CnaFlashMacAddr == listed.CnaFlashMacAddr;
    if (fresh.PortType == AccessMode::Fr) return same_permanent && is_set(fresh.CnaFlashMacAddr);
    return std::ranges::equal(fresh.DevicePortProperty.WWN, listed.DevicePortProperty.WWN) &&
           (same_permanent || fresh.CnaCurrentMacAddr == listed.CnaFlashMacAddr ||
            fresh.CnaFlashMacAddr == listed.CnaCurrentMacAddr ||
            (is_set(fresh.CnaFlashMacAddr) && fresh.CnaCurrentMacAddr == listed.CnaCurrentMacAddr));
}
}  // namespace

// The length is bounded because the field may lack a terminator. The view points into the record
// and must not outlive it.
std::string_view CacheCNAPort::serial() const {
    return {DeviceNodeProperty.SerialNumber, strnlen(DeviceNodeProperty.SerialNumber, kLongestKey)};
}

// The texts are copied, so the handle does not depend on the record's lifetime. devicePortNo is
// the number on the board, not the PortIndex.
Port CacheCNAPort::port() const {
    return {{.accessMode = PortType,
             .serialNo = std::string(serial()),
             .deviceID = DeviceChipProperty.DeviceID,
             .portPhysAddr = CnaFlashMacAddr,
             .portCurrAddr = CnaCurrentMacAddr,
             .devicePortNo = PortNumber,
             .demoAdapterIndex = AdapterNumber,
             .demoPortIndex = CnaPortProperties.FunctionID,
             .device = device,
             .netCfgGuid = WMI_GuidInstName}};
}

std::shared_ptr<const CacheCNAPortList> GetCacheCNAPortList() {
    // This pointer owns nothing: it is good only while the draft lives, and must not be kept or
    // passed to another thread.
    if (draft) return {std::shared_ptr<void>(), &draft->ports};
    auto list = g_CacheCNAPortList.get();
    // Never null, so callers can loop over the result before the first refresh.
    return list ? list : std::make_shared<CacheCNAPortList>();
}

// Readers that hold the old list keep it, with its records, until they let go.
void publish(CacheCNAPortList list) {
    g_CacheCNAPortList.set(std::make_shared<CacheCNAPortList>(std::move(list)));
}

// A thread may have one draft at a time and must destroy it itself: a second would take the first
// one's place, and the end of either clears the pointer.
CacheDraft::CacheDraft() { draft = this; }
CacheDraft::~CacheDraft() { draft = nullptr; }

bool CacheDraft::add(std::shared_ptr<CacheCNAPort> record) {
    LOG_DEBUG("AddCacheCNAPortToCacheCNAPortList( SN=%s, WWN=%s, PORT=%u, FUNC=%u )",
              std::string(record->serial()).c_str(), colon_text(record->DeviceNodeProperty.WWN).c_str(),
              record->PortNumber, record->CnaPortProperties.FunctionID);
    if (std::ranges::any_of(ports, [&](const auto& listed) { return is_same_port(*record, *listed); })) {
        LOG_WARNING("AddCacheCNAPortToCacheCNAPortList() warning, unable to add duplicate CacheCNAPort");
        return false;
    }
    auto rank = [](const CacheCNAPort& one) {
        return std::pair(one.PortNumber, one.CnaPortProperties.FunctionID);
    };
    auto is_sibling = [&](const auto& listed) { return listed->serial() == record->serial(); };
    // Goes past the adapter's records of equal or lower rank. With (0,0) and (0,2) there, (0,1)
    // lands between them; the first record of a new adapter goes to the end. getNumCNAAdapters()
    // relies on each adapter's records being adjacent.
    auto place = std::ranges::find_if(ports, is_sibling);
    while (place != ports.end() && is_sibling(*place) && rank(**place) <= rank(*record)) ++place;
    // The record is moved from here on, and the lambdas that refer to it must not be called again.
    ports.insert(place, std::move(record));
    LOG_INFO("AddCacheCNAPortToCacheCNAPortList() added item %zu", ports.size());
    return true;
}

// The cast is allowed since the records were created non-const. Use it only for records of the
// draft: a published one may be read by other threads at the same moment.
CacheCNAPort& CacheDraft::change(const CachedPort& found) { return const_cast<CacheCNAPort&>(*found); }

CachedPort FindCacheCNAPortByIFGuid(std::string_view ifname) {
    auto is_it = [&](std::string_view name) {
        // Names that differ only from the 32nd character on count as equal.
        return name.substr(0, kLongestKey) == ifname.substr(0, kLongestKey);
    };
    return search(
        [&](const CacheCNAPort& one) {
            // An empty name would otherwise match every record that has no interface.
            return !ifname.empty() && (is_it(one.WMI_GuidInstName) || is_it(one.PortInterface.Name));
        },
        [&] { return "CNA Port Search IF GUID NAME=" + std::string(ifname); });
}

// Goes through all permanent addresses before any current one. If port A currently uses the
// permanent address of port B, the answer is B, even when A comes first in the list.
CachedPort FindCacheCNAPortByMacAddr(const CNA_MACADDR& address) {
    if (!is_set(address)) return nullptr;  // what ports of a board without its configuration have
    auto describe = [&] { return "adapter MAC Addr=" + text_of(address); };
    if (CachedPort own = search([&](auto& one) { return one.CnaFlashMacAddr == address; }, describe))
        return own;
    return search([&](auto& one) { return one.CnaCurrentMacAddr == address; }, describe);
}

CachedPort FindCacheCNAPortByWWN(const CNA_WWN& wwn) {
    if (wwn == CNA_WWN{}) return nullptr;  // what ports without FCoE have
    return search(
        [&](const CacheCNAPort& one) {
            return std::ranges::equal(one.DevicePortProperty.WWN, wwn.Data) ||
                   std::ranges::equal(one.DeviceNodeProperty.WWN, wwn.Data);
        },
        [&] { return "adapter MAC Addr=" + text_of(wwn); });
}

// Gives the adapter's first record, which by the order of add() has its lowest port number.
CachedPort FindCacheCNAAdapterBySN(std::string_view serial) {
    return search_adapter(serial, [](const CacheCNAPort&) { return true; });
}

// Where partitions share a port number, this gives the first of them.
CachedPort FindCacheCNAPortBySNAndPortNumber(std::string_view serial, u32 number) {
    return search_adapter(serial, [&](const CacheCNAPort& one) { return one.PortNumber == number; });
}

CachedPort FindCacheCNAPortBySNAndPortIndex(std::string_view serial, u32 index) {
    const auto list = GetCacheCNAPortList();
    for (const auto& one : *list)  // the one search without a limit
        if (one->serial() == serial && one->PortIndex == index) return one;
    return nullptr;
}

// AdapterNumber is all ones until it is assigned, so a record not yet numbered is not found by its
// position.
CachedPort FindCacheCNAPortByAdapterAndPortIndex(u32 adapter, u32 index) {
    LOG_DEBUG("FindCacheCNAPortByAdapterAndPortIndex( adapter=%u, port=%u )", adapter, index);
    auto fits = [&](const CacheCNAPort& one) {
        if (one.AdapterNumber == adapter && one.PortIndex == index) return true;
        LOG_DEBUG("FindCacheCNAPortByAdapterAndPortIndex() nomatch adapter=%u, port=%u", one.AdapterNumber,
                  one.PortNumber);
        return false;
    };
    CachedPort found = search(fits, [&] { return base::format("adapter#=%d, Port#=%d", adapter, index); });
    if (found)
        LOG_DEBUG(
            "FindCacheCNAPortByAdapterAndPortIndex( adapter=%u, port=%u ) found CNAPort with SerialNo=%s )",
            adapter, index, std::string(found->serial()).c_str());
    return found;
}

CachedPort FindCacheCNAPortByCNAPortHandle(const Port& port) {
    // An unset address finds nothing and leads on to the other keys.
    if (CachedPort found = FindCacheCNAPortByMacAddr(port.portPhysAddr)) return found;
    if (port.accessMode != AccessMode::Fr)
        return FindCacheCNAPortBySNAndPortNumber(port.serialNo, port.devicePortNo);
    // Several partitions have the same port number. An interface can be renamed: where there is an address,
    // its name does not count.
    return search_adapter(port.serialNo, [&](const CacheCNAPort& one) {
        return !is_set(one.CnaFlashMacAddr) && one.WMI_GuidInstName == port.netCfgGuid;
    });
}

// The test counts and then refuses each record, so that the search goes on. Like the other counts
// made this way, it stops at the search limit.
u32 getNumCNAPorts(std::string_view serial) {
    u32 count = 0;
    search_adapter(serial, [&](const CacheCNAPort&) {
        ++count;
        return false;
    });
    return count;
}

u32 getNumCNAAdapters() {
    u32 count = 0;
    std::optional<std::string_view> previous;
    auto tally = [&](const CacheCNAPort& one) {
        // Counts each change of serial: A, A, B gives 2. The exchange runs for every record, so
        // the first record of an adapter alone decides whether it counts as Ethernet. previous
        // starts without a value, so even an empty first serial is a change.
        count += std::exchange(previous, one.serial()) != one.serial() && one.isAnEthernetAdapter;
        return false;
    };
    search(tally, [] { return std::string("adapter"); });
    return count;
}

u32 getNumNicCNAPorts() {
    u32 count = 0;
    auto tally = [&](const CacheCNAPort& one) {
        count += is_set(one.PortInterface.PhysicalMacAddr);
        return false;
    };
    search(tally, [] { return std::string("adapter"); });
    return count;
}

u32 getNumFcoeCNAPorts() { return static_cast<u32>(GetCacheCNAPortList()->size()); }

// Only the FCoE id is replaced; other chips keep theirs. The subsystem id moves with it, normally
// up by one, so 0x0100 becomes 0x0101, while the one exception goes from 0x0069 down to 0x0068.
PciIds reported_ids(const CHIPPROPERTY& chip) {
    constexpr u16 kTarvoBoard = 0x0069;  // its NIC function has the id below, not the one above
    PciIds ids{chip.VendorID, chip.DeviceID, chip.SubVendorID, chip.SubSystemID};
    if (ids.device != kKallorFcoe) return ids;
    ids.device = kKallorNic;
    ids.subsystem += ids.sub_vendor == TarvoVendorId && ids.subsystem == kTarvoBoard ? -1 : 1;
    return ids;
}

// The adapter's first record speaks for all its ports. Without cache mode the answer is "not
// found", and ids is written only on success.
CNA_STATUS getCacheAdapterDeviceID(std::string_view serial, PciIds& ids) {
    if (!cnaIsCacheDataMode()) return CNA_STATUS_NOT_FOUND;
    const CachedPort found = FindCacheCNAAdapterBySN(serial);
    if (!found) {
        LOG_ERROR("cachePortGetDeviceID: FindCacheCNAPortBySNAndPortNumber() failed");
        return CNA_STATUS_NOT_FOUND;
    }
    ids = reported_ids(found->DeviceChipProperty);
    return CNA_STATUS_OK;
}
