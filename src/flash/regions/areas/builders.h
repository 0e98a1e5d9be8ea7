// The small areas that a production line fills from data files. All answer 0, a status of Overlay, or
// kFileSignatureInvalid. After a refusal the image is of no use.
#pragma once
#include "flash/regions/board.h"

constexpr u32 kXtbImageSize = 0x20000, kXtbSignature = 0x5F4C545F;
constexpr u32 kFeatureAreaSize = 256;

// Without a checksum line: kChecksumIncorrect.
int updateFlashJumpTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateFlashLayoutTableBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateXTBBoardConfigBuffer(const Board& board, const DataFile& file, base::MutableBytes image);

// Without a checksum line, too long or cut: kFileDataInvalid.
int updateFeatureCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateUserInfoBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
int updateUserInfoBufferForR7V(const Board& board, const DataFile& file, base::MutableBytes image);
int updateActiveCfgBuffer(const Board& board, const DataFile& file, base::MutableBytes image);
