// The reset of an adapter's chip, and the wait until all ports are back.
#include "base/host.h"
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/flash.h"
#include "nicmgr/ground/addresses.h"

namespace {
using namespace std::chrono_literals;
using Addresses = std::vector<CNA_MACADDR>;

// The permanent addresses of all ports of the network driver that answer.
CNA_STATUS frGetInstalledPorts(Addresses& addresses) {
    nic::InterfaceList names;
    if (nic::cv_get_adapter_ports(names) != nic::CV_OK) return CNA_STATUS_NOT_SUPPORTED;
    for (const std::string& name : names) {
        const nic::OpenInterface open(name);
        CNA_MACADDR address = {};
        const CV_STATUS status = open.status() ? open.status() : cna_get_permanent_mac(name, address);
        if (status && !is_set(address))
            LOG_DEBUG("frGetInstalledPorts(): skipping %s, error %u", name.c_str(), status);
        else
            addresses.push_back(address);
    }
    return CNA_STATUS_OK;
}

bool are_back(const Addresses& before) {
    Addresses now;
    frGetInstalledPorts(now);
    if (now.size() != before.size()) {
        LOG_INFO("cnaChipReset(): freshAddrCount (%zu) != baseAddrCount (%zu) after chip_reset", now.size(),
                 before.size());
        return false;
    }
    for (const CNA_MACADDR& address : before) {
        if (std::find(now.begin(), now.end(), address) != now.end()) continue;
        LOG_INFO("cnaChipReset(): original macaddr [%s] not found after chip_reset)",
                 text_of(address).c_str());
        return false;
    }
    return true;
}

CNA_STATUS reset_and_wait(const std::string& ifname, const Addresses& before) {
    constexpr int kRounds = 60;
    if (CV_STATUS status = nic::cv_nic_chip_reset(ifname)) {
        LOG_ERROR("cnaChipReset(): cv_nic_chip_reset() failed with error %d", status);
        return cnaCVStatusToCNAStatus(status);
    }
    for (int round = 0; round < kRounds; ++round) {
        if (are_back(before)) return CNA_STATUS_OK;
        base::host::wait(1s);
    }
    LOG_ERROR("cnaChipReset(): Not all ports were restored after chip reset");
    return CNA_STATUS_TIMEOUT;
}

CNA_STATUS reset_in_turn(Adapter& adapter) {
    const WriteLock lock;  // a reset in the middle of another process's update would start half an image
    if (!lock) return CNA_STATUS_MUTEX;
    Addresses before;
    if (CNA_STATUS status = frGetInstalledPorts(before))
        LOG_ERROR("cnaChipReset(): frGetInstalledPorts() failed with error %d", status);
    return with_interface(Use::Writes, adapter, [&] { return reset_and_wait(adapter.netCfgGuid, before); });
}
}  // namespace

CNA_STATUS cnaIsChipResetSupported(CNA_HANDLE handle, CNA_BOOLEAN* supported) {
    if (!supported) return CNA_STATUS_BAD_PARAMETER;
    *supported = CNA_FALSE;
    return exported([&] {
        Adapter adapter;
        AdapterClass kind;
        if (CNA_STATUS status = checked_adapter("cnaIsChipResetSupported", handle, adapter)) return status;
        if (adapter.accessMode != AccessMode::Fr || cnaIsOrvellAdapter(handle)) return CNA_STATUS_OK;
        if (CNA_STATUS status = classify(adapter, kind)) return status;
        *supported = kind == AdapterClass::R7VOrOrvell;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaChipReset(CNA_HANDLE handle) {
    const char* call = __func__;
    return exported([&] {
        Adapter adapter;
        CachedPort cached;
        if (CNA_STATUS status = checked_adapter(call, handle, adapter)) return status;
        if (adapter.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
        if (CNA_STATUS status = cached_adapter(call, adapter, nullptr, cached)) return status;
        const CNA_STATUS status = reset_in_turn(adapter);
        if (status == CNA_STATUS_OK) base::host::wait(60s);  // for links and storage functions
        return status;
    });
}

CNA_STATUS cnaIsolateCorvaneNics() { return CNA_STATUS_NOT_SUPPORTED; }
CNA_STATUS cnaRestoreCorvaneNics() { return CNA_STATUS_NOT_SUPPORTED; }
