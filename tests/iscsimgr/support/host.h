// A host program of libiscsimgr on a machine of its own. The library keeps its state for the life of a
// process, and ctest gives each test one.
//
//     TEST_P(BothRoutes, TellsItsModel) {
//         for (const IscsiPort& port : kOneOfEachModel) { SCOPED_TRACE(port.record); u32 handle = open(port);
//         ...
#pragma once
#include <gtest/gtest.h>

#include "base/bytes.h"
#include "base/converged.h"
#include "base/outside/iscsi_driver.h"
#include "iscsimgr.h"
#include "tests/support/machine.h"

struct IscsiPort {
    u32 instance;
    const char *record, *card;
    u32 model;

    bool converged() const { return model >= ISCSI_MODEL_9320; }
};
inline void PrintTo(const IscsiPort& port, std::ostream* out) { *out << port.record; }

// The first port of each card; but for the 7610, the next instance is the card's second.
constexpr IscsiPort k7610 = {0, "iscsi0", "card15", ISCSI_MODEL_7610},
                    k7620 = {1, "iscsi1", "card16", ISCSI_MODEL_7620},
                    k7630 = {3, "iscsi3", "card17", ISCSI_MODEL_7630},
                    k9320 = {5, "iscsi5", "card11", ISCSI_MODEL_9320},
                    k9410 = {7, "iscsi7", "card12", ISCSI_MODEL_9410},
                    k9520 = {9, "iscsi9", "card13", ISCSI_MODEL_9520};
constexpr IscsiPort kOneOfEachModel[] = {k7610, k7620, k7630, k9320, k9410, k9520};
constexpr IscsiPort kFirstGeneration[] = {k7610, k7620, k7630}, kConverged[] = {k9320, k9410, k9520};
constexpr IscsiPort kTwoPortCards[] = {k7620, k7630, k9320, k9410, k9520};

// Through the driver, with every model admitted.
class Iscsi : public testing::Test {
  protected:
    Iscsi();

    void set_features(u32 bits1, u32 bits2);  // adds to those that are set
    void clear_features(u32 bits1, u32 bits2);
    void use_low_level_library();  // before the first open

    u32 open(u32 instance);  // which must succeed
    u32 open(const IscsiPort& port) { return open(port.instance); }

    // A fault with all its keys: {{"call", "item:0x8E"}, {"short", "100"}}. Returns its name, for remove().
    std::string fault(std::initializer_list<std::pair<std::string_view, std::string_view>> keys);

    std::string file(const std::string& name) const { return machine.directory + "/" + name; }
    std::string write(const std::string& name, base::Bytes content) const;  // returns its path
    static std::vector<u8> content_of(const std::string& path);             // empty when there is none

    // What a card keeps over a power cut, as the machine has it.
    std::vector<u8> flash_of(const IscsiPort& port) const;
    std::vector<u8> nvram_of(const IscsiPort& port) const;
    // The same without copying all of it.
    bool has_flash(const IscsiPort& port, base::Bytes content) const;
    void load_flash(const IscsiPort& port, base::Bytes content) const;
    void load_nvram(const IscsiPort& port, base::Bytes content) const;
    void erase_region(const IscsiPort& port, u32 code) const;
    std::vector<Machine::Call> flash_writes() const;  // from the call log, on either route

    // With progress, read-back and a reset, after which the new firmware runs.
    void expect_multiboot_update(const IscsiPort& port, Family family);

    void trace_to_file(u32 level = ISCSI_TRACE_DATA) const;
    std::string trace() const;

    Machine machine;

  private:
    u32 faults_ = 0;
};

enum class Route { Driver, Library };
void PrintTo(Route route, std::ostream* out);

// Each test once through the driver, and once through libtdrapi.so.
class BothRoutes : public Iscsi, public testing::WithParamInterface<Route> {
  protected:
    BothRoutes();
    bool by_library() const { return GetParam() == Route::Library; }
    template <typename T>
    T by_route(T driver, T library) const {
        return by_library() ? library : driver;
    }
};

// What a getter gives: `got(SDGetInitFW, handle)`.
template <typename Record>
Record got(u32 (*get)(u32, Record*), u32 handle) {
    Record record;
    std::memset(&record, 0, sizeof record);
    EXPECT_EQ(get(handle, &record), ISCSI_OK);
    return record;
}

std::string request(u32 code, u32 sub_code = 0);  // its name in faults and in the call log

// The offsets at which two images differ.
std::vector<std::size_t> differences(base::Bytes a, base::Bytes b);
