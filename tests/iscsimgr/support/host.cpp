#include "tests/iscsimgr/support/host.h"

#include <dlfcn.h>

#include <filesystem>

#include "base/file.h"
#include "base/text.h"
#include "sim/machine/iscsi/nvram.h"

namespace {
template <typename Act>
auto in_machine(const IscsiPort& port, Act act) {
    sim::Session session;
    sim::iscsi::Port simulated(session, *session->description.find("iscsi", port.record));
    return act(simulated);
}

base::MutableBytes flash_in(const sim::iscsi::Port& port) {
    sim::Chip& chip = port.chip.chip;
    const sim::Place place = regions_of(chip.facts).back();
    return chip.bytes().subspan(place.offset, place.size);
}
}  // namespace

Iscsi::Iscsi() {
    machine.only({"card11", "card12", "card13", "card15", "card16", "card17"});
    set_features(0, ISCSI_FEATURE2_ADMIT_9520);
}

void Iscsi::set_features(u32 bits1, u32 bits2) {
    u32 masks[2];
    SDIGetAPIFeatures(masks);
    SDISetAPIFeatures(std::array{masks[0] | bits1, masks[1] | bits2}.data());
}

void Iscsi::clear_features(u32 bits1, u32 bits2) {
    u32 masks[2];
    SDIGetAPIFeatures(masks);
    SDISetAPIFeatures(std::array{masks[0] & ~bits1, masks[1] & ~bits2}.data());
}

void Iscsi::use_low_level_library() {
    Dl_info simulation{};  // the stand-in lies beside it
    dladdr(reinterpret_cast<const void*>(&sim_use), &simulation);
    std::filesystem::create_symlink(
        std::filesystem::absolute(simulation.dli_fname).replace_filename("libtdrapi.so"),
        file("libtdrapi.so"));
    TdrInitRecord record{};
    base::set_field(record.installDirectory, machine.directory);
    SDISCSIMGRAPIInit(&record);
    set_features(ISCSI_FEATURE1_LOW_LEVEL | ISCSI_FEATURE1_LOW_LEVEL_76XX | ISCSI_FEATURE1_LOW_LEVEL_EXTRAS,
                 0);
}

u32 Iscsi::open(u32 instance) {
    u32 handle = 0;
    EXPECT_EQ(SDOpenDeviceiSCSI(instance, &handle), ISCSI_OK) << "instance " << instance;
    return handle;
}

std::string Iscsi::fault(std::initializer_list<std::pair<std::string_view, std::string_view>> keys) {
    const std::string name = "iscsi_fault" + std::to_string(++faults_);
    machine.add("fault", name, keys);
    return name;
}

std::string Iscsi::write(const std::string& name, base::Bytes content) const {
    sim::write_file(file(name), content);
    return file(name);
}

std::vector<u8> Iscsi::content_of(const std::string& path) {
    return base::file::read(path).value_or(std::vector<u8>());
}

std::vector<u8> Iscsi::flash_of(const IscsiPort& port) const {
    return in_machine(port, [](sim::iscsi::Port& simulated) {
        return simulated.chip.chip.read(regions_of(simulated.chip.chip.facts).back());
    });
}

std::vector<u8> Iscsi::nvram_of(const IscsiPort& port) const {
    return in_machine(port, sim::iscsi::card_nvram);
}

bool Iscsi::has_flash(const IscsiPort& port, base::Bytes content) const {
    return in_machine(port, [&](sim::iscsi::Port& simulated) {
        return std::memcmp(flash_in(simulated).data(), content.data(), content.size()) == 0;
    });
}

void Iscsi::load_flash(const IscsiPort& port, base::Bytes content) const {
    constexpr std::size_t kPiece = 4096;  // most are the same
    in_machine(port, [&](sim::iscsi::Port& simulated) {
        const base::MutableBytes flash = flash_in(simulated);
        for (std::size_t at = 0; at < content.size(); at += kPiece)
            if (const base::Bytes piece = content.subspan(at, kPiece);
                std::memcmp(&flash[at], piece.data(), kPiece) != 0)
                base::store_bytes(flash, at, piece);
    });
}

void Iscsi::load_nvram(const IscsiPort& port, base::Bytes content) const {
    in_machine(port, [&](sim::iscsi::Port& simulated) { sim::iscsi::keep_card_nvram(simulated, content); });
}

void Iscsi::erase_region(const IscsiPort& port, u32 code) const {
    in_machine(port, [&](sim::iscsi::Port& simulated) {
        sim::Chip& chip = simulated.chip.chip;
        const sim::Place region = region_of(chip.facts, code).value();
        chip.write(region.offset, std::vector<u8>(region.size, 0xFF));
    });
}

std::vector<Machine::Call> Iscsi::flash_writes() const {
    std::vector<Machine::Call> calls = machine.calls();
    std::erase_if(calls, [](const Machine::Call& call) {
        return call.remark != "write" || call.name == "item:0x83" || call.name == "item:0x8D";
    });
    return calls;
}

void Iscsi::trace_to_file(u32 level) const {
    ASSERT_EQ(SDEnableDebugTraceiSCSI(file("trace").c_str(), nullptr, 0, level), ISCSI_OK);
}
std::string Iscsi::trace() const { return base::file::read_text(file("trace")).value_or(""); }

BothRoutes::BothRoutes() {
    if (by_library()) use_low_level_library();
}

void PrintTo(Route route, std::ostream* out) { *out << (route == Route::Driver ? "Driver" : "Library"); }
INSTANTIATE_TEST_SUITE_P(Iscsi, BothRoutes, testing::Values(Route::Driver, Route::Library));
GTEST_ALLOW_UNINSTANTIATED_PARAMETERIZED_TEST(BothRoutes);

std::string request(u32 code, u32 sub_code) { return base::format("ioctl:0x%02X/%u", code, sub_code); }

std::vector<std::size_t> differences(base::Bytes a, base::Bytes b) {
    constexpr std::size_t kPiece = 4096;  // most are the same
    EXPECT_EQ(a.size(), b.size());
    std::vector<std::size_t> offsets;
    for (std::size_t start = 0, size = std::min(a.size(), b.size()); start < size; start += kPiece) {
        const std::size_t length = std::min(kPiece, size - start);
        if (std::memcmp(&a[start], &b[start], length) == 0) continue;
        for (std::size_t at = start; at < start + length; ++at)
            if (a[at] != b[at]) offsets.push_back(at);
    }
    return offsets;
}
