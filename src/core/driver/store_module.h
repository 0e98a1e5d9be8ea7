// The driver's configuration module: a kernel object with a table of named texts, from which the driver takes
// its option text.
#pragma once
#include <optional>
#include <string>

// The option text in the module: empty when there is no module, table or text. False when there is a module
// that cannot be read.
bool read_module_text(const std::string& driver, std::string& text);
// The same; nothing in all these cases.
std::optional<std::string> cvapi_get_opt_vals(const std::string& driver);

// Puts a text in its place. 0, or 1 when it does not fit or the module cannot be written, which then stays as
// it was. A module without a table for this driver counts as written, unless it holds another text.
int cvapi_set_opt_vals(const std::string& driver, const std::string& text);
