#include "fc/persist/luns/display.h"

#include <bitset>

#include "core/runtime/command.h"
#include "fc/persist/refusals.h"
#include "port/info/port_text.h"
#include "port/targets/device_type.h"
#include "port/targets/lookup.h"
#include "port/targets/target_section.h"
#include "report/fields.h"

namespace {

using base::to_text;

struct Row {
    const SDMTarget& target;
    u16 lun;
    bool selected;

    const char* answer() const { return selected ? "Yes" : "No"; }
};

// The listed LUNs that the target has, by their numbers. None when it is not bound.
std::vector<Row> rows_of(const LunTable& stored, const SDMTarget& target) {
    constexpr u16 kListed = 256;
    std::vector<Row> rows;
    const FOEXTERNALLUNDATAENTRY* entry = stored.find(target);
    if (!entry) return rows;
    std::bitset<kListed> present;
    for (const SDMLun& lun : target.LunList)
        if (lun.LunID < kListed) present.set(lun.LunID);
    for (u16 lun = 0; lun < kListed; ++lun)
        if (present[lun]) rows.push_back({target, lun, (entry->Data[lun] & kLunEnabled) != 0});
    return rows;
}

void print_heading() {
    dkmoPrint("Enable Type     Target/LUN Info         Port Name               LUN ID");
    dkmoPrint("------ -------- ----------------------- ----------------------- ------");
}

void print_row(const Row& row) {
    dkmoPrint(base::format("%5s%9s%24s  %s %d", row.answer(), GetDeviceTypeStr(row.target).c_str(),
                           std::string(base::trim(base::field_text(row.target.TargetProductID))).c_str(),
                           to_text(row.target.port()).c_str(), row.lun));
}

// Each table has its own kind of rows behind which a line stands.
void print_rows(const std::vector<Row>& rows, std::optional<bool> ruled = std::nullopt) {
    for (const Row& row : rows) {
        print_row(row);
        if (row.selected == ruled) dkmoPrint(kRule);
    }
}

// The first schema names only what is selected, in lists with more blanks than alone.
void xml_row(const Row& row, bool in_list) {
    const std::string port = to_text(row.target.port());
    const char* blanks = in_list ? "                " : "";
    if (command.bXmlOutPut2)
        xml_line(
            "\t\t<SelectiveLunInfo Enable=\"%s\" Type=\"%s\" LUNInfo=\"%s\" LUNWWPN=\"%s\" LUNID=\"%u\" />\n",
            row.answer(), GetDeviceTypeStr(row.target).c_str(), target_text(row.target).c_str(), port.c_str(),
            row.lun);
    else if (row.selected)
        xml_line("%s<EnabledLUN ID=\"%u\"  LUNWWNN=\"%s\" %sLUNWWPN=\"%s\" />\n", blanks, row.lun,
                 to_text(row.target.node()).c_str(), blanks, port.c_str());
}

void XML_EmitSelectiveSingleLunInfo(const SDMDevice& port, const Row& row) {
    const XmlDocument document;
    if (!row.selected) return xml_row(row, false);  // has always stood without its port and target
    const XmlPort element(&port);
    const XmlTarget target(&row.target);
    xml_row(row, false);
}

// Of one target, or of all.
void XML_EmitSelectiveLuns(const SDMDevice& port, const LunTable& stored, const SDMTarget* only) {
    const XmlDocument document;
    const XmlPort element(&port, XmlPort::kBlock);
    std::optional<XmlElement> list;
    if (command.bXmlOutPut2 && !only) list.emplace("SelectiveLUN");
    for (const auto& target : *port.Targets) {
        if (only && only != target.get()) continue;
        std::optional<XmlTarget> frame;
        if (!command.bXmlOutPut2) frame.emplace(target.get());
        XML_EmitSelectiveLunsThisOneTarget(stored, *target, command.bXmlOutPut2);
    }
}

std::string not_available(const base::Wwn& target) {
    return "Selective LUN configuration not available on selected target (WWPN " + to_text(target) + ")!";
}

// Scripts know these answers as texts of a failure with the status of a success.
int report_but_succeed(const std::string& text) {
    report(kTargetNotFound, text);
    return kSuccess;
}

}  // namespace

void XML_EmitSelectiveLunsThisOneTarget(const LunTable& stored, const SDMTarget& target,
                                        bool each_in_target) {
    for (const Row& row : rows_of(stored, target)) {
        std::optional<XmlTarget> frame;
        if (each_in_target) frame.emplace(&target);
        xml_row(row, true);
    }
}

void DisplaySelectiveLunsThisOneTarget(SDMDevice& port, const LunTable& stored, const SDMTarget& target) {
    PrintTargetHeader(&port, &target);
    print_heading();
    print_rows(rows_of(stored, target), false);
}

int retrieveLunDataAll(SDMDevice& port) {
    if (port.Targets->empty()) return report(kTargetNotFound, no_targets(port));
    LunTable stored;
    if (stored.read(port, kStored) != SDM_OK) return report(kPersistentDataReadFailed, kStoreUnreadable);
    if (command.xml()) {
        XML_EmitSelectiveLuns(port, stored, nullptr);
        return kSuccess;
    }
    if (stored.entries().empty())
        return report(told_of(
            port, kTargetNotFound,
            "LUN configuration is disabled with this HBA (Instance %u). No persistent binding data!"));
    PrintHBAHeader(port);
    print_heading();
    for (const FOEXTERNALLUNDATAENTRY& entry : stored.entries())
        if (const SDMTarget* target = target_of(port, entry)) print_rows(rows_of(stored, *target));
    return kSuccess;
}

int retrieveLunDataSpecificTarget(SDMDevice& port, const base::Wwn& node_name, const base::Wwn& port_name) {
    const SDMTarget* target = port.Targets->find(node_name, port_name);
    if (command.xml() && !target) return report(kNoDevices, target_not_found(port_name));
    LunTable stored;
    if (stored.read(port, kStored) != SDM_OK) return report(kPersistentDataReadFailed, kStoreUnreadable);
    if (command.xml()) {
        XML_EmitSelectiveLuns(port, stored, target);
        return kSuccess;
    }
    if (stored.entries().empty()) return report(kTargetNotFound, not_available(port_name));
    PrintHBAHeader(port);
    print_heading();
    if (target) print_rows(rows_of(stored, *target), true);
    return kSuccess;
}

int retrieveLunDataSpecificTargetSpecificLun(SDMDevice& port, const base::Wwn& node_name,
                                             const base::Wwn& port_name, u16 lun) {
    LunTable stored;
    if (stored.read(port, kStored) != SDM_OK) return report(kPersistentDataReadFailed, kStoreUnreadable);
    if (stored.entries().empty()) return report(kTargetNotFound, not_available(port_name));
    if (!stored.find(node_name, port_name)) return report_but_succeed(not_available(port_name));
    SDMTarget* target = port.Targets->find(node_name, port_name);
    if (!target) return report(kTargetNotFound, "Device not found - " + to_text(port_name) + "!");
    const auto selected = retrieveLunDataSpecificTargetSpecificLunOnMenu(stored, *target, lun);
    if (!selected || !find_lun(*target, lun))
        return report_but_succeed(base::format("Error: Specified LUN ID (%d) is invalid!", lun));

    const Row row = {*target, lun, *selected};
    if (command.xml()) {
        XML_EmitSelectiveSingleLunInfo(port, row);
    } else {
        PrintHBAHeader(port);
        print_heading();
        print_row(row);
    }
    return kSuccess;
}

std::optional<bool> retrieveLunDataSpecificTargetSpecificLunOnMenu(const LunTable& stored,
                                                                   const SDMTarget& target, u16 lun) {
    const FOEXTERNALLUNDATAENTRY* entry = stored.find(target);
    if (!entry || lun >= kLunsInTable) return std::nullopt;
    return (entry->Data[lun] & kLunEnabled) != 0;
}
