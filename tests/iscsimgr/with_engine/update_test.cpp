// The engine brings the flash-update library a second time, and both have one table of callbacks.
#include "tests/iscsimgr/support/multiboot.h"

TEST_P(BothRoutes, MultibootFileOn9320BesideTheEngine) { expect_multiboot_update(k9320, Family::R7V); }
TEST_P(BothRoutes, MultibootFileOn9410BesideTheEngine) { expect_multiboot_update(k9410, Family::Orvell); }
TEST_P(BothRoutes, MultibootFileOn9520BesideTheEngine) { expect_multiboot_update(k9520, Family::Breska); }
