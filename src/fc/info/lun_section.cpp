#include "fc/info/lun_section.h"

#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "port/targets/device_type.h"
#include "port/targets/target_section.h"
#include "report/fields.h"

namespace {

struct Lun {
    Value vendor, product, revision, number, size, type, unique_name, device_name;
};

constexpr Field<Lun> kText[] = {
    {"Product Vendor", &Lun::vendor},
    {"Product ID", &Lun::product},
    {"Product Revision", &Lun::revision},
    {"LUN", &Lun::number},
    {"Size", &Lun::size},
    {"Type", &Lun::type},
    {"WWULN", &Lun::unique_name},
    {"OS LUN Name", &Lun::device_name},
};

constexpr Field<Lun> kXmlIdentity[] = {
    {"WWULN", &Lun::unique_name},
    {"Vendor", &Lun::vendor},
    {"Product", &Lun::product},
    {"Revision", &Lun::revision},
};

constexpr char kUnknown[] = "Unknown";

std::string size_text(const SDMLun& lun, bool xml) {
    if (!lun.has_capacity()) return kUnknown;
    const u32 mib = size_in_mib(lun.LunMaxLogicalBlockAddress, lun.LunBytesPerBlock);
    if (xml ? lun.LunWWULNSize == 0 : mib == 0 || is_array_controller(lun)) return kUnknown;
    if (mib < 1000) return base::format("%u.00 MB", mib);
    return base::format("%.2f GB", mib / 1024.0);
}

Lun collect(const SDMLun& lun, bool xml) {
    Lun values;
    values.vendor = base::field_text(lun.LunVendorID);
    values.product = base::field_text(lun.LunProductID);
    values.revision = base::field_text(lun.LunRevision);
    values.number = std::to_string(lun.LunID);
    values.size = size_text(lun, xml);
    values.type = getLUNTypeString(getDeviceType(lun.LunInquiryHeader[0]));
    const base::Bytes name(lun.WWULN, std::min<std::size_t>(lun.LunWWULNSize, sizeof lun.WWULN));
    values.unique_name = !name.empty() ? base::hex_pairs(name) : xml ? kUnknown : "N/A";
    if (!isLinux24Kernel()) values.device_name = lun.LunOSSDeviceName;
    return values;
}

Lun open_element(const SDMLun& lun) {
    Lun values = collect(lun, true);
    xml_line("\t<LUN ID=\"%d\"", lun.LunID);
    xml_fields(kXmlIdentity, values, "");
    return values;
}

}  // namespace

bool is_array_controller(const SDMLun& lun) { return getDeviceType(lun.LunInquiryHeader[0]) == 12; }

void DisplayLunInfo(const SDMLun& lun, LunForm form) {
    VTCXLogMessage(kDebug,
                   "DisplayLunInfo: HasPhysicalPath=%d PhysicalPath=%d IsCurrentPath=%d MaxLBA=%u "
                   "BytesPerBlock=%u Type=%d",
                   lun.LunHasPhysicalPath, lun.LunPhysicalPath, lun.LunIsCurrentPath,
                   static_cast<u32>(lun.LunMaxLogicalBlockAddress), lun.LunBytesPerBlock,
                   getDeviceType(lun.LunInquiryHeader[0]));
    Lun values = collect(lun, false);
    if (form == LunForm::Brief) {
        values.size.reset();
        values.type.reset();
    }
    print_fields(kText, values);
}

void DisplayLunList(const SDMLun& lun) {
    DisplayLunInfo(lun, LunForm::Full);
    dkmoPrint(kTargetRule);
}

void XML_EmitOnlyThisLunInfo(const SDMLun& lun) {
    const Lun values = open_element(lun);
    xml_line(values.size == kUnknown ? "\t\tSize= \"%s\"" : "\t\tSize=\"%s\"", values.size->c_str());
    if (!command.bXmlOutPut2 || !values.device_name)
        return xml_line("\t\tType=\"%s\" />", values.type->c_str());
    xml_line("\t\tType=\"%s\"", values.type->c_str());
    xml_line("\t\tOS_LUN_Name=\"%s\"/>", values.device_name->c_str());
}

void xml_lun_with_names(const SDMLun& lun, const std::string& persistent_names) {
    const Lun values = open_element(lun);
    xml_line("\t\tOS_LUN_Name=\"%s\"", values.device_name.value_or("N/A").c_str());
    xml_line("\t\tPersistent_LUN_Name=\"%s\"/>", persistent_names.c_str());
}
