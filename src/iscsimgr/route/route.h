// The two ways to an adapter. The open decides which one a port takes; an operation names both:
//
//     ask(port, both_ways(EXT_CC_QUERY, EXT_SC_QUERY_CHIP, chip), tdr::GetChipInfo, &chip);
#pragma once
#include "iscsimgr/route/driver.h"
#include "iscsimgr/route/tdr_calls.h"

namespace iscsi {

template <typename ByDriver, typename ByLibrary>
auto by_route(const Slot& port, ByDriver by_driver, ByLibrary by_library) {
    return port.isTDRAPIMode ? by_library() : by_driver();
}

// One request, or one entry point with the arguments behind the handle.
template <typename Signature, typename... Values>
Status ask(const Slot& port, const Request& request, tdr::Wrapper<Signature> entry, Values... values) {
    return by_route(
        port, [&] { return OSD_ioctl(port, request).status; }, [&] { return entry(port, values...); });
}

}  // namespace iscsi
