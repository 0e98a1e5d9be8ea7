// SCSI commands to the LUNs behind a port. The FC device-management library carries them.
#pragma once
#include <array>

#include "base/names.h"
#include "base/outside/sdm.h"
#include "hbacli/scsi.h"

namespace scsi {

struct Lun {
    u32 handle;  // of the port
    base::Wwn target;
    u16 number;
};

// As the library's calls about a target want it.
DESTINATIONADDRESS address_of(const base::Wwn& target, u16 lun = 0);

// Status word of the library; after a check condition the sense data say more.
struct Answer {
    u32 status = SDM_OK;
    u8 key = 0, code = 0, qualifier = 0;

    bool good() const { return status == SDM_OK; }
    bool check() const { return status == SDM_CHECK_CONDITION; }
    bool attention() const { return check() && key == 6; }
    bool illegal_request() const { return check() && key == 5; }
    bool unsupported_page() const { return illegal_request() && code == 0x24 && qualifier == 0; }
};

using InquiryData = std::array<u8, 36>;
using PageData = std::array<u8, 64>;

// The parts of a standard INQUIRY answer, as targets and LUNs keep them.
void store_inquiry(const InquiryData& data, u8 (&header)[8], char (&vendor)[8], char (&product)[16],
                   char (&revision)[4]);

Answer test_unit_ready(const Lun& lun);
Answer inquiry(const Lun& lun, InquiryData& data);
Answer inquiry_page(const Lun& lun, u8 page, PageData& data);
Answer report_luns(const Lun& lun, base::MutableBytes list);
Answer read_capacity(const Lun& lun, std::array<u8, 16>& data);
Answer read_capacity_large(const Lun& lun, std::array<u8, 32>& data);

// For tests of the way to a target: an INQUIRY whose answer nobody reads, and up to 255 bytes into and out of
// its buffer.
Answer ping(const Lun& lun);
Answer write_buffer(const Lun& lun, base::MutableBytes data);
Answer read_buffer(const Lun& lun, base::MutableBytes data);

}  // namespace scsi
