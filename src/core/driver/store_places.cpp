#include "core/driver/store_places.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "base/file.h"
#include "base/host.h"
#include "base/outside/sdm.h"
#include "core/driver/failover.h"
#include "core/driver/store.h"
#include "core/driver/store_module.h"
#include "core/driver/store_options.h"

namespace {
std::string conf_file(const std::string& driver) { return "/etc/" + driver + ".conf"; }

std::string behind_links(const std::string& path) {
    std::error_code error;
    const std::string file = std::filesystem::weakly_canonical(path, error);
    return error ? path : file;
}

// The driver's file before a change, ready to be put back or left as the backup: neither may need room on the
// disk. It lies beside the file, behind a link of the administrator's. Nobody else uses its name, so that the
// next save takes away what a killed one has left.
class OldFile {
  public:
    explicit OldFile(const std::string& path)
        : file_(behind_links(path)),
          copy_(file_ + ".before_save"),
          is_new_(is_missing(path)),
          is_ready_(is_new_ || base::file::copy(path, copy_)) {}
    ~OldFile() { ::unlink(copy_.c_str()); }
    OldFile(const OldFile&) = delete;
    OldFile& operator=(const OldFile&) = delete;

    explicit operator bool() const { return is_ready_; }
    void put_back() const { is_new_ ? ::unlink(file_.c_str()) : ::rename(copy_.c_str(), file_.c_str()); }
    void keep_as(const std::string& backup) const {
        if (!is_new_ && ::rename(copy_.c_str(), backup.c_str()) != 0) base::file::copy(copy_, backup);
    }

  private:
    const std::string file_, copy_;
    const bool is_new_, is_ready_;
};
}  // namespace

DriverStore::DriverStore(std::string driver, StoreKind kind) : driver_(std::move(driver)), kind_(kind) {
    paths_.by_default = default_lun_flags() & kLunPreferred;
    paths_.stored = std::ranges::any_of(api_priv_data, [&](const ApiInstance& adapter) {
        return adapter.InUse && (adapter.Capability & 1) && base::field_text(adapter.DriverName) == driver_;
    });
}

Stored DriverStore::load() {
    if (kind_ == StoreKind::kUnknown) return Stored::kUnreadable;
    std::string text;
    const Stored found = kind_ == StoreKind::kOlder ? find_older_text(text) : find_text(text);
    if (found != Stored::kText) return found;
    const bool very_old = cvapi_get_data_from_line(text, paths_, content) == SDM_INVALID_STORE;
    return very_old ? Stored::kUnreadable : Stored::kText;
}

// The module counts, then the file beside it: a module that came with a new kernel or driver is empty. A
// driver that has neither still takes what an older one has left on its options line.
Stored DriverStore::find_text(std::string& text) {
    place_ = conf_file(driver_);
    if (!read_module_text(driver_, text)) return Stored::kUnreadable;
    if (!text.empty()) return Stored::kText;
    const std::string path = base::host::path(place_);
    auto file = base::file::read_text(path, kStoreTextLimit);
    if (!file && !is_missing(path)) return Stored::kUnreadable;
    text = file.value_or("");
    if (!text.empty()) return Stored::kText;

    place_ = OptionsFile::place(true);
    auto older = OptionsFile::open(driver_, true);
    if (!older) return Stored::kUnreadable;
    text = older->store_in_use();
    return !text.empty() || file ? Stored::kText : Stored::kNothing;
}

Stored DriverStore::find_older_text(std::string& text) {
    place_ = OptionsFile::place(true);
    auto file = OptionsFile::open(driver_, true);
    if (!file) return Stored::kUnreadable;
    text = file->older_store();
    return file->has_line() ? Stored::kText : Stored::kNothing;
}

// Current drivers know their adapters by name alone: what stands under none that can be read is nobody's.
bool DriverStore::is_damaged() const {
    return std::ranges::any_of(content.adapters, [&](const HbaListEntry& adapter) {
        return adapter.is_damaged() && (kind_ == StoreKind::kOlder || !adapter.name.empty());
    });
}

u32 DriverStore::refuse() const {
    std::fflush(stdout);
    if (kind_ == StoreKind::kUnknown)
        std::fprintf(
            stderr,
            "Unable to read the version of the FC driver, which tells where it has its configuration!\n");
    else
        std::fprintf(stderr, "Unable to read the FC driver's configuration in file '%s'!\n", place_.c_str());
    return SDM_FILE_ERROR;
}

u32 DriverStore::save() {
    std::string items = cvapi_set_data_to_line(content, paths_);
    if (kind_ == StoreKind::kNewer) {
        if (items.size() + 1 >= kStoreTextLimit) return SDM_DRIVER_MEMORY;
        const u32 status = cvfoapi_set_data(driver_, items + "\n");
        // As long as the driver takes what is on its options line, it does not see the change.
        if (status != SDM_OK || !is_older_store_in_use(driver_)) return status;
        return cvapi_update_old_conf_file(driver_);
    }
    auto file = OptionsFile::open(driver_, true);
    if (!file) return SDM_FILE_ERROR;
    if (!file->has_line()) file->set("ConfigRequired=", "1");
    file->set_store(items);
    return file->save() ? SDM_OK : SDM_FILE_ERROR;
}

u32 cvfoapi_set_data(const std::string& driver, const std::string& text) {
    if (text.size() >= kStoreTextLimit) return SDM_FILE_ERROR;
    const std::string path = base::host::path(conf_file(driver));
    const OldFile old(path);
    if (!old || !base::file::replace_in_turn(path, base::bytes_of(text))) return SDM_FILE_ERROR;
    if (cvapi_set_opt_vals(driver, text) != 0) {
        old.put_back();
        return SDM_FILE_ERROR;
    }
    old.keep_as(path + ".bak");
    return SDM_OK;
}
