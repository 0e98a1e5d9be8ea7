/*
 * Sends SCSI commands to one LUN through the FC device-management library and returns the outcome
 * as an Answer. Each command ends in send, which builds the address, lends a sense buffer and
 * unpacks it after a check condition; send_cdb feeds it a command block built here, send_with a
 * function of the library's own shape. READ CAPACITY(16) is written at the end in that same shape,
 * outside the namespace, so that send_with can run it like the others.
 */
#include "core/model/scsi.h"

#include "base/bytes.h"
#include "core/runtime/log.h"

namespace scsi {
namespace {

// Runs a command with the LUN's address and room for sense data, in fixed format.
template <typename Command>
Answer send(const Lun& lun, Command command) {
    DESTINATIONADDRESS address = address_of(lun.target, lun.number);
    std::array<u8, 80> sense{};
    Answer answer{command(address, sense.data(), static_cast<u32>(sense.size()))};
    // Sense bytes count only after a check condition; otherwise the three fields stay 0. Fixed
    // format has the key in byte 2, the code in 12 and the qualifier in 13: 5, 0x24, 0 makes
    // unsupported_page() true.
    if (answer.check()) {
        answer.key = sense[2];
        answer.code = sense[12];
        answer.qualifier = sense[13];
    }
    return answer;
}

template <std::size_t N>
Answer send_cdb(const Lun& lun, const std::array<u8, N>& cdb, base::MutableBytes in,
                base::MutableBytes out = {}) {
    return send(lun, [&](DESTINATIONADDRESS& address, void* sense, u32 length) {
        return SDSendScsiPassThruFC(lun.handle, &address, cdb.data(), N, out.data(),
                                    static_cast<u32>(out.size()), in.data(), static_cast<u32>(in.size()),
                                    sense, length);
    });
}

// Commands that the library builds itself.
using LibraryCommand = u32 (*)(u32, DESTINATIONADDRESS*, void*, u32, void*, u32);
Answer send_with(LibraryCommand command, const Lun& lun, base::MutableBytes in) {
    // Cleared first, so bytes that the library does not write read as zero and not as leftovers of
    // the caller.
    std::fill(in.begin(), in.end(), u8{0});
    return send(lun, [&](DESTINATIONADDRESS& address, void* sense, u32 length) {
        return command(lun.handle, &address, in.data(), static_cast<u32>(in.size()), sense, length);
    });
}

std::array<u8, 10> buffer_cdb(u8 operation, base::Bytes data) {
    constexpr u8 kPlainData = 2;
    // Only the lowest byte of the three-byte length is filled, so `data` may hold at most 255
    // bytes: 255 goes out as 0xFF, while 256 would be cut to 0.
    return {operation, kPlainData, 0, 0, 0, 0, 0, 0, static_cast<u8>(data.size()), 0};
}

}  // namespace

DESTINATIONADDRESS address_of(const base::Wwn& target, u16 lun) {
    constexpr u16 kByPortName = 2;
    DESTINATIONADDRESS address{};
    address.AddressType = kByPortName;
    target.store(address.AddressUsing.PortWWN);
    address.LunNumber = lun;
    return address;
}

void store_inquiry(const InquiryData& data, u8 (&header)[8], char (&vendor)[8], char (&product)[16],
                   char (&revision)[4]) {
    // The offsets follow the standard INQUIRY layout; 8 + 8 + 16 + 4 bytes use up the 36. No
    // terminating null is written, so the text fields must be read by their length.
    std::memcpy(header, &data[0], sizeof header);
    std::memcpy(vendor, &data[8], sizeof vendor);
    std::memcpy(product, &data[16], sizeof product);
    std::memcpy(revision, &data[32], sizeof revision);
}

// Six zero bytes are the whole command, since operation code 0 is TEST UNIT READY. No data move
// either way.
Answer test_unit_ready(const Lun& lun) { return send_cdb(lun, std::array<u8, 6>{}, {}); }

Answer inquiry_page(const Lun& lun, u8 page, PageData& data) {
    data = {};
    return send_cdb(lun, std::array<u8, 6>{0x12, 0x01, page, 0, sizeof(PageData), 0}, data);
}

Answer inquiry(const Lun& lun, InquiryData& data) { return send_with(SDSendScsiInquiryCmdFC, lun, data); }
Answer report_luns(const Lun& lun, base::MutableBytes list) {
    return send_with(SDSendScsiReportLunsCmdFC, lun, list);
}
Answer read_capacity(const Lun& lun, std::array<u8, 16>& data) {
    return send_with(SDSendScsiReadCapacityCmdFC, lun, data);
}
Answer read_capacity_large(const Lun& lun, std::array<u8, 32>& data) {
    return send_with(SDSendScsiReadCapacityLargeCmdFC, lun, data);
}

Answer ping(const Lun& lun) {
    std::array<u8, 74> data{};
    return send_cdb(lun, std::array<u8, 10>{0x12, 0, 0, 0, data.size()}, data);
}

Answer write_buffer(const Lun& lun, base::MutableBytes data) {
    return send_cdb(lun, buffer_cdb(0x3B, data), {}, data);
}

Answer read_buffer(const Lun& lun, base::MutableBytes data) {
    std::ranges::fill(data, u8{0});
    return send_cdb(lun, buffer_cdb(0x3C, data), data);
}

}  // namespace scsi

u32 SDSendScsiReadCapacityLargeCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length,
                                     void* sense, u32 sense_length) {
    VTCXLogMessage(kDebug, "SDSendScsiReadCapacityLargeCmdFC: Enter...");
    std::array<u8, 16> cdb = {0x9E, 0x10};  // SERVICE ACTION IN(16), READ CAPACITY(16)
    // Bytes 10 to 13 tell the LUN how much room the answer has, high byte first: 32 becomes 00 00
    // 00 20.
    base::store_be32(cdb, 10, length);
    u32 status = SDSendScsiPassThruFC(handle, target, cdb.data(), cdb.size(), nullptr, 0, data, length, sense,
                                      sense_length);
    VTCXLogMessage(kDebug, "SDSendScsiReadCapacityLargeCmdFC: return %d", status);
    return status;
}

const char* GetSCSIPeripheralType(u8 inquiry_byte_0) {
    constexpr const char* kTypes[] = {
        "Direct Access",
        "Sequential Access",
        "Printer",
        "Processor",
        "Write-Once",
        "CDROM",
        "Scanner",
        "Optical Memory",
        "Medium Changer",
        "Communications",
        nullptr,
        nullptr,
        "Array Controller",
        "Enclosure",
        "S. Direct Access",
        "Optical Card",
        nullptr,
        "Object Based",
    };
    // The range test must come before the array access. The whole byte is the index, so a
    // qualifier in the top bits also ends as unknown: 0x0D gives Enclosure, 0x0A has no text, and
    // 0x7F lies beyond the 18 entries.
    bool known = inquiry_byte_0 < std::size(kTypes) && kTypes[inquiry_byte_0];
    return known ? kTypes[inquiry_byte_0] : "**Unknown**";
}
