// The fixture of ports.h for tests that read what an operation prints.
#pragma once
#include "core/runtime/log.h"
#include "tests/support/ports.h"

class HostWithPorts : public WithPorts {
  protected:
    HostWithPorts() { g_bOperateInQuietMode = 1; }

    SDMDevice& port(u32 instance = 0) {
        SDMDevice& listed = WithPorts::port(instance);
        command.bSilent = false;
        return listed;
    }

    base::Wwn name_of(const char* record, const char* key = "wwpn") const {
        return *base::parse_name<base::Wwn>(machine.get(record, key));
    }

    template <typename Work>
    static std::string printed_by(Work work) {
        testing::internal::CaptureStdout();
        work();
        return testing::internal::GetCapturedStdout();
    }
};
