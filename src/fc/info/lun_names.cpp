#include "fc/info/lun_names.h"

#include "base/text.h"
#include "core/model/driver_kind.h"
#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "port/info/port_text.h"
#include "port/targets/target_section.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

struct Result {
    int status;
    std::string message;
};
int say(const Result& result) { return report(result.status, result.message); }

Result no_such_ids() { return {kOptionUnrecognized, "Unable to find specified target/lun ids!"}; }

Result no_such_lun(const LunNameRequest& request) {
    return {kLunNameNotFound,
            base::format("Specified persistent device name does not exist with LUN %d (TID=%d)!", request.lun,
                         request.target)};
}

Result unsupported_type(const LunNameRequest& request) {
    return {kLunNameTypeUnsupported,
            base::format("Unable to set udev device name for LUN ID %d (TID=%d). Unsupported LUN type!",
                         request.lun, request.target)};
}

Result not_read(int status, const LunNameRequest& request, u32 error) {
    return {status,
            base::format("Unable to query persistent device name of LUN %d (TID=%d).\nError=0x%x (%s)!",
                         request.lun, request.target, error, SDGetErrorString(error))};
}

Result not_applied(int status, const LunNameRequest& request, u32 error) {
    return {status,
            base::format("Error applying persistent device name to LUN %d (TID=%d).\nError=0x%x (%s)!",
                         request.lun, request.target, error, SDGetErrorString(error))};
}

// Without a LUN when the port has none with these ids.
LunChoice find_requested(const SDMDevice& port, const LunNameRequest& request) {
    for (const auto& target : *port.Targets) {
        if (target->DiscTargetProperty.TargetID != request.target) continue;
        if (const SDMLun* lun = find_lun(*target, request.lun)) return {&port, target.get(), lun};
    }
    return {};
}

u32 read_names(const SDMDevice& port, u16 target, u16 lun, std::string& names) {
    char buffer[253] = {};
    u32 status = SDGetLunUdevName(port.DeviceHandle, 0, target, lun, buffer);
    names = status == SDM_OK ? base::field_text(buffer) : "";
    return status;
}

// A LUN without a name has been read, too.
bool is_read(u32 status) { return status == SDM_OK || status == SDM_FILE_ERROR; }

Result add_name(const SDMDevice& port, LunNameRequest request) {
    if (u32 error = SDSetLunUdevName(port.DeviceHandle, 0, request.target, request.lun, request.name.data()))
        return not_applied(kLunNameSetFailed, request, error);
    return {0, base::format("Persistent LUN name %s has been added to target %d LUN %d.",
                            request.name.c_str(), request.target, request.lun)};
}

// `taken` gathers the names of all LUNs that the command has looked at.
Result add_new_name(const SDMDevice& port, const LunNameRequest& request, UdevNameList& taken) {
    const SDMLun* lun = find_requested(port, request).lun;
    if (!lun) return no_such_ids();
    if (!IsSupportedUDevLunType(*lun)) return unsupported_type(request);
    std::string names;
    if (u32 error = GetUdevLunName(port, request.target, request.lun, names))
        return not_read(kLunNameQueryFailed, request, error);
    const UdevNameList own = BuildUDevNameList(names);
    taken.insert(taken.end(), own.begin(), own.end());
    if (!own.empty() && CheckDuplicateExistingUdevNames(taken, request.name))
        return {kLunNameExists, "The LUN name " + request.name + " already exist"};
    return add_name(port, request);
}

// Nothing when it cannot be read.
std::optional<bool> has_name(const SDMDevice& port, const LunNameRequest& request) {
    std::string names;
    if (!is_read(read_names(port, request.target, request.lun, names))) return std::nullopt;
    return std::ranges::count(BuildUDevNameList(names), request.name) > 0;
}

// A disk has its names once for all its paths: what `was_there` may have gone with another path's.
Result delete_name(const SDMDevice& port, LunNameRequest request, bool was_there) {
    const SDMLun* lun = find_requested(port, request).lun;
    if (!lun) return no_such_ids();
    if (!IsSupportedUDevLunType(*lun)) return unsupported_type(request);
    VTCXLogMessage(kDebug, "DeleteUDevPersistentLunName: TID=%d LID=%d UDevLunName=%s", request.target,
                   request.lun, request.name.c_str());
    const u32 error =
        SDDeleteLunUdevName(port.DeviceHandle, 0, request.target, request.lun, request.name.data());
    if (error && !(was_there && has_name(port, request) == false))
        return not_applied(kLunNameDeleteFailed, request, error);
    return {kSuccess,
            base::format("Persistent LUN name %s of target %d LUN %d has been successfully deleted.",
                         request.name.c_str(), request.target, request.lun)};
}

std::string identity_of(const SDMTarget& target) {
    const std::string vendor = base::field_text(target.TargetVendorID),
                      product = base::field_text(target.TargetProductID);
    return std::string(base::trim(std::string(base::trim(vendor)) + " " + product));
}

// The library's status for the last LUN whose names it could not tell.
int print_names_table(SDMDevice& port) {
    PrintHBAHeader(port);
    dkmoPrint("Target Info              Port Name               TID LID UDevLUNName");
    u32 result = SDM_OK;
    std::size_t lines = 0, paused_at = 0;
    for (const auto& target : *port.Targets) {
        if (target->LunList.empty()) dkmoPrint(no_luns(*target));
        const u16 id = target->DiscTargetProperty.TargetID;
        for (const SDMLun& lun : target->LunList) {
            std::string names;
            const u32 status = read_names(port, id, lun.LunID, names);
            if (!is_read(status)) result = status;
            dkmoPrint(base::format("%24s %s %3d %3d", identity_of(*target).c_str(),
                                   base::to_text(target->port()).c_str(), id, lun.LunID) +
                      (status == SDM_OK ? " " + names : ""));
            if (command.bMenu && status == SDM_OK && lines - paused_at >= 5 &&
                lines + 1 != target->LunList.size()) {
                press_enter_to_continue();
                paused_at = lines;
            }
            ++lines;
        }
    }
    return static_cast<int>(result);
}

// The last failure; as text each is said where it happens.
Result show_requested(const SDMDevice& port, const LunNameRequests& requests) {
    XmlPort element(&port, XmlPort::kBlock);
    Result result = {};
    for (const LunNameRequest& request : requests) {
        const LunChoice found = find_requested(port, request);
        if (!found.lun) {
            result = no_such_lun(request);
            if (!command.xml()) say(result);
        } else if (command.xml()) {
            XmlTarget target(found.target);
            if (const u32 error = XML_EmitOnlyThisLunUdevInfo(port, *found.target, *found.lun))
                result = not_read(kLunNameReadFailed, request, error);
        } else {
            if (DisplayPersistentNamesForSpecificLun(port, *found.target, *found.lun))
                result.status = kLunNameReadFailed;
            dkmoPrint("");
        }
    }
    return result;
}

}  // namespace

int DisplayLinuxUDevLunNamePerHBA(SDMDevice& port) {
    if (int refused = CheckUdevOSSupport()) return refused;
    return command.xml() ? XML_EmitUdevLunInfo({&port}) : print_names_table(port);
}

int DisplayUDevPersistentLunName(SDMDevice& port, const LunNameRequests& requests) {
    if (int refused = CheckUdevOSSupport()) return refused;
    const XmlFrame document;
    const Result result = show_requested(port, requests);
    if (result.status) xml_status_in_place({1, result.message});  // a success has always been without one
    return result.status;
}

int SetUDevPersistentLunName(SDMDevice& port, const LunNameRequests& requests) {
    if (int refused = CheckUdevOSSupport()) return refused;
    std::optional<Result> shown;  // the last failure, or without one the last success
    UdevNameList taken;
    for (const LunNameRequest& request : requests) {
        const Result result = add_new_name(port, request, taken);
        if (result.status || !shown || !shown->status) shown = result;
        if (result.status == kLunNameTypeUnsupported || result.status == kLunNameSetFailed) break;
    }
    return say(shown.value_or(no_such_ids()));
}

int DeleteUDevPersistentLunName(SDMDevice& port, const LunNameRequests& requests) {
    if (int refused = CheckUdevOSSupport()) return refused;
    LunNameRequests present;
    std::ranges::copy_if(requests, std::back_inserter(present),
                         [&](const LunNameRequest& request) { return has_name(port, request) == true; });
    std::string deleted;
    for (auto request = requests.begin(); request != requests.end(); ++request) {
        Result result = delete_name(port, *request, std::ranges::count(present, *request) > 0);
        deleted += (deleted.empty() ? "" : "\n") + result.message;
        if (!result.status) continue;
        for (const LunNameRequest& gone : std::span(requests.begin(), request)) {
            if (has_name(port, gone) == true) continue;  // again, by another path
            if (const Result lost = add_name(port, gone); lost.status) result.message += "\n" + lost.message;
        }
        return say(result);
    }
    print_unless_xml(deleted);  // a report has no room for many
    return command.xml() ? say({kSuccess, deleted}) : kSuccess;
}

int SetLinuxLunUDevNamePerHBA(SDMDevice& port, const LunNameRequest& request) {
    if (int refused = CheckUdevOSSupport()) return refused;
    const SDMLun* lun = find_requested(port, request).lun;
    if (!lun) return say(no_such_lun(request));
    return say(IsSupportedUDevLunType(*lun) ? add_name(port, request) : unsupported_type(request));
}

int DisplayPersistentNamesForSpecificLun(const SDMDevice& port, const SDMTarget& target, const SDMLun& lun) {
    const LunNameRequest ids = {target.DiscTargetProperty.TargetID, lun.LunID, ""};
    if (!IsSupportedUDevLunType(lun)) return say(unsupported_type(ids));
    DisplayLunInfo(lun, LunForm::Brief);
    std::string text;
    if (u32 error = GetUdevLunName(port, ids.target, ids.lun, text))
        return say(not_read(kLunNameReadFailed, ids, error));
    const UdevNameList names = BuildUDevNameList(text);
    if (names.empty()) return report(kLunNameNotFound, "Persistent LUN Name            :  ");
    PrintUdevNameList(names);
    return 0;
}

u32 XML_EmitOnlyThisLunUdevInfo(const SDMDevice& port, const SDMTarget& target, const SDMLun& lun) {
    std::string names = "Unsupported";
    const u32 error = IsSupportedUDevLunType(lun)
                          ? GetUdevLunName(port, target.DiscTargetProperty.TargetID, lun.LunID, names)
                          : u32{SDM_OK};
    xml_lun_with_names(lun, error ? "N/A" : names);
    return error;
}

int XML_EmitUdevLunInfo(LunChoice choice) {
    int result = 0;
    xml_luns(choice, [&](const SDMDevice& port, const SDMTarget& target, const SDMLun& lun) {
        const u32 error = XML_EmitOnlyThisLunUdevInfo(port, target, lun);
        const LunNameRequest ids = {target.DiscTargetProperty.TargetID, lun.LunID, ""};
        if (error) result = say(not_read(static_cast<int>(error), ids, error));
    });
    return result;
}

int CheckUdevOSSupport() {
    if (DetectLinuxIOCTLModuleDriver() || DetectLinuxVmWareDriver()) return report_unsupported_driver();
    return isLinux24Kernel() ? report(kLunNameKernelUnsupported, "Option is unsupported with 2.4 kernel!")
                             : 0;
}

bool IsSupportedUDevLunType(const SDMLun& lun) {
    VTCXLogMessage(kDebug, "IsSupportedUDevLunType: LUN %d: %d", lun.LunID, !is_array_controller(lun));
    return !is_array_controller(lun);
}

u32 GetUdevLunName(const SDMDevice& port, u16 target, u16 lun, std::string& names) {
    const u32 status = read_names(port, target, lun, names);
    if (is_read(status)) return SDM_OK;
    VTCXLogMessage(kDebug, "GetUdevLunName: SDGetLunUdevName() failed with error 0x%x (%s)!", status,
                   SDGetErrorString(status));
    return status;
}

void CreateUDevTargetLunList(LunNameRequests& requests, LunNameRequest request) {
    if (!std::ranges::count(requests, request)) requests.push_back(std::move(request));
}

UdevNameList BuildUDevNameList(const std::string& names) {
    const std::vector<std::string_view> parts = base::tokens(names, "; ");
    return {parts.begin(), parts.end()};
}

void PrintUdevNameList(const UdevNameList& names) {
    for (std::size_t i = 0; i < names.size(); ++i)
        dkmoPrint(base::format("Persistent LUN Name %3zu        : %s", i, names[i].c_str()));
}

int CheckDuplicateExistingUdevNames(const UdevNameList& names, const std::string& name) {
    auto same = [&](const std::string& other) { return base::same_word(other, name); };
    return std::ranges::any_of(names, same) ? kLunNameExists : kSuccess;
}

std::string lun_name_fault(UdevNameFault fault) {
    if (fault == kNoName) return "The LUN name cannot be empty!\n";
    if (fault == kNameTooLong)
        return base::format("The LUN name can not exceed %zu characters!\n", kLongestLunName);
    return "The LUN name must consist of the alphabetic characters [a-z] and [A-Z], the "
           "numeric characters "
           "[0-9] and special characters. Special characters must conform to existing "
           "platform udev rules. "
           "It must also be non-empty and no more than 80 characters long!";
}

UdevNameFault ValidateUdevLUNNames(const std::string& name) {
    constexpr char kAllowed[] = "abcdefghijklmnopqrstuvwxyz0123456789_@#%";
    if (name.empty()) return kNoName;
    if (name.size() > kLongestLunName) return kNameTooLong;
    if (name[0] == '/') return kNameIsPath;
    return base::lower(name).find_first_not_of(kAllowed) == name.npos ? kNameIsGood : kBadCharacter;
}
