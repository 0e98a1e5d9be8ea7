// Questions to the user, answered with a line or with single keys. The caller prints the question.
//
// A prompt never asks twice. Results: 0 taken; -1 refused, or the input has ended (see input_ended()); -2
// nothing typed. Limits are exclusive: a limit of 4 admits three characters.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/types.h"

int DKMO_GetMenuUserInput(int& value);  // up to three digits; Enter alone is taken and gives -1
int DKMO_GetLimitedMenuUserInput(int& value, std::size_t limit);

// Numbers with a default that Enter alone chooses; a refused line gives -1.
int DKMO_GetDefaultMenuUserInput(int& value, int unchanged, std::size_t limit);
int DKMO_GetDefaultMenuUserHexInput(i64& value, i64 unchanged, std::size_t limit);  // refuses 0
int DKMO_GetDefaultMenuUserInputFloat(float& value, float unchanged,
                                      std::size_t limit);  // Enter alone: -3

// Numbers of up to three characters between blanks and commas; how many, or -1. More than `most` are ignored.
int DKMO_GetMultipleMenuUserInput(std::vector<int>& values, std::size_t most);

// Texts of fewer than `size` characters, 512 at most.
int DKMO_GetFilename(std::string& text, std::size_t size);  // asks by itself
int DKMO_GetStandardUserInput(std::string& text, std::size_t size);
int DKMO_GetDefaultString(std::string& text, std::size_t size, const std::string& question);
int DKMO_GetPasswordString(std::string& text, std::size_t size, const std::string& question);  // not shown
// Eight flags as keys 0 and 1, the first for bit 0; the text has bit 7 first.
int DKMO_GetBinaryString(std::string& text, std::size_t size);

int DKMO_GetEnterKeystroke();
void press_enter_to_continue();  // asks for it

// Shown as stars. Enter alone gives "admin" and the installation's password; nothing at end of input.
std::optional<std::string> getUserName(std::size_t size);
std::optional<std::string> GetPassword(std::size_t size);
