// The full report of one port as an element of an open document. The second schema wraps more of its
// sections, and has none for converged adapters.
#include "report/xml.h"

#include "cna/summary.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/terminal.h"
#include "fc/bridge/firmware.h"
#include "fc/bridge/logs.h"
#include "fc/bridge/parameters.h"
#include "fc/info/lun_section.h"
#include "fc/info/vpd.h"
#include "fc/nvram/parameters/display.h"
#include "fc/nvram/told.h"
#include "fc/nvram/transceiver/display.h"
#include "fc/persist/binding/display.h"
#include "fc/persist/boot/display.h"
#include "fc/persist/features/driver.h"
#include "fc/persist/luns/display.h"
#include "port/info/general_info.h"
#include "port/nvram/boot_settings.h"
#include "port/targets/target_section.h"
#include "report/xml_fragment.h"
#include "survey/survey.h"

namespace {

// An element that only the second schema has.
class Wrapper {
  public:
    // The schema is asked once, here. In the first one element_ stays empty and nothing is written
    // at either end; in the second the element closes when the wrapper goes out of scope, so the
    // scope of the wrapper decides what lies inside.
    explicit Wrapper(const char* name) {
        if (command.bXmlOutPut2) element_.emplace(name);
    }

  private:
    std::optional<XmlElement> element_;
};

void information(SDMDevice& port) {
    const Wrapper wrapper("Information");
    XML_EmitHBAGenInfo(port);
}

// The record is written only after a successful read. A failure is reported while the wrapper is
// still open, so in the second schema its status stands inside Parameters, and the report goes on
// with the next section.
void parameters(SDMDevice& port) {
    const Wrapper wrapper("Parameters");
    HBAParameters record;
    if (GetHBAParamsInfo(port, record) == kSuccess)
        XML_EmitHbaParametersSettingInfo(port, record);
    else
        report(kNvramReadFailed, about(port, kCannotRetrieve));
}

// `selected`: the LUN selections that stand with each target, if any.
void targets(const SDMDevice& port, const LunTable* selected) {
    const Wrapper wrapper("TargetList");
    for (const auto& target : *port.Targets) {
        const XmlTarget element(&*target);
        XML_EmitPrintSingleTargetInfo(port, *target, TargetForm::Full);
        // Declared inside the loop, so that each target gets a list of its own, which closes
        // before the target's element does.
        const Wrapper luns("LUNList");
        for (const SDMLun& lun : target->LunList) XML_EmitOnlyThisLunInfo(lun);
        // Only the first schema passes a table, and there the wrapper above writes nothing, so the
        // selections stand directly in the target's element.
        if (selected) XML_EmitSelectiveLunsThisOneTarget(*selected, *target);
    }
}

void selective_luns(const SDMDevice& port, const LunTable& selected) {
    const XmlElement element("SelectiveLUN");
    for (const auto& target : *port.Targets) XML_EmitSelectiveLunsThisOneTarget(selected, *target);
}

// Ends in one of three ways: a note that the adapter is not supported, the settings, or a failure
// status. Support is asked first, so the settings of an unsupported adapter are not read at all.
// Only the note gets its wrapper here.
void boot_devices(SDMDevice& port) {
    HBAParameters settings;
    if (!isAdapterSupported(&port)) {
        const Wrapper wrapper("BootDeviceInfo");
        XML_PrintBootDeviceUnsupport();
    } else if (GetBootDeviceInfo(port, settings) == 0) {
        XML_PrintBootDeviceInfo(settings);
    } else {
        report(kNvramReadFailed, about(port, kCannotRetrieve));
    }
}

void transceiver(SDMDevice& port) {
    const XmlElement element("DMI");
    DisplayDMIGenHBA(port, false, false);
    DisplayDMIDetailsHBA(port, false);
}

void engine_parameters(const SDMDevice& engine) {
    const XmlElement element("FCoE_Parameters");
    // The record is made anew for each number, so nothing of 0 can show up under 1. A number that
    // cannot be read is left out without a status, and the other is still written.
    for (const int number : {0, 1})
        if (VestraParams record; GetVestraParams(engine, record, number) == 0)
            XML_EmitVestraParametersSettingInfo(record);
}

}  // namespace

void XML_EmitAllInfoForThisOneDevice(SDMDevice& port) {
    // Both answers are taken once and steer the whole element, so the choice between selections
    // per target and a separate list cannot change halfway.
    const bool second = command.bXmlOutPut2, persistent = has_persistent_settings(port);
    const XmlPort element(&port, XmlPort::kBlock);
    information(port);
    XML_EmitHbaVPDInfo(port);
    parameters(port);

    LunTable selected;
    // Without targets the table stays unread. That does no harm, as both users of it loop over the
    // targets and so never look into it.
    if (persistent && !port.Targets->empty()) selected.read(port, kStored);
    // The selections are written once in either schema: in the first with each target, through
    // this pointer; in the second in the SelectiveLUN element after the bindings.
    targets(port, persistent && !second ? &selected : nullptr);
    if (persistent) XML_EmitJustOneHBATargetPersistBinding(port);
    if (persistent && second) selective_luns(port, selected);

    boot_devices(port);
    // A driver without persistent settings is not even asked. It ends up with the same empty value
    // as a GetFeatures that returns nothing, and in both cases the list is left out without a
    // status.
    if (const auto features = persistent ? GetFeatures(port) : std::nullopt)
        XML_EmitHBAFeatureList(port, *features);
    transceiver(port);
    if (!second && isFCoECNA(port)) print_converged_section(port);
    set_tty_echo();
}

void XML_EmitAllInfoForThisFCoEDevice(SDMDevice& engine) {
    // Has to come first: it remembers both flags before the next line changes the schema, and
    // being destroyed last it puts them back only after the elements have written their closing
    // tags.
    const XmlOutput output;
    command.bXmlOutPut2 = true;  // it has no other form
    const XmlFragment fragment;
    const XmlPort element(&engine, XmlPort::kBlock);
    {
        // The inner block closes this element before the parameters begin. The one for the logs
        // needs no block, as it may stay open until the function ends, just before the port's
        // element closes.
        const XmlElement general("FCoE_General_Information");
        XML_EmitVestraGenInfo(engine);
    }
    engine_parameters(engine);
    const XmlElement logs("FCoE_Logs");
    for (const int log : kReportedLogs) DisplayVestraLogDataPerLogID(engine, log, false);
}
