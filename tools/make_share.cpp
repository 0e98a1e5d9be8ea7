// Writes those files of the installation directory that follow from tables: the exit codes, the list of
// supported adapters, plain and enciphered, and the templates of NVRAM images and flash areas. The files
// written by hand lie there already.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "base/blowfish.h"
#include "base/converged.h"
#include "base/file.h"
#include "base/text.h"
#include "core/board/board_table.h"
#include "sim/machine/chip/areas.h"
#include "sim/machine/chip/nvram.h"

namespace {

std::filesystem::path directory;

[[noreturn]] void give_up(const std::string& message) {
    std::fprintf(stderr, "make_share: %s\n", message.c_str());
    std::exit(1);
}

void write(const std::string& name, std::string_view text) {
    const auto path = directory / name;
    std::filesystem::create_directories(path.parent_path());
    if (!base::file::replace(path, base::bytes_of(text))) give_up("cannot write " + path.string());
}

// --- Exit codes ---

// kLoopOnly16gRefused reads LOOP_ONLY_16G_REFUSED.
std::string listed_name(std::string_view name) {
    std::string words(1, name[1]);
    for (std::size_t i = 2; i < name.size(); i++) {
        const bool capital = name[i] >= 'A' && name[i] <= 'Z';
        if (capital || (base::is_digit(name[i]) && !base::is_digit(name[i - 1]))) words += '_';
        words += name[i];
    }
    return base::upper(words);
}

std::string exit_codes() {
    std::string text;
#define STATUS(name, number, meaning) text += #number "=" + listed_name(#name) + "," meaning "\n";
#include "base/cli_status.inc"
#undef STATUS
    return text;
}

// --- Supported adapters ---

std::string adapter_line(const Board& board, u32 subsystem, u32 device) {
    return base::format("0x%04X,0x%04X,KXP%04X,Corvane %s,TRUE\n", subsystem, board.vendor, device,
                        board.description);
}

std::string adapters() {
    std::string text;
    for (const Board& board : BoardTable)
        for (u32 subsystem = board.first; subsystem <= board.last; subsystem += board.step) {
            text += adapter_line(board, subsystem, board.device);
            // A converged board's network function is an adapter of its own. On Kallor boards it has the
            // subsystem id beside the board's.
            const ConvergedFunction function = converged_function(board.device);
            if (function.protocol != Protocol::Fcoe) continue;
            const u32 own = function.family == Family::Kallor ? subsystem ^ 1 : subsystem;
            for (const ConvergedFunction& other : kConvergedFunctions)
                if (other.family == function.family && other.protocol == Protocol::Nic)
                    text += adapter_line(board, own, other.device);
        }
    return text;
}

std::string secret(std::string_view key) {
    auto text = base::file::read_text(directory / "secrets_cna_provider.properties");
    for (const std::string& line : base::split(text.value_or(""), '\n'))
        if (line.starts_with(std::string(key) + "=")) return line.substr(key.size() + 1);
    give_up("no secret " + std::string(key));
}

std::string encipher(std::string text) {
    constexpr std::size_t kLongest = 32768;  // its reader takes no more
    text.resize((text.size() + BLOWFISH_BLOCK_SIZE - 1) / BLOWFISH_BLOCK_SIZE * BLOWFISH_BLOCK_SIZE, '\n');
    if (text.size() >= kLongest) give_up("too many adapters for adapters.properties");
    return base::encipher(text, secret("nic.description.key"));
}

// --- NVRAM images ---

std::string nvram_text(std::vector<u8> image) {
    sim::set_checksum(image);
    return sim::template_text(image, sim::nvram_fields(static_cast<u32>(image.size())), sim::Radix::Decimal);
}

void write_nvram_definitions() {
    constexpr const char* kSmall[] = {"62", "63", "64"};
    constexpr const char* kLarge[] = {"65a", "65b", "66", "95", "91", "93", "94fe", "94fc", "61fc", "95fe"};
    for (const char* name : kSmall)
        write(base::format("nvramdefs/default/nvram%s.dat", name),
              nvram_text(sim::new_nvram(sim::kSmallNvram)));
    for (const char* name : kLarge)
        write(base::format("nvramdefs/default/nvram%s.dat", name),
              nvram_text(sim::new_nvram(sim::kLargeNvram)));

    // Boards whose serial numbers can be programmed have files with their own ids.
    constexpr struct {
        u16 subsystem;
        const char* name;
        u32 size;
    } kBoards[] = {
        {0x0104, "64", sim::kSmallNvram},   {0x010A, "65", sim::kLargeNvram},
        {0x010C, "65", sim::kLargeNvram},   {0x0110, "65", sim::kLargeNvram},
        {0x010D, "66", sim::kLargeNvram},   {0x010F, "66", sim::kLargeNvram},
        {0x0180, "66", sim::kLargeNvram},   {0x0140, "66", sim::kLargeNvram},
        {0x0150, "94fc", sim::kLargeNvram}, {0x0160, "61fc", sim::kLargeNvram},
        {0x0170, "61fc", sim::kLargeNvram}, {0x0142, "94fe", sim::kLargeNvram},
        {0x0144, "95fe", sim::kLargeNvram},
    };
    for (const auto& board : kBoards) {
        auto image = sim::new_nvram(board.size);
        sim::set_variable(image, sim::kSubvendorVariable, MakerPciVendorId);
        sim::set_variable(image, sim::kSubdeviceVariable, board.subsystem);
        write(base::format("nvramdefs/x%04x/nvram%s.dat", board.subsystem, board.name), nvram_text(image));
    }
}

// Settings under which adapters are sold by others.
void write_oem_templates() {
    constexpr u32 kDataRate = 57, kLinkDownTimeout = 97, kExecutionThrottle = 21;
    constexpr struct {
        const char* name;
        u16 data_rate, link_down_timeout, execution_throttle;  // 0: as all adapters
    } kOems[] = {
        {"CRVN", 0, 0, 0},     {"ESMO", 1, 45, 256}, {"KESH", 1, 60, 64},     {"OXA", 1, 15, 128},
        {"RAVON", 1, 20, 255}, {"KSQ", 1, 40, 48},   {"NALDERS", 1, 10, 512},
    };
    constexpr struct {
        u16 device;
        u32 size;
        std::string_view oems;
    } kDevices[] = {
        {0x6410, sim::kSmallNvram, "ESMO OXA CRVN RAVON"},
        {0x6420, sim::kSmallNvram, "ESMO OXA CRVN RAVON"},
        {0x6430, sim::kSmallNvram, "ESMO KESH OXA CRVN RAVON KSQ"},
        {0x6440, sim::kSmallNvram, "ESMO CRVN"},
        {0x6520, sim::kLargeNvram, "ESMO KESH OXA CRVN RAVON"},
        {0x6540, sim::kLargeNvram, "ESMO KESH OXA CRVN RAVON"},
        {0x9110, sim::kLargeNvram, "ESMO KESH OXA CRVN RAVON"},
        {0x6620, sim::kLargeNvram, "ESMO KESH OXA CRVN RAVON NALDERS"},
        {0x6625, sim::kLargeNvram, "ESMO KESH OXA CRVN RAVON NALDERS"},
    };
    for (const auto& device : kDevices)
        for (const std::string& name : base::split(device.oems, ' '))
            for (const auto& oem : kOems) {
                if (name != oem.name) continue;
                auto image = sim::new_nvram(device.size);
                const std::pair<u32, u16> changes[] = {{kDataRate, oem.data_rate},
                                                       {kLinkDownTimeout, oem.link_down_timeout},
                                                       {kExecutionThrottle, oem.execution_throttle}};
                for (auto [variable, value] : changes)
                    if (value) sim::set_variable(image, variable, value);
                write(base::format("nvramdefs/templates/KXP%04x/%s%04x.dat", device.device, oem.name,
                                   device.device),
                      nvram_text(image));
            }
}

// --- Flash areas ---

void write_area(const std::string& name, const sim::Area& area) {
    auto fields = sim::without_gaps(area.fields, static_cast<u32>(area.image.size()), 32);
    write("nvramdefs/" + name, sim::template_text(area.image, fields, sim::Radix::Hexadecimal));
}

void write_flash_templates() {
    auto some = [](const char* family, u16 revision = 2) {  // a card without ids and addresses
        sim::ChipFacts chip;
        chip.family = family;
        chip.revision = revision;
        return chip;
    };
    write_area("fwarea.dat", sim::new_preload_table(some("fc8")));
    write_area("kallor_fwarea_a0.dat", sim::new_preload_table(some("kallor", 1)));
    write_area("kallor_fwarea.dat", sim::new_preload_table(some("kallor")));
    write_area("fwarea94.dat", sim::new_preload_table(some("orvell")));
    write_area("pfwa68xx.dat", sim::new_preload_table(some("tamber")));
    write_area("serdes_table.dat", sim::new_serdes_table(some("fc8"), 16));
    write_area("serdes_table_32.dat", sim::new_serdes_table(some("fc8"), 32));
    for (const char* name : {"serdes_table_orvell.dat", "default/serdes_table_orvell.dat"})
        write_area(name, sim::new_fc_configuration(some("orvell")));
    write_area("fbc68xx.dat", sim::new_fc_configuration(some("tamber")));
    write_area("brdcfg.dat", sim::new_board_configuration(some("r7v")));
    write_area("default/bcf_cna_orvell.dat", sim::new_board_configuration(some("orvell")));
    write_area("mpicfg91.dat", sim::new_mpi_configuration(some("kallor")));
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) give_up("usage: make_share DIRECTORY");
    directory = argv[1];
    const std::string list = adapters();
    write("adapters_cna_provider.properties", list);
    write("adapters.properties", encipher(list));
    write("dorvex-exitcodes.txt", exit_codes());
    write_nvram_definitions();
    write_oem_templates();
    write_flash_templates();
}
