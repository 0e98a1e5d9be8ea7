#include "flash/lib/make.h"

#include "flash/lib/boot_chains.h"
#include "flash/lib/host.h"
#include "flash/lib/rom_chain.h"

namespace flash {

bool make(const Maker& maker, base::MutableBytes copy, u16 function, const cvfuHbaIdentifiers& adapter,
          BootRules rules) {
    if (maker.work != Maker::Copies) {
        BiosForm form = maker.work == Maker::PatchesIscsiBoot ? BiosForm::Iscsi : BiosForm::Fc;
        if (rewrite_chain(rules, copy, form, static_cast<u16>(adapter.vendorId), function,
                          base::field_text(adapter.acHBAModel))) {
            cvfuLogMessage(kDebug, "%s: UpdateAllPciHeaders failed!", maker.name);
            return false;
        }
    }
    if (maker.has_locator && !has_good_locator(rules, copy)) {
        cvfuLogMessage(kDebug, "%s: Unable to validate FLTDS.", maker.name);
        return false;
    }
    cvfuLogMessage(kDebug, "%s: Finished!", maker.name);
    return true;
}

u8 make_component(const FamilyRules& family, const ILT_Region_t& entry, base::Bytes file,
                  const cvfuHbaIdentifiers& adapter, base::MutableBytes copy) {
    cvfuLogMessage(kDebug, "%s: region type=0x%x", family.combine, entry.regionType);
    const RegionRule* rule = find_rule(family, entry.regionType);
    if (!rule || !rule->maker) {
        cvfuLogMessage(kWarning, "%s: Unrecognized Image Region Type 0x%x", family.combine, entry.regionType);
        return 0;
    }
    cvfuLogMessage(kDebug, "%s: Updating %s...", family.combine, rule->made);
    base::store_bytes(copy, 0, bytes_of(file, entry));
    if (!make(*rule->maker, copy, rule->made_for ? rule->made_for : rule->subject, adapter))
        return rule->not_made;
    cvfuLogMessage(kDebug, "%s: %s updated", family.combine, rule->made);
    return 0;
}

Made make_all(const FamilyRules& family, const LayoutTable& table, i16 card_type,
              const cvfuHbaIdentifiers& adapter,
              const std::function<base::MutableBytes(std::size_t)>& room_for) {
    constexpr char kName[] = "CombineR7VImageComponentsInBuffer";  // in all families
    cvfuLogMessage(kDebug, "%s: cardtype %d", kName, card_type);
    Made made;
    for (std::size_t i = 0; i < table.regions.size(); ++i) {
        if (!is_for(table.regions[i], static_cast<u16>(card_type), adapter.chipRev)) continue;
        try {
            made.failed = make_component(family, table.regions[i], table.file, adapter, room_for(i));
        } catch (const base::OutOfView&) {
            made.failed = kNotMade;
        }
        if (made.failed) {
            cvfuLogMessage(kDebug, "%s: CombineR7VImage failed!", kName);
            return made;
        }
        ++made.count;
    }
    cvfuLogMessage(kDebug, "%s: combined/updated %d images for cardtype %d", kName, made.count, card_type);
    return made;
}

}  // namespace flash
