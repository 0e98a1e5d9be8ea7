#include "port/regions/factory_forms.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/console.h"
#include "core/runtime/text.h"
#include "core/runtime/writing.h"
#include "report/report.h"

namespace {

// The command's own refusals are lines, whatever the output.
int say(const Told& told) {
    return told.text.empty() ? told.status() : report_as_text(told.status(), told.text);
}

const FactoryMember* member_for(const FactoryForm& form, FactoryFamily named) {
    const auto found = std::ranges::find(form.members, named, &FactoryMember::named);
    return found == form.members.end() ? nullptr : &*found;
}

DataFile input_of(const FactoryForm& form, const std::string& path) {
    const bool is_read = form.file == FactoryForm::kText || form.file == FactoryForm::kBinary;
    return is_read ? DataFile(path) : DataFile(path, "");
}

Obstacle refuse_input(const FactoryForm& form, const DataFile& file) {
    const bool tested = form.file == FactoryForm::kText ||
                        (form.file == FactoryForm::kBinary && file.status() == kFileOpenFailed);
    return tested ? refuse_file(file) : Obstacle();
}

bool takes(const FactoryMember& member, const SDMDevice& port) {
    return !isVirtualPortHBA(port) && family_of(port) == member.chips;
}

Told run_for_adapter(const FactoryForm& form, const FactoryMember& member, const SDMDevice& port,
                     const DataFile& file) {
    if (!member.run) return {form.one.other_chip};
    if (form.file != FactoryForm::kSaved) return member.run(port, file);
    const std::string prefix = base::format("%s_%u_", model_text(port).c_str(), port.DeviceNumber);
    return member.run(port, {with_name_prefix(file.path(), prefix), ""});
}

}  // namespace

int run_factory_form(const FactoryForm& form, const SDMDevice& port, const FactoryRequest& request) {
    const DataFile file = input_of(form, request.file);
    if (auto obstacle = form.one.file_first ? refuse_input(form, file) : Obstacle()) return say(*obstacle);
    if (isVirtualPortHBA(port) && form.one.virtual_port != FactoryForm::kAsOtherChip)
        return say({form.one.virtual_port, kNoSuchPortText});
    const FactoryMember* member = member_for(form, request.family);
    if (!member) return form.one.other_switch;
    if (!takes(*member, port) || !member->run) return form.one.other_chip;

    const WritingAdapter writing;
    return (form.plain ? say : tell)(member->run(port, file));
}

int run_factory_form(const FactoryForm& form, const FactoryRequest& request) {
    if (GetMyDeviceList().empty()) return say({kHbaNotFound, kNoAdaptersText});
    DataFile file = input_of(form, request.file);
    if (auto obstacle = refuse_input(form, file)) return say(*obstacle);
    const FactoryMember* member = member_for(form, request.family);
    if (!member) return form.all.none_named;
    const auto is_meant = [&](const SDMDevice& port) {
        return takes(*member, port) && holds_board_flash(port);
    };
    file.names_a_board =
        std::ranges::count_if(GetMyDeviceList(), [&](auto& port) { return is_meant(*port); }) == 1;

    std::optional<PortBlocks> document;  // begins with the first adapter that has something to tell
    int last_status = form.all.none_eligible;
    const Tally tally = change_all_flash([&](const SDMDevice& port) {
        if (!is_meant(port)) return passed_over(last_status);
        const Told told = run_for_adapter(form, *member, port, file);
        if (form.plain)
            say(told);
        else
            (document ? *document : document.emplace()).add(&port, told);
        last_status = told.status();
        const bool is_excused = member->oem_files && request.is_oxa && last_status == kSubsystemIdMismatch;
        return is_excused ? passed_over(last_status) : Outcome(last_status);
    });
    return tally.result(member->some_failed ? member->some_failed : form.all.some_failed);
}

bool is_misfit(int status) {
    return status == kFileForOtherAdapter || status == kSubsystemIdMismatch ||
           status == kFileSignatureInvalid || status == kPreloadFileMismatch;
}
