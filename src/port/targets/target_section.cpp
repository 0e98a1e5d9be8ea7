#include "port/targets/target_section.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "port/info/general_values.h"
#include "port/info/port_text.h"
#include "port/targets/device_type.h"
#include "port/targets/link_speed.h"
#include "port/targets/lookup.h"
#include "report/fields.h"

namespace {

struct Target {
    Value path, id, loop_id, vendor, product, revision, serial_number, node, name, port_id, type, luns, speed,
        offline_speed, status;
    int speed_status = 0;
};

constexpr Field<Target> kText[] = {
    {"Path", &Target::path},
    {"Target", &Target::id},
    {"Device ID", &Target::loop_id},
    {"Product Vendor", &Target::vendor},
    {"Product ID", &Target::product},
    {"Product Revision", &Target::revision},
    {"Serial Number", &Target::serial_number},
    {"Node Name", &Target::node},
    {"Port Name", &Target::name},
    {"Port ID", &Target::port_id},
    {"Product Type", &Target::type},
    {"LUN Count(s)", &Target::luns},
    {"Adaptive Data Delivery Factor", &Target::speed},
    {"Adaptive Data Delivery Factor", &Target::offline_speed},
    {"Status", &Target::status},
};

constexpr Field<Target> kXmlFull[] = {
    {"<Info Path", &Target::path},     {"ID", &Target::id},
    {"Vendor", &Target::vendor},       {"ProductID", &Target::product},
    {"Revision", &Target::revision},   {"SerialNumber", &Target::serial_number},
    {"DeviceID", &Target::loop_id},    {"PortID", &Target::port_id},
    {"LunCount", &Target::luns},       {"Type", &Target::type},
    {"DeviceStatus", &Target::status},
};

constexpr Field<Target> kXmlLinkSpeed[] = {
    {"<Info Vendor", &Target::vendor},
    {"ProductID", &Target::product},
    {"Revision", &Target::revision},
    {"SerialNumber", &Target::serial_number},
    {"AdaptiveDataDeliveryFactor", &Target::speed},
    {"MaxTargetLinkSpeed", &Target::offline_speed},
    {"DeviceStatus", &Target::status},
};

std::string serial_text(const SDMTarget& target) { return target.SerialNumber.substr(0, 63).c_str(); }

void add_place(Target& values, const SDMTarget& target, Form form) {
    constexpr int kLastBus = 256, kLastTargetId = 254;
    const bool online = is_present(target), text = form == Form::Text;
    const int bus = target.DiscTargetProperty.BusNumber, id = target.DiscTargetProperty.TargetID;
    if (text)
        values.path = std::to_string(online && bus <= kLastBus ? bus : 0);
    else
        values.path = base::format(online ? "%x" : "0x%x", bus);
    values.id = base::format(online && form == Form::Xml ? "%x" : "%d", id <= kLastTargetId ? id : 0);

    // Drivers have two words for a target that is on no loop.
    const bool on_loop = target.TargetLoopID != 0xFF && target.TargetLoopID != 0xFFFF;
    values.loop_id = on_loop && (online || !text) ? base::format("0x%02x", target.TargetLoopID) : "N/A";
    values.port_id = base::to_text(target.port_id());
    values.type = online || !text ? GetDeviceTypeStr(target) : "Device";
    values.luns = std::to_string(target.LunList.size());
}

void add_speed(Target& values, const SDMDevice& port, const SDMTarget& target, Form form) {
    const ChipReports& chip = chip_of(port).reports;
    const bool text = form == Form::Text;
    const bool has_speed = text ? chip.rate_line : chip.target_speeds != TargetSpeeds::None;
    if (text) VTCXLogMessage(kDebug, "PrintSingleTargetInformation: kxpType=%d", chip_of(port).code);
    if (!is_present(target)) {
        if (has_speed) values.offline_speed = "N/A";
    } else if (has_speed) {
        u32 code = 0;
        values.speed_status = GetFCTargetLinkSpeed(port, target, code);
        values.speed = values.speed_status ? "N/A" : base::format(text ? "%x Gbps" : "%x", code);
    } else if (text) {
        values.speed = "N/A";
    }
}

Target collect(const SDMDevice& port, const SDMTarget& target, TargetForm extent, Form form) {
    Target values;
    values.vendor = base::field_text(target.TargetVendorID);
    values.product = base::field_text(target.TargetProductID);
    values.revision = base::field_text(target.TargetRevision);
    values.node = base::to_text(target.node());
    values.name = base::to_text(target.port());
    if (is_present(target)) {
        values.serial_number = serial_text(target);
        values.status = "Online";
    } else {
        values.status = target.TargetMultipathControl == kNotConfigured ? "Unconfigured" : "Offline";
    }
    if (extent == TargetForm::Full)
        add_place(values, target, form);
    else
        add_speed(values, port, target, form);
    return values;
}

std::string trimmed(const std::string& text) { return std::string(base::trim(text)); }

}  // namespace

int PrintSingleTargetInformation(const SDMDevice& port, const SDMTarget& target, TargetForm form) {
    Target values = collect(port, target, form, Form::Text);
    print_fields(kText, values);
    dkmoPrint(kTargetRule);
    return is_present(target) ? values.speed_status : kNoDevices;
}

void XML_EmitPrintSingleTargetInfo(const SDMDevice& port, const SDMTarget& target, TargetForm form) {
    Target values = collect(port, target, form, command.bXmlOutPut2 ? Form::Xml2 : Form::Xml);
    if (form == TargetForm::Full)
        xml_fields(kXmlFull, values);
    else
        xml_fields(kXmlLinkSpeed, values);
}

void PrintTargetHeader(SDMDevice* port, const SDMTarget* target) {
    if (command.xml()) return;
    if (port) PrintHBAHeader(*port);
    if (target) {
        dkmoPrint("   Device Vendor ID : " + trimmed(base::field_text(target->TargetVendorID)));
        dkmoPrint("   Device Product ID: " + trimmed(base::field_text(target->TargetProductID)));
        dkmoPrint("   Serial Number    : " + trimmed(serial_text(*target)));
        dkmoPrint("   Device Port Name : " + base::to_text(target->port()) + " ");
        dkmoPrint("   Device Port ID   : " + base::to_text(target->port_id()));
    }
    dkmoPrint(kRule);
}

std::string target_text(const SDMTarget& target) {
    return trimmed(base::field_text(target.TargetVendorID) + " " + base::field_text(target.TargetProductID));
}

void pause_listing(std::size_t shown, std::size_t all) {
    if (command.bMenu && shown > 1 && shown % 5 == 1 && shown < all) press_enter_to_continue();
}
