// The texts of the statuses, and the statuses of the layers below in this library's terms.
#include <span>

#include "base/types.h"
#include "nicmgr/conversions.h"

namespace {
constexpr struct {
    CNA_STATUS status;
    const char* text;
} kTexts[] = {
    {CNA_STATUS_OK, "No Error"},
    {CNA_STATUS_BAD_PARAMETER, "Function parameter check failed, ie: null target pointer"},
    {CNA_STATUS_BUFFER_TOO_SMALL, "Data is too large to fit into supplied buffer."},
    {CNA_STATUS_OS_NOT_SUPPORTED, "Function is not supported by the Operation System"},
    {CNA_STATUS_FOREIGN_PORT, "Function not available for a non-corvane port"},
    {CNA_STATUS_NOT_FOUND, "The requested object was not found"},
    {CNA_STATUS_AMBIGUOUS, "Multiple objects match a request for a single object"},
    {CNA_STATUS_WRONG_INTERFACE, "Function does not apply to the specified interface"},
    {CNA_STATUS_WRONG_PORT_TYPE, "Function does not apply to the type of the specified ethernet port."},
    {CNA_STATUS_OUT_OF_RANGE, "Function parameter is out of specified range"},
    {CNA_STATUS_INVALID_HANDLE, "No open object found with matching handle"},
    {CNA_STATUS_NOT_LOADED, "Library must be Loaded before any other functions are called"},
    {CNA_STATUS_FILE_ACCESS, "User or process does not have rights to open file, or invalid path"},
    {CNA_STATUS_NO_MEMORY, "Memory Allocation Error"},
    {CNA_STATUS_SYSTEM_CALL, "System call failed"},
    {CNA_STATUS_LINK_DOWN, "Link must be UP for operation to succeed"},
    {CNA_STATUS_ATOMIC_OPERATION, "Atomic operation may not be interrupted prior to completion or failure"},
    {CNA_STATUS_BUSY, "Device or Component is performing a mutually exclusive operation at this time"},
    {CNA_STATUS_NO_RESOURCES, "Out of system or API resources such as file or adapter handles"},
    {CNA_STATUS_UNAVAILABLE, "Object is not available for retrieval at this time"},
    {CNA_STATUS_CONFLICT, "Parameters in a configuration structure conflict with each other"},
    {CNA_STATUS_MUTEX, "Error gaining or releasing mutex"},
    {CNA_STATUS_COM, "Windows COM error"},
    {CNA_STATUS_WMI_CONNECT, "Error connecting to WMI or CIM based mgmt interface"},
    {CNA_STATUS_WMI_ATTRIBUTE, "Error retrieving WMI or CIM attribute from system"},
    {CNA_STATUS_NO_PROPERTY, "DEMO Mode: property not found in DEMO file"},
    {CNA_STATUS_FLASH_READ, "Error reading from flash on device"},
    {CNA_STATUS_FLASH_WRITE, "Error writing to flash on device"},
    {CNA_STATUS_FLASH_DATA, "Invalid or unexpected data found in flash"},
    {CNA_STATUS_NOT_SUPPORTED, "Function is not supported by this hardware/driver/api stack"},
    {CNA_STATUS_PARTIAL_RESULTS, "GetAdapterPorts returned partial results"},
    {CNA_STATUS_NO_DRIVER, "Required driver is not installed on system"},
    {CNA_STATUS_WRONG_IMAGE, "The flash update image does not match the adapter"},
    {CNA_STATUS_CORRUPT_IMAGE, "The flash update image is corrupt"},
    {CNA_STATUS_NO_TLV, "No current TLV configuration found, DCBX disabled"},
    {CNA_STATUS_NO_UTILITY, "Unable to find and execute file cvnic.exe"},
    {CNA_STATUS_PARAMETER_READ, "Unable to read a cvnic -wparam value"},
    {CNA_STATUS_PARAMETER_WRITE, "Unable to write a cvnic -wparam value"},
    {CNA_STATUS_FCOE_DATA, "Error retrieving FCoE Data"},
    {CNA_STATUS_REGISTRY, "Error Finding/Reading a Windows Registry Key"},
    {CNA_STATUS_PCI, "PCI error"},
    {CNA_STATUS_CVTOOLS, "CVTools library returned an error"},
    {CNA_STATUS_CVVTAPI, "cvvtapi library returned an error"},
    {CNA_STATUS_NO_TRANSCEIVER,
     "Transceiver(SFP) is not installed on this port or unable to communicate to this transceiver."},
    {CNA_STATUS_TIMEOUT, "Subsystem timeout (Driver/FW/HW)"},
    {CNA_STATUS_NO_MANAGEMENT_PORT, "NPAR Mgmt port not found"},
    {CNA_STATUS_CHIP_RESET, "Chip Reset (or chip reset recovery) failed"},
    {CNA_STATUS_VPD_PARSE, "Error parsing PCI Vital Product Data"},
    {CNA_STATUS_INVALID_MAC, "Invalid MAC Address"},
    {CNA_STATUS_FLASH_LOAD, "Generic FlashLoad failure - see logs"},
    {CNA_STATUS_OK_REBOOT, "No Error - but reboot required to complete"},
    {CNA_STATUS_UNKNOWN_CHIP, "Unknown Adapter ChipID, operation cancelled"},
    {CNA_STATUS_ILT_SIGNATURE, "The flash update image ILT Signature does not match the adapter"},
    {CNA_STATUS_BIOS_SIGNATURE, "The flash update image BIOS data signature is corrupt"},
    {CNA_STATUS_NO_CARD_TYPE_LIST, "The flash update image Card Type List is missing"},
    {CNA_STATUS_PEGTUNE_WRITE, "Error writing to pegtune flash on device"},
    {CNA_STATUS_NOT_ACTIVATED, "Adapter flash updated, but not activated"},
    {CNA_STATUS_VPD_BLANK, "BLANK_VPD"},
    {CNA_STATUS_VPD_CODE_NOT_FOUND, "VPD Code not found in Vital Product Data"},
    {CNA_STATUS_VPD_CHECKSUM, "VPD Region checksum error"},
    {CNA_STATUS_FLASH_LAYOUT, "Error reading Flash Layout Table from device"},
    {CNA_STATUS_BOOT_CODE_WRITE, "Error writing to boot code flash region on device"},
    {CNA_STATUS_CRBINIT_WRITE, "Error writing to crb init flash region on device"},
    {CNA_STATUS_NIC_BOOT_WRITE, "Error writing to nic boot code flash region on device"},
    {CNA_STATUS_ISCSI_BOOT_WRITE, "Error writing to iscsi boot code flash region on device"},
    {CNA_STATUS_FCOE_BOOT_WRITE, "Error writing to fcoe boot code flash region on device"},
    {CNA_STATUS_FIRMWARE_WRITE, "Error writing to firmware flash region on device"},
    {CNA_STATUS_CORRUPT_ILT, "The flash update image ILT is corrupt or not recognized"},
    {CNA_STATUS_OTHER_CHIP_VERSION, "The adapter chip version does not match the flash update image"},
    {CNA_STATUS_REBOOT_AND_REPEAT, "Reboot the system and re-attempt the same command to complete"},
    {CNA_STATUS_MINIDUMP_WRITE, "Error writing to minidump template flash region on device"},
    {CNA_STATUS_RESET_SEQUENCE_WRITE, "Error writing to reset sequence region on device"},
    {CNA_STATUS_FLASH_DIFFERS, "Validation of Adapter ROM against Flash Image File failed"},
    {CNA_STATUS_REGION_READ, "Failure Reading Adapter Flash Region"},
    {CNA_STATUS_INVALID_PRIMARY, "Invalid preferred primary adapter selected"},
};

struct Range {
    i64 first, last;
    CNA_STATUS status;
};

constexpr Range kDriverLayerStatuses[] = {
    {39, 39, CNA_STATUS_PCI},
    {40, 45, CNA_STATUS_CVTOOLS},
    {47, 50, CNA_STATUS_CVTOOLS},
    {60, 60, CNA_STATUS_DRIVER_BUFFER},
};

constexpr Range kUpdateStatuses[] = {
    {0, 0, CNA_STATUS_OK},
    {1, 4, CNA_STATUS_FILE_ACCESS},
    {5, 6, CNA_STATUS_CORRUPT_IMAGE},
    {7, 7, CNA_STATUS_WRONG_PORT_TYPE},
    {9, 9, CNA_STATUS_WRONG_PORT_TYPE},
    {10, 10, CNA_STATUS_CORRUPT_IMAGE},
    {11, 12, CNA_STATUS_WRONG_IMAGE},
    {13, 15, CNA_STATUS_CORRUPT_IMAGE},
    {16, 16, CNA_STATUS_NOT_SUPPORTED},
    {19, 20, CNA_STATUS_NOT_SUPPORTED},
    {21, 21, CNA_STATUS_OS_NOT_SUPPORTED},
    {22, 23, CNA_STATUS_CORRUPT_IMAGE},
    {24, 24, CNA_STATUS_OK},
    {25, 27, CNA_STATUS_CORRUPT_IMAGE},
    {28, 28, CNA_STATUS_OK},
    {29, 33, CNA_STATUS_CORRUPT_IMAGE},
    {34, 34, CNA_STATUS_FLASH_WRITE},
    {35, 39, CNA_STATUS_FLASH_DATA},
    {60, 65, CNA_STATUS_FLASH_DATA},
    {120, 122, CNA_STATUS_NOT_SUPPORTED},
    {124, 124, CNA_STATUS_NOT_SUPPORTED},
    {160, 166, CNA_STATUS_FLASH_DATA},
    {450, 451, CNA_STATUS_WRONG_IMAGE},
    {452, 453, CNA_STATUS_FLASH_DATA},
};

CNA_STATUS translate(i64 status, std::span<const Range> ranges) {
    for (const Range& range : ranges)
        if (status >= range.first && status <= range.last) return range.status;
    return CNA_STATUS_SYSTEM_CALL;
}
}  // namespace

const char* cnaGetStatusDescription(CNA_STATUS status) {
    for (const auto& row : kTexts)
        if (row.status == status) return row.text;
    return "Undefined error";
}

CNA_STATUS cnaCVStatusToCNAStatus(CNA_UINT32 status) {
    // The low numbers pass as they are, although their texts do not always fit.
    return status <= CNA_STATUS_FCOE_DATA ? status : translate(status, kDriverLayerStatuses);
}

CNA_STATUS cnaConvertDKMOToStatus(int status) { return translate(status, kUpdateStatuses); }
