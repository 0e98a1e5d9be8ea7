#include "iscsimgr/port/chip.h"

#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
constexpr const char* kNotAvailable = "N/A";

// A converged chip is what its PCI id says, whatever board id it tells.
constexpr struct ConvergedChip {
    u32 model;
    u16 board_id;
    const char* chip_type;
} kConvergedChips[] = {
    {ISCSI_MODEL_9320, 0x25, "9310"},
    {ISCSI_MODEL_9410, 0x30, "9415"},
    {ISCSI_MODEL_9520, 0x42, "9515"},
};

// The board's name lies in its configuration region, of which the second generation has a shorter form.
struct BoardInfo {
    const char* name;
    u32 size, board_name;
    bool (*is_in)(u32 model);
    const char* wrong_generation;
};
constexpr BoardInfo kGen2BoardInfo = {"GEN2_TKM_BOARD_INFO", 4092, 392, is_converged,
                                      "cvutil_GetGen2BoardInfo: Wrong API for CV7xxx Series Adapters"},
                    kGen3BoardInfo = {"GEN3_TKM_BOARD_INFO", 8192, 6168, is_third_generation,
                                      "cvutil_GetGen3BoardInfo: Wrong API for R7V & CV7xxx Series Adapters"};

// The first row with the id counts.
constexpr struct BoardKind {
    u16 first_id, last_id;
    const char* type;  // null: the NVRAM tells it
    const BoardInfo* info = nullptr;
} kBoardKinds[] = {
    {0x01, 0x01, "VKA7630"},
    {0x02, 0x02, "VKA7610"},
    {0x03, 0x0C, nullptr},
    {0x13, 0x18, nullptr},
    {0x22, 0x22, "VKH9320", &kGen2BoardInfo},
    {0x23, 0x28, "VKE9320", &kGen2BoardInfo},
    {0x31, 0x31, "VKH9410", &kGen3BoardInfo},
    {0x30, 0x32, "VKE9410", &kGen3BoardInfo},
    {0x42, 0x42, "VKE9520", &kGen3BoardInfo},
};

// By characters 3 to 6 of the board type.
constexpr struct ModelDigits {
    std::string_view digits;
    u32 model, type;  // type 0: none
} kModelDigits[] = {
    {"7610", ISCSI_MODEL_7610, 0x7610}, {"7640", ISCSI_MODEL_7610, 0x7610},
    {"7620", ISCSI_MODEL_7620, 0x7620}, {"7650", ISCSI_MODEL_7620, 0x7650},
    {"7655", ISCSI_MODEL_7620, 0x7655}, {"7625", ISCSI_MODEL_7630, 0},
    {"7630", ISCSI_MODEL_7630, 0x7630}, {"7660", ISCSI_MODEL_7630, 0x7630},
    {"7665", ISCSI_MODEL_7630, 0x7630}, {"9320", ISCSI_MODEL_9320, 0x9320},
    {"9310", ISCSI_MODEL_9320, 0x9320}, {"9410", ISCSI_MODEL_9410, 0x9410},
    {"9415", ISCSI_MODEL_9410, 0x9410}, {"9520", ISCSI_MODEL_9520, 0x9520},
    {"9155", ISCSI_MODEL_9520, 0x9520},
};

const ConvergedChip* converged_chip(u16 device) {
    for (const ConvergedChip& row : kConvergedChips)
        if (traits_of(row.model).device == device) return &row;
    return nullptr;
}

const ModelDigits* digits_of(const HbaChipProperty& chip) {
    auto row = std::ranges::find(kModelDigits, std::string_view(chip.BoardType + 3, 4), &ModelDigits::digits);
    return row == std::end(kModelDigits) ? nullptr : row;
}

Status read_chip_record(Slot& port, DriverChipRecord& record, HbaChipProperty& chip) {
    TRACE(kDetails, "SDGetHbaDeviceChipPropertyiSCSI - Calling IOCTL EXT_CC_QUERY+  EXT_SC_QUERY_CHIP\n");
    Request request = both_ways(EXT_CC_QUERY, EXT_SC_QUERY_CHIP, record);
    request.least = offsetof(DriverChipRecord, reserved);
    if (Status status = ask(port, request, tdr::GetChipInfo, &record))
        return FAIL(status, kDetails,
                    "SDGetHbaDeviceChipPropertyiSCSI - Error code returned from last call = 0x%x\n", status);
    TRACE(kDetails,
          port.isTDRAPIMode
              ? "SDGetHbaDeviceChipPropertyiSCSI - Return from TDRGetChipInfo(), boardId=0x%x\n"
              : "SDGetHbaDeviceChipPropertyiSCSI - Return from IOCTL EXT_CC_QUERY+  EXT_SC_QUERY_CHIP\n",
          record.BoardID);

    port.VendorID = chip.VendorID = record.VendorID;
    port.DeviceID = chip.DeviceID = record.DeviceID;
    port.SubVendorID = chip.SubVendorID = record.SubVID;
    port.SubSystemID = chip.SubSystemID = record.SubSysID;
    const bool has_version = record.ChipRevision & DriverChipRecord::kHasVersion;
    port.chipVersion = has_version ? record.ChipRevision & 0xFF : 0;
    if (has_version) chip.ChipVersion = static_cast<u16>(port.chipVersion);
    TRACE(kDetails, "SDGetHbaDeviceChipPropertyiSCSI: ** %s ChipVersion=0x%x; OriginalField=0x%x\n",
          has_version ? "Valid" : "NON-Valid", port.chipVersion, record.ChipRevision);
    TRACE(
        kDetails,
        "SDGetHbaDeviceChipPropertyiSCSI-IOCTL(EXT_SC_QUERY_CHIP):VendorID=0x%x, DeviceID=0x%x, SubVID=0x%x, "
        "SubSysID=0x%x, BoardID=0x%x, ChipRevision=0x%x\n",
        record.VendorID, record.DeviceID, record.SubVID, record.SubSysID, record.BoardID,
        record.ChipRevision);
    return ISCSI_OK;
}

// The board id of the first generation in the low half, the chip version in the next four bits.
Status read_chip_word(const Slot& port, const DriverChipRecord& record, u32& word) {
    return by_route(
        port,
        [&] {
            const MailboxReply reply = mailbox(port, {INT_MB_GET_FW_STATE});
            word = reply.out[2];
            return status_of(
                reply,
                {.not_sent =
                     "Exit: SDGetHbaDeviceChipPropertyiSCSI, SetDataPassthru failed, statusRet = %#x\n",
                 .not_done =
                     "Enter: SDGetHbaDeviceChipPropertyiSCSI, GetDataPassthru failed, statusRet = %#x\n",
                 .unread = ISCSI_FAILED});
        },
        [&] {  // ids under which the NVRAM is asked for the board's type
            word = record.DeviceID == ISCSI_MODEL_7630   ? 0x15
                   : record.DeviceID == ISCSI_MODEL_7620 ? 8
                                                         : record.BoardID;
            return ISCSI_OK;
        });
}

std::string cvutil_GetHBABoardStr(const Slot& port) {
    TRACE(kDetails, "Enter: cvutil_GetHBABoardStr\n");
    char text[16];
    return cvutil_GetHBA_NVRAM(port, room_of(text), kNvramBoardText) ? kNotAvailable : base::field_text(text);
}

// False when it cannot be read. A board without one leaves `name` empty.
bool read_board_name(Slot& port, const BoardInfo& info, std::string& name) {
    TRACE(kDetails, "Calling cvutil_GetGen%dBoardInfo\n", &info == &kGen2BoardInfo ? 2 : 3);
    if (!info.is_in(port.hbaModel)) {
        TRACE(kChecks, "%s\n", info.wrong_generation);
        return true;
    }
    std::vector<u8> content(info.size);
    if (Status status = read_from_region(port, kRegionBoardConfig, 0, content)) {
        TRACE(kErrors, "Error Reading %s in Flash, status=0x%x\n", info.name, status);
        return false;
    }
    name = base::text_at(content, info.board_name, 8);
    if (name.starts_with('\xFF')) name.clear();  // an update would store what was erased in the boot code
    return true;
}

void name_board(Slot& port, HbaChipProperty& chip) {
    const u16 id = chip.BoardID;
    TRACE(kDetails, "SDGetHbaDeviceChipPropertyiSCSI-Switch on boardId=0x%x\n", id);
    const auto kind = std::ranges::find_if(
        kBoardKinds, [&](const BoardKind& row) { return id >= row.first_id && id <= row.last_id; });
    std::string type = kNotAvailable, name;
    bool is_read = false;
    if (kind == std::end(kBoardKinds)) {
        TRACE(kErrors, "Unknown boardId: %d \n", id);
    } else {
        type = kind->type ? kind->type : cvutil_GetHBABoardStr(port);
        is_read = type != kNotAvailable && (!kind->info || read_board_name(port, *kind->info, name));
    }
    if (type == "VKE9520" && name.starts_with("VKE9"))
        name.replace(0, 5, "VKE95");  // some carry their elders' name
    if (name.empty()) name = type;
    base::set_field(chip.BoardType, type);
    base::set_field(chip.BoardName, name);
    if (is_read) port.OEMModelStr = name.substr(0, 32);
}
}  // namespace

Status get_chip_property(Slot& port, HbaChipProperty& chip) {
    DriverChipRecord record{};
    if (Status status = read_chip_record(port, record, chip)) return status;

    const ConvergedChip* converged = converged_chip(record.DeviceID);
    if (converged) {
        port.hbaModel = converged->model;
        learn_place_on_board(port);
        chip.BoardID = converged->board_id;
    } else {
        u32 word = 0;
        if (Status status = read_chip_word(port, record, word)) {
            base::set_field(chip.BoardType, kNotAvailable);
            return status;
        }
        chip.BoardID = static_cast<u16>(word);
        port.chipVersion = chip.ChipVersion = word >> 16 & 0xF;
    }
    chip.byte146 = 0;
    name_board(port, chip);
    base::set_field(chip.ChipType, converged ? converged->chip_type : chip_type_or_none(port));
    return ISCSI_OK;
}

std::string board_name(Slot& port) {
    if (!port.OEMModelStr.empty()) return port.OEMModelStr;
    HbaChipProperty chip{};
    get_chip_property(port, chip);
    return base::field_text(chip.BoardName);
}

Status cvutil_GetHbaModel(Slot& port) {
    HbaChipProperty chip{};
    if (Status status = get_chip_property(port, chip))
        return FAIL(status, kErrors, "cvutil_GetHbaModel: Get Chip Property failed, rc = %x.\n", status);
    const ModelDigits* row = digits_of(chip);
    if (!row) return FAIL(ISCSI_INCOMPATIBLE, kErrors, "cvutil_GetHbaModel: unsupported version.\n");
    port.hbaModel = row->model;
    if (chip.DeviceID == traits_of(ISCSI_MODEL_9520).device && !feature2(ISCSI_FEATURE2_ADMIT_9520))
        return FAIL(ISCSI_INCOMPATIBLE, kDetails,
                    "****cvutil_GetHbaModel()-Feature set to Disable PCI ID=0x%x\n", chip.DeviceID);
    TRACE(kDetails, "Exit: cvutil_GetHbaModel: hbafamily:%.4s, model#:0x%x\n", row->digits.data(),
          row->model);
    return ISCSI_OK;
}

Status get_type(Slot& port, u32& type) {
    HbaChipProperty chip{};
    if (Status status = get_chip_property(port, chip))
        return FAIL(status, kErrors, "cvutil_GetHbaType: Get Chip Property failed, rc = %x.\n", status);
    const ModelDigits* row = digits_of(chip);
    if (!row || !row->type)
        return FAIL(ISCSI_INCOMPATIBLE, kErrors, "cvutil_GetHbaType: unsupported version.\n");
    type = row->type;
    return ISCSI_OK;
}

Status get_chip_type(const Slot& port, u8 (&text)[4]) {
    return status_of(read_nvram(port, kNvramChipType, text),
                     {"Exit: SDGetChipType, set passthru failed, statusRet = %#x\n",
                      "Exit: SDGetChipType, get passthru failed, failureCode = %#x\n"});
}

std::string chip_type_or_none(const Slot& port) {
    u8 text[4];
    return get_chip_type(port, text) == ISCSI_OK ? base::field_text(text) : kNotAvailable;
}

}  // namespace iscsi
