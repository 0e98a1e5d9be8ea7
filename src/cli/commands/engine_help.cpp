#include "cli/commands/engine_help.h"

#include "cli/pages.h"
#include "core/runtime/console.h"
#include "core/runtime/prefs.h"

const char VestraUsage[] = R"(FCoE Engine Commands (VKE9052):
   tsxadm -fcoe <hba instance>|<hba wwpn> --info
                     - Displays the engine and the firmware that it runs.
   tsxadm -fcoe <hba instance>|<hba wwpn> --getparam --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --getparam --port1
                     - Displays the parameters of an engine port.
   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port1
          {<param name>|<param alias> <param value>}
                     - Changes these parameters.
                       PortType           AT  0 access, 1 trunk
                       PauseType          PT  1 standard pause,
                                              2 priority flow control
                       PriorityPauseMask  PM  priorities 0-7 to pause: 0,3,7
                       FCoEConfig         FC  0,1 (read only)
                       COS                CS  0-7
   tsxadm -fcoe <hba instance>|<hba wwpn> --loadfw <firmware file>
                     - Loads new firmware into the engine.
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --nsl --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --nsl --port1
                     - Displays the counters of a network interface.
   tsxadm -fcoe <hba instance>|<hba wwpn> --log --list
                     - Lists the logs of the engine.
   tsxadm -fcoe <hba instance>|<hba wwpn> --log --id <logid>
                     - Displays one of them.
)";

namespace {

// Each is told only where the installation has its preference set.
constexpr struct {
    const char *key, *text;
} kExtendedTopics[] = {
    {"node.vestra.params.retrycount.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port1
                       RetryCount         RC  0-255
)"},
    {"node.vestra.params.updatefwtimeout.enable",
     R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port1
                       FwUpdateTimeOut    UT  0-65535, in units of 100 ms
)"},
    {"node.vestra.params.timeout.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port1
                       VestraTimeOut      MT  0-65535, in units of 100 ms
)"},
    {"node.vestra.params.fcmap.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --setparam --port1
                       FCMap              FM  xx-xx-xx
)"},
    {"node.vestra.mon.asic.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --asic
                     - Displays the counters of the chip.
)"},
    {"node.vestra.mon.cpu.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --cpu
                     - Displays the counters of its processor.
)"},
    {"node.vestra.mon.fc.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --fc --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --fc --port1
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --fc --lif0
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --fc --lif1
                     - Displays the FC counters of a port or a logical
                       interface.
)"},
    {"node.vestra.mon.ethernet.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --eth --port0
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --eth --port1
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --eth --lif0
   tsxadm -fcoe <hba instance>|<hba wwpn> --mon --eth --lif1
                     - Displays the Ethernet counters of a port or a logical
                       interface.
)"},
    {"node.vestra.reset.fcoe.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --reset
                     - Resets the engine. Both ports lose their links for a
                       moment.
)"},
    {"node.vestra.diag.memory.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --diag --read
          [--address <hex value> --size <int value>]
                     - Displays a range of the engine's memory. Hexadecimal
                       values begin with 0x.
   tsxadm -fcoe <hba instance>|<hba wwpn> --diag --write
          [--address <hex value> --size <int value>]
                     - Reads the range and writes it back.
   tsxadm -fcoe <hba instance>|<hba wwpn> --diag --modwrite
          [--address <hex value> --size <int value>]
          --bytes <hex value> --offset <int value>
                     - The same with one byte changed.
)"},
    {"node.vestra.logs.panic.enable", R"(   tsxadm -fcoe <hba instance>|<hba wwpn> --log --panic
                     - Displays what the engine has kept of its last panic.
)"},
};

void DisplayVestraExtendedUsage() {
    for (const auto& topic : kExtendedTopics)
        if (VTCXPreferenceGetKeyValue(topic.key)) dkmoPrint(topic.text);
}

}  // namespace

void show_engine_page() {
    print_page(VestraUsage);
    DisplayVestraExtendedUsage();
}
