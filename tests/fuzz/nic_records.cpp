// What libnicmgr reads from an adapter. The first byte of an input chooses the reader.
#include "base/dcbx.h"
#include "base/mpi_config.h"
#include "base/outside/cvcnic.h"
#include "nicmgr/backend/flash_regions.h"
#include "nicmgr/backend/fr/bridging.h"
#include "nicmgr/backend/sd/transceiver.h"
#include "nicmgr/ground/vpd.h"
#include "sim/machine/card/cards.h"
#include "sim/machine/chip/areas.h"
#include "sim/machine/chip/boot.h"
#include "sim/machine/chip/port.h"
#include "tests/fuzz/fuzz.h"

namespace {

// The values index both kRead and the seeds, so the three must keep one order. kReaders stands
// last because it is their number.
enum Reader : u8 { kVpd, kBootCode, kMpiRegion, kDcbxRegion, kDcbxReply, kTransceiver, kReaders };

// Makes a copy that can be changed, cut or filled with zeros to the size a reader expects.
std::vector<u8> of_size(base::Bytes input, std::size_t size) {
    std::vector<u8> bytes(input.begin(), input.end());
    bytes.resize(size);
    return bytes;
}

// Looks for the closing zero within the array's own bounds. strlen would run on past a text that
// lacks one.
template <std::size_t N>
bool ends(const char (&text)[N]) {
    return std::memchr(text, 0, N);
}

void vpd(base::Bytes input) {
    CNA_VPD_INFO info{};
    cnaGetVPDInfoFromBuf(input, info);
    require(info.NumEntries <= std::size(info.Entries), "the entries fit the record");
    // Goes through all entries, also those beyond NumEntries. These hold zeros from the start, so
    // the check is valid after a failed parse too.
    for (const CNA_VPD_ENTRY& entry : info.Entries)
        require(ends(entry.Tag) && ends(entry.Description), "texts end");
    // Without an FN or SN entry an empty text is passed on, so that case is tried as well.
    checked_fru(vpd_text(info, {"FN", "SN"}).value_or(""));
    std::string serial;
    cnaGetVpdFieldFromBuf(input, "SN", serial);
}

void boot_code(base::Bytes input) {
    for (AccessMode back_end : {AccessMode::Sd, AccessMode::Fr}) {
        BootVersions versions;
        boot_versions_in(input, back_end, versions);
    }
}

void mpi_region(base::Bytes input) {
    std::vector<u8> region = of_size(input, input.size());
    // An odd size asks for port 1, an even one for port 0. Where the region holds no such
    // configuration, nothing is set.
    if (const auto config = base::mpi::kPortConfig.in(region, input.size() % 2))
        base::mpi::set_fcoe_class(*config, 5);
    base::mpi::getMPIBufLen(region);
    // Runs after the change above and on the same copy, so the sums are made over the changed
    // region.
    base::mpi::updateMPICheckSums(region);
}

void dcbx_region(base::Bytes input) {
    for (Family family : {Family::R7V, Family::Orvell, Family::Breska}) {
        std::vector<u8> region = of_size(input, base::dcbx::kRegionSize);
        const base::dcbx::Settings stored = base::dcbx::read(region, family);
        // The first merge may well change a damaged region, so its result is not looked at. After
        // it the region holds these settings, and a second merge has nothing to do.
        base::dcbx::merge(region, family, stored);
        require(!base::dcbx::merge(region, family, stored), "the same settings again change nothing");
    }
}

void dcbx_reply(base::Bytes input) {
    // The reply is a temporary that ends with this statement, so the views must not point into it.
    const CNA_DCBX_TLV views = parse_dcbx_reply(of_size(input, kDcbxSize));
    for (const CNA_TLV_PARAMS& view : {views.Current, views.Remote, views.Local})
        require(view.AppProtoCount <= std::size(view.app), "the applications fit the record");
}

void transceiver(base::Bytes input) {
    base::transceiver::Image pages;
    base::store_bytes(pages, 0, of_size(input, pages.size()));
    const CNA_DMI_MEDIA media = media_of(pages);
    require(ends(media.Vendor) && ends(media.MediaType) && ends(media.PartNumber) && ends(media.Revision) &&
                ends(media.SerialNumber),
            "texts end");
    sensors_of(pages);
}

}  // namespace

std::vector<std::vector<u8>> fuzz_seeds() {
    sim::Session session;
    const sim::PortChip port = chip_of(session, *session->description.find("fcport", "fc9"));
    const sim::ChipFacts kallor = facts_of(session->description, port.card, 0);
    const base::Bytes pages = port.chip.bytes().subspan(port.places.transceiver.offset, 512);
    // These 400 bytes remain as the seeds for the two DCBX readers, which get no image of their
    // own below.
    std::vector<std::vector<u8>> seeds(kReaders, std::vector<u8>(400, 2));
    seeds[kVpd] = sim::new_vpd(kallor);
    seeds[kBootCode] = sim::new_boot_code(kallor, 0x8000);
    seeds[kMpiRegion] = sim::new_mpi_configuration(kallor).image;
    seeds[kTransceiver] = of_size(pages, pages.size());
    // Must come last, for the assignments above replace a whole seed and would drop its first
    // byte.
    for (u8 reader = 0; reader < kReaders; ++reader) seeds[reader].insert(seeds[reader].begin(), reader);
    return seeds;
}

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    constexpr void (*kRead[kReaders])(base::Bytes) = {vpd,         boot_code,  mpi_region,
                                                      dcbx_region, dcbx_reply, transceiver};
    // The remainder turns any first byte into a reader: 8 % 6 is 2, which is mpi_region. An empty
    // input has no such byte and reads nothing.
    if (size) kRead[data[0] % kReaders]({data + 1, size - 1});
    return 0;
}
