#include "hbacli/survey.h"

#include "core/model/ports.h"
#include "core/runtime/at_work.h"
#include "fc/bridge/panic.h"
#include "report/report.h"
#include "survey/survey.h"

namespace {

template <typename Show>
int on_engine(SDMDevice* port, Show show, int (*refuse)() = report_no_such_port) {
    return at_work([=]() -> int {
        SDMDevice* const engine = find_engine(port);
        return engine ? show(*engine) : refuse();
    });
}

template <void kShow(SDMDevice&)>
int shown(SDMDevice& engine) {
    kShow(engine);
    return kSuccess;
}

}  // namespace

int AllInfoForThisFCoEDevice(SDMDevice* port) { return on_engine(port, shown<AllInfoForThisFCoEDevice>); }
int XML_EmitAllInfoForThisFCoEDevice(SDMDevice* port) {
    return on_engine(port, shown<XML_EmitAllInfoForThisFCoEDevice>, report_no_adapters);
}

int DisplayVestraPanicLogData(SDMDevice* port) {
    return on_engine(port, [](SDMDevice& engine) { return DisplayVestraPanicLogData(engine); });
}
int PrintVestraPanicLogList(SDMDevice* port) {
    return on_engine(port, [](SDMDevice& engine) { return PrintVestraPanicLogList(engine); });
}
