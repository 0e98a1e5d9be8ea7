#include "fc/nvram/parameters/fcf.h"

#include "core/runtime/command.h"
#include "core/runtime/writing.h"
#include "fc/nvram/told.h"
#include "port/info/port_text.h"
#include "port/nvram/fcf.h"
#include "port/nvram/write.h"
#include "report/fields.h"

namespace {

void XML_DisplayFCFPrimaryVLanIdSettings(const SDMDevice& port, FcfVlan vlan) {
    const XmlDocument document;
    const XmlPort adapter(&port);
    const XmlElement element("FCF");
    xml_line("<PrimaryVLANId>%d</PrimaryVLANId>", vlan.id);
    xml_line("<PrimaryVLANIdSelectionEnable>%d</PrimaryVLANIdSelectionEnable>", vlan.selection_enabled);
}

FcfVlan PopulateUserPrimFCFVLANIdConfig(FcfVlan present, const UserParameters& given) {
    return {static_cast<u16>(given[kVlanId].value_or(present.id)),
            given[kSelectionEnable].value_or(present.selection_enabled) != 0};
}

}  // namespace

int DisplayFCFPrimaryVLanIdSettings(SDMDevice& port) {
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    if (!isFCoECNA(port)) {
        report(kHbaNotSupported,
               about(port, "Selected adapter is not a Converged Network adapter (Instance %d - %s)!"));
        return kSuccess;  // scripts ask every port
    }
    FcfVlan vlan;
    if (getFCFPrimVLANConfig(port, vlan) != kSuccess)
        return report(kFcfVlanReadFailed,
                      about(port, "Failed to retrieve FCF VLAN ID settings of HBA instance %d (%s)!"));
    if (command.xml()) {
        XML_DisplayFCFPrimaryVLanIdSettings(port, vlan);
    } else {
        PrintHBAHeader(port);
        dkmoPrint(base::format("Primary FCF VLAN ID                 : %d", vlan.id));
        dkmoPrint(base::format("Primary FCF VLAN ID Selection Enable: %d", vlan.selection_enabled));
        dkmoPrint(kRule);
    }
    return kSuccess;
}

int SetFCFPrimaryVLanIdSettings(SDMDevice& port, const UserParameters& given) {
    if (!has_fcf_settings(port))
        return report(kHbaNotSupported, about(port, "Unsupport HBA instance %d (%s)"));
    const WritingAdapter writing;
    std::optional<NvramImage> image = read_sound_nvram(port);
    if (!image) return report(not_to_be_changed(port));
    const FcfVlan present = fcf_vlan_of(*image), wanted = PopulateUserPrimFCFVLANIdConfig(present, given);
    if (wanted == present) return report(kFcfVlanUnchanged, "No configuration change!");
    store_fcf_vlan(*image, wanted);

    const int status = updateNVRam(port, *image, Preserve::Identity);
    if (status == kSuccess) return report(update_complete(port));
    if (status == kNvramReadFailed) return report(written_but_not_read(port));
    return report(kFcfVlanUnchanged,
                  about(port, "Unable to apply new settings to selected HBA Instance %d (%s)!"));
}
