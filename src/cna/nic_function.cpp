#include "cna/nic_function.h"

#include "base/text.h"
#include "cna/page.h"
#include "core/model/ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/per_command.h"
#include "nicmgr/adapters.h"
#include "nicmgr/library.h"

namespace {

PerCommand<bool> g_searched;  // a search of the host takes long, and a report asks for every port

// Only the library's cache knows the functions of later chips. The host program may use the library too, so
// it stays loaded and gets its mode back.
class CacheMode {
  public:
    CacheMode() {
        cnaLoadLibrary();
        cnaSetCacheDataMode(CNA_TRUE);
        if (!std::exchange(*g_searched, true)) cnaRefreshCacheData();  // its result tells of other adapters
    }
    ~CacheMode() { cnaSetCacheDataMode(before_); }

  private:
    CNA_BOOLEAN before_ = cnaIsCacheDataMode();
};

template <CNA_STATUS (*kClose)(CNA_HANDLE)>
struct Open {
    CNA_HANDLE handle = 0;
    ~Open() {
        if (handle) kClose(handle);
    }
};

bool is_board_of(const CNA_ADAPTER_PROPERTIES& adapter, const SDMDevice& port) {
    const std::string serial(base::trim(base::field_text(adapter.SerialNumber)));
    return !serial.empty() && (serial == base::trim(GetAdapterSerialNo(&port)) ||
                               serial == base::trim(GetAdapterSerialNoFromAPIs(&port)));
}

}  // namespace

CNA_STATUS with_nic_function(const SDMDevice& port, const std::function<CNA_STATUS(CNA_HANDLE)>& ask) {
    const TurnForWriter meanwhile;
    const CacheMode mode;
    CNA_UINT32 adapters = 0;
    if (CNA_STATUS status = cnaGetNumberOfAdapters(&adapters)) return status;
    for (CNA_UINT32 number = 0; number < adapters; ++number) {
        Open<cnaCloseAdapter> adapter;
        CNA_ADAPTER_PROPERTIES board{};
        if (cnaOpenAdapter(number, &adapter.handle) || cnaGetAdapterProperties(adapter.handle, &board) ||
            !is_board_of(board, port))
            continue;
        for (CNA_UINT32 index = 0; index < board.EthernetPortCount; ++index) {
            Open<cnaClosePort> function;
            CNA_PORT_PROPERTIES link{};
            if (!cnaOpenPortByAdapter(adapter.handle, index, &function.handle) &&
                !cnaGetPortProperties(function.handle, &link) && link.PhysPortNo == port_on_board(port))
                return ask(function.handle);
        }
    }
    return CNA_STATUS_NOT_FOUND;
}
