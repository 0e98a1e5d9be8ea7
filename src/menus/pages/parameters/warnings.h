// What the user must agree to before a port's HBA parameters are replaced as a whole.
#pragma once

namespace menus {

constexpr char kOneAdapterWarning[] =
    "Warning:\n\n"
    "\tPlease update the HBA parameters with extreme care.\n"
    "\tIncorrectly updating the HBA parameters may render the HBA inoperable.\n"
    "\tIf you currently have boot device information set up in the HBA\n"
    "\tparameters, updating the HBA Parameters from a file\n"
    "\twill preserve that information.\n\n"
    "\tDo you want to proceed with the operation?";

constexpr char kAllAdaptersWarning[] =
    "Warning:\n\n"
    "\tPlease update the HBA parameters with extreme care.\n"
    "\tIncorrectly updating the HBA parameters may render the HBAs inoperable.\n"
    "\tIf you currently have boot device information set up in the HBA\n"
    "\tparameters, updating the HBA parameters from a file may result in\n"
    "\tchanging that information.\n\n"
    "\tIf you wish to preserve the boot device information, please either\n"
    "\tupdate the file with the correct boot device settings before the\n"
    "\tHBA parameters update or re-configure the boot settings after\n"
    "\tthe update.\n\n"
    "\tPlease note that only HBAs that are compatible with the NVRAM\n"
    "\tfile specified will be updated.\n\n"
    "\tDo you want to proceed with the operation?";

}  // namespace menus
