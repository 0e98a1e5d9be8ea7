#include "fc/fabric/topology/config_server.h"

#include "core/runtime/log.h"

namespace {

struct Query {
    u16 command;
    u16 answer_size;
    ct::LogWords words;
};

// clang-format off
constexpr Query kGiel  = {0x0101,  416, {"GetInterconnectElementList"}};
constexpr Query kGiet  = {0x0111,   20, {"GetInterconnectElementType"}};
constexpr Query kGdid  = {0x0112,   20, {"GetInterconnectElementDomainID"}};
constexpr Query kGmid  = {0x0113,   20, {"GetInterconnectElementManagementAddress"}};
constexpr Query kGfn   = {0x0114,   24, {"GetInterconnectElementFabricName"}};
constexpr Query kGmal  = {0x0116, 8181, {"GetInterconnectElementManagementAddressList"}};
constexpr Query kGpl   = {0x0118, 6176, {"GetInterconnectElementPortType"}};
constexpr Query kGppn  = {0x0122,   20, {"GetInterconnectElementPhyscalPortNumber"}};
constexpr Query kGapnl = {0x0124, 6176, {"GetInterconnectElementAttachedPorts", "Get Attached Ports", "\n"}};
constexpr Query kGps   = {0x0126,   24, {"GetInterconnectElementPortState", "Get Port Status"}};
constexpr Query kGpsc  = {0x0127,   20, {"GetInterconnectElementPortSpeedCap", "Get Port Speed Capibilities", "\n"}};
// clang-format on

ElementAnswer ask(u32 handle, const Query& query, base::Bytes name) {
    ct::Request request(ct::kConfigurationServer, query.command, ct::kPayload + name.size(),
                        query.answer_size);
    base::store_bytes(request.bytes, ct::kPayload, name);
    return ct::accepted(ct::carry(handle, std::move(request)), query.words);
}

struct Word {
    u32 code;
    const char* text;
};

void log_word(u32 code, std::initializer_list<Word> words, const char* other) {
    auto word = std::ranges::find(words, code, &Word::code);
    CoreLogMessage(kDebug, "%s", word == words.end() ? other : word->text);
}

}  // namespace

ElementAnswer GetInterconnectElementList(u32 handle) { return ask(handle, kGiel, {}); }
ElementAnswer GetInterconnectElementType(u32 handle, const base::Wwn& element) {
    return ask(handle, kGiet, element.bytes);
}
ElementAnswer GetInterconnectElementDomainID(u32 handle, const base::Wwn& element) {
    return ask(handle, kGdid, element.bytes);
}
ElementAnswer GetInterconnectElementManagementAddress(u32 handle, const base::Wwn& element) {
    return ask(handle, kGmid, element.bytes);
}
ElementAnswer GetInterconnectElementFabricName(u32 handle, const base::Wwn& element) {
    return ask(handle, kGfn, element.bytes);
}
ElementAnswer GetInterconnectElementManagementAddressList(u32 handle, const base::Wwn& element) {
    return ask(handle, kGmal, element.bytes);
}
ElementAnswer GetInterconnectElementPortType(u32 handle, const base::Wwn& element) {
    return ask(handle, kGpl, element.bytes);
}
ElementAnswer GetInterconnectElementPhyscalPortNumber(u32 handle, const base::Wwn& port) {
    return ask(handle, kGppn, port.bytes);
}
ElementAnswer GetInterconnectElementAttachedPorts(u32 handle, const base::Wwn& port) {
    return ask(handle, kGapnl, port.bytes);
}
ElementAnswer GetInterconnectElementPortState(u32 handle, const base::Wwn& port) {
    return ask(handle, kGps, port.bytes);
}
ElementAnswer GetInterconnectElementPortSpeedCap(u32 handle, const base::Wwn& port) {
    return ask(handle, kGpsc, port.bytes);
}

void printInterconnectElementType(u32 type) {
    log_word(type, {{0, "UNKNOWN Type."}, {1, "Switch Type."}, {2, "Hub Type."}, {3, "Bridge Type."}},
             "Reserved.");
}

void printInterconnectElementPortType(u8 type) {
    log_word(type,
             {{0x00, "UNKNOWN Port Type."},
              {0x01, "N_Port Type."},
              {0x02, "NL_Port Type."},
              {0x03, "F/NL_Port Type."},
              {0x7F, "NX_Port Type."},
              {0x81, "F_Port Type."},
              {0x82, "FL_Port Type."},
              {0x84, "E_Port Type."},
              {0x85, "B_Port Type."}},
             "Vendor Specific/Reserved Port Type.");
}

void printInterconnectElementPortModuleType(u32 type) {
    log_word(type,
             {{1, "UNKNOWN Module Type."},
              {2, "Other Module Type."},
              {3, "GBIC Module Type."},
              {4, "Embedded Module Type."},
              {5, "GLM Module Type."},
              {6, "GBIC With Serial Number Module Type."},
              {7, "GBIC Without Serial Number Module Type."},
              {8, "SFP With Serial Number Module Type."},
              {9, "SFP Without Serial Number Module Type."}},
             "Reserved Module Type.");
}

void printInterconnectElementTXPortType(u32 type) {
    log_word(type,
             {{1, "UNKNOWN TX Port Type."},
              {2, "Long wave laser - LL (1550nm)."},
              {3, "Short wave laser - SN (850nm)."},
              {4, "Long wave laser Cost reduced - LC (1310nm)."},
              {5, "Electrical - EL."}},
             "Reserved TX Port Type.");
}

void printInterconnectElementPortState(u32 state) {
    log_word(state,
             {{0, "UNKNOWN Port State."},
              {1, "Online - a frame maybe passed through the port."},
              {2, "Online - a frame can not be passed through the port."},
              {3, "Testing - the port is in a test state."},
              {4, "Fault - the port is not operational."}},
             "Vendor Specific/Reserved Port State.");
}

void printInterconnectElementPortOpSpeed(u32) {
    CoreLogMessage(kDebug, "Vendor Specific/Reserved Port Operational Speed.");
}
