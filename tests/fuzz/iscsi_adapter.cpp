// An adapter that answers what the input says: layout table, boot code, product data, dump blocks, logs,
// bridging, iSNS targets and LUNs.
// The first byte chooses the model and the call. Each answer is a length of two bytes, a byte of oddities,
// and its data.
#include <sys/utsname.h>

#include "base/flash_layout.h"
#include "base/flash_regions.h"
#include "base/outside/simhost.h"
#include "iscsimgr/dumps/firmware_dump.h"
#include "iscsimgr/dumps/logs.h"
#include "iscsimgr/firmware/boot_images.h"
#include "iscsimgr/network/dcbx_settings.h"
#include "iscsimgr/network/dcbx_state.h"
#include "iscsimgr/network/isns.h"
#include "iscsimgr/records/vpd.h"
#include "iscsimgr/route/flash_layout.h"
#include "iscsimgr/targets/luns.h"
#include "tests/fuzz/fuzz.h"
#include "tests/support/iscsi_images.h"

using namespace iscsi;

namespace {
// Bits of the third byte of an answer. They can be combined: 3 sets both, and other bits have no
// effect.
enum Oddity : u8 { kTellsItsLength = 1, kOverwritesTheItemsHead = 2 };
// The low four bits of the first byte give these values, so 12 to 15 choose no call. The seed for
// kVpd has its value written out as \4, so a new call belongs at the end.
enum Call : u8 {
    kLayout,
    kBootChecksum,
    kBootInfo,
    kBootVersions,
    kVpd,
    kDump,
    kErrorLog,
    kArpTable,
    kDcbxState,
    kDcbxSettings,
    kIsnsBlocks,
    kLuns
};
// Serves as the flag bit for the model and as the divisor that leaves the call. A first byte of
// 0x13 has the bit set, and 0x13 % 16 is 3, so it asks for kBootVersions on the converged model.
// More than 16 calls would run into the flag.
constexpr u8 kConverged = 16;

// The part of the input not yet handed out. It is a view into the fuzzer's buffer, so it holds for
// one run, and answer() moves it forward.
base::Bytes g_answers;

// Takes the place of the ioctl call. It returns 1 with a result of 0 on both paths, so an
// exhausted input shows in header.Status.
int answer(int, unsigned long, void* argument, int* result) {
    *result = 0;
    EXT_IOCTL& header = *static_cast<EXT_IOCTL*>(argument);
    // A length and its oddities need three bytes. One or two left over are not consumed, so later
    // calls end here too.
    if (g_answers.size() < 3) {
        header.Status = EXT_STATUS_DEV_NOT_FOUND;
        return 1;
    }
    // The length may claim more than the input still has, and the data is then cut to what is
    // there. The bytes 16, 0, 0, 7, 7 give a length of 16 and two bytes of data.
    const u32 length = base::load_le16(g_answers, 0), oddities = g_answers[2];
    const base::Bytes data = g_answers.subspan(3, std::min<std::size_t>(length, g_answers.size() - 3));
    // Moves by the cut size, for a step by the claimed length could go beyond the end of the
    // input.
    g_answers = g_answers.subspan(3 + data.size());

    base::MutableBytes out(reinterpret_cast<u8*>(header.ResponseAdr), header.ResponseLen);
    // The record is recognised by its size alone. Its head keeps what the caller put there, unless
    // the oddity asks for it to be overwritten.
    if (out.size() == sizeof(DataPassthruRecord) && !(oddities & kOverwritesTheItemsHead))
        out = out.subspan(offsetof(DataPassthruRecord, data));
    // The smaller size decides, so a long answer stays within the caller's buffer, and after a
    // short one the rest of the buffer keeps its old bytes.
    std::copy_n(data.begin(), std::min(data.size(), out.size()), out.begin());
    // This is the claimed length, up to 65535, and not the number of bytes copied. The caller may
    // thus be told of more than its buffer holds.
    if (oddities & kTellsItsLength) header.ResponseLen = length;
    return 1;
}

// Writes the form that answer() takes apart: the length with its low byte first, then no oddities.
// Data of 512 bytes gets the head 0, 2, 0. Data beyond 65535 bytes would lose the upper part of
// its length.
std::vector<u8> input_for(u8 call, std::initializer_list<base::Bytes> answers) {
    std::vector<u8> input = {call};
    for (base::Bytes data : answers) {
        input.insert(input.end(), {static_cast<u8>(data.size()), static_cast<u8>(data.size() >> 8), 0});
        input.insert(input.end(), data.begin(), data.end());
    }
    return input;
}
}  // namespace

const SimHost* simhost() {
    static const SimHost host = [] {
        SimHost adapter = {};
        adapter.version = 1;
        adapter.identity = [](utsname* name, u32*) { return uname(name); };
        // Both clocks stand at 0 and waiting returns at once, so the time of day has no part in a
        // run.
        adapter.now_us = [](int) { return u64{0}; };
        adapter.real_us = [](u64) { return u64{0}; };
        adapter.waited = [](u64, u64) {};
        adapter.ioctl = answer;
        // /dev/null is not a directory, so no file can be opened or made under this path.
        adapter.path = [](const char*, char*, std::size_t) { return "/dev/null/no place for a lock"; };
        return adapter;
    }();
    return &host;
}

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    if (size == 0) return 0;
    g_answers = {data + 1, size - 1};
    // Clears the slot before use, so that nothing a former input left in it changes this run.
    Slot& port = *slot_at(0) = {};
    port.handle = 1;
    port.physicalPortNum = 0;
    port.hbaModel = data[0] & kConverged ? ISCSI_MODEL_9410 : ISCSI_MODEL_7620;

    u32 count = 0;
    switch (data[0] % kConverged) {
        case kLayout:
            // The sum is made in 64 bits. In 32 bits, 0xFFFFF000 + 0x2000 would wrap to 0x1000 and
            // pass the check.
            for (const FlashLayoutTableEntry& region : GetGen2FlashLayoutTable(port))
                require(u64{region.begin_address} + region.size <= 0x1000000, "a region lies in the flash");
            break;
        case kBootChecksum:
            checksum_boot_code(port);
            break;
        case kBootInfo:
            cvutil_GetBootcodeVersion(port, *std::make_unique<BootcodeInfo>());
            break;
        case kBootVersions:
            get_boot_versions(port, *std::make_unique<IscsiBootVersions>());
            break;
        case kVpd: {
            // Product data is taken straight from the input, without an answer's length and
            // oddities. Short data is filled up with zeros, long data is cut.
            RawVpd vpd{};
            std::copy_n(g_answers.begin(), std::min(g_answers.size(), vpd.size()), vpd.begin());
            list_vpd(vpd, *std::make_unique<_cvfu_vpd_info>());
            VerifyVpdChecksum(vpd);
            require(flash_package_version(vpd).size() == 8, "a package version has its form");
            break;
        }
        case kDump:
            read_dump_from_firmware(port, 0, "/dev/null");
            break;
        case kErrorLog:
            get_log(port, ISCSI_LOG_CONNECTION_ERRORS, count, std::vector<ConnErrorEntry>(100).data());
            break;
        case kArpTable:
            // The room depends on the model. The temporary vector lives until the call has
            // returned.
            get_log(port, ISCSI_LOG_ARP, count,
                    std::vector<ArpTableEntry>(port.converged() ? 512 : 128).data());
            break;
        case kDcbxState:
            get_dcbx_state(port, std::make_unique<DcbxControl>().get(), std::make_unique<DcbxData>().get());
            break;
        case kDcbxSettings:
            // Writes back just what was read, and only after a good read. Whatever the write asks
            // of the adapter is answered from the rest of the same input.
            if (DcbxConfig config; cvutil_GetDCBXFlashConfig(port, config) == ISCSI_OK)
                cvutil_SetDCBXFlashConfig(port, config);
            break;
        case kIsnsBlocks: {
            std::vector<IsnsDiscoveredTarget> records(2);
            port.iSNS_V2_Supported = 0;
            list_isns_targets(port, records, count);
            list_isns_portals(port, records, count);
            break;
        }
        case kLuns: {
            const SendScsi send = [&](const ScsiCommand& command) {
                return OSD_SDSendScsiPassThruiSCSI(port, command);
            };
            // The input's size sets the room for the answers, 0 to 39 and 0 to 4 bytes, so empty
            // buffers occur too. A size of 83 gives 3 and 3.
            std::vector<u8> list(size % 40), sense(size % 5);
            measure_lun(send, {}, *std::make_unique<LunCapacity>());
            report_luns(send, {{}, {}, list, sense});
        }
    }
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    using namespace std::literals;
    const FlashLayoutTableHeader header = {1, 32, 0, 0};
    // The last number of a region is its last address: 0x1000 + 0x800 - 1 is 0x17FF.
    const FlashLayoutTableEntry regions[] = {{kRegionIscsiParameters, 0, 0, 0, 0x800, 0x1000, 0x17FF},
                                             {kRegionIscsiBoot, 0, 0, 0, 0x400, 0x2000, 0x23FF}};
    const base::Bytes head = base::bytes_of_record(header), table = base::bytes_of_record(regions);
    const std::vector<u8> code = support::iscsi_boot_code(ISCSI_MODEL_7620, 512);
    const base::Bytes bios = std::span(code).first(512), efi = std::span(code).last(512);
    const std::vector<u8> dump = {'C', 'R', 'V', 'N'}, block(32, 1);
    const FlashLayoutTableEntry bridging[] = {{kRegionDcbx0, 0, 0, 0, 0x400, 0x1000, 0x13FF}, regions[1]};
    std::vector<u8> tlvs(96), lun(320, 0xFF);
    base::store_le32(tlvs, 32, MailboxPassthruBlock::kComplete);
    base::store_le32(tlvs, 48, 32);
    // The suffix sv keeps the zeros inside the text. After the call come a name of 4 bytes and a
    // block of 24 (\30): PN takes 3 + 3, VA 3 + 11 and RV 3 + 1. A changed field needs its own
    // length and that of the block changed.
    constexpr auto kProductData = "\4\x82\4\0Card\x90\30\0PN\003abcVA\13FFV02.14.07RV\1\0\x78"sv;
    return {input_for(kConverged | kLayout, {head, table}),
            input_for(kBootChecksum, {bios, bios, efi, efi}),
            input_for(kConverged | kBootInfo, {head, table, bios, bios}),
            input_for(kConverged | kBootVersions, {head, table, code}),
            {kProductData.begin(), kProductData.end()},
            input_for(kDump, {dump, block}),
            input_for(kErrorLog, {block}),
            input_for(kConverged | kArpTable, {block}),
            input_for(kConverged | kDcbxState, {tlvs, tlvs, tlvs, tlvs, tlvs}),
            input_for(kConverged | kDcbxSettings, {head, base::bytes_of_record(bridging), tlvs, block}),
            input_for(kIsnsBlocks, {block, block}),
            input_for(kLuns, {lun, lun, lun})};
}
