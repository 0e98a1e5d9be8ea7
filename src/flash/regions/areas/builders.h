// The small areas that a production line fills from data files. All answer 0, a status of Overlay, or
// kFileSignatureInvalid. After a refusal the image is of no use.
#pragma once
#include "port/regions/board.h"

// An image holds as much. The sums of the XTB configuration and the feature area cover it whatever a file
// describes, the others what the file describes.
constexpr u32 kJumpTableSize = 256, kXtbImageSize = 0x20000, kFeatureAreaSize = 256, kUserInfoSize = 3072;
constexpr u32 kXtbSignature = 0x5F4C545F;

// Without a checksum line, or with one where the sum does no good: kChecksumIncorrect.
int updateFlashJumpTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateFlashLayoutTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateXTBBoardConfigBuffer(const Board& board, const DataFile& file, base::MutableBytes image);

// The same, a file that is too long, and records that do not have their size: kFileDataInvalid.
int updateFeatureCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateUserInfoBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateUserInfoBufferForR7V(const Board& board, const DataFile& file, base::MutableBytes image);
int updateActiveCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
