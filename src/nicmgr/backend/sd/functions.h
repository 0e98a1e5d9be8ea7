// The FCoE functions of Kallor adapters. The FC library knows them as numbered instances and nothing of
// Ethernet: their identity comes from VPD and flash.
#pragma once
#include <map>
#include <optional>

#include "base/bytes.h"
#include "nicmgr/adapters.h"
#include "nicmgr/ground/handles.h"

bool sdIsEthernetAdapter(const FcDevice& device);
// Puts that of the VPD into the record. One with an unprintable character becomes "invalid sn".
std::string sdGetNodeSerialNo(const FcDevice& device, DEVICENODEPROPERTY& node);

CNA_STATUS sdGetVPDField2(const FcDevice& device, const char* keyword, std::string& text);
CNA_STATUS sdGetVPDInfo2(const FcDevice& device, CNA_VPD_INFO& info);

// Of either port, through any function of the adapter; all zero where the flash has none.
struct FlashAddresses {
    CNA_MACADDR permanent{}, configured{};
    CNA_MACADDR current() const;
};
CNA_STATUS sdGetDeviceFlashMacAddrs(const FcDevice& device, u32 port, FlashAddresses& addresses);

// From the port's NVRAM region.
struct FcoeNames {
    CNA_WWN wwn{};
    CNA_MACADDR address{};
};
CNA_STATUS read_fcoe_names(const FcDevice& device, u32 port, FcoeNames& names);

struct KallorFunction {
    u32 instance;
    SharedFcDevice device;
    DEVICENODEPROPERTY node;
    std::string serial;
    u32 adapter;  // in the order in which serial numbers first appear
    u32 port;     // how many functions of its adapter came before it
};

// Goes through the library's instances, and passes over those that fail or are something else.
//     for (KallorScan scan(__func__, kMostFcInstances); auto function = scan.next();) ...
class KallorScan {
  public:
    KallorScan(const char* caller, u32 instances) : caller_(caller), instances_(instances) {}
    std::optional<KallorFunction> next();
    bool out_of_handles() const { return out_of_handles_; }  // some instance could not be looked at

  private:
    void number(KallorFunction& function);

    struct Met {
        u32 adapter, first_instance, functions;
    };
    const char* const caller_;
    const u32 instances_;
    u32 instance_ = 0;
    std::map<std::string, Met> met_;
    std::string last_serial_;
    bool out_of_handles_ = false;
};
