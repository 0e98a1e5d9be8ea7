/*
 * The state of a machine is the text in its folder's machine.txt, not an object in memory. Each
 * change reads the whole description, edits it and writes it back, so changes build on one another
 * in the order of the calls. Removal follows references from record to record, and the calls made
 * to the simulator are read back from calls.log in the same folder.
 */
#include "tests/support/machine.h"

#include <algorithm>
#include <filesystem>
#include <sstream>
#include <stdexcept>

#include "base/file.h"
#include "sim/machine/machine.h"

namespace {
// A record without a name is found by its kind, as "host" is. The first match wins. The reference
// points into `description` and is void once records are added or erased there.
sim::Record& find(sim::Description& description, std::string_view name) {
    for (sim::Record& record : description.records)
        if (record.name() == name || (record.name().empty() && record.kind() == name)) return record;
    throw std::invalid_argument("the machine has no " + std::string(name));
}

// Takes a record away, and its name from the lists of others; who is left without any goes as well.
void take_away(sim::Description& description, std::string name) {  // a copy: the record goes first
    std::erase_if(description.records, [&](const sim::Record& record) { return record.name() == name; });
    // Names are only collected here, because erasing a record inside the loop would invalidate the
    // iteration over `records`.
    std::vector<std::string> alone;
    for (sim::Record& record : description.records)
        for (const char* key : {"card", "on", "of"}) {
            if (!record.has(key) || !record.lists(key, name)) continue;
            std::string rest;
            for (const std::string& other : record.list(key))
                if (other != name) rest += (rest.empty() ? "" : ",") + other;
            // Taking fc1 from "fc1,fc2" leaves "fc2" and the record stays; taking fc2 as well
            // leaves "" and the record follows.
            record.set(key, rest);
            if (rest.empty()) alone.push_back(record.name());
        }
    // Goes down the chain: a card takes its ports, and a port takes what was on it alone, faults
    // included. A name collected twice does no harm, as the second pass finds nothing.
    for (const std::string& record : alone) take_away(description, record);
}
}  // namespace

// `folder_` is declared before `directory`, so the path exists when it is copied. The description
// is written before the simulator is pointed at the folder.
Machine::Machine() : directory(folder_.path) {
    sim::Description description = sim::Description::parse(base::file::read_text(DEFAULT_MACHINE).value());
    find(description, "host").set("scale", "1000");  // no test waits for real seconds
    write(description);
    sim_use(directory.c_str());
}

sim::Description Machine::read() const {
    return sim::Description::parse(base::file::read_text(directory + "/machine.txt").value());
}
void Machine::write(const sim::Description& description) const {
    sim::write_file(directory + "/machine.txt", base::bytes_of(description.to_text()));
}

std::string Machine::get(std::string_view record, std::string_view key) const {
    sim::Description description = read();
    // Copied into a string because the description it comes from ends with this function.
    return std::string(find(description, record).text(key));
}

void Machine::set(std::string_view record, std::string_view key, std::string_view value) {
    sim::Description description = read();
    find(description, record).set(key, value);
    write(description);
}

void Machine::add(std::string_view kind, std::string_view name,
                  std::initializer_list<std::pair<std::string_view, std::string_view>> values) {
    sim::Description description = read();
    // Appended without a look at the names in use; with a duplicate, find would keep answering the
    // earlier record.
    sim::Record& record = description.records.emplace_back(kind, name);
    for (const auto& [key, value] : values) record.set(key, value);
    write(description);
}

void Machine::remove(std::string_view record) {
    sim::Description description = read();
    // An unknown name throws in find, before anything is written.
    take_away(description, find(description, record).name());
    write(description);
}

void Machine::only(const std::vector<std::string_view>& cards) {
    sim::Description description = read();
    // Names are gathered first, since take_away erases from the very records that all() points to.
    // An empty `cards` removes every card, and a name that no card has is ignored.
    std::vector<std::string> others;
    for (const sim::Record* card : description.all("card"))
        if (std::find(cards.begin(), cards.end(), card->name()) == cards.end())
            others.push_back(card->name());
    for (const std::string& card : others) take_away(description, card);
    write(description);
}

void Machine::lonely(std::string_view port) {
    // Writes its result to the file, so the description must be read after it. Read earlier, it
    // would bring the other cards back when written.
    only({get(port, "card")});
    sim::Description description = read();
    std::vector<std::string> others;
    // All targets and virtual ports go, whichever port they belong to. Some may already have gone
    // along with an earlier one, which take_away accepts.
    for (const sim::Record& record : description.records)
        if ((record.kind() == "fcport" && record.name() != port) || record.kind() == "target" ||
            record.kind() == "vport")
            others.push_back(record.name());
    for (const std::string& other : others) take_away(description, other);
    write(description);
}

void Machine::fault(std::string_view call, std::string_view on, u32 status, u32 nth, u32 times) {
    // The counter keeps the names apart: fault1, fault2 and so on. Numbers are written in decimal,
    // so status 0x20000071 becomes 536871025.
    add("fault", "fault" + std::to_string(++faults_),
        {{"call", call},
         {"on", on},
         {"status", std::to_string(status)},
         {"nth", std::to_string(nth)},
         {"times", std::to_string(times)}});
}

// Writes nothing itself: changes and faults made so far stay in machine.txt.
void Machine::restart() { sim_use(directory.c_str()); }

std::vector<Machine::Call> Machine::calls(std::string_view name) const {
    std::vector<Call> calls;
    // A log that does not exist yet counts as empty and gives no calls.
    std::istringstream log(base::file::read_text(directory + "/calls.log").value_or(""));
    for (std::string line; std::getline(log, line);) {
        std::istringstream fields(line);
        std::string number, process;
        Call call;
        // Fields are separated by blanks and their order is that of the log; the first two are
        // read only to get past them. A remark of several words keeps just its first.
        fields >> number >> process >> call.name >> call.on >> call.item >> call.size >> call.option >>
            call.result >> call.remark;
        if (name.empty() || call.name == name) calls.push_back(call);
    }
    return calls;
}

void Machine::forget_calls() const {
    const std::string log = directory + "/calls.log";  // begins with the first call
    // resize_file throws for a missing file, hence the question before it.
    if (std::filesystem::exists(log)) std::filesystem::resize_file(log, 0);
}
