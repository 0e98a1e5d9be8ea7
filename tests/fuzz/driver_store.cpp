// The driver's option text, and the module that holds it: what was read and written reads back the same.
#include "base/file.h"
#include "base/host.h"
#include "core/driver/balance.h"
#include "core/driver/store_module.h"
#include "core/driver/store_text.h"
#include "tests/fuzz/fuzz.h"

namespace {

// The path in use_as_module spells this name out again, so the two have to change together.
constexpr char kDriver[] = "cva6xxx";

// Goes round twice: text to store, store to text, and that text to a second store and back. The
// input itself is not compared, and the result of its first reading is ignored, since it may be
// malformed; from the first written text on, nothing may change.
void read_and_write(const std::string& text, PreferredPaths paths) {
    DriverPersistentConfigText first, second;
    cvapi_get_data_from_line(text, paths, first);
    cvapi_validate_portsummary_data(first);
    first.load_balance.clear();  // these are carried along as they are, whatever they hold
    const std::string written = cvapi_set_data_to_line(first, paths);
    // The comparison below works both ways: a damaged adapter must make the second reading fail,
    // and without one it must succeed.
    const bool damaged = std::ranges::any_of(first.adapters, &HbaListEntry::is_damaged);
    require((cvapi_get_data_from_line(written, paths, second) != 0) == damaged, "a written text can be read");
    require(cvapi_set_data_to_line(second, paths) == written, "a written text reads back the same");
}

// Adds one entry to whatever balance items the text left in the store. If the change is refused,
// or the result is larger than 256, there is nothing to check.
void change_balance(const std::string& text) {
    DriverPersistentConfigText store;
    cvapi_get_data_from_line(text, {}, store);
    FOTGTLBDATALIST change{}, list{};
    change.Entry[change.EntryCount++] = {{0x20, 1}, 2, {}};
    if (cvfoapi_set_lbtype(store.load_balance, change) != 0 || store.load_balance.size() > 256) return;
    require(cvfoapi_get_lbtype(store.load_balance, list) == 0, "written load-balance items can be read");
}

// The input becomes the module file itself, its leading 0x7F included. The old text has to be read
// after the file is put in place and before the new one is set.
void use_as_module(base::Bytes content) {
    const std::string path =
        base::host::path("/lib/modules/" + std::string(base::host::identity().system.release) +
                         "/kernel/drivers/scsi/cva6xxx/cva6xxx_conf.ko");
    require(base::file::replace(path, content), "the machine has a place for the module");
    const auto before = cvapi_get_opt_vals(kDriver);
    const bool taken = cvapi_set_opt_vals(kDriver, "text") == 0;
    const auto after = cvapi_get_opt_vals(kDriver);
    // If setting reports a failure, the old text must still be there; a half-written one breaks
    // the promise.
    require(after == before || (taken && after == "text"), "a module has its old text or the new one");
    require(base::file::read(path)->size() == content.size(), "a module keeps its size");
}

// Builds one record: the name padded to 24 bytes, next in byte 16, then the value, all filled with
// zeros up to next. With next 40 and "old", 27 bytes grow to 40. With next 0 the record still has
// 25 bytes. As next is stored in a single byte, it must stay small.
std::string entry(std::string name, u32 next, const std::string& value) {
    name.resize(24);
    name[16] = static_cast<char>(next);
    name += value;
    name.resize(std::max(next, 25u));
    return name;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    const std::string text(data, data + size);
    // The first byte chooses the road; an empty input counts as text.
    if (text.starts_with('\x7F')) {
        use_as_module({data, size});
        return 0;
    }
    // The size picks the paths, so all four combinations occur: 6 sets both, 7 neither, 8 only
    // by_default and 9 only stored.
    read_and_write(text, {.by_default = size % 2 == 0, .stored = size % 3 == 0});
    change_balance(text);
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    const std::string target = "\\;scsi-cva1-tgt-3-di-0-";
    const std::string items = "scsi-cva1-adapter-port=2100b4c04a010000" + target + "node=2000c4e51a010000" +
                              target + "port=2200c4e51a010000" + target + "pid=012000" + target +
                              "lun_disabled=3,7," + target + "lun_preferred-256=" + std::string(64, 'a') +
                              target + "control=80\\;scsi-lbtype-2-key0-tgtname=2000c4e51a010000\\;\n";
    const std::string module = "\x7F" + entry("\007<CoNfIg\007NaMe>\007", 64, "\007<cOnFiG\007vAlUe>\007") +
                               entry("\007<cOnFiG\007iD>\007", 64, "cva6xxx_conf") +
                               entry("OPTIONS", 40, "old") + entry("\007<EnD\007cOnFiG>\007", 0, "");
    std::vector<std::vector<u8>> seeds;
    for (const std::string& text : {items, "options cva6xxx cv2xopts=" + items, module})
        seeds.emplace_back(text.begin(), text.end());
    return seeds;
}
