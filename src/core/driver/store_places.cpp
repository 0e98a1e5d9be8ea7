#include "core/driver/store_places.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "base/file.h"
#include "base/host.h"
#include "base/outside/sdm.h"
#include "base/replacement.h"
#include "core/driver/failover.h"
#include "core/driver/store.h"
#include "core/driver/store_module.h"
#include "core/driver/store_options.h"

namespace {
std::string conf_file(const std::string& driver) { return "/etc/" + driver + ".conf"; }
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
    auto older = OptionsFile::open(true);
    if (!older) return Stored::kUnreadable;
    text = older->older_store(driver_);
    return !text.empty() || file ? Stored::kText : Stored::kNothing;
}

Stored DriverStore::find_older_text(std::string& text) {
    place_ = OptionsFile::place(true);
    auto file = OptionsFile::open(true);
    if (!file) return Stored::kUnreadable;
    auto lines = file->lines(driver_);
    if (lines.empty()) return Stored::kNothing;
    auto with_store = std::ranges::find_if(lines, &OptionsLine::has_store);
    text = (with_store == lines.end() ? lines.front() : *with_store).text();
    return Stored::kText;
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
    auto file = OptionsFile::open(true);
    if (!file) return SDM_FILE_ERROR;
    auto lines = file->lines(driver_);
    if (lines.empty()) {
        lines.push_back(file->add_line(driver_));
        lines[0].set("ConfigRequired=", "1");
    }
    for (OptionsLine& line : lines) line.set_store(items);
    return file->save() ? SDM_OK : SDM_FILE_ERROR;
}

u32 cvfoapi_set_data(const std::string& driver, const std::string& text) {
    if (text.size() >= kStoreTextLimit) return SDM_FILE_ERROR;
    const std::string path = base::host::path(conf_file(driver));
    const auto old = base::file::read(path);
    if (!old && !is_missing(path)) return SDM_FILE_ERROR;

    // Neither taking the change back nor leaving the backup may need room on the disk: both lie ready.
    base::file::Replacement changed(path, 0644), as_before(path, 0644), backup(path + ".bak", 0644);
    for (base::file::Replacement* file : {&as_before, &backup})
        if (old && !(file->write(*old) && file->prepare())) return SDM_FILE_ERROR;
    if (!changed.write(base::bytes_of(text)) || !changed.commit()) return SDM_FILE_ERROR;
    if (cvapi_set_opt_vals(driver, text) != 0) {
        old ? as_before.commit() : ::unlink(path.c_str()) == 0;
        return SDM_FILE_ERROR;
    }
    if (old) backup.commit();
    return SDM_OK;
}
