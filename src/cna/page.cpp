#include "cna/page.h"

#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "port/info/port_text.h"
#include "report/fields.h"

ConvergedPage::ConvergedPage(SDMDevice& port, Frame frame) {
    if (frame == Frame::Section) return;
    document_.emplace();
    element_.emplace(&port);
    if (!command.xml()) PrintHBAHeader(port);
}

ConvergedPage::~ConvergedPage() {
    if (document_ && !command.xml()) dkmoPrint(kRule);
}

Obstacle refuse_other_adapter(const SDMDevice& port) {
    if (chip_of(port).converged) return {};
    return Told{kHbaFeatureUnsupported,
                about(port, "Selected adapter is not a Converged Network adapter (Instance %d - %s)!")};
}

Obstacle refuse_without_link(const SDMDevice& port) {
    if (isVirtualPortHBA(port)) return Told{kHbaFeatureUnsupported, refused_as_virtual(port)};
    return refuse_other_adapter(port);
}

u32 port_on_board(const SDMDevice& port) { return static_cast<u32>(std::max(GetPortIndex(&port) - 1, 0)); }
