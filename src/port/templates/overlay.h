// A data file in one of the hexadecimal dialects, laid over the image of a flash region. Every builder looks
// at the fields with check(), stores them with fill(), and then sets its sums.
#pragma once
#include <functional>

#include "base/cli_status.h"
#include "core/board/device.h"
#include "port/templates/data_file.h"

// The subsystem ids that the port's NVRAM holds.
struct BoardIds {
    u16 vendor = 0, device = 0;
};
BoardIds board_ids(const SDMDevice& port);

// Which values an id line may have besides the board's own, and whether the image then gets the board's.
struct IdRule {
    enum Fits : u8 { kAny, kOwn, kZero, kZeroOrOnes } fits = kAny;
    bool replaced = false;
};
struct IdRules {
    IdRule vendor = {}, device = {};
};

class Overlay {
  public:
    Overlay(const DataFile& file, const Dialect& dialect, IdRules rules = {}, BoardIds own = {});

    // The file's status, or that of the first number that is wrong: kFileDataInvalid, kSubsystemIdMismatch,
    // or what `examine` answers.
    int check(const std::function<int(const TemplateLine& number)>& examine = {}) const;

    // What the file does not describe stays. kFileSizeIncorrect, and nothing is stored, when it describes
    // more than the image holds, or less than `least` bytes.
    int fill(base::MutableBytes image, u64 least = 0) const;
    void fill_texts(base::MutableBytes image) const;  // these alone, as far as they fit

    const Template& fields() const { return fields_; }
    u64 size() const { return fields_.image_size(); }
    std::optional<u32> word_at(u64 offset) const;  // as fill() would store it
    // Where the checksum fields begin. One within a byte, or without room for `width` bytes, is none.
    std::vector<u64> checksums(u64 width = sizeof(u32)) const;

  private:
    bool fits_board(const TemplateLine& number) const;

    int status_;
    const Template& fields_;
    IdRules rules_;
    BoardIds own_;
};

// Sets the word at `place` so that those from `from` up to `to` sum to zero. A last word that is not whole
// counts with the bytes behind it.
void store_sum32(base::MutableBytes image, u64 place, u64 from, u64 to);
void store_sum16(base::MutableBytes image, u64 place, u64 from, u64 to);

// The same for a place that a file tells. kChecksumIncorrect when the sum does no good there.
[[nodiscard]] int seal_sum32(base::MutableBytes image, u64 place, u64 from, u64 to);

// The values as they stand: no ids, no sums.
int updateBufferFromHex32File(const DataFile& file, base::MutableBytes image, u64 least = 0);
