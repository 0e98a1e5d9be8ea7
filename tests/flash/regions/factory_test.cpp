#include "flash/regions/factory.h"

#include "base/checksum.h"
#include "base/flash_layout.h"
#include "base/text.h"
#include "hbacli/regions.h"
#include "tests/flash/regions/fixture.h"
#include "tests/support/command_line.h"

namespace {

struct Card {
    u32 instance;
    const char* family;
    u16 board;
    FactoryFamily named;
};
constexpr Card r7v{kR7V, "r7v", 0x140, kFactoryR7V}, orvell{kOrvellCna, "orvell", 0x142, kFactoryOrvell},
    breska{kBreska, "breska", 0x144, kFactoryBreska}, tamber{kTamber, "tamber", 0x160, kFactoryTamber},
    j9{k8Gb, "fc8", 0x10D, kFactoryJ9}, j9_as_orvell{k8Gb, "fc8", 0x10D, kFactoryOrvell};

// What each bad file gives; 0: this area cannot tell it.
struct Area {
    const char* name;
    const FactoryForm& form;
    u32 region;
    std::vector<Card> cards;
    int cut, too_long, without_sum, other_board;
};
// clang-format off
const Area kAreas[] = {
    {"Preload",    XMFGUpdateFirmwarePreloadTableFromFile, kRegionPreloadTable,         {j9, tamber},          0,  6,  14, 11},
    {"Preload94",  XMFGUpdateFirmwarePreloadTableFromFile, kRegionPreloadTable,         {orvell},              12, 6,  14, 0},
    {"Serdes",     XMFGUpdateFCSerdesAreaFromFile,         kRegionSerdesTable,          {j9_as_orvell},        6,  6,  0,  11},
    {"FcBoard",    XMFGUpdateFCBoardConfigFromFile,        kRegionFcBoardConfig,        {orvell, tamber},      6,  6,  35, 11},
    {"Jump",       XMFGUpdatePreloadTableJumpAreaFromFile, kRegionPreloadJumpTable,     {orvell},              0,  6,  14, 11},
    {"TamberJump", XMFGUpdatePreloadTableJumpAreaFromFile, kRegionTamberJumpTable,      {tamber},              0,  6,  14, 11},
    {"Xtb",        XMFGUpdateXTBBoardConfigFromFile,       kRegionXtbBoardConfig,       {tamber},              0,  6,  14, 11},
    {"Layout",     XMFGUpdateFlashLayoutTableFromFile,     kRegionLayoutTable,          {r7v, orvell},         0,  6,  14, 0},
    {"Feature",    XMFGUpdateFeatureConfigAreaFromFile,    kRegionFeatureConfig,        {orvell, breska},      15, 15, 15, 11},
    {"User",       XMFGUpdateUserInfoRegionFromFile,       kRegionUserInfo,             {orvell, breska},      0,  15, 0,  11},
    {"UserR7V",    XMFGUpdateUserInfoRegionFromFile,       kRegionUserInfo,             {r7v},                 15, 15, 15, 0},
    {"Active",     XMFGUpdateActiveCfgFromFile,            kRegionActivePartitions,     {r7v, orvell, breska}, 15, 15, 15, 0},
    {"Default",    XMFGUpdateDefaultCfgFromFile,           kRegionDefaultPartitions,    {r7v, orvell, breska}, 15, 15, 15, 0},
    {"Defaults",   XMFGUpdateiSCSIFactoryDefaultsFromFile, kRegionIscsiFactoryDefaults, {r7v, orvell, breska}, 6,  6,  6,  13},
    {"Parameters", XMFGUpdateiSCSIParametersFromFile,      kRegionIscsiParameters,      {r7v, orvell, breska}, 13, 13, 13, 0},
    {"BoardR7V",   XMFGUpdateCNABoardConfigRegionFromFile, kRegionBoardConfig,          {r7v},                 0,  6,  0,  0},
};
// clang-format on

void PrintTo(const Area& area, std::ostream* out) { *out << area.name; }

class FactoryLoad : public Regions, public testing::WithParamInterface<Area> {
  protected:
    int load(const SDMDevice& adapter, const Card& card, const std::string& text) {
        return run_factory_form(GetParam().form, adapter, {holding(text), card.named});
    }
    static std::string good_file(const Card& card) {
        return data_file(GetParam().region, card.family, card.board);
    }
};

TEST_P(FactoryLoad, WritesAGoodFileWithItsSumAndNothingAfterAFailedRead) {
    for (const Card& card : GetParam().cards) {
        SCOPED_TRACE(card.family);
        const SDMDevice& adapter = port(card.instance);
        const std::string text = good_file(card);
        ASSERT_EQ(load(adapter, card, text), 0);  // a region that ended in zeros is read once more
        machine.forget_calls();
        ASSERT_EQ(load(adapter, card, text), 0);
        const auto reads = static_cast<u32>(machine.calls("SDGetOptionRomEx").size());
        const bool unsummed = GetParam().region == kRegionSerdesTable ||
                              (GetParam().region == kRegionUserInfo && card.instance == kR7V);
        EXPECT_EQ(writes().at(0), unsummed ? "-" : "sum=ok");

        for (u32 nth = 1; nth <= reads; ++nth) {
            machine.fault("SDGetOptionRomEx", "", SDM_INVALID_PARAMETER, nth);
            EXPECT_NE(load(adapter, card, text), 0) << "read " << nth;
            EXPECT_TRUE(writes().empty()) << "read " << nth;
        }
    }
}

TEST_P(FactoryLoad, RefusesABadFileBeforeAnythingIsWritten) {
    const Area& area = GetParam();
    const Card& card = area.cards.back();
    const SDMDevice& adapter = port(card.instance);
    const std::string text = good_file(card);
    const u64 region_size = content(adapter, area.region).size();
    std::string too_long = text;
    for (u32 size = 0; size < region_size; size += 64) too_long += "Filler [\"64\"] = \"\"\n";
    if (card.instance == kR7V)  // where texts may take no place
        too_long += without_lines(text, "checksum");

    const std::pair<std::string, int> cases[] = {
        {"", kFileCorrupted},
        {text.substr(0, text.rfind('\n', text.size() * 3 / 5) + 1), area.cut},
        {text + "Reserved [0-255] =\n", kFileDataInvalid},
        {too_long, area.too_long},
        {without_lines(text, "checksum"), area.without_sum},
        {data_file(area.region, card.family, 0x0777), area.other_board},
    };
    for (const auto& row : cases) {
        if (row.second == 0) continue;
        EXPECT_EQ(load(adapter, card, row.first), row.second) << "case " << &row - cases;
    }
    EXPECT_TRUE(writes().empty());
}

TEST_P(FactoryLoad, TakesNoWordOfARemarkForTheNameOfAField) {
    for (const Card& card : GetParam().cards) {
        const SDMDevice& adapter = port(card.instance);
        const std::string text = good_file(card);
        ASSERT_EQ(load(adapter, card, text), 0);
        const Image plain = content(adapter, GetParam().region);
        for (const char* remark : {" ; serial number 5", " ; checksum", " ; FJT Signature 5"}) {
            SCOPED_TRACE(card.family + std::string(remark));
            std::string remarked;
            for (std::string_view line : base::lines(text))
                remarked.append(line, 0, line.find_first_of("\r\n")).append(remark) += '\n';
            EXPECT_EQ(load(adapter, card, remarked), 0);
            EXPECT_EQ(changes(plain, content(adapter, GetParam().region)), Places());
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Areas, FactoryLoad, testing::ValuesIn(kAreas),
                         [](auto& row) { return row.param.name; });

TEST_F(Regions, AFileChangesWhatItDescribesAndTheSumCoversThatOrAllThatReadersSum) {
    constexpr Dialect kHexadecimal{Dialect::Radix::Hexadecimal};
    enum : u32 { kDescribed, kByTable };
    const struct {
        const FactoryForm& form;
        u32 region;
        Card card;
        u32 summed;
        u32 shortest;  // that is complete; 0: the whole file
    } kCases[] = {
        {XMFGUpdatePreloadTableJumpAreaFromFile, kRegionPreloadJumpTable, orvell, kDescribed, 20},
        {XMFGUpdatePreloadTableJumpAreaFromFile, kRegionTamberJumpTable, tamber, kDescribed, 20},
        {XMFGUpdateXTBBoardConfigFromFile, kRegionXtbBoardConfig, tamber, 0x20000, 20},
        {XMFGUpdateUserInfoRegionFromFile, kRegionUserInfo, breska, kDescribed, 1024},
        {XMFGUpdateUserInfoRegionFromFile, kRegionUserInfo, r7v, kDescribed, 3072},
        {XMFGUpdateFlashLayoutTableFromFile, kRegionLayoutTable, r7v, kByTable, 8 + 3 * 16},
        {XMFGUpdateFlashLayoutTableFromFile, kRegionLayoutTable, orvell, kByTable, 8 + 3 * 16},
        {XMFGUpdateFCBoardConfigFromFile, kRegionFcBoardConfig, tamber, 4608, 0},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(testing::Message() << row.card.family << " " << row.region);
        const SDMDevice& adapter = port(row.card.instance);
        const auto load = [&](const std::string& text) {
            EXPECT_EQ(run_factory_form(row.form, adapter, {holding(text), row.card.named}), 0);
            const Image stored = content(adapter, row.region);
            const u64 described = DataFile("", text).lines(kHexadecimal).image_size();
            const u64 summed = row.summed == kDescribed ? described : row.summed;
            EXPECT_TRUE(row.summed == kByTable ? base::flash_layout_is_valid(stored)
                                               : base::sum32(base::Bytes(stored).first(summed)) == 0);
            return stored;
        };
        const std::string text = data_file(row.region, row.card.family, row.card.board);
        const u64 described = DataFile("", text).lines(kHexadecimal).image_size();
        const u64 end = content(adapter, row.region).size();
        std::string rest = settings(described, end);
        if (row.region == kRegionFcBoardConfig)  // is as long only with a second serdes part
            rest = settings(described, 65532) + "Signature [0-FFFFFFFFh] = 27534C55\n" + settings(65536, end);
        const Image whole = load(text + rest);

        const std::string head = row.shortest ? first_bytes(text, row.shortest) : text;
        const Image after = load(head);
        const u64 covered = DataFile("", head).lines(kHexadecimal).image_size();
        EXPECT_TRUE(std::equal(after.begin() + static_cast<long>(covered), after.end(),
                               whole.begin() + static_cast<long>(covered)));
    }
}

TEST_F(Regions, AShortLayoutTableThatLostAnEntryOrALineIsRefused) {
    for (const Card& card : {r7v, orvell}) {
        const auto load = [&](const std::string& text) {
            return run_factory_form(XMFGUpdateFlashLayoutTableFromFile, port(card.instance),
                                    {holding(text), card.named});
        };
        const std::string text = data_file(kRegionLayoutTable, card.family, 0);
        const std::string header = first_bytes(text, 8), three = first_bytes(text, 8 + 3 * 16);
        const std::string lost_entry = header + three.substr(first_bytes(text, 8 + 16).size());
        std::string lost_line = three;
        lost_line.erase(header.size(), three.find('\n', header.size()) + 1 - header.size());
        const std::string cut = first_bytes(text, 8 + 2 * 16 + 4);
        for (const std::string& bad :
             {lost_entry, lost_line, three.substr(0, three.size() - 3), cut.substr(0, cut.size() - 3)})
            EXPECT_NE(load(bad), 0);
        EXPECT_TRUE(writes().empty());
        const u16 last = base::load_le16(content(port(card.instance), kRegionLayoutTable), 54);
        EXPECT_EQ(load(three + base::format("Reserved [0-FFFFh] = %X", last)), 0);  // without a line end
        writes();
    }
}

TEST_F(Regions, AnAreaIsWrittenOnceToEachBoardAndAPortWithoutSerialNumberIsABoard) {
    machine.only({"card9", "card10"});  // with four ports and with one
    const auto run = [&](const std::string& words) {
        release_device_model();
        machine.restart();
        machine.forget_calls();
        const int status = run_command_line("-xmfgoem -tmb all " + words + " " + file + " -s");
        cleanup();
        return status;
    };
    holding(data_file(kRegionFcBoardConfig, "tamber", 0));
    EXPECT_EQ(run("--fbl"), 0);
    EXPECT_EQ(writes().size(), 2u);

    for (const char* card : {"card9", "card10"}) machine.set(card, "serial", "");
    std::filesystem::remove_all(machine.directory + "/flash");
    for (const char* words : {"--rfd 0xBA", "--rfl 0xBA"}) EXPECT_EQ(run(words), 0);
    EXPECT_EQ(writes().size(), 5u);
}

TEST_F(Regions, FourPortsOfOneChipAreWrittenThroughOneThatIsThere) {
    installation.prefer("node.hba.utility.fwtable.enable", 1);
    machine.only({"card9"});
    const std::string xtb = file + ".xtb", preload = file;
    base::file::replace(xtb, base::bytes_of(data_file(kRegionXtbBoardConfig, "tamber", 0)));
    holding(data_file(kRegionPreloadTable, "tamber", 0));
    const auto ports_written = [&](const std::string& words) {
        release_device_model();
        machine.restart();
        machine.forget_calls();
        EXPECT_EQ(run_command_line(words + " -s"), 0) << words;
        cleanup();
        std::string ports;
        for (const Machine::Call& call : machine.calls("SDUpdateOptionRomEx2")) ports += call.on + " ";
        return ports;
    };
    EXPECT_EQ(ports_written("-u all " + preload), "fc13 ");
    EXPECT_EQ(ports_written("-pcl all --force " + xtb), "fc13 ");
    EXPECT_EQ(ports_written("-pcl 2 --force " + xtb), "fc15 ");
    for (const auto& [given_to_a_guest, left] : {std::pair("fc13", "fc15 "), {"fc15", "fc14 "}}) {
        machine.remove(given_to_a_guest);
        EXPECT_EQ(ports_written("-u all " + preload), left);
        EXPECT_EQ(ports_written("-pcl all --force " + xtb), left);
    }
}

TEST_F(Regions, ALineTooFewDoesNotShiftTheRecordsBehindIt) {
    const SDMDevice& adapter = port(kOrvellCna);
    const auto load = [&](const FactoryForm& form, const std::string& text) {
        return run_factory_form(form, adapter, {holding(text), kFactoryOrvell});
    };
    const std::string partitions = data_file(kRegionActivePartitions, "orvell", 0);
    const std::size_t line = partitions.find("Max Bandwidth"), next = partitions.find('\n', line) + 1;
    const std::string missing = partitions.substr(0, line) + partitions.substr(next);
    EXPECT_EQ(load(XMFGUpdateActiveCfgFromFile, missing), kFileDataInvalid);
    EXPECT_EQ(load(XMFGUpdateActiveCfgFromFile, missing + "Reserved [0-FFFFh] = 0\n"), kFileDataInvalid);

    const std::string feature = data_file(kRegionFeatureConfig, "orvell", 0);
    EXPECT_EQ(load(XMFGUpdateFeatureConfigAreaFromFile,
                   without_lines(feature, "Personality") + "Reserved [0-FFFFFFFFh] = 0\n"),
              kFileDataInvalid);
    EXPECT_TRUE(writes().empty());

    // Whatever sum the file names.
    ASSERT_EQ(load(XMFGUpdateActiveCfgFromFile, with_value(partitions, "Checksum", "5")), 0);
    EXPECT_EQ(writes(), one_good_write);
}

TEST_F(Regions, ARecordWithoutItsSignatureIsRefusedUnlessItIsBlank) {
    const SDMDevice& adapter = port(kOrvellCna);
    const auto record = [](const char* signature, const char* rest) {
        std::string lines = base::format("Signature [0-FFFFFFFFh] = %s\n", signature);
        for (int word = 1; word < 63; ++word) lines += base::format("Reserved [0-FFFFFFFFh] = %s\n", rest);
        return lines + base::format("Reserved [0-FFFFh] = %.4s\nChecksum [0-FFFFh] = 0\n", rest);
    };
    const auto load = [&](const std::string& text) {
        return run_factory_form(XMFGUpdateActiveCfgFromFile, adapter, {holding(text), kFactoryOrvell});
    };
    const std::string sound = record("FADEFADE", "0");
    EXPECT_EQ(load(sound + record("FADEFACE", "0")), kFileSignatureInvalid);
    std::string one_bit_more = sound;
    one_bit_more.insert(sound.find("Reserved"), "Flag [0-1h] = 0\n");
    EXPECT_EQ(load(one_bit_more), kFileDataInvalid);
    EXPECT_TRUE(writes().empty());
    for (const auto& [blank, byte] : {std::pair("FFFFFFFF", 0xFF), {"0", 0}}) {
        ASSERT_EQ(load(sound + record(blank, blank)), 0);
        const Image after = content(adapter, kRegionActivePartitions);
        EXPECT_EQ(Image(after.begin() + 256, after.begin() + 512), Image(256, static_cast<u8>(byte)));
    }
}

TEST_F(Regions, AnFcBoardConfigurationHasTheSignatureOfItsChip) {
    for (const Card& card : {orvell, tamber}) {
        const std::string text = data_file(kRegionFcBoardConfig, card.family, 0);
        EXPECT_EQ(run_factory_form(XMFGUpdateFCBoardConfigFromFile, port(card.instance),
                                   {holding(with_value(text, "Signature", "42434648")), card.named}),
                  kFileSignatureInvalid);
    }
    EXPECT_TRUE(writes().empty());
}

TEST_F(Regions, ALayoutTableListsRegions) {
    const SDMDevice& adapter = port(kR7V);
    const std::string text = data_file(kRegionLayoutTable, "r7v", 0);
    const std::size_t line = text.find("Reserved [0-FFFFFFFFh]");
    std::string shifted = text;
    shifted.insert(line, "Reserved [0-FFFFFFFFh] = 0\n");
    for (const std::string& wrong :
         {shifted, std::string("Nothing [0-FFFFFFFFh] = 1\nChecksum [0-FFFFh] = 0\nNothing [0-FFFFh] = 0\n")})
        EXPECT_NE(
            run_factory_form(XMFGUpdateFlashLayoutTableFromFile, adapter, {holding(wrong), kFactoryR7V}), 0);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Regions, APartitionFileBringsTheAddressesOfOneBoard) {
    const auto record = [](const char* address) {
        return base::format(
            "Signature [0-FFFFFFFFh] = FADEFADE\nSettings [\"20\"] = \"\"\nAddress [0-FFFFFFFFh] = %s\n"
            "Unused [\"226\"] = \"\"\nChecksum [0-FFFFh] = 0\n",
            address);
    };
    const auto addresses = [](const Image& area) {
        return Places{base::load_le32(area, 24), base::load_le32(area, 280), base::load_le32(area, 536)};
    };
    const SDMDevice& adapter = port(kOrvellCna);
    const auto load = [&](const std::string& text) {
        return run_factory_form(XMFGUpdateActiveCfgFromFile, adapter, {holding(text), kFactoryOrvell});
    };
    Image before = content(adapter, kRegionActivePartitions);
    ++before[64];      // as older programs switch SR-IOV: the sum is wrong
    before[256] ^= 1;  // no signature any more
    ASSERT_EQ(AppUpdateOptionRomEx2(adapter, before, kRegionActivePartitions, true), 0u);
    writes();
    const auto expect = [&](const Places& expected) {
        EXPECT_EQ(writes(), one_good_write);
        EXPECT_EQ(addresses(content(adapter, kRegionActivePartitions)), expected);
    };
    ASSERT_EQ(load(data_file(kRegionActivePartitions, "orvell", 0)), 0);  // without addresses
    expect(addresses(before));
    const std::string file_for_one = record("11") + record("0") + record("33");
    ASSERT_EQ(load(file_for_one), 0);
    expect({0x11, addresses(before)[1], 0x33});

    ASSERT_EQ(AppUpdateOptionRomEx2(adapter, before, kRegionActivePartitions, true), 0u);
    for (const FactoryFamily family : {kFactoryOrvell, kFactoryR7V})  // the host has two boards, and one
        ASSERT_EQ(run_factory_form(XMFGUpdateActiveCfgFromFile, {file, family}), 0);
    EXPECT_EQ(addresses(content(adapter, kRegionActivePartitions)), addresses(before));
    EXPECT_EQ(base::load_le32(content(port(kR7V), kRegionActivePartitions), 24), 0x11u);
}

TEST_F(Regions, ARegionShorterThanItsImageIsNotWritten) {
    const RegionLoad row = {
        .serves = of_family<kFactoryR7V>, .region = kRegionBoardConfig, .image_size = 4097};
    EXPECT_EQ(load_region(row, port(kR7V), holding("Reserved [0-FFh] = 0\n")).status(),
              kFlashRegionReadFailed);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Regions, IscsiNamesAndAddressesComeFromTheBoard) {
    for (const Card& card : {r7v, orvell}) {
        SDMDevice& adapter = port(card.instance);
        const Image stock = content(adapter, kRegionIscsiParameters);
        const auto load = [&](const FactoryForm& form, u32 region) {
            return run_factory_form(form, adapter,
                                    {holding(data_file(region, card.family, card.board)), card.named});
        };
        ASSERT_EQ(load(XMFGUpdateiSCSIParametersFromFile, kRegionIscsiParameters), 0);
        ASSERT_EQ(load(XMFGUpdateiSCSIFactoryDefaultsFromFile, kRegionIscsiFactoryDefaults), 0);
        const Image parameters = content(adapter, kRegionIscsiParameters);
        EXPECT_TRUE(std::equal(stock.begin(), stock.begin() + 2048, parameters.begin()));

        const Image blocks = content(adapter, kRegionIscsiInitBlock);
        const auto name = [&](u32 place) {
            std::string name = "iqn.2009-05.example.corvane:kxp9310.";
            for (u32 i = 0; i < 6; ++i) name += base::format("%02X", stock[place + i]);
            return name;
        };
        EXPECT_EQ(base::text_at(blocks, 256, 224), name(464) + ".4");
        EXPECT_EQ(base::text_at(blocks, 32768 + 768 + 256, 224), name(1488) + ".5s");

        ASSERT_EQ(AppUpdateOptionRomEx2(adapter, Image(blocks.size()), kRegionIscsiInitBlock, true), 0u);
        const int status = XMFGUpdatePopuldateiSCSIFCBFromiSCSIFactoryDefaultRegion(&adapter, kFactoryOrvell);
        EXPECT_EQ(status, card.instance == kR7V ? kIscsiControlBlockFailed : kSuccess);
        EXPECT_EQ(content(adapter, kRegionIscsiInitBlock) == blocks, status == kSuccess);
    }
}

TEST_F(Regions, AFeatureFileForAnyBoardGetsTheBoardsId) {
    SDMDevice& adapter = port(kOrvellCna);
    const Image before = content(adapter, kRegionFeatureConfig);
    holding(data_file(kRegionFeatureConfig, "orvell", 0));
    EXPECT_EQ(UpdateAdapterFeatureConfigFromDatFile(&adapter, file.c_str()), 0);
    EXPECT_EQ(changes(before, content(adapter, kRegionFeatureConfig)), Places{});
}

TEST_F(Regions, ABinaryFileCoversTheStartOfItsRegionAndNoMore) {
    const SDMDevice& adapter = port(kOrvellFc);
    const Image before = content(adapter, kRegionResetSequence);
    const auto load = [&](const std::string& bytes) {
        return run_factory_form(kResetSequenceFromFile, adapter, {holding(bytes), kFactoryOrvell});
    };
    EXPECT_EQ(load(std::string(before.size() + 1, 'x')), kFileSizeIncorrect);
    EXPECT_EQ(load("abc"), 0);
    EXPECT_EQ(changes(before, content(adapter, kRegionResetSequence)), (Places{0, 1, 2}));
}

}  // namespace
