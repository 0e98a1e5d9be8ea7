// What an administrator does with a switch: look at it, give it an address, change its password.
#pragma once
#include "fc/fabric/switch/address.h"
#include "fc/fabric/switch/login.h"

struct SwitchInfoRecord : SwitchAttributeRecord {
    int status;  // a SwitchCallStatus
    const char* error;
};
SwitchInfoRecord GetSwitchAttributes(const SwitchLoginInfo& login);                  // silent
std::optional<SwitchAttributeRecord> QuerySwitchInfo(const SwitchLoginInfo& login);  // tells the user why not

// 0, or kSwitchQueryFailed.
int DisplaySwitchInformation(const SwitchLoginInfo& login);
int XML_DisplaySwitchInformation(const SwitchLoginInfo& login);

// Tells the user what came of it, too.
bool change_switch_address(const base::Wwn& switch_name, const SwitchAddresses& wanted);
// The same for scripts, which know one status whatever came of it.
int SetSwitchIPAddress(const base::Wwn& switch_name, const SwitchAddresses& wanted);

// Of the account that logs in. A SwitchCallStatus.
int SwitchChangeUserPassword(const SwitchLoginInfo& login, const std::string& new_password);
