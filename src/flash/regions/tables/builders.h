// The firmware preload table, the serdes table and the FC board configuration, from data files and for them.
//
// All answer 0, a status of Overlay, kFileSignatureInvalid, kChecksumIncorrect for a file without its
// checksum lines, or kPreloadFileMismatch for a version that the chip revision cannot run. After a refusal
// the image is of no use.
#pragma once
#include "port/regions/board.h"

// The preload table, which gets a new sum, or a serdes table in its own region, which has the file's.
int updateFwAreaBuffer(const Board& board, const DataFile& file, base::MutableBytes image, u32 region);

// Whether a file fits the board. That of a preload table must carry its right sum, or kChecksumMismatch.
int ValidateFirmwareDataFile(const Board& board, u32 region, const DataFile& file,
                             base::MutableBytes scratch);

// Whether a template is one for this region and chip. Its texts go into the image.
int ValidateFwAreaBufferForSaveToFileOperation(const Board& board, const DataFile& layout,
                                               base::MutableBytes image, u32 region);

// Takes the board's own bytes of a preload table from the current one.
void PreserveFirmwarePreloadData(const PreloadForm& form, base::MutableBytes image, base::Bytes current);
// The same on Orvell and Tamber boards, whose loads leave that to their caller; nothing on others.
void PreserveOrvellFirmwarePreloadData(const Board& board, base::MutableBytes image, base::Bytes current);

constexpr u32 kTamberBoardSignature = 0x27464243;

// The FC board configuration, from a user's serdes file and from a production line's file.
int updateOrvellSerdesTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateOrvellFCBoardCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image);

// Its two parts, as a file describes them.
class BoardConfigParts {
  public:
    BoardConfigParts(const SerdesForm& form, const Overlay& file) : form_(form), file_(file) {}

    bool is_serdes_signature(const TemplateLine& number) const;  // by its key and place
    int examine(const TemplateLine& number) const;               // for Overlay::check()
    bool has_signature() const;                                  // in such a line, or in other fields there
    int store_sums(base::MutableBytes image) const;              // at the file's places

  private:
    const SerdesForm& form_;
    const Overlay& file_;
};

// The sums of both parts, over what their readers sum. kChecksumIncorrect when a place lies outside its part.
[[nodiscard]] int ComputeFCBoardConfigAreaChecksum(const SerdesForm& form, base::MutableBytes image,
                                                   u64 boardChecksumOffset, u64 serdesChecksumOffset);
