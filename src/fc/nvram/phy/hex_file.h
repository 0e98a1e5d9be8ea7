// The PHY's firmware file, lines of Intel HEX, and the records of 64 bytes in which it is sent.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "base/bytes.h"

// A command byte, the number of the block (high byte first), its 64 bytes, and the sum of number and bytes.
using EdcImageRecord = std::array<u8, 68>;

// The records of a whole file. 0, kEdcChecksumInvalid, or kEdcRecordInvalid: a line that is none, that holds
// something else than firmware or that would land in the wrong place, or a file that lacks its last line.
int read_edc_records(std::string_view text, std::vector<EdcImageRecord>& records);

// A quick look at the first line: firmware for other PHYs begins at address 0. 0, kFileOpenFailed or
// kEdcFileUnsupported.
int checkVitessEdcHexFile(const std::string& path);

int ValidateSFPBuffer(base::Bytes image);  // records in a row: 0, kEdcSizeInvalid, kEdcChecksumInvalid

// Converts a file as far as it can be read, and shows each record.
std::vector<EdcImageRecord> convert_hex_file(std::string_view text);
