// What a unified ROM image file holds, on standard output.
#pragma once
#include <ctime>
#include <string>

namespace nic {

bool listRomProds(const std::string& path);  // a line for each product
bool dumpProducts(const std::string& path);  // all their fields

std::string calendar_text(std::time_t time);  // local time as ctime() has it, with its line end

}  // namespace nic
