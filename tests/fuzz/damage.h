#pragma once
#include "base/bytes.h"

// A file that passed all checks. Most damaged ones end at the first of them, so every second new one begins
// from such a file.
void remember_sound(base::Bytes file);
