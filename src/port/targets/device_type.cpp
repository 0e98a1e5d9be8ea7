#include "port/targets/device_type.h"

const char* getLUNTypeString(u32 type) {
    constexpr const char* kNames[] = {
        "SBC-2 Direct access block device (e.g. magnetic disk)",
        "SSC-2 Sequential-access device (e.g. magnetic tape)",
        "SSC Printer device",
        "PC-2 Processor device",
        "SBC Write-once device (e.g. some optical disks)",
        "MMC-4 CD/DVD device",
        "Scanner device (obsolete)",
        "SBC Optical memory device (e.g. some optical disks)",
        "SMC-2 Medium changer device  (e.g. jukeboxes)",
        "Communications device (obsolete)",
        "Obsolete",
        "Obsolete",
        "SCC-2 Storage array controller device (e.g. RAID)",
        "SES Enclosure services device",
        "RBC Simplified direct-access device (e.g. magnetic disk)",
        "OCRW Optical card reader/writer device",
        "BCC Bridge Controller Commands",
        "OSD Object-based Storage Device",
    };
    type &= 0x1F;
    return type < std::size(kNames) ? kNames[type] : "Unknown";
}

std::string GetDeviceTypeStr(const SDMTarget& target) {
    struct Row {
        u32 type;
        const char* name;
    };
    constexpr Row kNames[] = {{0, "Disk "},    {1, "Tape "},  {4, "Optical "}, {5, "CDROM "},
                              {8, "Changer "}, {12, "Raid "}, {13, "SAF-TE "}};
    for (const Row& row : kNames)
        if (row.type == target.TargetType) return row.name;
    return "Device ";
}
