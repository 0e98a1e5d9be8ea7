// The numbers by which a host names its open adapters, ports and tests, and what stands behind each.
//
// A call works on a copy of the payload, so another thread may close the handle meanwhile.
#pragma once
#include <memory>
#include <string>

#include "nicmgr/ground/fc_library.h"
#include "nicmgr/types.h"

// The back end that serves an adapter or port.
enum class AccessMode : u8 {
    None = 0,  // an interface that neither back end knows
    Demo = 1,  // the property file
    Sd = 2,    // the FC library: Kallor
    Fr = 3,    // the network driver: R7, R7V, Orvell, Breska
};

struct cna_adapter_data {
    AccessMode accessMode = AccessMode::None;
    std::string serialNo{};
    u16 deviceID = 0;
    u32 demoIndex = 0;         // its place in the property file, as far as known
    u32 deviceInstance = 0;    // Sd
    SharedFcDevice device{};   // Sd
    std::string netCfgGuid{};  // Fr: the interface of its first port
};

struct cna_port_data {
    AccessMode accessMode = AccessMode::None;
    std::string serialNo{};
    u16 deviceID = 0;
    CNA_MACADDR portPhysAddr{}, portCurrAddr{};  // the first is its identity
    u32 devicePortNo = 0;
    // Its place in the property file, as far as known. The second is an Fr port's PCI function.
    u32 demoAdapterIndex = 0, demoPortIndex = 0;
    SharedFcDevice device{};   // Sd; null until the function has been looked for
    std::string netCfgGuid{};  // Fr: its interface
};

// A payload, for the length of one call. The cache build has ports without a handle.
struct Adapter : cna_adapter_data {
    CNA_HANDLE handle = 0;
    bool confirmed = false;  // this call has seen that the device is still the adapter's
};
struct Port : cna_port_data {
    CNA_HANDLE handle = 0;
    bool confirmed = false;  // likewise
};

class PortTest;

// All answer CNA_STATUS_MUTEX while the library is not loaded, and CNA_STATUS_INVALID_HANDLE for a number
// that is not open or names another kind of thing.
CNA_STATUS cnaCreateAdapterHandle(CNA_HANDLE& handle, const cna_adapter_data& adapter);
CNA_STATUS cnaCreatePortHandle(CNA_HANDLE& handle, const cna_port_data& port);
CNA_STATUS cnaCreateTestHandle(CNA_HANDLE& handle, std::shared_ptr<PortTest> test);

CNA_STATUS cnaParseAdapterHandle(CNA_HANDLE handle, Adapter& adapter);
CNA_STATUS cnaParsePortHandle(CNA_HANDLE handle, Port& port);
CNA_STATUS cnaParseTestHandle(CNA_HANDLE handle, std::shared_ptr<PortTest>& test);

// Keeps for the next call where this one has found the adapter or port, if the handle is still its own.
void remember(const Adapter& adapter);
void remember(const Port& port);

CNA_STATUS cnaDeleteHandle(CNA_HANDLE handle);
void cnaInitHandles();  // ends them all
