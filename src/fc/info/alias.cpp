#include "fc/info/alias.h"

#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

void XML_EmitAliasInfo(const SDMDevice& port, Alias kind) {
    const XmlDocument document;
    const XmlPort adapter(&port, XmlPort::kBlock);
    const XmlElement element(kind == Alias::Port ? "PortAlias" : "HBAAlias");
    xml_line("\t\t<Alias Name=\"%s\" />", GetAdapterAlias(port, kind).c_str());
}

}  // namespace

int DisplayAdapterAlias(const SDMDevice& port, Alias kind) {
    if (command.xml()) {
        XML_EmitAliasInfo(port, kind);
        return 0;
    }
    bool of_port = kind == Alias::Port;
    std::string alias = GetAdapterAlias(port, kind), name = base::to_text(port.port());
    if (alias.empty() || alias == " ")
        return report(kSuccess, "HBA " + name +
                                    (of_port ? " does not have a port alias." : " does not have an alias."));
    return report(kSuccess, of_port ? "HBA port alias " + name + " is " + alias
                                    : "HBA alias " + base::to_text(port.node()) + " is " + alias);
}

int UpdateAdapterAlias(const SDMDevice& port, const std::string& alias, Alias kind) {
    const auto fails = [&](const SDMDevice* one) { return SetAdapterAlias(*one, alias, kind) != 0; };
    const bool failed =
        kind == Alias::Port ? fails(&port) : std::ranges::any_of(ports_of_board(&port), fails);

    std::string name =
        kind == Alias::Port ? "WWPN " + base::to_text(port.port()) : "WWNN " + base::to_text(port.node());
    return report(failed, failed ? "Failed to update alias of HBA " + name + "!"
                                 : "Update completed. Changes have been saved to HBA " + name + "!");
}
