// The help texts of -fcoe.
#pragma once

extern const char VestraUsage[];  // stands in the listing, too
void show_engine_page();
