// The installation's switches for whole command families (menu.properties).
#pragma once

// 1 open, 0 closed, -1 no such gate; any other value stands for -1.
int GetCommandLineOptionStatus(const char* name);
