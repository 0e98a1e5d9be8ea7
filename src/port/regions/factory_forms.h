// A manufacturing command (-xmfgoem) as a row: what it runs for the chips of each family switch, for one port
// or once for each adapter, and its statuses, which production lines know.
#pragma once
#include "port/regions/factory.h"
#include "port/regions/load.h"

struct FactoryMember {
    FactoryFamily named;                                       // by the switch
    Told (*run)(const SDMDevice& port, const DataFile& file);  // null: every such port fails without a word
    FactoryFamily chips = named;
    int some_failed = 0;     // in place of the form's
    bool oem_files = false;  // with -oxa, a board that a file is not for is no failure
};

struct FactoryForm {
    std::span<const FactoryMember> members;

    static constexpr int kAsOtherChip = -1;
    struct OnePort {  // why nothing was done
        int other_chip;
        int other_switch = 0;             // it has no member
        int virtual_port = kHbaNotFound;  // with "Unable to locate ..."; kAsOtherChip: without
        bool file_first = true;           // a missing file is told before the port is looked at
    } one;
    struct AllAdapters {
        int some_failed;
        int none_eligible = 0;
        int none_named = 0;  // the switch has no member
    } all;

    enum File { kText, kBinary, kSaved, kNone } file = kText;  // kSaved: each adapter gets one of its own
    bool plain = false;                                        // it answers in lines, also under -x
};

// Whatever the port is, it is not taken without a word.
constexpr FactoryForm::OnePort silently(int status) {
    return {status, status, FactoryForm::kAsOtherChip, false};
}

int run_factory_form(const FactoryForm& form, const SDMDevice& port, const FactoryRequest& request);
int run_factory_form(const FactoryForm& form, const FactoryRequest& request);

// A member that is a load and no more.
template <const RegionLoad& kRow>
Told loading(const SDMDevice& port, const DataFile& file) {
    return load_region(kRow, port, file);
}

// What a builder answers to a file that was made for another chip or board.
bool is_misfit(int status);
