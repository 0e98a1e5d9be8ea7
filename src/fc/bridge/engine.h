// What the operations on the FCoE bridge engine share.
#pragma once
#include <string>

#include "core/board/device.h"

// "... selected FCoE engine (Instance 7 - VKE9052)!" behind the words given. Returns the status.
int report_about_engine(int status, const std::string& words, const SDMDevice& port);
std::string instance_and_model(const SDMDevice& port);  // the part in parentheses
int report_no_engine(const SDMDevice& port);            // for an FC port

// An engine has two ports, each with its settings: 0 is reached through port 1 of the board, 1 through
// port 2. Null for one that a guest has.
const SDMDevice* port_to_engine_port(const SDMDevice& port, int engine_port);
// What port 0 has is told through any port.
const SDMDevice* port_to_ask_engine(const SDMDevice& port, int engine_port);

void print_rule();
void print_title(const std::string& title);  // between two rules
void print_model(const SDMDevice& port);     // and its description
std::string host_name();
