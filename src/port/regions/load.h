// The one way from a data file into a flash region: gates, read, build, write. What is odd about a region or
// a family is a column of its RegionLoad. Nothing is written unless every step before has passed.
#pragma once
#include "core/board/factory_family.h"
#include "port/regions/access.h"
#include "port/templates/data_file.h"
#include "port/walk/told.h"

constexpr char kRebootPlease[] = "Successful, please reboot for the change to take effect.";
constexpr char kRegionUnreadable[] =
    "Unable to retrieve specified flash region area of this HBA (Instance %u - %s)!";
constexpr char kFileUnreadableText[] = "Unable to read file %s (Read error) !";

struct RegionLoad {
    bool (*serves)(const SDMDevice& port);  // other chips are told that they lack the feature
    bool checks_board_list = true;          // a board that may not be managed is refused

    u32 region;
    u32 image_size = 0;            // a shorter region is refused
    std::optional<u8> blank = {};  // the image begins as these bytes, not as what the adapter holds

    // Lays the file over the image, checks the result, carries over what is the board's own and sets the
    // sums. Nothing is carried over from a region that is not sound: then the image begins as zeros.
    int (*build)(const SDMDevice& port, const DataFile& file, base::MutableBytes image) = nullptr;
    bool keeps_damaged = false;              // only an erased region begins as zeros; `build` minds the rest
    std::span<const Message> messages = {};  // for its statuses, where they differ from told_about_file()

    const char* progress = nullptr;  // takes the instance and the model
    bool writes_image_only = false;  // not the rest of the region
    bool no_reset = false;
    const char* name = "";  // in the message of a failed write
    int write_failed = 0;   // 0: the library's status
    const char* success = "Success";
};

// The caller holds a WritingAdapter until it has told the result; load_and_tell() does both.
Told load_region(const RegionLoad& row, const SDMDevice& port, const DataFile& file);
int load_and_tell(const RegionLoad& row, const SDMDevice& port, const DataFile& file);

// Its steps, for loads that take more than one region. An obstacle is nothing when all is well.
using Obstacle = std::optional<Told>;
struct RegionImage {
    std::vector<u8> old, fresh;  // a write that fails puts the old content back
};
Obstacle prepare_load(const RegionLoad& row, const SDMDevice& port, const DataFile& file,
                      RegionImage& image);  // all but the write
Obstacle refuse_port(const RegionLoad& row, const SDMDevice& port);
Obstacle refuse_file(const DataFile& file);  // it cannot be opened, or is empty
Obstacle read_region(const SDMDevice& port, u32 region, u32 least, std::vector<u8>& image);
Obstacle begin_image(const RegionLoad& row, const SDMDevice& port, RegionImage& image);
Told write_region(const RegionLoad& row, const SDMDevice& port, const RegionImage& image);

// The words for the status of a builder or of the template writer. A table of one's own is asked first, and
// need not have a row for kAnyOther.
Told told_about_file(int status, const SDMDevice& port, const std::string& file,
                     std::span<const Message> own = {});
std::string failed_write(const SDMDevice& port, const char* name, u32 library_status);
// Why a region was neither saved nor changed in part (base/soundness.h), and the command that brings a whole
// one. The status is kImageDataInvalid.
Told damaged_region(const SDMDevice& port, u32 region);
Told refused_virtual_port(const SDMDevice& port);
Told refused_board(const SDMDevice& port);  // the board list does not let it be managed

// For RegionLoad::serves.
FactoryFamily family_of(const SDMDevice& port);
template <FactoryFamily... kFamilies>
bool of_family(const SDMDevice& port) {
    return ((family_of(port) == kFamilies) || ...);
}
