// Demo mode: a port's settings are keys of the property file. A setter changes only keys that the file has.
#pragma once
#include "nicmgr/backend/access.h"
#include "nicmgr/backend/property_index.h"
#include "nicmgr/statistics.h"

// The keys of one port, read or written one after the other until one fails.
template <typename File>
class DemoKeys {
  public:
    DemoKeys(File& file, Place place) : file_(file), place_(place) {}

    template <typename T>
    void read(std::string_view name, T& value) {
        if (!status) status = cnaDemoGet(file_, place_.key(name), value);
    }
    template <typename T>
    void write(std::string_view name, const T& value) {
        if (!status) status = cnaDemoSet(file_, place_.key(name), value);
    }

    CNA_STATUS status = CNA_STATUS_OK;

  private:
    File& file_;
    const Place place_;
};
using KeyReader = DemoKeys<const PropertyFile>;
using KeyWriter = DemoKeys<PropertyFile>;

CNA_STATUS read_demo_port(Port& port, const std::function<void(KeyReader&)>& read);
CNA_STATUS write_demo_port(Port& port, const std::function<void(KeyWriter&)>& write);

// A setting that is one key: demo_key<u32, "flowControl">.
template <std::size_t N>
struct KeyName {
    constexpr KeyName(const char (&name)[N]) { std::copy_n(name, N, text); }
    char text[N];
};
template <typename T, KeyName key>
CNA_STATUS get_demo_key(Port& port, T& value) {
    return read_demo_port(port, [&](KeyReader& keys) { keys.read(key.text, value); });
}
template <typename T, KeyName key>
CNA_STATUS set_demo_key(Port& port, Given<T> value, int) {
    return write_demo_port(port, [&](KeyWriter& keys) { keys.write(key.text, value); });
}
template <typename T, KeyName key>
constexpr Access<T> demo_key = {get_demo_key<T, key>, set_demo_key<T, key>};

// The others.
Getter<CNA_BOOLEAN> demoGetPortEnabled;
Setter<CNA_BOOLEAN> demoSetPortEnabled;
Getter<CNA_JUMBOFRAMES_CFG> demoGetJumboFramesConfig;
Setter<CNA_JUMBOFRAMES_CFG> demoSetJumboFramesConfig;
Getter<u32> demoGetLargeSendOffloadEnabled;
Setter<u32> demoSetLargeSendOffloadEnabled;
Getter<CNA_TOE_CFG> demoGetChecksumOffloadConfig;
Setter<CNA_TOE_CFG> demoSetChecksumOffloadConfig;
Getter<CNA_TOE_CAPABILITIES> demoGetChecksumOffloadCapabilities;
Getter<CNA_WAKEONLAN_CFG> demoGetWOLConfigV2;
Setter<CNA_WAKEONLAN_CFG> demoSetWOLConfig;
Getter<CNA_LINK_PROPERTIES> demoGetLinkProperties;
Getter<CNA_XGMAC_STATISTICS> demoGetXGMACStatistics;
Getter<u32> demoGetPortNo, demoGetPortBeaconStatus;
