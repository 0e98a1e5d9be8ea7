// A simulated machine of a test's own: the default one in a temporary folder, with changes.
//
//     Machine m;
//     m.only({"card4"});              // this card, its ports and what they see; no other card
//     m.set("fc4", "state", "2");
//     m.fault("SDOpenDevice", "fc4", 0x20000071);
//
// Changes may also come between two calls. The folder goes with the object.
#pragma once
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/types.h"
#include "sim/machine/description.h"
#include "tests/support/folder.h"

class Machine {
    Folder folder_;

  public:
    Machine();

    // Records are named as in sim/machine.txt; "host" and "fabric" are records too.
    std::string get(std::string_view record, std::string_view key) const;
    void set(std::string_view record, std::string_view key, std::string_view value);
    void add(std::string_view kind, std::string_view name,
             std::initializer_list<std::pair<std::string_view, std::string_view>> values);
    void remove(std::string_view record);  // and what is left without a card, port or target by that
    void only(const std::vector<std::string_view>& cards);
    void lonely(std::string_view port);  // only this port of its card, which sees nothing

    // The call answers this status: `times` times (0: always), from the call number `nth` on.
    void fault(std::string_view call, std::string_view on, u32 status, u32 nth = 1, u32 times = 1);

    // Later calls come from a new process, as far as the machine can tell: open handles are gone.
    void restart();

    struct Call {
        std::string name, on, item, size, option, result, remark;  // "-" where the log says nothing
    };
    std::vector<Call> calls(std::string_view name = "") const;  // all, or those of one name
    void forget_calls() const;

    const std::string directory;

  private:
    sim::Description read() const;
    void write(const sim::Description& description) const;

    u32 faults_ = 0;
};
