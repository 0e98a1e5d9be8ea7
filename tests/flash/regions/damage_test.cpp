// Regions with a flipped bit, a write that was cut, or nothing at all in them.
#include "core/runtime/paths.h"
#include "flash/regions/areas/board_config.h"
#include "hbacli/commands.h"
#include "port/templates/writer.h"
#include "tests/flash/regions/fixture.h"
#include "tests/support/command_line.h"

namespace {

class DamagedRegion : public Regions {
  protected:
    int run(const std::string& command) {
        release_device_model();
        machine.forget_calls();
        testing::internal::CaptureStdout();
        const int status = run_command_line(command);
        cleanup();
        said = testing::internal::GetCapturedStdout();
        return status;
    }
    void put(u32 instance, u32 region, const Image& image) {
        ASSERT_EQ(AppUpdateOptionRomEx2(port(instance), image, region, true), SDM_OK);
        writes();
    }

    std::string said;
};

TEST_F(DamagedRegion, IsNeitherSavedNorChangedInPartAndTheWayBackIsTold) {
    const struct {
        u32 instance, region;
        const char *command, *way_back;
    } kCases[] = {
        {kOrvellFc, kRegionFcBoardConfig, "-fec 11 --enable", " -sp 11 <file name>"},
        {kTamber, kRegionFcBoardConfig, "-fec 13 --enable", " -sp 13 <file name>"},
        {kTamber, kRegionFcBoardConfig, "-bbcr 13 --enable 6", " -sp 13 <file name>"},
        {kOrvellFc, kRegionFeatureConfig, "-pc 11 --type cna", " -xmfgoem -orv 11 --rfl 0xA6 <file name>"},
        {kKallor, kRegionMpiConfig, "-cna 9 --dcb --set SP 70", " -cna 9 --updatecfg <file name>"},
        {kKallor, kRegionMpiConfig, "-cna 9 --savecfg ", " -cna 9 --updatecfg <file name>"},
        {kOrvellFc, kRegionFcBoardConfig, "-sp 11 save ", " -sp 11 <file name>"},
        {kR7V, kRegionBoardConfig, "-cna 18 --savebrdcfg ", " -cna 18 --updatebrdcfg <file name>"},
        {kOrvellCna, kRegionBoardConfig, "-xmfgoem -orv 20 --cfs ", " -xmfgoem -orv 20 --cfl <file name>"},
    };
    for (const auto& row : kCases) {
        const std::string command = row.command, run_as = command.ends_with(' ') ? command + file : command;
        const Image sound = content(port(row.instance), row.region);
        Image damaged = sound;
        damaged[100] ^= 1;
        put(row.instance, row.region, damaged);
        EXPECT_NE(run(run_as), 0) << row.command;
        EXPECT_NE(said.find(row.way_back), said.npos) << row.command << ": " << said;
        EXPECT_TRUE(writes().empty()) << row.command;
        put(row.instance, row.region, sound);
        EXPECT_EQ(run(run_as), 0) << row.command;
    }
}

TEST_F(DamagedRegion, ComesBackWholeFromASavedFile) {
    const struct {
        u32 instance, region, size;  // of what a file describes
        const char *save, *load;
    } kCases[] = {
        {kKallor, kRegionMpiConfig, 4352, "-cna 9 --savecfg ", "-cna 9 --updatecfg "},
        {kR7V, kRegionBoardConfig, 4096, "-cna 18 --savebrdcfg ", "-cna 18 --updatebrdcfg "},
        {kOrvellCna, kRegionBoardConfig, 20480, "-xmfgoem -orv 20 --cfs ", "-xmfgoem -orv 20 --cfl "},
        {kOrvellFc, kRegionFcBoardConfig, 12288, "-sp 11 save ", "-sp 11 "},
    };
    for (const auto& row : kCases) {
        const Image sound = content(port(row.instance), row.region);
        ASSERT_EQ(run(row.save + file), 0) << row.save;
        Image flipped = sound, cut = sound;
        flipped[2051] ^= 0x10;
        std::fill(cut.begin() + static_cast<long>(sound.size() / 2), cut.end(), u8{0xFF});
        for (const Image& damaged : {flipped, cut, Image(sound.size(), 0xFF)}) {
            put(row.instance, row.region, damaged);
            EXPECT_EQ(run(row.load + file), 0) << row.load << said;
            Image restored = content(port(row.instance), row.region);
            std::copy(sound.begin() + row.size, sound.end(), restored.begin() + row.size);
            EXPECT_EQ(changes(sound, restored), Places()) << row.load;
        }
    }
}

TEST_F(DamagedRegion, TakesABoardConfigurationOfItsOwnBoardOrATemplateAlone) {
    const struct {
        u32 instance;
        const char *save, *load, *family, *layout;
        int of_another;
    } kCases[] = {
        {kOrvellCna, "-xmfgoem -orv 20 --cfs ", "-xmfgoem -orv 20 --cfl ", "orvell",
         "/default/bcf_cna_orvell.dat", kFileForOtherAdapter},
        {kR7V, "-cna 18 --savebrdcfg ", "-cna 18 --updatebrdcfg ", "r7v", "/brdcfg.dat",
         kFileForOtherAdapter},
        // Gives a board its ids.
        {kR7V, "-cna 18 --savebrdcfg ", "-xmfgoem -r7v 18 --cfl ", "r7v", "/brdcfg.dat", kSuccess},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.load);
        const BoardConfigForm& form = board_config_form(port(row.instance));
        Image sound = content(port(row.instance), kRegionBoardConfig);
        if (form.memory_type) {  // another than the template's
            base::store_le32(sound, form.memory_type, 0);
            store_sum32(sound, form.checksum, 0, form.layout.size);
            put(row.instance, kRegionBoardConfig, sound);
        }
        const std::string own = file + ".own.dat";
        ASSERT_EQ(run(row.save + own), 0);

        const auto load_on_damage = [&](const std::string& name) {
            put(row.instance, kRegionBoardConfig, Image(sound.size(), 0xFF));
            return run(row.load + name);
        };
        const std::string of_another = holding(data_file(kRegionBoardConfig, row.family, 0x150));
        EXPECT_EQ(load_on_damage(of_another), row.of_another) << said;
        EXPECT_EQ(writes().empty(), row.of_another != kSuccess);
        EXPECT_EQ(load_on_damage(installed_folder("nvramdefs") + row.layout), 0) << said;
        EXPECT_EQ(base::load_le32(content(port(row.instance), kRegionBoardConfig), form.ids),
                  base::load_le32(sound, form.ids));
        const std::string text = base::file::read_text(own).value_or("");
        const std::string for_any_board =
            with_value(with_value(text, "Subsystem vendor ID", "0"), "Subsystem device ID", "0");
        for (const std::string& again : {text, for_any_board, for_any_board}) {  // after the template, too
            EXPECT_EQ(run(row.load + holding(again)), 0) << said;
            EXPECT_EQ(content(port(row.instance), kRegionBoardConfig), sound);
        }
    }
    // On a sound board each word of the identity counts, those that are 0 too.
    ASSERT_EQ(run("-xmfgoem -orv 20 --cfs " + file), 0);
    const BoardConfigForm& form = board_config_form(port(kOrvellCna));
    Image sound = content(port(kOrvellCna), kRegionBoardConfig);
    base::store_le32(sound, form.identity[0], 0);
    store_sum32(sound, form.checksum, 0, form.layout.size);
    put(kOrvellCna, kRegionBoardConfig, sound);
    EXPECT_EQ(run("-xmfgoem -orv 20 --cfl " + file), kFileForOtherAdapter);
}

TEST_F(DamagedRegion, KeepsItsMacTableUnlessTheDamageIsThereAndTheFileHasTheBoardsOwn) {
    const struct {
        u32 instance;
        const char *layout, *load;
    } kCases[] = {
        {kR7V, "/brdcfg.dat", "-cna 18 --updatebrdcfg "},
        {kOrvellCna, "/default/bcf_cna_orvell.dat", "-xmfgoem -orv 20 --cfl "},
        {kBreska, "/default/bcf_cna_orvell.dat", "-xmfgoem -brk 22 --cfl "},
    };
    for (const auto& row : kCases) {
        const BoardConfigForm& form = board_config_form(port(row.instance));
        const auto own_table = [&](const Image& image) {
            const auto start = image.begin() + form.layout.mac_table;
            return Image(start, start + 8 * form.own_addresses);
        };
        const Image sound = content(port(row.instance), kRegionBoardConfig);
        ASSERT_EQ(WriteMpiBufferToFile(sound, installed_folder("nvramdefs") + row.layout, file), 0);
        const std::string own = saved();
        std::string sister = own;
        for (int entry = 0; entry < 6; ++entry) {
            const std::string field = base::format("MAC address %d low", entry);
            const u32 address = base::load_le32(sound, form.layout.mac_table + 8 * static_cast<u32>(entry));
            sister = with_value(sister, field, base::format("%X", address - (entry < 4 ? 0x10 : 0x20)));
        }
        Image elsewhere = sound, one_bit = sound, two_bits = sound, cleared = sound, cut = sound;
        elsewhere[1000] ^= 0x80;  // for which the sister's addresses make up
        one_bit[form.layout.mac_table + 9] ^= 1;
        two_bits[form.layout.mac_table] ^= 1;
        two_bits[form.layout.mac_table + 41] ^= 1;
        std::fill(cut.begin() + form.layout.mac_table + 12, cut.end(), u8{0xFF});
        std::fill_n(cleared.begin() + form.layout.mac_table, 8, u8{0});
        for (const Image& damaged : {elsewhere, one_bit, two_bits, cleared, cut}) {
            SCOPED_TRACE(row.load);
            put(row.instance, kRegionBoardConfig, damaged);
            EXPECT_EQ(run(row.load + holding(sister)), 0) << said;
            EXPECT_EQ(own_table(content(port(row.instance), kRegionBoardConfig)), own_table(damaged));
            put(row.instance, kRegionBoardConfig, damaged);
            EXPECT_EQ(run(row.load + holding(own)), 0) << said;
            EXPECT_EQ(content(port(row.instance), kRegionBoardConfig), sound);
        }
        for (const char* field : {"MAC address 1 low", "MAC address 7 low"}) {  // the second is not in use
            put(row.instance, kRegionBoardConfig, elsewhere);
            EXPECT_EQ(run(row.load + holding(with_value(own, field, "5"))), 0) << said;
            EXPECT_EQ(content(port(row.instance), kRegionBoardConfig), sound) << field;
        }
    }
}

TEST_F(DamagedRegion, IsOlderThanAnyXtbConfigurationFile) {
    const Image sound = content(port(kTamber), kRegionXtbBoardConfig);
    Image damaged = sound;
    damaged[100] ^= 1;
    const std::string text = data_file(kRegionXtbBoardConfig, "tamber", 0x160);
    const std::string unsigned_text = without_lines(text, "Signature");
    for (const Image& present : {sound, damaged}) {
        put(kTamber, kRegionXtbBoardConfig, present);
        for (const char* force : {"", " --force"})
            EXPECT_EQ(run("-pcl 13 " + holding(unsigned_text) + force), kFileSignatureInvalid) << said;
        EXPECT_NE(run("-pcl 13 " + holding("no configuration")), 0);
        EXPECT_TRUE(writes().empty());
    }
    EXPECT_EQ(run("-pcl 13 " + holding(text)), 0) << said;
    EXPECT_EQ(content(port(kTamber), kRegionXtbBoardConfig), sound);
}

}  // namespace
