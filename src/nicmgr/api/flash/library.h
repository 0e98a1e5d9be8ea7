// The flash-update library on adapters of the network driver. Its port is the address of an interface's name.
#pragma once
#include <mutex>
#include <string>

#include "flash_update.h"
#include "nicmgr/types.h"

// The library serves one call at a time: this holds it for a scope, with the callbacks in place. Whoever
// needs the mutex between processes, too, takes that first.
class [[nodiscard]] FlashLibrary {
  public:
    FlashLibrary();

  private:
    std::lock_guard<std::recursive_mutex> turn_;
};
inline void* port_id(const std::string& ifname) { return const_cast<std::string*>(&ifname); }

CNA_STATUS cnaCVFUStatusToCNAStatus(CVFU_STATUS status);
CNA_STATUS library_result(const char* caller, const char* name,
                          CVFU_STATUS status);  // the same, and logs a failure

void cnaCVFULogMsg(int level, const char* text);
CVFU_STATUS cnaCVFUReadFlashRegion(void* port, int region, int size, uint8_t* buffer);
CVFU_STATUS cnaCVFUWriteFlashRegion(void* port, int region, int size, uint8_t* buffer);
CVFU_STATUS cnaCVFUGetFlashLayoutTable(void* port, CVFU_FLASH_LAYOUT_TABLE** table, uint32_t* size);
