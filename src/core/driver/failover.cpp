/*
 * Carries failover settings, paths and the LUN and target tables between the callers' records and
 * the driver's byte layouts. Live requests pass through CvFailOverDeviceIoControl, which checks
 * the handle and the host's flags, wraps the buffers in a block and translates the driver's
 * status. With persistent set, the table calls go to the older or newer store instead, as
 * store_kind tells. The width of the driver's tables hangs on a flag of the first instance, so
 * offsets are worked out from sizes() and must agree between reading and writing.
 */
#include "core/driver/failover.h"

#include <algorithm>
#include <new>
#include <vector>

#include "base/guard.h"
#include "base/host.h"
#include "base/maker.h"
#include "base/text.h"
#include "core/driver/guard.h"
#include "core/driver/store.h"
#include "core/driver/store_kind.h"

namespace {

constexpr std::size_t kEntries = 256;  // of every table of the driver

// Names without a value count up from the one before: kGetPaths is 0xC07479CA and kGetVersion
// 0xC07479D2. A name put in between would shift the codes behind it.
enum Code : u32 {
    kGetParams = 0xC07479C8,
    kSetParams,
    kGetPaths,
    kGetLunData = 0xC07479CE,
    kSetLunData,
    kGetTargetData,
    kSetTargetData,
    kGetVersion,
};

// Flags of the library's table of instances; those of its first entry hold for all.
constexpr u32 kNewRequestBlock = 0x02, kRefused = 0x20, kManyTargets = 0x40, kNonePreferred = 0x100;

const ApiInstance& whole_host() { return api_priv_data[0]; }

// Null for a number outside the table, so callers test the result before they use it.
ApiInstance* instance_at(int instance) {
    return instance >= 0 && instance < static_cast<int>(std::size(api_priv_data)) ? &api_priv_data[instance]
                                                                                  : nullptr;
}

// How the driver lays its tables out.
struct Sizes {
    // The first two count bytes, one for each index or LUN. The last counts bits: 256 of them take
    // 32 bytes in an entry, 4096 take 512.
    std::size_t path_indexes, luns, target_bits;
};
Sizes sizes() { return whole_host().Flags & kManyTargets ? Sizes{4096, 4096, 4096} : Sizes{256, 2048, 256}; }

// The driver's status is an index into the table: 1 gives 0x20000066, 20 gives 0x20000073. Numbers
// past the end give SDM_OK.
u32 status_of(u32 driver_status, u32 detail) {
    constexpr u32 kStatus[] = {
        SDM_OK,     0x20000066, 0x20000067, 0x20000068, 0x20000069, 0x2000006A, 0x20000064,
        0x2000006B, 0x2000006C, 0x2000006D, 0x2000006E, 0x2000006F, 0x20000070, 0x20000071,
        0x20000037, SDM_OK,     0x20000072, SDM_OK,     SDM_OK,     SDM_OK,     0x20000073,
    };
    constexpr u32 kSeeDetail = 15;
    // Status 15 says that the detail is the result, so the table's entry at 15 only keeps the
    // later ones in place.
    if (driver_status == kSeeDetail) return detail;
    return driver_status < std::size(kStatus) ? kStatus[driver_status] : SDM_OK;
}

// The adapter's port name decides if an instance is known for it. Next comes the number that the
// handle has now, and last the number passed in.
int place_of(u32 handle, int instance, const FOHBADATA* adapter) {
    const auto known = adapter ? instance_of(base::Wwn(adapter->PortName)) : std::nullopt;
    return known ? *known : number_now(handle, instance);
}

// The store that the adapter's driver reads.
u32 load_tables(u32 handle, int instance, const FOHBADATA* adapter, FOLUNDATALIST* luns,
                FOPORTSUMMARYLISTBUFFER* targets) {
    // Settled first, because both the choice of the store and the call into it use this number.
    instance = place_of(handle, instance, adapter);
    const StoreKind kind = store_kind(instance);
    if (kind == StoreKind::kUnknown) return SDM_FILE_ERROR;
    auto* load =
        kind == StoreKind::kNewer ? FoGetDataFromPersistentStorage : cvapi_get_data_from_old_persist_store;
    return load(instance, luns, targets, adapter);
}
u32 store_tables(u32 handle, int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                 const FOPORTSUMMARYLISTBUFFER* targets) {
    instance = place_of(handle, instance, adapter);
    const StoreKind kind = store_kind(instance);
    // Without a known kind nothing is written to either store.
    if (kind == StoreKind::kUnknown) return SDM_FILE_ERROR;
    auto* store =
        kind == StoreKind::kNewer ? FoSetDataToPersistentStorage : cvapi_set_data_to_old_persist_store;
    return store(instance, adapter, luns, targets);
}

}  // namespace

int number_now(u32 handle, int instance) {
    int now = 0;
    // The caller's number is kept when the handle cannot be resolved.
    return cvapi_get_api_inst_by_handle(handle, &now) == 0 ? now : instance;
}

// A request of zeros whose first byte is the driver's own number for the adapter, which need not
// be the library's. For an instance outside the table that byte stays 0. The size must be at least
// 1.
std::vector<u8> request_for(int instance, std::size_t size) {
    std::vector<u8> request(size);
    if (const ApiInstance* adapter = instance_at(instance))
        request[0] = static_cast<u8>(adapter->DriverInstance);
    return request;
}

// Puts the address at byte 2, its type at 10 and the LUN at 12, so the request needs at least 14
// bytes. Type 4 is 5 to the driver; the other three keep their number. An unknown type leaves all
// these bytes as they were.
void store_address(std::vector<u8>& request, const DESTINATIONADDRESS& address) {
    const struct {
        u16 type, driver_type;
        std::size_t length;
    } types[] = {{1, 1, 8}, {2, 2, 8}, {3, 3, 3}, {4, 5, 4}};
    for (const auto& row : types) {
        if (row.type != address.AddressType) continue;
        // The bytes are taken through NodeWWN whatever the type is; only the length differs, such
        // as 3 for type 3.
        base::store_bytes(request, 2, base::Bytes(address.AddressUsing.NodeWWN).first(row.length));
        base::store_le16(request, 10, row.driver_type);
        base::store_le16(request, 12, address.LunNumber);
    }
}

FOHBADATA failover_key(const SDMDevice& port) {
    FOHBADATA key{};
    port.node().store(key.NodeName);
    port.port().store(key.PortName);
    // Takes as many bytes as the key's field holds and does not stop at a terminator.
    std::copy_n(port.DeviceNodeProperty.Model, sizeof key.Model, key.Model);
    return key;
}

base::PortId port_id_of(const FOPORTSUMMARYENTRY& entry) {
    base::PortId id;
    std::copy_n(entry.PortId, id.bytes.size(), id.bytes.begin());
    return id;
}

u8 default_lun_flags() {
    // A LUN is enabled and preferred by default, or only enabled when the first instance carries
    // kNonePreferred.
    return whole_host().Flags & kNonePreferred ? kLunEnabled : kLunEnabled | kLunPreferred;
}

u32 load_failover_tables(const SDMDevice& port, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets) {
    if (whole_host().Flags & kRefused) return SDM_NOT_SUPPORTED;
    return load_adapter(port.port(), luns, targets);
}

u32 store_failover_tables(const SDMDevice& port, const FOLUNDATALIST& luns,
                          const FOPORTSUMMARYLISTBUFFER& targets) {
    const FOHBADATA key = failover_key(port);
    // The instance number is only a fallback here: place_of goes by the key's port name first.
    return store_tables(port.DeviceHandle, static_cast<int>(port.DeviceNumber), &key, &luns, &targets);
}

// Every live request ends here. An unknown handle gives SDM_NOT_FOUND and a refusing host
// SDM_NOT_SUPPORTED, both before the driver is called. The response is filled in the caller's own
// buffer, which must have the driver's layout and live until the call returns.
u32 CvFailOverDeviceIoControl(u32 handle, u32 code, base::Bytes request, base::MutableBytes response) {
    int instance = 0;
    if (check_handle(handle, &instance) != 0) return SDM_NOT_FOUND;
    const ApiInstance* adapter = instance_at(instance);
    if (!adapter) return SDM_NOT_FOUND;
    if (whole_host().Flags & kRefused) return SDM_NOT_SUPPORTED;
    if (!(adapter->Flags & kNewRequestBlock))
        return SDM_INVALID_PARAMETER;  // the old block holds no 64-bit address

    std::array<u8, 116> block{};
    if (cvapi_init_ext_ioctl_n(0, request.data(), static_cast<u32>(request.size()), response.data(),
                               static_cast<u32>(response.size()), block.data(),
                               static_cast<u16>(instance)) != 0)
        return SDM_INVALID_PARAMETER;
    // An error of the call itself is returned as it is. The status and detail in the block, at
    // bytes 16 and 20, count only when the call went through.
    if (int error = sdm_ioctl(adapter->Descriptor, code, block.data(), instance))
        return static_cast<u32>(error);
    return status_of(base::load_le32(block, 16), base::load_le32(block, 20));
}

u32 ISDFoGetSysParams(u32 handle, FOPARAMS* parameters, int) {
    if (!parameters) return SDM_INVALID_PARAMETER;
    // The driver's answer goes straight into the caller's record, so the layout of FOPARAMS must
    // stay the driver's.
    return CvFailOverDeviceIoControl(handle, kGetParams, {},
                                     {reinterpret_cast<u8*>(parameters), sizeof *parameters});
}

u32 ISDFoSetSysParams(u32 handle, const FOPARAMS* parameters, int) {
    if (!parameters) return SDM_INVALID_PARAMETER;
    return CvFailOverDeviceIoControl(handle, kSetParams, base::bytes_of_record(*parameters), {});
}

u32 ISDFoGetPaths(u32 handle, const FOGETPATHS* device, FOPATHSINFO* paths, int) {
    return driver_call([&]() -> u32 {
        if (!device || !paths) return SDM_INVALID_PARAMETER;
        std::vector<u8> request = request_for(device->HbaInstance, 40);
        store_address(request, device->HbaAddr);
        constexpr std::size_t kIndexes = 44;
        std::size_t indexes = sizes().path_indexes;
        // The reply has its counts at 40 and 42, the indexes from 44 and the path entries behind
        // them. With 256 indexes it is 7484 bytes long and the entries start at 300; with 4096 it
        // is 11324 and they start at 4140.
        std::vector<u8> reply(indexes + 7228);
        u32 status = CvFailOverDeviceIoControl(handle, kGetPaths, request, reply);
        if (status != SDM_OK) return status;
        paths->HbaInstance = device->HbaInstance;
        paths->PathCount = reply[40];
        paths->VisiblePathIndex = reply[42];
        // The driver may give fewer indexes than the record holds; the rest stay 0xFF.
        std::fill(std::begin(paths->CurrentPathIndex), std::end(paths->CurrentPathIndex), u8{0xFF});
        std::copy_n(&reply[kIndexes], indexes, paths->CurrentPathIndex);
        // The whole array is copied, whatever PathCount says.
        std::memcpy(paths->PathEntry, &reply[kIndexes + indexes], sizeof paths->PathEntry);
        return status;
    });
}

// LUN table of the driver: version and count, then entries of names, ids and a flag byte for each LUN.

constexpr std::size_t kLunHead = 32;  // of the table and of each entry

// Fresh pages would cost more than all else that a command does. So one room serves all ports, and of its
// megabyte only the head is cleared: no more entries are read than it counts.
constexpr std::size_t kMostFlags = sizeof(FOEXTERNALLUNDATAENTRY::Data);
// One buffer for each thread, so threads do not overwrite each other's tables. It is empty while a
// table has it on loan.
static thread_local std::unique_ptr<u8[]> t_spare_room;

// Gives the buffer back for the next table on this thread. Views and entries taken from this one
// must not be used afterwards.
LiveLunTable::~LiveLunTable() { t_spare_room = std::move(reply_); }

// The part of the room that the present layout uses: 532512 bytes with 2048 LUNs, 1056800 with
// 4096. It has a meaning only after read(), which sets the width.
base::Bytes LiveLunTable::view() const { return {reply_.get(), kLunHead + kEntries * (kLunHead + luns_)}; }

u32 LiveLunTable::read(u32 handle, int instance) {
    // Must be set before view() is called below, since the length passed to the driver depends on
    // it.
    luns_ = sizes().luns;
    if (!reply_) reply_ = std::move(t_spare_room);
    // Made for the widest entries, so the same room can serve either layout later.
    if (!reply_) reply_ = std::make_unique_for_overwrite<u8[]>(kLunHead + kEntries * (kLunHead + kMostFlags));
    std::fill_n(reply_.get(), kLunHead, u8{0});
    return CvFailOverDeviceIoControl(handle, kGetLunData, request_for(number_now(handle, instance), 32),
                                     {reply_.get(), view().size()});
}

u16 LiveLunTable::version() const { return base::load_le16(view(), 0); }
// The driver's count is capped at 256, which keeps a walk up to size() within the buffer.
std::size_t LiveLunTable::size() const { return std::min<std::size_t>(base::load_le16(view(), 2), kEntries); }

// Entry i starts at 32 + i * (32 + LUNs): with 2048 LUNs, entry 1 is at 2112. The index is not
// checked here, so it must be below size(). The flags are a view into the table's buffer and last
// only until the table is read again or destroyed; the names are copies.
LiveLunTable::Entry LiveLunTable::operator[](std::size_t i) const {
    base::Bytes entry = view().subspan(kLunHead + i * (kLunHead + luns_), kLunHead + luns_);
    Entry result{{}, {}, entry[18], entry[19], entry.subspan(kLunHead)};
    std::copy_n(&entry[0], 8, result.node.bytes.begin());
    std::copy_n(&entry[8], 8, result.port.bytes.begin());
    return result;
}

u32 ISDFoGetLunData(u32 handle, int instance, const FOHBADATA* adapter, FOLUNDATALIST* luns, int persistent) {
    return driver_call([&]() -> u32 {
        if (!luns) return SDM_INVALID_PARAMETER;
        if (whole_host().Flags & kRefused) return SDM_NOT_SUPPORTED;
        // The stored table is read without asking the driver for its live one.
        if (persistent) return load_tables(handle, instance, adapter, luns, nullptr);
        LiveLunTable table;
        u32 status = table.read(handle, instance);
        if (status != SDM_OK) return status;
        luns->Version = table.version();
        luns->EntryCount = static_cast<u16>(table.size());
        // Only the counted entries are written. Those behind them keep what the caller had there,
        // and so do flag bytes past the driver's width.
        for (std::size_t i = 0; i < table.size(); ++i) {
            LiveLunTable::Entry entry = table[i];
            FOEXTERNALLUNDATAENTRY& result = luns->DataEntry[i];
            entry.node.store(result.NodeName);
            entry.port.store(result.PortName);
            result.TargetId = entry.target_id;
            result.Dev_No = entry.device_number;
            std::copy_n(entry.flags.data(), std::min(entry.flags.size(), sizeof result.Data), result.Data);
        }
        return status;
    });
}

u32 ISDFoSetLunData(u32 handle, int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                    int persistent) {
    return driver_call([&]() -> u32 {
        if (!luns) return SDM_INVALID_PARAMETER;
        if (persistent) return store_tables(handle, instance, adapter, luns, nullptr);
        constexpr std::size_t kTable = 32;
        std::size_t flags = sizes().luns;
        // A request head of 32 bytes, then the table with its own head. With 2048 LUNs this makes
        // 532544 bytes.
        std::vector<u8> request =
            request_for(number_now(handle, instance), kTable + kLunHead + kEntries * (kLunHead + flags));
        base::store_le16(request, kTable, luns->Version);
        base::store_le16(request, kTable + 2, luns->EntryCount);
        // All 256 entries are sent, not just the counted ones, so the caller must have set the
        // whole record. Target id and device number are not passed on: bytes 18 and 19 of an entry
        // stay 0.
        for (std::size_t i = 0; i < kEntries; ++i) {
            const FOEXTERNALLUNDATAENTRY& entry = luns->DataEntry[i];
            std::size_t at = kTable + kLunHead + i * (kLunHead + flags);
            base::store_bytes(request, at, entry.NodeName);
            base::store_bytes(request, at + 8, entry.PortName);
            base::store_bytes(request, at + kLunHead, base::Bytes(entry.Data).first(flags));
        }
        return CvFailOverDeviceIoControl(handle, kSetLunData, request, {});
    });
}

// Target table of the driver: entries of names, ids and a bitmap, without a head.

constexpr std::size_t kTargetHead = 36;  // of an entry; behind it the bitmap

u32 ISDFoGetTargetData(u32 handle, int instance, const FOHBADATA* adapter, FOPORTSUMMARYLISTBUFFER* targets,
                       int persistent) {
    return driver_call([&]() -> u32 {
        if (!targets) return SDM_INVALID_PARAMETER;
        if (whole_host().Flags & kRefused) return SDM_NOT_SUPPORTED;
        if (persistent) return load_tables(handle, instance, adapter, nullptr, targets);
        // An entry takes 68 bytes with 256 bits and 548 with 4096.
        std::size_t size = kTargetHead + sizes().target_bits / 8;
        // One room serves all ports, and so its pages are fresh only once. This table has no count: what the
        // driver leaves out must not be taken for entries.
        thread_local std::vector<u8> table;
        table.resize(kEntries * size);
        // resize() leaves old bytes in place, so the heads from an earlier port are wiped here.
        // The bitmaps need no wiping, because they are not read.
        for (std::size_t i = 0; i < kEntries; ++i) std::fill_n(&table[i * size], kTargetHead, u8{0});
        u32 status = CvFailOverDeviceIoControl(handle, kGetTargetData,
                                               request_for(number_now(handle, instance), 32), table);
        if (status != SDM_OK) return status;
        targets->EntryCount = 0;
        // Entries keep their places and the count is of those with a port name. If only 0 and 5
        // have one, the count is 2 and the second is still at index 5, so it is no bound for a
        // walk unless the named ones come first.
        for (std::size_t i = 0; i < kEntries; ++i) {
            const u8* entry = &table[i * size];
            FOPORTSUMMARYENTRY& result = targets->Entry[i];
            std::copy_n(entry + 8, 8, result.NodeName);
            std::copy_n(entry + 16, 3, result.PortId);
            result.MultipathControl = entry[19];
            std::copy_n(entry + 24, 8, result.PortName);
            result.TargetId = entry[34];
            result.PathId = entry[35];
            if (!base::Wwn(result.PortName).empty()) ++targets->EntryCount;
        }
        return status;
    });
}

u32 ISDFoSetTargetData(u32 handle, int instance, const FOHBADATA* adapter,
                       const FOPORTSUMMARYLISTBUFFER* targets, int persistent) {
    return driver_call([&]() -> u32 {
        if (!targets) return SDM_INVALID_PARAMETER;
        if (persistent) return store_tables(handle, instance, adapter, nullptr, targets);
        constexpr std::size_t kTable = 32;
        std::size_t size = kTargetHead + sizes().target_bits / 8;
        std::vector<u8> request = request_for(number_now(handle, instance), kTable + kEntries * size);
        // All 256 entries go out at the same offsets at which ISDFoGetTargetData reads them.
        // TargetId, PathId and the bitmap are not filled in and stay 0.
        for (std::size_t i = 0; i < kEntries; ++i) {
            const FOPORTSUMMARYENTRY& entry = targets->Entry[i];
            std::size_t at = kTable + i * size;
            base::store_bytes(request, at + 8, entry.NodeName);
            base::store_bytes(request, at + 16, base::Bytes(entry.PortId).first(3));
            request[at + 19] = entry.MultipathControl;
            base::store_bytes(request, at + 24, entry.PortName);
        }
        return CvFailOverDeviceIoControl(handle, kSetTargetData, request, {});
    });
}

u32 ISDFoGetFoDriverVersion(u32 handle, FODRIVERVERSION* version) {
    if (!version) return SDM_INVALID_PARAMETER;
    // The answer lands in a local record first, so a failed call leaves the caller's version
    // unchanged.
    FODRIVERVERSION reply{};
    u32 status =
        CvFailOverDeviceIoControl(handle, kGetVersion, {}, {reinterpret_cast<u8*>(&reply), sizeof reply});
    if (status != SDM_OK) return status;
    version->Version = reply.Version;
    version->Revision = reply.Revision;
    version->Subrevision = reply.Subrevision;
    std::memcpy(version->VersionStr, reply.VersionStr, sizeof reply.VersionStr);
    return status;
}

u32 ISDFoGetApiVersion(char* text, u32 size) {
    constexpr Version v = FailoverApiVersion;
    // The text is optional and is cut to fit the size, terminator included. The number is returned
    // in either case.
    if (text && size > 0) std::snprintf(text, size, "%d.%d.%d build%d", v.major, v.minor, v.sub, v.build);
    return v.number();
}

u32 ISDFoGetFoCapability(u32 handle, u32* capability) {
    if (!capability) return SDM_INVALID_PARAMETER;
    *capability = kNoFailover;
    int instance = 0;
    // The result already says kNoFailover at this point, so callers find a defined value even
    // after a bad handle.
    if (check_handle(handle, &instance) != 0 || !instance_at(instance)) return SDM_INVALID_HANDLE;
    // Bit 0 of the instance's capability stands for failover by LUN. The driver is not asked.
    if (instance_at(instance)->Capability & 1) *capability = kByLun;
    return SDM_OK;
}
