#include "hbacli/failover.h"

#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "core/driver/balance.h"
#include "core/driver/failover.h"
#include "core/driver/features.h"
#include "core/driver/guard.h"

namespace {

enum Code : u32 {
    kSetCurrentPath = 0xC07479CB,
    kGetStatistics,
    kResetStatistics,
    kGetBalance = 0xC07479D3,
    kSetBalance,
};

u32 exchange_live(u32 handle, u32 code, FOTGTLBDATALIST& list) {
    int instance = 0;
    if (check_handle(handle, &instance) != 0 || instance < 0 || instance >= std::ssize(api_priv_data))
        return SDM_NOT_FOUND;
    list.Reserved0 = api_priv_data[instance].DriverInstance;
    const base::MutableBytes bytes = {reinterpret_cast<u8*>(&list), sizeof list};
    return code == kGetBalance ? CvFailOverDeviceIoControl(handle, code, {}, bytes)
                               : CvFailOverDeviceIoControl(handle, code, bytes, {});
}

u32 cvfoapi_get_set_lbtype(u32 handle, int instance, const char* verb,
                           const std::function<u32(const std::string& driver)>& work) {
    const auto driver = driver_of(handle);
    if (!driver) return SDM_NOT_FOUND;
    if (cvapi_hba_support_new_cfg_store(handle, instance)) return work(*driver);
    std::printf("%s LB not supported\n", verb);
    return SDM_NOT_SUPPORTED;
}

}  // namespace

u32 ISDFoSetCurrentPath(u32 handle, const FOCURRENTPATH* path, int) {
    return driver_call([&]() -> u32 {
        if (!path) return SDM_INVALID_PARAMETER;
        std::vector<u8> request = request_for(path->HbaInstance, 32);
        store_address(request, path->HbaAddr);
        request[18] = path->NewCurrentPathIndex;
        request[19] = path->FailoverType;
        return CvFailOverDeviceIoControl(handle, kSetCurrentPath, request, {});
    });
}

u32 ISDFoGetStatistics(u32 handle, int instance) {
    return driver_call([&]() -> u32 {
        std::array<u8, 4> ignored{};
        return CvFailOverDeviceIoControl(handle, kGetStatistics,
                                         request_for(number_now(handle, instance), 32), ignored);
    });
}

u32 ISDFoResetStatistics(u32 handle, int instance) {
    return driver_call([&]() -> u32 {
        return CvFailOverDeviceIoControl(handle, kResetStatistics,
                                         request_for(number_now(handle, instance), 32), {});
    });
}

u32 ISDFoGetLBPolicy(u32 handle, int instance, FOTGTLBDATALIST* list, int persistent) {
    if (!list) return SDM_INVALID_PARAMETER;
    return driver_call([&] {
        if (!persistent) return exchange_live(handle, kGetBalance, *list);
        return cvfoapi_get_set_lbtype(handle, instance, "Get", [&](const std::string& driver) {
            BalanceItems items;
            const u32 status = cvfoapi_get_all_lbtype(driver, items);
            return status == SDM_OK ? cvfoapi_get_lbtype(items, *list) : status;
        });
    });
}

u32 ISDFoSetLBPolicy(u32 handle, int instance, const FOTGTLBDATALIST* list, int persistent) {
    if (!list) return SDM_INVALID_PARAMETER;
    return driver_call([&] {
        FOTGTLBDATALIST copy = *list;
        if (!persistent) return exchange_live(handle, kSetBalance, copy);
        return cvfoapi_get_set_lbtype(handle, instance, "Set", [&](const std::string& driver) {
            return cvfoapi_set_all_lbtype(
                driver, [&](BalanceItems& items) { return cvfoapi_set_lbtype(items, copy); });
        });
    });
}

int q_system(const char* command_line) {
    constexpr int kNotStarted = 127;
    const int exit_code = base::guarded(kNotStarted, [&] {
        std::vector<std::string> words = base::split(command_line, ' ');
        std::erase(words, "");
        return base::host::run(words).exit_code;
    });
    return (exit_code == kNotStarted ? 1 : exit_code) << 8;
}
