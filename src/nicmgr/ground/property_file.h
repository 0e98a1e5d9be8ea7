// agent.properties: lines of a key, "=" and a value. The one in /etc holds aliases and default settings for
// all processes; one in the working directory can switch demo mode on, and then describes the adapters.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>

#include "nicmgr/types.h"

// The text of such a file, as it was when it was read.
class PropertyFile {
  public:
    PropertyFile() = default;  // one that did not open
    explicit PropertyFile(std::string text);
    explicit operator bool() const { return open_; }

    // A key may stand anywhere on a line: its value is what follows it there. The first such line decides.
    const std::string* find(const std::string& key) const;
    void set(const std::string& key, const std::string& value);  // replaces all its lines, or adds one
    const std::string& text() const { return text_; }

  private:
    bool open_ = false;
    std::string text_;
    std::unordered_map<std::string, std::optional<std::string>> values_;
};

// Whether a text reads back as it was written, and adds no keys of its own.
bool is_property_value(std::string_view text);

void cnaInitDemo();  // decides gDemoEnabled

PropertyFile cnaDemoOpen();       // the one of the mode
PropertyFile openPropertyFile();  // always the one in /etc

// Reads the file of the mode, lets `change` work on it and writes what it has set, while other writers wait.
// The result is that of `change`; CNA_STATUS_FILE_ACCESS without a file; CNA_STATUS_NO_PROPERTY when it could
// not be written, and then it is as it was.
CNA_STATUS change_properties(const std::function<CNA_STATUS(PropertyFile&)>& change);
