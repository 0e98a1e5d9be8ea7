// How the update of one port reaches the user: steps and a last line as text, or the port's element and a
// status block as XML.
#pragma once
#include <functional>

#include "core/board/device.h"
#include "flash/multiboot/update.h"

using flash::multiboot::UpdateResult;

// The file is refused because it was made for other hardware.
inline UpdateResult misfit(int status, std::string message) {
    return {.status = status, .message = std::move(message), .is_for_other_hardware = true};
}

bool is_updated(int status);  // with or without a reboot to come

// Steps are shown as text only.
flash::multiboot::Progress progress();
void show_step(const std::string& line);

// Runs the update of a port, which may be one of all, and shows how it ended; a signal waits for both.
UpdateResult show_update(const SDMDevice& port, bool among_all, const std::function<UpdateResult()>& update);

// Whether a file can be opened and measured: 0, or the status of the refusal that was shown.
int check_file(const std::string& file, int (*say)(int status, const std::string& text));

// "%s is not an acceptable flash %s file for this HBA ..."
std::string unacceptable_file(const std::string& file, const char* kind, const SDMDevice& port);

// As report(), for an answer that is no failure: XML has status 0 and the words, too.
int inform(int status, const std::string& text, bool reboot = false);
