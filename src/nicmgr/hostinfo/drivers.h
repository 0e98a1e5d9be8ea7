// Which of the maker's drivers a host has.
#pragma once
#include <string>
#include <vector>

struct corvane_driver_id_s {
    std::string driverName, driverVer;
    bool operator==(const corvane_driver_id_s&) const = default;
};
using DriverList = std::vector<corvane_driver_id_s>;

// Each adds what the list lacks. False when an interface could not be asked; the others are added.
bool getCorvaneNicDrivers(DriverList& drivers);
// A host that cannot list its modules is taken to have these two.
void getCorvaneIscsiDrivers(DriverList& drivers);
void getCorvaneFCDrivers(DriverList& drivers);
