// A multiboot file as one adapter gets it. Every component meant for the adapter is examined and made once
// before the first write, so that a file that cannot be written whole leaves the flash as it is.
#pragma once
#include "flash/lib/layout_table.h"
#include "flash/multiboot/drivers.h"
#include "flash/multiboot/update.h"

namespace flash::multiboot {

// A component on its way to a region of the flash.
struct Write {
    const Step* step;
    ILT_Region_t entry;
    u32 region, size;
};

class Image {
  public:
    Image(const Driver& driver, const Adapter& adapter) : driver_(driver), adapter_(adapter) {}

    // 0, or why the file is refused. The file must outlive the image.
    int validate(base::Bytes file);

    // What will be written, in its order; nothing when a component has no room. `target_of` tells the flash
    // region that takes the components of a code.
    std::optional<std::vector<Write>> plan(const FlashLayout& layout,
                                           const std::function<u32(u32)>& target_of) const;

    // Whether the file has a section of the NIC processor for other revisions of the chip alone.
    bool is_for_other_revision() const;

    // The whole region as it will be, but for the adapter's BIOS settings.
    void make_content(const Write& write, std::vector<u8>& content) const;

    const MultibootVersions& versions() const { return versions_; }

  private:
    const ComponentRule* rule_of(const ILT_Region_t& entry) const;
    bool is_selected(const ILT_Region_t& entry, u16 card_type) const;
    bool is_written(const Step& step, const ILT_Region_t& entry) const;
    u16 subject_of(const ComponentRule& rule) const;
    bool is_sound(const ILT_Region_t& entry);
    bool validate_components();
    bool make_fit(const ComponentRule& rule, base::MutableBytes copy) const;
    bool combine();

    const Driver& driver_;
    const Adapter& adapter_;
    std::optional<LayoutTable> table_;
    u16 card_type_ = 0;
    MultibootVersions versions_ = {};
    std::vector<u8> stamped_table_;  // for behind boot code
};

// Files the date of a layout table's header.
void GetILTImageBuildDate(const ILT_Header_t& header, MultibootVersions& versions);

}  // namespace flash::multiboot
