// The ways to the bytes of a converged chip's flash, by address.
#pragma once
#include <memory>

#include "base/bytes.h"
#include "nicmgr/driver/status.h"

namespace nic {

// Each has its own statuses for what goes wrong on it.
class Road {
  public:
    virtual ~Road() = default;
    virtual CV_STATUS read(u32 address, base::MutableBytes data) = 0;
    virtual CV_STATUS erase(u32 address) = 0;  // one sector
    virtual CV_STATUS program(u32 address, base::Bytes data) = 0;
    virtual CV_STATUS no_region(CV_STATUS reason) const { return reason; }

    // Only where the library itself sees to the write protection.
    virtual CV_STATUS check_protection() { return CV_OK; }
    virtual CV_STATUS unprotect() { return CV_OK; }
    virtual void protect() {}
};

std::unique_ptr<Road> orvell_road(Interface ifname);  // Breska, too
std::unique_ptr<Road> r7v_road(Interface ifname);

// Erases whole sectors and writes them anew.
CV_STATUS replace_sectors(Road& road, u32 address, base::Bytes sectors);

// An operation on the road that leads to an interface, for FamilyOperation.
template <auto road, auto operation, typename... Arguments>
CV_STATUS over(Interface ifname, Arguments... arguments) {
    return operation(*road(ifname), arguments...);
}

}  // namespace nic
