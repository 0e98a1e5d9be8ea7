/*
 * Answers the engine's FC calls by computing each reply from the global host and the numbers in
 * the arguments. SDOpenDevice hands out a handle for each port, and port_of turns it back into the
 * port's number for the later calls. Discovery, the port database and the failover tables all take
 * their targets from fill_target, so the same target has the same names and address in each of
 * them. Many calls add to library_calls, some of them through cleared. The host must be set before
 * a command runs and stay as it is until the command ends.
 */
#include "bench/fc_library.h"

#include <cstdio>
#include <cstring>

#include "base/bytes.h"
#include "base/maker.h"
#include "base/outside/hbaapi.h"
#include "base/outside/sdm.h"

Host host;
u64 library_calls = 0;
ApiInstance api_priv_data[32];

namespace {

// Handles are this base plus the port's number, so port 3 has 0x1003 and check_handle can refuse
// smaller values.
constexpr u32 kFirstHandle = 0x1000;
u32 port_of(u32 handle) { return handle - kFirstHandle; }

// Names hold the numbers of port and target: 21-00-B4-C0-PP-PP-TT-TT.
constexpr u8 kNode = 0x20, kPort = 0x21, kTargetPort = 0x22, kTargetNode = 0x23;
// Both numbers are stored with the high byte first, and the port's number has its top bit set.
// Port 3 and target 5 with kTargetPort give 22-00-B4-C0-80-03-00-05.
void name(u8 (&wwn)[8], u8 kind, u32 port, u32 target) {
    wwn[0] = kind;
    wwn[1] = 0;
    base::store_be16(wwn, 2, 0xB4C0);
    base::store_be16(wwn, 4, static_cast<u16>(port | 0x8000));
    base::store_be16(wwn, 6, static_cast<u16>(target));
}

// The address packs both numbers: port 17 and target 258 give 02-11-02. The target has 12 bits, so
// numbers up to 4095 stay clear of the port's bits, and different targets of a port get different
// addresses.
void fill_target(u32 port, u32 target, u8 (&node)[8], u8 (&port_name)[8], u8 (&id)[3]) {
    name(node, kTargetNode, port, target);
    name(port_name, kTargetPort, port, target);
    id[0] = static_cast<u8>(1 + (port >> 4));
    id[1] = static_cast<u8>(port << 4 | target >> 8);
    id[2] = static_cast<u8>(target);
}

// Counts the call and sets the caller's whole record to zero, so the functions that use it fill in
// just the fields that differ from zero.
template <typename Record>
Record& cleared(Record* record) {
    ++library_calls;
    return *record = {};
}

// The failover driver's live tables: an entry for each target.
void failover(u32 code, base::MutableBytes reply, u32 port) {
    constexpr u32 kGetPaths = 0xC07479CA, kGetLunData = 0xC07479CE, kGetTargetData = 0xC07479D0;
    if (code == kGetPaths) std::fill(reply.begin(), reply.end(), u8{0});
    // The tables stop at 256 targets however many the host has, which also lets the index below
    // fit in one byte.
    if (code == kGetLunData) base::store_le16(reply, 2, static_cast<u16>(std::min(host.targets, 256u)));
    for (u32 i = 0; i < std::min(host.targets, 256u); ++i) {
        u8 node[8], port_name[8], id[3];
        fill_target(port, i, node, port_name, id);
        if (code == kGetLunData) {
            // Entries of 4128 bytes follow a head of 32, so entry 1 starts at 4160. The reply must
            // have room for all of them: 1,056,800 bytes for 256 targets.
            std::size_t at = 32 + i * (4096 + 32);
            base::store_bytes(reply, at, node);
            base::store_bytes(reply, at + 8, port_name);
            std::memset(&reply[at + 32], 0xC0, 4096);
        } else if (code == kGetTargetData) {
            // This table has no head, and its entries take 36 + 512 = 548 bytes, so entry 1 starts
            // at 548.
            std::size_t at = i * (36 + 4096 / 8);
            base::store_bytes(reply, at + 8, node);
            base::store_bytes(reply, at + 16, id);
            base::store_bytes(reply, at + 24, port_name);
            reply[at + 34] = static_cast<u8>(i);
        }
    }
}

}  // namespace

const char* SDGetErrorString(u32) { return "error"; }
u32 SDGetVersion(char* text, i32 size) {
    // The comparison yields 0 unless formatting fails, and so serves as the status.
    return std::snprintf(text, static_cast<std::size_t>(size), "V6.04 Build26") < 0;
}

u32 SDOpenDevice(u32 instance, u32* handle) {
    ++library_calls;
    // A walk over the instances ends here. The refused call has been counted, and the handle is
    // left untouched.
    if (instance >= host.ports) return SDM_NOT_FOUND;
    *handle = kFirstHandle + instance;
    // The last of the 32 rows is left alone. Ports from 31 on still get a handle, but no row.
    if (instance < std::size(api_priv_data) - 1) {
        ApiInstance& row = api_priv_data[instance];
        row.InUse = 1;
        row.Descriptor = static_cast<i32>(instance);
        row.Handle = *handle;
        row.Capability = 1;
        row.Flags = instance == 0 ? 0x42 : 0x02;
        base::set_field(row.DriverName, "cva6xxx");
        // The same name as SDGetHbaDevicePortProperty reports, so that row and property agree on
        // the port.
        name(row.PortName, kPort, instance, 0);
    }
    return SDM_OK;
}
u32 SDCloseDevice(u32) { return SDM_OK; }

u32 SDGetHbaDeviceChipProperty(u32 handle, CHIPPROPERTY* property) {
    CHIPPROPERTY& chip = cleared(property);
    chip.VendorID = chip.SubVendorID = MakerPciVendorId;
    chip.DeviceID = 0x6620;
    chip.SubSystemID = 0x010D;
    // Two ports share a bus number, as on a card with two ports: ports 4 and 5 are both on bus 2,
    // in slots 0 and 1, with port numbers 1 and 2.
    chip.PciBusNumber = static_cast<u16>(port_of(handle) / 2);
    chip.PciSlotNumber = port_of(handle) % 2;
    chip.PortNumber = static_cast<u8>(port_of(handle) % 2 + 1);
    return SDM_OK;
}
u32 SDGetHbaDeviceDriverProperty(u32, DRIVERPROPERTY* property) {
    base::set_field(cleared(property).Version, "8.07.16.02");
    return SDM_OK;
}
u32 SDGetHbaDeviceNodeProperty(u32 handle, DEVICENODEPROPERTY* property) {
    DEVICENODEPROPERTY& node = cleared(property);
    name(node.WWN, kNode, port_of(handle), 0);
    base::set_field(node.Manufacturer, "Corvane Corporation");
    base::set_field(node.Model, "VKE6642");
    base::set_field(node.DriverVersion, "8.07.16.02");
    base::set_field(node.FirmwareVersion, "8.04.00");
    base::set_field(node.OptionRomVersion, "3.31");
    node.InterfaceType = 1;
    return SDM_OK;
}
u32 SDGetHbaDevicePortProperty(u32 handle, u16, DEVICEPORTPROPERTY* property) {
    DEVICEPORTPROPERTY& port = cleared(property);
    name(port.WWN, kPort, port_of(handle), 0);
    port.PortID[0] = 1;
    // The port's number fills the lower two bytes: port 300 is 0x012C and gets 01-01-2C.
    base::store_be16(port.PortID, 1, static_cast<u16>(port_of(handle)));
    port.PortState = port.ConnectionMode = 1;
    port.PortSpeed = 8;
    port.LinkState2 = 3;
    // Must agree with the limit in SDGetDiscTargetProperty, which refuses an index from this count
    // on.
    port.DiscTargetCount = static_cast<u16>(host.targets);
    return SDM_OK;
}
u32 SDGetStatistics(u32, u16, STATISTICS* statistics) { return cleared(statistics), SDM_OK; }
u32 SDGetPortStatisticsFC(u32, u16, DESTINATIONADDRESS*, STATISTICS* statistics) {
    return cleared(statistics), SDM_OK;
}
u32 SDGetBeaconControl(u32, u32* state) { return *state = SDM_BEACON_OFF, SDM_OK; }
u32 SDUpdateBeaconControl(u32, u32) { return SDM_OK; }
u32 SDGetBoardTemp(u32, u16, void* buffer, u32 size) { return std::memset(buffer, 0, size), SDM_OK; }
u32 SDEnableAen(u32) { return SDM_OK; }
u32 SDDisableAen(u32) { return SDM_OK; }
u32 SDGetAen(u32, void*, u32* count) { return *count = 0, SDM_OK; }
u32 SDGetNVRam(u32, u16, i32, u8* buffer, u32 size) {
    return ++library_calls, std::memset(buffer, 0, size), SDM_OK;
}
u32 SDGetVariableValue(u32, const void*, u32) { return 0; }
u32 SDGetVpd(u32 handle, u16, u8* buffer, u32* size) {
    ++library_calls;
    char vpd[48];
    // The zero bytes go in through %c, since a zero in the format itself would end it; the
    // returned length counts them. The literal is split after \x0D because the C that follows
    // would be read as another hex digit. The lengths are fixed by hand: 0x0D is the 13 characters
    // of a serial number such as CVN2502B00201, which ports 402 and 403 share, and 0x14 is the 20
    // bytes from SN to the last %c. Changing a text means changing its length too.
    int length = std::snprintf(vpd, sizeof vpd,
                               "\x82\x04%cName\x90\x14%cSN\x0D"
                               "CVN25%02uB%05uRV\x01%c\x78",
                               0, 0, port_of(handle) / 200, port_of(handle) / 2, 0);
    // Clears the whole buffer first, so that zeros follow the 31 bytes copied next.
    std::memset(buffer, 0, *size);
    std::memcpy(buffer, vpd, static_cast<std::size_t>(length));
    return SDM_OK;
}

u32 SDGetDiscTargetProperty(u32 handle, u16, u16 index, u32, DISCTARGETPROPERTY* property) {
    if (index >= host.targets) return SDM_NOT_FOUND;
    DISCTARGETPROPERTY& target = cleared(property);
    fill_target(port_of(handle), index, target.NodeWWN, target.PortWWN, target.PortID);
    target.TargetID = index;
    return SDM_OK;
}
u32 SDGetPortDatabase(u32 handle, u32 type, DEVICEINFO* list, u32 length) {
    ++library_calls;
    constexpr u32 kKnown = 7;
    // The list starts after a head of 8 bytes, so length must be at least 8, or the unsigned
    // subtraction wraps. Types other than kKnown get an empty list.
    u32 room = (length - 8) / sizeof(DEVICEINFOENTRY), count = type == kKnown ? host.targets : 0;
    list->TotalDevices = count;
    list->ReturnListEntryCount = std::min(room, count);
    for (u32 i = 0; i < list->ReturnListEntryCount; ++i) {
        DEVICEINFOENTRY& entry = (&list->EntryList[0])[i];
        entry = {};
        fill_target(port_of(handle), i, entry.NodeWWN, entry.PortWWN, entry.PortID);
        entry.TargetID = static_cast<u16>(i);
    }
    // TotalDevices holds the full count even when the list is cut short, so a caller can tell how
    // much room it needs.
    return room < count ? SDM_BUFFER_TOO_SMALL : SDM_OK;
}

u32 SDSendScsiInquiryCmdFC(u32, DESTINATIONADDRESS*, void* data, u32 length, void*, u32) {
    ++library_calls;
    base::MutableBytes inquiry(static_cast<u8*>(data), length);
    // Vendor, product and revision are padded to 8, 16 and 4 characters, as standard inquiry data
    // has them from byte 8 on.
    base::store_text(inquiry, 8, "SIMSTOR SIMDISK         0100");
    return SDM_OK;
}
u32 SDSendScsiReportLunsCmdFC(u32, DESTINATIONADDRESS*, void* data, u32 length, void*, u32) {
    ++library_calls;
    base::MutableBytes list(static_cast<u8*>(data), length);
    // The length is in bytes, 8 for each LUN, without the head: 4 LUNs give 32, and the buffer
    // must hold 40.
    base::store_be32(list, 0, host.luns * 8);
    for (u32 i = 0; i < host.luns; ++i) base::store_be16(list, 8 + i * 8, static_cast<u16>(i));
    return SDM_OK;
}
u32 SDSendScsiReadCapacityCmdFC(u32, DESTINATIONADDRESS*, void* data, u32 length, void*, u32) {
    ++library_calls;
    base::MutableBytes capacity(static_cast<u8*>(data), length);
    // SCSI reports the last block, not the count: 0x10000000 blocks of 512 bytes are 128 GiB.
    base::store_be32(capacity, 0, 0x0FFFFFFF);
    base::store_be32(capacity, 4, 512);
    return SDM_OK;
}
u32 SDSendScsiPassThruFC(u32, DESTINATIONADDRESS*, const void* cdb, u32, void*, u32, void* in, u32 size,
                         void*, u32) {
    ++library_calls;
    constexpr u8 kInquiry = 0x12;
    auto command = static_cast<const u8*>(cdb);
    // Other commands succeed without touching the caller's data.
    if (command[0] != kInquiry) return SDM_OK;
    base::MutableBytes page(static_cast<u8*>(in), size);
    // One answer serves each page asked for: its code is copied from the command, and both lengths
    // are the 16 characters of the text.
    page[1] = command[2];
    page[3] = page[7] = 16;
    base::store_text(page, 8, "ABCDEFGHIJKLMNOP");
    return SDM_OK;
}
u32 cva_get_os_device_name_by_handle(u32, u16, u16 lun, char* text) {
    return ++library_calls, std::sprintf(text, "/dev/disk%u", lun) < 0;
}
u32 SDGetSFPData(u32, u16, void* data, u32 size) {
    return ++library_calls, std::memset(data, 0, size), SDM_OK;
}
u32 SDVportGetinfo(u32, u32, VPORT_INFO*) { return ++library_calls, SDM_NOT_FOUND; }
u32 SDVsanGetinfo(u32, u32, VSAN_INFO*) { return ++library_calls, SDM_NOT_FOUND; }

int check_handle(u32 handle, int* instance) {
    *instance = static_cast<int>(port_of(handle));
    return handle < kFirstHandle;
}
int cvapi_get_api_inst_by_handle(u32 handle, int* instance) { return check_handle(handle, instance); }
int cvapi_get_driver_specifics(int, u8* block, u32, u32* noanswer) {
    constexpr u8 kVersion[] = {8, 7, 16, 0};
    *noanswer = 0;
    std::memcpy(block, kVersion, sizeof kVersion);
    return 0;
}
// Leaves the reply's length at 32 and its address at 44 in the block, where sdm_ioctl picks them
// up. The offsets in the two functions must change together.
u32 cvapi_init_ext_ioctl_n(u16, const void*, u32, void* response, u32 response_length, void* block, u16) {
    base::MutableBytes view(static_cast<u8*>(block), 116);
    base::store_le32(view, 32, response_length);
    base::store_le64(view, 44, reinterpret_cast<u64>(response));
    return SDM_OK;
}
int sdm_ioctl(int, u32 code, void* block, int instance) {
    ++library_calls;
    base::Bytes view(static_cast<u8*>(block), 116);
    failover(code, {reinterpret_cast<u8*>(base::load_le64(view, 44)), base::load_le32(view, 32)},
             static_cast<u32>(instance));
    return 0;
}

u32 HBA_LoadLibrary() { return HBA_STATUS_OK; }
u32 HBA_FreeLibrary() { return HBA_STATUS_OK; }
