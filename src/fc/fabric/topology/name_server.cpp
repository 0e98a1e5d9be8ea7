#include "fc/fabric/topology/name_server.h"

#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "port/targets/lookup.h"

namespace {

enum Command : u16 { kGftId = 0x0117, kGffId = 0x011F, kGidPn = 0x0121, kGpnFt = 0x0172, kGnnFt = 0x0173 };
constexpr std::size_t kFeaturesAnswer = 144, kTypesAnswer = 48, kListAnswer = 1040;

void dump(const char* title, base::Bytes bytes) {
    CoreLogMessage(kDebug, "\n %s", title);
    PrintBuffer(bytes);
}

void dump_answer(const char* subject, const ct::Answer& answer) {
    CoreLogMessage(kDebug, "\n %s Response Buffer(Response from name server)", subject);
    PrintBuffer(answer.bytes);
}

ct::Request about_id(Command command, u32 id, std::size_t answer_size) {
    ct::Request request(ct::kNameServer, command, ct::kPayload + 4, answer_size);
    base::store_be32(request.bytes, ct::kPayload, id & 0xFFFFFF);
    dump("SendCtRftIdFcp Request Buffer", request.bytes);
    return request;
}

ct::Exchange about_own_port(u32 handle, Command command, std::size_t answer_size) {
    HBA_PORTATTRIBUTES port{};
    u32 status = HBA_GetAdapterPortAttributes(handle, 0, &port);
    if (status != HBA_STATUS_OK) return {status, false, {}};
    return ct::carry(handle, port, about_id(command, port.PortFcId, answer_size));
}

struct NameList {
    Command command;
    const char *operation, *kind, *after_name;
};

// The answer has no count; a bit in the first byte marks its last entry.
std::vector<base::Wwn> listed_names(const ct::Answer& answer, const NameList& list) {
    constexpr std::size_t kEntrySize = 16, kNameAt = 8;
    constexpr u8 kLast = 0x80;
    std::vector<base::Wwn> names;
    for (std::size_t at = ct::kPayload; base::holds(answer.bytes, at, kEntrySize); at += kEntrySize) {
        names.push_back(base::load_record<base::Wwn>(answer.bytes, at + kNameAt));
        CoreLogMessage(kDebug, "%zu:\t", names.size());
        PrintWWN(names.back());
        CoreLogMessage(kDebug, "%s", list.after_name);
        if (base::load_u8(answer.bytes, at) & kLast) break;
    }
    return names;
}

u32 list_names(u32 handle, const NameList& list, base::Wwn* selection) {
    constexpr u8 kScsi = 8;
    ct::Request request(ct::kNameServer, list.command, ct::kPayload + 4, kListAnswer);
    base::store_u8(request.bytes, ct::kPayload + 3, kScsi);
    ct::Exchange exchange = ct::carry(handle, request);
    if (exchange.status != HBA_STATUS_OK) {
        CoreLogMessage(kDebug, "%s - Status Error %x", list.operation, exchange.status);
        return exchange.status;
    }
    if (selection) CoreLogMessage(kDebug, "Select the %s Name ", list.kind);
    std::vector<base::Wwn> names = listed_names(exchange.answer, list);
    if (!selection) return HBA_STATUS_OK;

    int number = 0;
    if (DKMO_GetMenuUserInput(number) != 0 || number < 1 || static_cast<std::size_t>(number) > names.size()) {
        CoreLogMessage(kDebug, "Invalid Selection ");
        return HBA_STATUS_OK;
    }
    *selection = names[static_cast<std::size_t>(number - 1)];
    CoreLogMessage(kDebug, "\n\t %sWWN Entered: ", list.kind);
    PrintWWN(*selection);
    CoreLogMessage(kDebug, "\n");
    return HBA_STATUS_OK;
}

}  // namespace

std::optional<ct::Answer> GetPortIDFromPortName(u32 handle, const base::Wwn& port_name) {
    ct::Request request(ct::kNameServer, kGidPn, ct::kPayload + 8, ct::kPayload + 4);
    base::store_bytes(request.bytes, ct::kPayload, port_name.bytes);
    dump("GID_PN Request Buffer", request.bytes);
    auto answer = ct::accepted(ct::carry(handle, request), {"GetPortIDFromPortName"});
    if (answer) dump_answer("Get Port ID from Port Name", *answer);
    return answer;
}

std::optional<ct::Answer> GetPortFC_4_Feautures(u32 handle, const base::PortId& id) {
    ct::Request request = about_id(kGffId, port_id_number(id), kFeaturesAnswer);
    auto answer = ct::accepted(ct::carry(handle, request), {"GetPortFC_4_Feautures"});
    if (answer) dump_answer("GetPortFC_4_Feautures", *answer);
    return answer;
}

u32 GetFC_4_Feautures(u32 handle) {
    ct::Exchange exchange = about_own_port(handle, kGffId, kFeaturesAnswer);
    if (auto answer = ct::accepted(exchange, {"GetFC_4_Feautures"}))
        dump_answer("GetFC_4_Feautures", *answer);
    return exchange.status;
}

u32 GetFC_4_Types(u32 handle) {
    ct::Exchange exchange = about_own_port(handle, kGftId, kTypesAnswer);
    if (exchange.status == HBA_STATUS_OK)
        dump_answer("GetFC_4_Types", exchange.answer);
    else
        CoreLogMessage(kDebug, "GetFC_4_Types - Status Error %x", exchange.status);
    return exchange.status;
}

u32 GetPortNames(u32 handle, base::Wwn* selection) {
    return list_names(handle, {kGpnFt, "GetPortNames", "Port", "\n"}, selection);
}

u32 GetNodeNames(u32 handle, base::Wwn* selection) {
    return list_names(handle, {kGnnFt, "GetNodeNames", "Node", " "}, selection);
}
