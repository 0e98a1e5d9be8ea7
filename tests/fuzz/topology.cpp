// The fabric's answers, through the scan and both reports. An input is a row of answers, each with a length
// byte; when it is used up, the fabric is silent.
#include "base/outside/hbaapi.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "fc/fabric/topology/lists.h"
#include "fc/fabric/topology/report.h"
#include "tests/fuzz/fuzz.h"

namespace {
base::Bytes answers;
constexpr std::size_t kPreamble = 16, kUnit = 2;
}  // namespace

// These two take the place of the library's.
u32 HBA_GetNumberOfAdapters() { return 1; }

u32 HBA_SendCTPassThruV2(u32, HBA_WWN, void*, u32, void* response, u32* size) {
    if (answers.empty()) return HBA_STATUS_ERROR;
    const base::Bytes payload = answers.subspan(1, std::min(answers[0] * kUnit, answers.size() - 1));
    answers = answers.subspan(1 + payload.size());
    const base::MutableBytes answer(static_cast<u8*>(response), *size);
    base::store_be16(answer, 8, 0x8002);
    base::store_bytes(answer, kPreamble, payload.first(std::min(payload.size(), answer.size() - kPreamble)));
    *size = static_cast<u32>(kPreamble + payload.size());  // also when it is more than fits
    return HBA_STATUS_OK;
}

// A switch with an address and a port, to which a disk of the default machine is attached.
std::vector<std::vector<u8>> fuzz_seeds() {
    const std::vector<u8> one_name = {0, 0, 0, 1, 0x22, 0, 0xC4, 0xE5, 0x1A, 1, 0, 0, 0, 8, 3, 0x81};
    std::vector<u8> address = {0, 0, 0, 1, 11, 'x', ':', '/', '/', '1', '.', '2', '.', '3', '.', '4'};
    address.resize(260);
    std::vector<u8> seed;
    for (const std::vector<u8>& answer : std::vector<std::vector<u8>>{one_name,
                                                                      {0, 0, 0, 1},
                                                                      {0, 1},
                                                                      address,
                                                                      one_name,
                                                                      {0, 0, 0, 5},
                                                                      {0, 0, 0, 0x81, 0, 0, 0, 1},
                                                                      one_name}) {
        seed.push_back(static_cast<u8>(answer.size() / kUnit));
        seed.insert(seed.end(), answer.begin(), answer.end());
    }
    return {seed};
}

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    g_bOperateInQuietMode = 1;
    command.bSilent = true;
    answers = {data, size};
    require(OSSUpdateCoreFabricDevices() == 0, "no answer stops the scan");
    const ElementList elements = CopyHostTopology();
    require(elements.size() <= 33, "no more elements than an answer holds");
    for (TopologyForm form : {TopologyForm::kText, TopologyForm::kXml})
        PrintInterConnectElementList(elements, form);
    return 0;
}
