#include "fc/persist/binding/display.h"

#include "base/text.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "fc/persist/refusals.h"
#include "fc/persist/tables.h"
#include "port/info/port_text.h"
#include "port/targets/device_type.h"
#include "port/targets/target_section.h"
#include "report/xml.h"

namespace {

using base::to_text;

// A line of the table: a discovered target, under the names of its binding when it has one.
struct Row {
    const char* bound;
    std::string type, info;
    TargetItem names;
    std::string id;
};

std::vector<Row> rows_of(const SDMDevice& port, const BindingList& list) {
    std::vector<Row> rows;
    if (list.items.empty()) return rows;
    for (const auto& target : *port.Targets) {
        const TargetItem* item = SearchTargetInTargetItemList(list, item_of(*target));
        rows.push_back({item ? "Yes" : "No", GetDeviceTypeStr(*target), target_text(*target),
                        item ? *item : item_of(*target), item ? std::to_string(item->id) : ""});
    }
    return rows;
}

void xml_binding(const TargetItem& names, const std::string& id) {
    xml_line("<TargetBinding TargetWWNN=\"%s\" TargetWWPN=\"%s\" TargetPortID=\"%s\" TargetID=\"%s\" />",
             to_text(names.node).c_str(), to_text(names.port).c_str(), to_text(names.port_id).c_str(),
             id.c_str());
}

void xml_bindings(const SDMDevice& port, const BindingList& list) {
    std::optional<XmlElement> element;
    if (command.bXmlOutPut2) element.emplace("PersistentBinding");
    for (const Row& row : rows_of(port, list)) {
        const std::string id = row.id.empty() ? " " : row.id;
        if (!command.bXmlOutPut2)
            xml_binding(row.names, id);
        else
            xml_line(
                "<BindingInfo Bind=\"%s\" Type=\"%s\" TargetInfo=\"%s\" TargetWWPN=\"%s\" "
                "TargetPortID=\"%s\" "
                "TargetID=\"%s\" />",
                row.bound, row.type.c_str(), row.info.c_str(), to_text(row.names.port).c_str(),
                to_text(row.names.port_id).c_str(), id.c_str());
    }
}

}  // namespace

void print_bindings(SDMDevice& port, const BindingList& list) {
    if (list.items.empty()) {
        constexpr char kNone[] = "No target persistent binding configuration on HBA instance %u (WWPN %s).";
        return dkmoPrint(told_of(port, kSuccess, kNone).text);
    }
    PrintHBAHeader(port);
    dkmoPrint("Bind Type    Target Info             Port Name               Port ID  Target ID");
    dkmoPrint("---- ------- ----------------------- ----------------------- -------- ---------");
    for (const Row& row : rows_of(port, list))
        dkmoPrint(base::format("%4s%8s%24s %s %s%s%s", row.bound, row.type.c_str(), row.info.c_str(),
                               to_text(row.names.port).c_str(), to_text(row.names.port_id).c_str(),
                               row.id.empty() ? "" : " ", row.id.c_str()));
}

void XML_EmitJustOneHBATargetPersistBinding(const SDMDevice& port) {
    BindingList list;
    load_bindings(port, list);  // a store that cannot be read shows as an empty one
    xml_bindings(port, list);
}

void XML_3_EmitJustOneHBATargetPersistBinding(const SDMDevice& port) {
    TargetTable stored;
    stored.read(port, kStored);
    for (const FOPORTSUMMARYENTRY& entry : stored.entries()) {
        const SDMTarget* target = target_of(port, entry);
        xml_binding(target ? item_of(*target) : item_of(entry), std::to_string(entry.TargetId));
    }
}

int DisplayTargetPersistBinding(SDMDevice& port) {
    const XmlDocument document;
    const XmlPort element(&port, XmlPort::kBlock);
    BindingList list;
    if (!load_bindings(port, list)) return report(kPersistentDataReadFailed, kStoreUnreadable);
    command.xml() ? xml_bindings(port, list) : print_bindings(port, list);
    return kSuccess;
}

int DisplayAllTargetPersistBindings() {
    const XmlDocument document;
    int last_failure = kSuccess;
    for (const auto& port : GetMyDeviceList())
        if (command.xml() || !isFCOeHBA(*port))
            if (const int status = DisplayTargetPersistBinding(*port)) last_failure = status;
    return last_failure;
}
