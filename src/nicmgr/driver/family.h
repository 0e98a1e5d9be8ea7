// Which chip lies behind an interface, by its PCI configuration space; and operations that differ by chip.
#pragma once
#include "nicmgr/driver/status.h"

namespace nic {

enum class ChipFamily { Unknown = 0, R7 = 1, R7V = 2, Orvell = 3, Breska = 4 };

CV_STATUS cv_read_pci_config_space(Interface ifname, u32 offset, u32& value);
CV_STATUS cv_get_chip_model(Interface ifname, u32& device_id);
CV_STATUS cv_get_chip_revision_bin(Interface ifname, u32& revision);
CV_STATUS cv_get_ssys_id(Interface ifname, u32& ids);  // the subsystem vendor in the low half

// These leave their answer as it was for a chip that they do not know.
CV_STATUS cv_internal_get_device(Interface ifname, ChipFamily& family);
CV_STATUS cv_is_r7_adapter(Interface ifname, bool& yes);
CV_STATUS cv_is_orvell_adapter(Interface ifname, bool& yes);  // does not know Breska

CV_STATUS refuse_r7(Interface ifname);  // CV_NOT_ON_R7, or why the family could not be read

// An operation with a function for each family, or none: CV_NOT_SUPPORTED. The family is read anew for every
// call. For an unknown chip no argument is touched.
template <CV_STATUS for_unknown_chip, typename... Arguments>
struct FamilyOperation {
    using BackEnd = CV_STATUS (*)(Interface, Arguments...);
    BackEnd r7, r7v, orvell;  // Breska is served like Orvell

    CV_STATUS operator()(Interface ifname, Arguments... arguments) const {
        ChipFamily family = ChipFamily::Unknown;
        if (CV_STATUS status = cv_internal_get_device(ifname, family)) return status;
        if (family == ChipFamily::Unknown) return for_unknown_chip;
        const BackEnd back_end = family == ChipFamily::R7 ? r7 : family == ChipFamily::R7V ? r7v : orvell;
        return back_end ? back_end(ifname, arguments...) : CV_NOT_SUPPORTED;
    }
};
// An unknown chip has nothing to tell; but what was not written or not tested must not look done.
template <typename... Arguments>
using ByFamily = FamilyOperation<CV_OK, Arguments...>;
template <typename... Arguments>
using Action = FamilyOperation<CV_NOT_SUPPORTED, Arguments...>;

}  // namespace nic
