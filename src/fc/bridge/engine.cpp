#include "fc/bridge/engine.h"

#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/host_info.h"
#include "port/info/port_text.h"
#include "report/fields.h"
#include "report/report.h"

std::string instance_and_model(const SDMDevice& port) {
    return base::format("(Instance %u - %s)", port.DeviceNumber, model_text(port).c_str());
}

int report_about_engine(int status, const std::string& words, const SDMDevice& port) {
    return report(status, words + " selected FCoE engine " + instance_and_model(port) + "!");
}

int report_no_engine(const SDMDevice& port) {
    return report(kHbaNotFound, base::format("Selected port is not a FCoE engine  (HBA Instance %u - %s)!",
                                             port.DeviceNumber, model_text(port).c_str()));
}

const SDMDevice* port_to_engine_port(const SDMDevice& port, int engine_port) {
    return port_of_board(port, engine_port + 1);
}

const SDMDevice* port_to_ask_engine(const SDMDevice& port, int engine_port) {
    return engine_port == 1 ? port_to_engine_port(port, engine_port) : &port;
}

void print_rule() { dkmoPrint(std::string(54, '-')); }

void print_title(const std::string& title) {
    print_rule();
    dkmoPrint(title);
    print_rule();
}

void print_model(const SDMDevice& port) {
    print_field("HBA Model", model_text(port));
    print_field("HBA Description", port.Description);
}

std::string host_name() {
    HostInformation host;
    GetHostInformation(host);
    return host.HostName;
}
