// Whether the layout table of a multiboot file belongs to an adapter: its version, components for the chip's
// revision, and card lists that name the board.
#pragma once
#include "flash/lib/layout_table.h"
#include "flash/multiboot/drivers.h"
#include "flash/multiboot/update.h"

namespace flash::multiboot {

// 0 and the table; else why the file is refused.
int ValidateILTImageHeader(const Driver& driver, const Adapter& adapter, base::Bytes file,
                           std::optional<LayoutTable>& table);

// The card type that the file gives the adapter. The first list that names it wins; the default list counts
// only when it is the file's only one.
std::optional<u16> find_card_type(const CardSearch& search, const LayoutTable& table, const Adapter& adapter);

// 0 when a component may go to a chip of this revision.
int ValidateImageChipRevision(const ILT_Region_t& entry, u16 chip_revision);

}  // namespace flash::multiboot
