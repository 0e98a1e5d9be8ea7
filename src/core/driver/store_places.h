// Where a driver's option text stands: current drivers have it in their module and a file beside it, older
// ones on their line in the module options.
#pragma once
#include "core/driver/store_kind.h"
#include "core/driver/store_text.h"

enum class Stored { kNothing, kText, kUnreadable };

class DriverStore {
  public:
    DriverStore(std::string driver, StoreKind kind);

    // Readers and writers see the same. What cannot be read must not be replaced; when that is only some
    // adapter, the others can be changed, and save() leaves all its items as they are.
    Stored load();
    u32 save();  // 0, 0x20000074 when there is no room for so much, or 0x20000078

    // What is stored for some adapter is not known.
    bool is_damaged() const;
    // The messages of most commands blame something else: standard error gets the file's name. 0x20000078.
    u32 refuse() const;

    DriverPersistentConfigText content;

  private:
    Stored find_text(std::string& text);
    Stored find_older_text(std::string& text);

    std::string driver_, place_;
    StoreKind kind_;
    PreferredPaths paths_;
};
