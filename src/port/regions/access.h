// Reading and writing one region of an adapter's flash. Nothing here speaks to the user.
#pragma once
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "base/flash_regions.h"
#include "core/board/device.h"
#include "flash/multiboot/fc_flash.h"

// The engine's logs, for the code that it shares with the other libraries.
extern const flash::Logs kEngineLogs;
flash::FcFlash flash_of(const SDMDevice& port);

using flash::FlashLayout;
u32 read_flash_layout(const SDMDevice& port, FlashLayout& layout);  // the library's status

// The first `size` bytes of a region, without a look at the layout. The library's status.
u32 read_flash_region(const SDMDevice& port, u32 region, u32 size, std::vector<u8>& data);

// The same for content that is changed and written back. The library can pass a damaged answer off as a good
// one: so it is read twice, and must be the same.
u32 read_flash_region_to_change(const SDMDevice& port, u32 region, u32 size, std::vector<u8>& data);

// The whole region. 0; kFlashRegionReadFailed also when the adapter has none; kFlashRegionInvalid for an
// empty layout, kFlashLayoutReadFailed. These two hold the core lock, which the caller must not have.
int GetOptionROMRegionData(const SDMDevice& port, std::vector<u8>& data, u32 region);
int GetOptionROMRegionSize(const SDMDevice& port, u32 region, u32& size);  // reads it too, as a test

// Without the lock. A region that the adapter lacks gives 0 and leaves `data` alone; a failed read gives
// kFlashRegionInvalid.
int getHBAOptionROMInfos(const SDMDevice& port, std::vector<u8>& data, u32 region);

// SDM_NOT_READY while a cut change of the adapter is yet to be undone, which the user is told: a write would
// be undone with it. All writers of flash ask.
u32 check_nothing_waits(u32 handle);

// Write from the start of a region, and wait up to five minutes for an adapter that is being reset. The
// library's status. They differ in what becomes of SDM_WRITTEN_NOT_RESET: Ex2 takes it for success, Ex3
// passes it on and asks for no reset from then on. Ex is for the older call, which waits for the MPI
// processor alone.
u32 AppUpdateOptionRomEx(const SDMDevice& port, base::Bytes data, u32 region, bool disableReset);
u32 AppUpdateOptionRomEx2(const SDMDevice& port, base::Bytes data, u32 region, bool disableReset);
u32 AppUpdateOptionRomEx3(const SDMDevice& port, base::Bytes data, u32 region, bool& disableReset);
