/*
 * Gathers a port's portal properties from the driver's record, the board's data, the firmware's
 * version details and the firmware's state. get_portal_property asks them in that order and starts
 * from defaults, so a source that fails leaves earlier values standing. query_portal also serves
 * the short questions for a MAC address or the running firmware. The remaining functions fill a
 * slot's names and serial numbers, and by those numbers find the other port of the same card.
 */
#include "iscsimgr/port/portal.h"

#include "base/text.h"
#include "iscsimgr/ground/host_queries.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/chip.h"
#include "iscsimgr/port/discovery.h"
#include "iscsimgr/port/entries.h"
#include "iscsimgr/port/product_data.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
// Of the firmware's state word, and of its word for link and addresses.
constexpr u32 kStateBits = 0x4F, kDhcpBits = 0x0E, kLinkModeBits = 0x7F00;
constexpr u16 kFlowAndDuplexBits = 0x7000, kTenGigabit = 0x0800;

// The first row has to stay that of the 9520, since name_converged_board takes its id by position.
// Several ids can share a name: 0x25 and 0x26 both give "VKE9320".
constexpr std::pair<u16, const char*> kConvergedBoards[] = {
    {0x42, "VKE9520"}, {0x25, "VKE9320"}, {0x26, "VKE9320"}, {0x22, "VKH9320"},
    {0x30, "VKE9410"}, {0x32, "VKE9410"}, {0x31, "VKH9410"},
};

Status query_portal(const Slot& port, DriverHBAPortalData& data) {
    Request request = both_ways(EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_PORTAL, data);
    // An answer that reaches to the end of `mac` is enough. The callers pass a zeroed record, so
    // whatever a shorter answer lacks reads as 0.
    request.least = offsetof(DriverHBAPortalData, mac) + sizeof data.mac;
    const Status status = ask(port, request, tdr::GetISCSIHBAPortal, &data);
    if (!port.isTDRAPIMode) return status;
    TRACE(kDetails, "After IFTDRGetISCSIHBAPortal: (DriverHBAPortalData Data)\n");
    TRACE(
        kDetails,
        "\nManufacturer=%.127s\nModel=%.127s\nDriverVersion=%.127s\nFWVersion=%.127s\nOptRomVersion=%.127s\n"
        "DiscoverTgtCount=%d\nMacAddr=%s\n",
        data.Manufacturer, data.Model, data.DriverVersion, data.FWVersion, data.OptRomVersion,
        data.DiscoverTgtCount, base::hex_pairs(data.mac, ":").c_str());
    return status;
}

// Defaults for when the firmware cannot be asked. show_state calls this a second time if its
// mailbox fails, which also puts the driver's version text back over the one from show_versions.
void cvutil_copyVersionInfo(HbaPortalProperty& portal, const DriverHBAPortalData& data) {
    base::set_field(portal.FWVersion, base::field_text(data.FWVersion));
    portal.fwState = 4;
    portal.dhcpState = 2;
}

// False for any other board; a serial number is taken all the same.
bool name_converged_board(const Slot& port, HbaPortalProperty& portal) {
    BoardRecord board;
    if (cvutil_GetR7Params1(port, board) != ISCSI_OK) return false;
    // The slot's long number goes first, and the board's, cut to 16 characters, is the substitute.
    // learn_long_serial_number must therefore have run before.
    base::set_field(portal.SerialNumber, port.SerialNumV2.empty()
                                             ? base::field_text(board.SerialNumber).substr(0, 16)
                                             : port.SerialNumV2);
    // For this device the id in the board's record does not count: it is replaced by that of the
    // first row, so the loop finds "VKE9520" at once.
    if (port.DeviceID == traits_of(ISCSI_MODEL_9520).device) board.BoardId = kConvergedBoards[0].first;
    for (const auto& [id, model] : kConvergedBoards) {
        if (id != board.BoardId) continue;
        // A converged port takes its MAC address from the board's record, any other port from the
        // driver's.
        copy_field(portal.MacAddr, board.MAC_ADDR);
        base::set_field(portal.Model, model);
        return true;
    }
    return false;
}

Status name_other_board(const Slot& port, const DriverHBAPortalData& data, HbaPortalProperty& portal) {
    // Address and model are set before the firmware is asked, so they are there even when the call
    // below fails.
    copy_field(portal.MacAddr, data.mac);
    base::set_field(portal.Model, chip_type_or_none(port));
    FirmwareSystemInfo info{};
    if (Status status = read_record(port, PASSTHRU_SYS_INFO, tdr::GetFWSysInfo, info))
        return FAIL(
            status, kErrors,
            "SDGetHbaDevicePortalPropertyiSCSI: getpassthru fw_sysinfo failed, copy defaults, rc = %#x\n",
            status);
    if (port.isTDRAPIMode)
        TRACE(kErrors,
              "IFTDRGetFWSysInfo: SN=%.16s; PCIDevID=%x PCIVendID=%x PCISubDevID=%x PCISubVenID=%x\n"
              "ProductID=%.128s\nVendorID=%.128s\n",
              info.serial, info.PCIDevID, info.PCIVendID, info.PCISubDevID, info.PCISubVenID, info.ProductID,
              info.VendorID);
    TRACE(kDetails, "SDGetHbaDevicePortalPropertyiSCSI:PassThru_SN=%.16s\n", info.serial);
    TRACE(kDetails, "SDGetHbaDevicePortalPropertyiSCSI:DriverPortalProperty_SN=%s\n", portal.SerialNumber);
    // Replaces a number that name_converged_board may have left. The cut is at 15 characters here,
    // not 16, as in learn_long_serial_number for the same boards.
    base::set_field(portal.SerialNumber, base::field_text(info.serial).substr(0, 15));
    return ISCSI_OK;
}

Status read_firmware_info(const Slot& port, INT_FW_INFO& info) {
    return by_route(
        port, [&] { return read_item(port, PASSTHRU_FW_DETAIL_INFO, room_of(info)); },
        [&] {
            // The library has a record of its own, from which the three versions are carried over.
            // That happens before the status is looked at; after a failure the caller does not use
            // them.
            INT_FW_DETAIL_INFO detail{};
            const Status status = tdr::GetFWDetailInfo(port, &detail);
            copy_field(info.firmware, detail.firmware);
            copy_field(info.iscsi_version, detail.iscsi_version);
            copy_field(info.boot_code, detail.boot_code);
            return status;
        });
}

void show_versions(Slot& port, const INT_FW_INFO& info, bool converged, HbaPortalProperty& portal) {
    // The text has to come to exactly four characters: 1 and 2 give "1.02". With a major number
    // above 9 or a minor one above 99 it would be longer, so the field is left empty.
    if (const auto& [major, minor] = info.iscsi_version; major <= 9 && minor <= 99) {
        base::store_text(room_of(portal.ISCSIVersion), 0, base::format("%1d.%02d", major, minor));
        TRACE(kDetails, "ISCSI Version=%.4s\n", portal.ISCSIVersion);
    }
    auto four = [](const u16(&n)[4]) { return base::format("%d.%d.%d.%d", n[0], n[1], n[2], n[3]); };
    if (!converged) {
        base::set_field(portal.OptRomVersion, four(info.boot_code));
        base::set_field(portal.FWVersion, four(info.firmware));
        return;
    }

    base::set_field(portal.OptRomVersion, get_package_version(port));
    // Copied now because the field is overwritten at the end. It still holds the driver's text
    // from cvutil_copyVersionInfo.
    const std::string driver_text = portal.FWVersion;
    std::string version = base::format("%d.%d.%d", info.firmware[0], info.firmware[1], info.firmware[2]);
    TRACE(kDetails, "Initial FW Version From Driver=%s\n", driver_text.c_str());
    TRACE(kDetails, "FW Version If Use Detail FW Info=%s\n", version.c_str());
    // Firmware details of 0.0.0 give way to the driver's text, cut at the first character that is
    // no digit, dot or hyphen: "5.01.03 beta" becomes "5.01.03". If there is no such character,
    // the search returns npos and the whole text stays.
    if (version == "0.0.0" && !driver_text.empty()) {
        version = driver_text.substr(0, driver_text.find_first_not_of("0123456789.-"));
        TRACE(kDetails, "Trimmed FW Version From Driver=%s\n", version.c_str());
    }
    base::set_field(portal.FWVersion, version);
}

// Adds to what the record has.
void decode_state(u32 state_word, u32 link_word, FWSTATEPROPS& state) {
    // The state is replaced, while DHCP and link bits are added to those already there: a
    // dhcpState of 2 and a link word of 0x0C give 0x0E. Speed and duplex mean nothing without a
    // link and become 0.
    state.fwState = state_word & kStateBits;
    state.dhcpState |= link_word & kDhcpBits;
    state.linkStatus |= link_word & ISCSI_LINK_UP;
    state.flwDupLSpeed = link_word & ISCSI_LINK_UP ? link_word & kLinkModeBits : 0;
    TRACE(kDetails,
          "SDGetHbaDevicePortalPropertyiSCSI: passthru-get_fw_state, linkStatus=0x%x, dhcpState=0x%x, "
          "fwState=0x%x , flwDupLSpeed=0x%x \n",
          state.linkStatus, state.dhcpState, state.fwState, state.flwDupLSpeed);
}

Status state_by_mailbox(const Slot& port, const char* not_sent, const char* not_done, FWSTATEPROPS& state) {
    const MailboxReply reply = mailbox(port, {INT_MB_GET_FW_STATE});
    // On failure `state` is left as the caller prepared it, which is how defaults survive. The two
    // texts let each caller log under its own name.
    if (Status status =
            status_of(reply, {.not_sent = not_sent, .not_done = not_done, .unread = ISCSI_FAILED}))
        return status;
    TRACE(
        kDetails,
        "SDGetHbaDevicePortalPropertyiSCSI: passthru-get_fw_state, outMb1=0x%x, outMb2=0x%x, outMb3=0x%x \n",
        reply.out[1], reply.out[2], reply.out[3]);
    // Word 1 is the state and word 3 has link and addresses; word 2 is just traced.
    decode_state(reply.out[1], reply.out[3], state);
    return ISCSI_OK;
}

// As the library has them: not decoded.
Status state_by_library(const Slot& port, FWSTATEPROPS& state) {
    TDR_FW_STATE_PROPS raw{};
    const Status status = tdr::GetFWState(port, &raw);
    TRACE(kDetails,
          "IFTDRGetFWState() dhcpState=0x%x, linkstatus=0x%x, State=0x%x, sizeof(TDR_FW_STATE_PROPS)=%zu, "
          "sizeof(FWSTATEPROPS)=%zu\n",
          raw.dhcpState, raw.linkstatus, raw.State, sizeof raw, sizeof state);
    // Filled by position, so the order must match the members of FWSTATEPROPS. This happens before
    // the status is returned: a failed call also replaces what the caller had put in.
    state = {static_cast<u16>(raw.State),
             static_cast<u16>(raw.dhcpState),
             static_cast<u16>(raw.linkstatus),
             static_cast<u16>(raw.speed),
             raw.word16,
             {}};
    return status;
}

Status show_state(const Slot& port, const DriverHBAPortalData& data, bool converged,
                  HbaPortalProperty& portal) {
    FWSTATEPROPS state{};
    // Starts from the portal's defaults, because decode_state adds to dhcpState and a failed
    // mailbox changes nothing.
    state.fwState = portal.fwState;
    state.dhcpState = portal.dhcpState;
    auto by_driver = [&] {
        const Status status = state_by_mailbox(
            port,
            "SDGetHbaDevicePortalPropertyiSCSI: setpassthru get_fw_state failed, copy defaults, rc = %#x\n",
            "SDGetHbaDevicePortalPropertyiSCSI: getpassthru get_fw_state failed, copy defaults, rc = %#x\n",
            state);
        if (status != ISCSI_OK) cvutil_copyVersionInfo(portal, data);
        // With a link, a converged port keeps its flow and duplex bits and has the speed bits
        // replaced: 0x7100 becomes 0x7000 | 0x0800 = 0x7800. After a failed mailbox linkStatus is
        // still 0, so this is passed over.
        if (converged && state.linkStatus)
            state.flwDupLSpeed = (state.flwDupLSpeed & kFlowAndDuplexBits) | kTenGigabit;
        return status;
    };
    // The replacement of the speed bits belongs to the driver's route; the library's values reach
    // the portal as they come.
    const Status status = by_route(port, by_driver, [&] { return state_by_library(port, state); });
    portal.fwState = state.fwState;
    portal.dhcpState = state.dhcpState;
    portal.linkStatus = state.linkStatus;
    portal.flwDupLSpeed = state.flwDupLSpeed;
    return status;
}

void trace_port(const char* step, const Slot& port) {
    TRACE(kDetails,
          "%s-cvutil_GetOtherPortDevice()-Port Information: DevInst=%d; Model=0x%x; DevID=0x%x; PortCnt=%d; "
          "PortNum=%d; FunctID=%d; SN=%s; SNv2=%s\n",
          step, port.device(), port.hbaModel.get(), port.DeviceID, port.PhysPortCount.get(),
          port.physicalPortNum, port.pciFunctionNum, port.SerialNum.c_str(), port.SerialNumV2.c_str());
}

bool same_card(const Slot& a, const Slot& b) {
    // If `a` has a long number, that alone decides, even when the short ones agree. Two empty
    // numbers are no match, or unrelated ports would be taken for one card.
    if (!a.SerialNumV2.empty()) return a.SerialNumV2 == b.SerialNumV2;
    return !a.SerialNum.empty() && a.SerialNum == b.SerialNum;
}
}  // namespace

Status get_portal_property(Slot& port, HbaPortalProperty& portal) {
    portal = {};
    DriverHBAPortalData data{};
    if (Status status = query_portal(port, data))
        return FAIL(status, kErrors,
                    "SDGetHbaDevicePortalPropertyiSCSI: query iscsi portal failed, rc = %#x\n", status);
    cvutil_copyVersionInfo(portal, data);
    base::set_field(portal.DriverVersion, base::field_text(data.DriverVersion));
    copy_field(portal.PortalAddress, data.address.bytes);
    portal.PortalWord = data.address.type;

    learn_long_serial_number(port);
    const bool converged = name_converged_board(port, portal);
    // When the firmware's system information cannot be read, the function ends early but reports
    // success. The caller then has the defaults, driver version, portal address, MAC address and
    // model; the fields set further down stay 0.
    if (!converged && name_other_board(port, data, portal) != ISCSI_OK) return ISCSI_OK;

    base::set_field(portal.Manufacturer, base::field_text(data.Manufacturer));
    portal.driverWord674 = data.word674;
    portal.driverWord676 = data.word676;
    portal.driverWord680 = data.word680;
    u32 entries = 0;
    // The status can be ignored because count_entries leaves 0 on failure.
    count_entries(port, entries);
    portal.DDBEntryCount = static_cast<u16>(entries);
    TRACE(kDetails, "SDGetHbaDevicePortalPropertyiSCSI:OUTPUT_SN=%s\n", portal.SerialNumber);

    INT_FW_INFO info{};
    // Logged but returned as ISCSI_OK: the driver's version text and the default state stand. A
    // failure of show_state, by contrast, does reach the caller.
    if (Status status = read_firmware_info(port, info))
        return FAIL(
            ISCSI_OK, kErrors,
            "SDGetHbaDevicePortalPropertyiSCSI: getpassthru fw_detail failed, copy defaults, rc = %#x\n",
            status);
    show_versions(port, info, converged, portal);
    return show_state(port, data, converged, portal);
}

std::array<u32, 4> running_firmware(const Slot& port) {
    DriverHBAPortalData data{};
    const Status status = query_portal(port, data);
    // There is no status to hand back: a failed query goes on as an empty text.
    return version_numbers(status ? "" : base::field_text(data.FWVersion));
}

Status get_firmware_state(const Slot& port, FWSTATEPROPS& state) {
    state = {};
    return by_route(
        port,
        [&] {
            return state_by_mailbox(
                port, "SDGetHbaFWStateProps: setpassthru get_fw_state failed, copy defaults, rc = %#x\n",
                "SDGetHbaFWStateProps: getpassthru get_fw_state failed, copy defaults, rc = %#x\n", state);
        },
        [&] {
            const Status status = state_by_library(port, state);
            // The library gives separate fields, which are joined into one link word so that
            // decode_state can treat them like the mailbox's: 0x02, 0x10 and 0x0800 make 0x0812.
            // get_portal_property, on the same route, shows them undecoded.
            const u32 link_word = state.dhcpState | state.linkStatus | state.flwDupLSpeed;
            TRACE(kDetails,
                  "SDGetHbaDevicePortalPropertyiSCSI: IOCTL-get_fw_state, outMb1=0x%x, outMb2=0x%x, "
                  "outMb3=0x%x \n",
                  state.fwState, 0, link_word);
            decode_state(state.fwState, link_word, state);
            return status;
        });
}

Status get_iscsi_mac(const Slot& port, u8* mac) {
    DriverHBAPortalData data{};
    if (Status status = query_portal(port, data))
        return FAIL(status, kErrors, "SDGetiSCSIMAC: query iscsi portal failed, rc = %#x\n", status);
    // The caller's buffer must have room for the whole of data.mac; its size is not checked.
    std::ranges::copy(data.mac, mac);
    return ISCSI_OK;
}

Status read_address(const Slot& port, base::Mac& address) {
    DriverHBAPortalData data{};
    const Status status = query_portal(port, data);
    // Set after a failure too, so callers have to look at the status as well as at the address, as
    // check_owner does.
    address = known_address(data);
    return status;
}

void learn_names(Slot& port) {
    HbaPortalProperty portal;
    // The status is not used. get_portal_property clears the record first, so after a failure the
    // slot gets the texts filled so far, which may be empty.
    get_portal_property(port, portal);
    port.SerialNum = base::field_text(portal.SerialNumber).substr(0, 16);
    port.model = base::field_text(portal.Model).substr(0, 32);
}

void learn_long_serial_number(Slot& port) {
    // For a port that is not converged the number is derived from SerialNum at each call, so it
    // has to be called again once learn_names has changed that. A converged port reads its flash
    // once and keeps the result; an empty one is tried again next time.
    if (!port.converged())
        port.SerialNumV2 = port.SerialNum.substr(0, 15);
    else if (port.SerialNumV2.empty())
        port.SerialNumV2 = get_flash_serial_number(port);
}

Slot* cvutil_GetOtherPortDevice(const Slot& port) {
    // same_card can compare just what is filled in, so the open ports of this model learn their
    // numbers first. The asking port, if open, is among them and is brought up to date through its
    // slot.
    for (Slot& asked : globalDevice()) {
        if (!asked.is_open || asked.hbaModel != port.hbaModel) continue;
        if (asked.SerialNum.empty()) learn_names(asked);
        learn_long_serial_number(asked);
    }
    trace_port("Enter", port);
    for (Slot& other : globalDevice()) {
        // The first open slot that matches is taken. The pointer leads into the shared table of
        // slots, so the caller does not own it.
        if (&other == &port || !other.is_open || !same_card(port, other)) continue;
        trace_port("Exit ", other);
        return &other;
    }
    TRACE(kDetails, "Exit-cvutil_GetOtherPortDevice() - No alternate HBA port defince found\n");
    return nullptr;
}

}  // namespace iscsi
