// What the bridge engine answers: logs, panic record, parameters, counters.
#include "core/runtime/command.h"
#include "fc/bridge/logs.h"
#include "fc/bridge/panic.h"
#include "fc/bridge/parameters.h"
#include "port/bridge/counters.h"
#include "tests/fuzz/fuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    const base::Bytes block(data, size);
    command.bSilent = true;
    // Inputs of odd size are printed as XML, the others as plain output.
    command.bXmlOutPut = size % 2;
    // The table is read from at most the first 100 bytes, but each ring gets the whole block, with
    // entry counts and sizes that come from the input.
    for (const VestraLogTableEntry& log :
         BuildLogTableEntryList(block.first(std::min<std::size_t>(size, 100))))
        LogRing{block, log.entries, log.entry_size, log.id}.print();
    PrintPanicLogData(block);
    XML_EmitVestraParametersSettingInfo(UpdateVestraLocalParams(block, size % 3 == 0));
    print_field_table(FCPortStatTable(), block);
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    // The 2 and 16 stored below are the factors in this size, so change them together.
    std::vector<u8> panic(168 + 2 * 16 + 1700, 'a');
    base::store_le32(panic, 152, 2);
    base::store_le32(panic, 156, 16);
    return {panic};
}
