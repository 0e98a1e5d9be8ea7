#include "flash/regions/areas/iscsi.h"

#include "base/checksum.h"
#include "base/host.h"
#include "base/soundness.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "port/templates/builders.h"
#include "port/templates/overlay.h"

namespace {

constexpr char IqnPrefix[] = "iqn.2009-05.example.corvane";
constexpr u32 kPorts = 2, kFirstAddress = 4;  // its entry in the board's MAC table

// The factory defaults: a head, then two control blocks for each port.
constexpr u32 kDefaultsSize = 6176, kDefaultsSignature = 0x5555AAAA;
constexpr u32 kDefaultsChecksum = 4, kDefaultsIds = 24, kDefaultsVersion = 28, kFirstBlock = 32;
constexpr u32 kBlockSize = 768, kBlocksOfPort = 2 * kBlockSize, kNameInBlock = 256, kNameSize = 224;
constexpr u32 kSecondPortsArea = 32768;  // in the region of the control blocks

constexpr u32 kParametersOfPort = 1024, kAddressInParameters = 464;
constexpr u32 kParametersSize = kPorts * kParametersOfPort;

bool IsIscsiFactoryDefaultsValid(base::Bytes defaults, base::Bytes board, u32 board_ids) {
    const auto is = [](const char* fault, u32 value, u32 wanted) {
        if (value != wanted) VTCXLogMessage(kDebug, "%s 0x%x", fault, value);
        return value == wanted;
    };
    const auto same_id = [&](const char* fault, u32 at) {
        return is(fault, base::load_le16(defaults, kDefaultsIds + at),
                  base::load_le16(board, board_ids + at));
    };
    return is("[ERROR] Invalid Signature", base::load_le32(defaults, 0), kDefaultsSignature) &&
           same_id("[ERROR] Invalid SSVID", 0) && same_id("[ERROR] Invalid SSDID", sizeof(u16));
}

void DeriveIqnInfoFromBrdConfig(base::MutableBytes defaults, base::Bytes board,
                                const BoardConfigLayout& layout) {
    for (u32 entry = 0; entry < 8; ++entry)
        VTCXLogMessage(kDebug, "MAC-%u : %s", entry,
                       base::hex_pairs(layout.address(board, entry).bytes, ":").c_str());
    VTCXLogMessage(kDebug, "Factory defaults version %d.%d.%d", defaults[kDefaultsVersion + 2],
                   defaults[kDefaultsVersion + 1], defaults[kDefaultsVersion]);
    for (u32 block = 0; block < 2 * kPorts; ++block) {
        const u32 entry = kFirstAddress + block / 2;
        const bool second = block % 2 != 0;
        std::string name = base::format("%s:kxp9310.%s.%u%s", IqnPrefix,
                                        base::hex_pairs(layout.address(board, entry).bytes, "").c_str(),
                                        entry, second ? "s" : "");
        VTCXLogMessage(kDebug, "iSCSI name of port %u%s: %s", block / 2 + 1, second ? " (sec)" : "",
                       name.c_str());
        name.resize(kNameSize);
        base::store_text(defaults, kFirstBlock + block * kBlockSize + kNameInBlock, name);
    }
}

void PopulateIFCBfromIscsiFactoryDefaults(base::MutableBytes blocks, base::Bytes defaults) {
    for (u32 port = 0; port < kPorts; ++port)
        base::store_bytes(blocks, port * kSecondPortsArea,
                          defaults.subspan(kFirstBlock + port * kBlocksOfPort, kBlocksOfPort));
}

constexpr char kDefaultsName[] = "iSCSI Facotry Defaults";  // scripts may look for it as it is

constexpr RegionLoad kDefaults = {
    .serves = of_family<kFactoryR7V>,
    .region = kRegionIscsiFactoryDefaults,
    .image_size = kDefaultsSize,
    .blank = 0xFF,
    .progress = "Updating iSCSI Factory Defaults of HBA instance %d - %s...",
    .name = kDefaultsName,
    .write_failed = kIscsiDefaultsFailed,
    .success = kRebootPlease,
};
constexpr RegionLoad kControlBlocks = {
    .serves = of_family<kFactoryOrvell>,
    .checks_board_list = false,
    .region = kRegionIscsiInitBlock,
    .image_size = kSecondPortsArea + kBlocksOfPort,
    .blank = 0xFF,
    .progress = "Updating iSCSI Firmware Control Block of HBA instance %d - %s...",
    .name = kDefaultsName,
    .write_failed = kIscsiControlBlockFailed,
    .success = kRebootPlease,
};
constexpr RegionLoad kParameters = {
    .serves = of_family<kFactoryR7V>,
    .region = kRegionIscsiParameters,
    .image_size = kParametersSize,
    .blank = 0,
    .progress = "Updating iSCSI Parameters of HBA instance %d - %s...",
    .name = "iSCSI Parameters",
    .write_failed = kIscsiParametersFailed,
    .success = kRebootPlease,
};
constexpr RegionLoad kDriverUse = {
    .serves = of_family<kFactoryR7V>,
    .checks_board_list = false,
    .region = kRegionIscsiDriverUse,
    .blank = 0xFF,
};

constexpr RegionLoad for_orvell(RegionLoad row) {
    row.serves = of_family<kFactoryOrvell, kFactoryBreska>;
    row.checks_board_list = false;
    return row;
}

using Builder = int (*)(const BoardConfigForm&, base::Bytes board, const DataFile&, base::MutableBytes);

Obstacle prepare(const RegionLoad& row, Builder build, const SDMDevice& port, const DataFile& file,
                 RegionImage& image) {
    if (auto obstacle = refuse_port(row, port)) return obstacle;
    if (auto obstacle = refuse_file(file)) return obstacle;
    const BoardConfigForm& form = board_config_form(port);
    std::vector<u8> board;
    if (auto obstacle = read_region(port, kRegionBoardConfig, form.layout.size, board)) return obstacle;
    if (!base::is_sound(kRegionBoardConfig, board))
        return Told{kChecksumIncorrect, damaged_board_config(port).text};
    if (auto obstacle = begin_image(row, port, image)) return obstacle;
    const int status = build(form, board, file, image.fresh);
    return status == kSuccess ? Obstacle() : told_about_file(status, port, file.path());
}

Told load_parameters(const RegionLoad& row, const SDMDevice& port, const DataFile& file) {
    RegionImage image;
    if (auto obstacle = prepare(row, build_iscsi_parameters, port, file, image)) return *obstacle;
    return write_region(row, port, image);
}

// Both regions are read before the first is written.
Told load_defaults(const RegionLoad& row, const RegionLoad& blocks_row, const SDMDevice& port,
                   const DataFile& file) {
    RegionImage defaults, blocks;
    if (auto obstacle = prepare(row, build_iscsi_defaults, port, file, defaults)) return *obstacle;
    if (auto obstacle = begin_image(blocks_row, port, blocks)) return *obstacle;
    PopulateIFCBfromIscsiFactoryDefaults(blocks.fresh, defaults.fresh);
    if (const Told first = write_region(row, port, defaults); first.status() != kSuccess) return first;
    if (blocks_row.progress) announce(port, kRebootPlease);
    return write_region(blocks_row, port, blocks);
}

}  // namespace

int build_iscsi_defaults(const BoardConfigForm& form, base::Bytes board, const DataFile& file,
                         base::MutableBytes image) {
    if (int status = updateBufferFromHex32File(file, image, kDefaultsSize)) return status;
    if (!IsIscsiFactoryDefaultsValid(image, board, form.ids)) return kFileCorrupted;
    DeriveIqnInfoFromBrdConfig(image, board, form.layout);
    store_sum32(image, kDefaultsChecksum, 0, kDefaultsSize);
    return kSuccess;
}

int build_iscsi_parameters(const BoardConfigForm& form, base::Bytes board, const DataFile& file,
                           base::MutableBytes image) {
    if (int status = file.status()) return status;
    if (int status = updateIscsiNvramBuffer(file.lines(kNvramDialect), image)) return status;
    for (u32 port = 0; port < kPorts; ++port) {
        const base::Mac address = form.layout.address(board, kFirstAddress + port);
        VTCXLogMessage(kDebug, "iSCSI address of port %u: %s", port + 1,
                       base::hex_pairs(address.bytes, ":").c_str());
        base::store_bytes(image, port * kParametersOfPort + kAddressInParameters, address.bytes);
    }
    store_sum16(image, kParametersSize - sizeof(u16), 0, kParametersSize);
    return kSuccess;
}

Told UpdateAdapterIscsiFactoryDefaultsFromDatFile(const SDMDevice& port, const DataFile& file) {
    RegionLoad blocks = kControlBlocks;  // R7V tells the two writes as one
    blocks.progress = nullptr;
    blocks.write_failed = kIscsiDefaultsFailed;
    return load_defaults(kDefaults, blocks, port, file);
}

Told UpdateOrvellAdapterIscsiFactoryDefaultsFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_defaults(for_orvell(kDefaults), kControlBlocks, port, file);
}

Told UpdateAdapterIscsiParametersFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_parameters(kParameters, port, file);
}

Told UpdateOrvellAdapterIscsiParametersFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_parameters(for_orvell(kParameters), port, file);
}

Told PopulateIscsiFwCtrBlkFromIscsiFactoryDefaults(const SDMDevice& port) {
    if (auto obstacle = refuse_port(kControlBlocks, port)) return *obstacle;
    const Told unreadable{kFlashRegionReadFailed, about(port, kRegionUnreadable)};
    std::vector<u8> defaults;
    RegionImage blocks;
    if (read_region(port, kDefaults.region, kDefaultsSize, defaults)) return unreadable;
    if (base::load_le32(defaults, 0) != kDefaultsSignature)
        return {kIscsiDefaultsSignature,
                about(port, "Invalid iSCSI factory default signature of HBA %d (%s)!")};
    if (base::sum32(base::Bytes(defaults).first(kDefaultsSize)) != 0)
        return {kIscsiDefaultsChecksum,
                about(port, "Incorrect iSCSI factory default checksums of HBA %d (%s)!")};
    if (begin_image(kControlBlocks, port, blocks)) return unreadable;
    PopulateIFCBfromIscsiFactoryDefaults(blocks.fresh, defaults);
    return write_region(kControlBlocks, port, blocks);
}

Told EraseiSCSIDriverUseRegion(const SDMDevice& port) {
    using namespace std::chrono_literals;
    VTCXLogMessage(kDebug, "EraseiSCSIDriverUseRegion: chip revision=%d", GetAdapterChipRevision(&port));
    if (auto obstacle = refuse_port(kDriverUse, port)) return *obstacle;
    RegionImage erased;
    if (auto obstacle = begin_image(kDriverUse, port, erased)) return {obstacle->outcome};
    const Told written = write_region(kDriverUse, port, erased);
    base::host::wait(5s);
    return {written.outcome};
}
