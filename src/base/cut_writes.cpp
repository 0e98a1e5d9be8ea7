/*
 * Keeps a flash change on disk as one file until it is forgotten, so that a cut one can be found
 * and undone. keep_for_undo writes a head, both sector contents and the witness; read_cut_write
 * accepts only a file whose length and checksum fit that layout. waits_for_undo compares the
 * witnesses of all listed files with what an adapter's flash holds. The functions share no state
 * but the folder.
 */
#include "base/cut_writes.h"

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <memory>

#include "base/checksum.h"
#include "base/file.h"
#include "base/flash_regions.h"
#include "base/host.h"
#include "base/patience.h"
#include "base/text.h"

namespace base {

namespace {
std::string folder() { return host::path("/var/lib/tessaroc"); }  // outlives a restart of the host
constexpr std::string_view kEnding = ".undo";

// The file: these numbers, then the old sectors, the new ones and the witness.
struct Head {
    u32 checksum;  // of all that follows it
    u32 address, size, witness_address, witness_size;
};

// The head has one size for both contents, taken from the old one: `fresh` must be just as long,
// or read_cut_write refuses the file.
std::vector<u8> file_of(const SectorChange& change) {
    const Head head = {0, change.address, static_cast<u32>(change.old.size()), change.witness.address,
                       static_cast<u32>(change.witness.bytes.size())};
    const Bytes start = bytes_of_record(head);
    std::vector<u8> file(start.begin(), start.end());
    for (const std::vector<u8>* part : {&change.old, &change.fresh, &change.witness.bytes})
        file.insert(file.end(), part->begin(), part->end());
    // The sum can only be stored once everything behind it is in place; it leaves out its own four
    // bytes.
    store_le32(file, 0, crc32(Bytes(file).subspan(sizeof head.checksum)));
    return file;
}

// A power cut finds the file under its name, or finds it gone: one that came back would undo later changes.
bool sync_folder() {
    const int opened = ::open(folder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const bool synced = opened >= 0 && ::fsync(opened) == 0;
    if (opened >= 0) ::close(opened);
    return synced;
}
}  // namespace

std::vector<std::string> cut_writes() {
    std::vector<std::string> names;
    const std::string place = folder();
    const std::unique_ptr<DIR, int (*)(DIR*)> listing(::opendir(place.c_str()), ::closedir);
    if (!listing) return names;
    while (const dirent* entry = ::readdir(listing.get())) {
        const std::string name = place + "/" + entry->d_name;
        // The ending also passes over a new file that is still being written beside its final
        // name, such as "NAME.undo.0".
        if (name.ends_with(kEnding) && file::is_ours(name)) names.push_back(name);
    }
    return names;
}

bool can_trust_cut_writes() { return file::is_ours(folder()); }

std::string name_for_undo(const Witness& witness) {
    // The name depends on the witness alone, so a later change of the same adapter replaces its
    // file instead of adding a second one.
    return folder() + format("/%08x", crc32(witness.bytes)) + std::string(kEnding);
}

std::optional<SectorChange> read_cut_write(const std::string& name) {
    const auto file = file::read(name);
    if (!file || file->size() < sizeof(Head)) return std::nullopt;
    const auto head = load_record<Head>(*file);
    // With sectors of 4096 bytes and a witness of 16, the file must have 20 + 8192 + 16 = 8228
    // bytes. In 32 bits, doubling a damaged size such as 0x80000000 would wrap to 0.
    if (file->size() != sizeof head + 2 * u64{head.size} + head.witness_size ||
        crc32(Bytes(*file).subspan(sizeof head.checksum)) != head.checksum)
        return std::nullopt;
    SectorChange change;
    change.address = head.address;
    change.witness.address = head.witness_address;
    // Each call moves `from` on, so the calls must keep the order in which file_of wrote the
    // parts.
    auto take = [from = file->begin() + sizeof head](std::vector<u8>& part, u32 size) mutable {
        part.assign(from, from + size);
        from += size;
    };
    take(change.old, head.size);
    take(change.fresh, head.size);
    take(change.witness.bytes, head.witness_size);
    return change;
}

bool keep_for_undo(const std::string& name, const SectorChange& change) {
    file::make_folder(folder());
    // The folder is checked after it was made, since a missing one does not count as ours.
    return can_trust_cut_writes() && file::replace(name, file_of(change), 0600) && sync_folder();
}

void forget_cut_write(const std::string& name) {
    ::unlink(name.c_str());
    sync_folder();
}

bool waits_for_undo(const ReadRegion& read) {
    constexpr std::pair<FlashRegionCode, u32> kOwnData[] = {
        {kRegionAdapterVpd, 1024}, {kRegionBoardConfig, 4096}, {kRegionActivePartitions, 2048}};
    std::vector<Witness> witnesses;
    for (const std::string& name : cut_writes())
        if (auto change = read_cut_write(name)) witnesses.push_back(std::move(change->witness));
    if (witnesses.empty()) return false;
    for (const auto& [region, size] : kOwnData) {
        std::vector<u8> start(size);
        Patience patience(std::chrono::milliseconds(100));
        // A region that stays unreadable counts as waiting: this may be the adapter whose change
        // was cut.
        while (!read(region, start))
            if (!patience.wait()) return true;
        for (const Witness& witness : witnesses)
            if (!std::ranges::search(start, witness.bytes).empty()) return true;
    }
    return false;
}

}  // namespace base
