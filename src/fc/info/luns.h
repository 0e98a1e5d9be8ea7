// The LUNs of a port, of one of its targets, or a single one: `-l`.
#pragma once
#include <functional>

#include "fc/info/lun_section.h"
#include "port/info/port_display.h"
#include "port/targets/lookup.h"

// Whole reports, text or XML.
int display_luns(const PortKey& port);
int display_luns(const PortKey& port, const TargetKey& target);
int display_lun(const PortKey& port, const TargetKey& target, u16 lun);
int DisplayALLHBAsAllTargetsAllLuns();  // a page of the menus; returns their code for "back"

// One target's, as text. 0, or kLunNotFound when it has none.
int DisplayTargetLunList(const SDMTarget& target);
void DisplayTargetLUNHeader(const SDMTarget& target);
std::string no_luns(const SDMTarget& target);  // the message

// Its first LUN's number, or kLunNotFound.
int RetrieveFirstLUNOfTarget(const SDMTarget& target);

// What a document is about: all ports, one port, one of its targets, or one LUN of that.
struct LunChoice {
    const SDMDevice* port = nullptr;
    const SDMTarget* target = nullptr;
    const SDMLun* lun = nullptr;
};
using LunWriter = std::function<void(const SDMDevice&, const SDMTarget&, const SDMLun&)>;
void xml_luns(LunChoice choice, const LunWriter& write);
void XML_EmitLunInfo(LunChoice choice);
void XML_EmitSpecificLunInfo(const SDMDevice& port, const SDMTarget& target,
                             const SDMLun& lun);  // no status block

// The reports by the kinds of their keys.
inline int DisplaySingleHBAAllLunsByWWPN(const base::Wwn& port) { return display_luns(port); }
inline int DisplaySingleHBAAllLunsByDevNum(u32 port) { return display_luns(port); }
#define LUN_REPORTS(all_luns, one_lun, Port, Target)                                                    \
    inline int DisplaySingleHBASingleTarget##all_luns(const Port& port, const Target& target) {         \
        return display_luns(port, target);                                                              \
    }                                                                                                   \
    inline int DisplaySingleHBASingleTarget##one_lun(const Port& port, const Target& target, u16 lun) { \
        return display_lun(port, target, lun);                                                          \
    }
LUN_REPORTS(AllLunsByWWPNAndTargetPortID, SingleLunsByDevWWPNAndTargetPortID, base::Wwn, base::PortId)
LUN_REPORTS(AllLunsByWWPNAndTargetWWPN, SingleLunsByDevWWPNAndTargetWWPN, base::Wwn, base::Wwn)
LUN_REPORTS(AllLunsByDevNumAndTargetPortID, SingleLunsByDevNumAndTargetPortID, u32, base::PortId)
LUN_REPORTS(AllLunsByDevNumAndTargetWWPN, SingleLunsByDevNumAndTargetWWPN, u32, base::Wwn)
#undef LUN_REPORTS
