#include <unistd.h>

#include <csignal>
#include <thread>

#include "base/checksum.h"
#include "base/maker.h"
#include "base/text.h"
#include "cli/signals.h"
#include "core/board/vpd.h"
#include "core/runtime/at_work.h"
#include "flash/multiboot/status_records.h"
#include "flash/update/factory.h"
#include "flash/update/running_set.h"
#include "flash/update/versions.h"
#include "port/nvram/image.h"
#include "tests/flash/update/flashing.h"

using namespace support;
using namespace flash::multiboot;

namespace {

struct Kind {
    const char *name, *card;
    u8 boot_code, firmware;  // the regions; the second is written last
    bool is_online = false;
    bool only_primary = false;  // `--prim` while the other set runs
};
constexpr Kind kKinds[] = {{"Kallor", "card7", kRegionFcBoot, kRegionFcFirmware},
                           {"R7V", "card11", kRegionFcBoot, kRegionNicFirmware},
                           {"OrvellFc", "card8", kRegionFcBoot, kRegionNicFirmware},
                           {"OrvellConverged", "card12", kRegionFcoeBoot, kRegionNicFirmware},
                           {"Breska", "card13", kRegionFcoeBoot, kRegionNicFirmware},
                           {"TamberOffline", "card10", kRegionFcBoot, kRegionFcFirmware},
                           {"TamberOnline", "card10", kRegionFcBoot, kRegionFcFirmware, true},
                           {"TamberPrimary", "card10", kRegionFcBoot, kRegionFcFirmware, false, true}};
void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }

struct Multiboot : Flashing, testing::WithParamInterface<Kind> {
    Multiboot() {
        installation.prefer("node.hba.secured.flash.enable", kind.is_online);
        use(kind.card);
        spec = multiboot_spec(chip);
        options.only_primary = kind.only_primary;
        let_other_set_run();
    }
    void let_other_set_run() const {
        if (kind.only_primary) put_records(-6, 7);
        machine.forget_calls();
    }
    std::vector<u8> changed(const std::function<void(ImageSpec&)>& change) const {
        ImageSpec other = spec;
        change(other);
        return build(other);
    }
    std::vector<u8> flipped(std::size_t at) const {
        std::vector<u8> content = build(spec);
        content.at(at) ^= 0x10;
        return content;
    }

    const Kind& kind = GetParam();
    ImageSpec spec;
};
INSTANTIATE_TEST_SUITE_P(, Multiboot, testing::ValuesIn(kKinds));

bool is_vpd(const Machine::Call& write) { return write.size == "1024"; }

TEST_P(Multiboot, BadFilesAreRefusedBeforeTheFirstWrite) {
    const bool is_tamber = chip.family == "tamber", is_kallor = chip.family == "kallor";
    const std::size_t boot = index_of(spec, kind.boot_code), firmware = index_of(spec, kind.firmware);
    const int bad_component = is_tamber ? kMbiValidationFailed : kMbiComponentInvalid;
    std::vector<u8> newer_table = build(spec), cut = build(spec);
    newer_table[4] += 3;
    base::store_le16(newer_table, 8, static_cast<u16>(base::load_le16(newer_table, 8) - 3));
    std::vector<u8> sizeless_bios = build(spec);  // its sum stays right
    const base::MutableBytes bios = base::MutableBytes(sizeless_bios).subspan(offset_of(spec, boot));
    bios[3] = static_cast<u8>(bios[3] + std::exchange(bios[2], 0));
    cut.resize(offset_of(spec, firmware) + 100);
    const struct {
        const char* fault;
        std::vector<u8> file;
        int status;
        bool applies = true;
    } rows[] = {
        {"signature", flipped(0), kMbiSignatureMismatch},
        {"version of the table", newer_table, kMbiTableVersionUnknown, !is_kallor},
        {"other boards", changed([](ImageSpec& other) {
             for (CardListSpec& list : other.card_lists)
                 for (Card& card : list.cards) card.subsystem_device = 0x0FFF;
         }),
         is_tamber ? kFlashUpdateFailed : kMbiCardTypeMissing},
        {"other chip revision",
         changed([&](ImageSpec& other) { other.components[firmware].chip_revision = 0x77; }),
         kMbiChipRevisionMismatch, !is_kallor && !is_tamber},
        {"boot code", flipped(offset_of(spec, boot)), bad_component},
        {"firmware", flipped(offset_of(spec, firmware) + 32), bad_component},
        {"end of the file", cut, bad_component},
        {"no room behind the boot code", changed([&](ImageSpec& other) {
             other.components[boot].size = sim::region_of(chip, kind.boot_code)->size;
         }),
         kFlashUpdateFailed},
        {"no place for the BIOS settings", sizeless_bios, is_tamber ? kMbiCombineFailed : kMbiModifyFailed},
        {"a region too few", changed([&](ImageSpec& other) {
             other.components.erase(other.components.begin() + static_cast<long>(firmware));
         }),
         kFlashUpdateFailed, chip.family == "r7v"},
        {"a region twice",
         changed([&](ImageSpec& other) { other.components.push_back(spec.components[boot]); }),
         kFlashUpdateFailed, chip.family == "r7v"},
        {"a region twice in place of another", changed([&](ImageSpec& other) {
             if (chip.family != "r7v") return;
             other.components.at(index_of(other, kRegionIscsiBoot)) =
                 other.components.at(index_of(other, kRegionCrbInit));
         }),
         kFlashUpdateFailed, chip.family == "r7v"},
        {"firmware that the new set would lack",
         changed([&](ImageSpec& other) { other.components[firmware].chip_revision = 0x77; }),
         kMbiValidationFailed, kind.is_online || kind.only_primary},
        {"firmware under another region's code",
         changed([&](ImageSpec& other) { other.components[firmware].region ^= 0x40; }), kMbiValidationFailed,
         kind.is_online || kind.only_primary},
        {"empty", {}, kOutOfMemory},
    };
    for (const auto& row : rows) {
        if (!row.applies) continue;
        EXPECT_EQ(flash(row.file), row.status) << row.fault;
        EXPECT_TRUE(writes().empty()) << row.fault;
    }
}

TEST_P(Multiboot, ATableWithAWrongSumIsTakenUntilAComponentStandsInAnother) {
    std::vector<u8> content = build(spec);
    ++content[offsetof(ILT_Header_t, reserved)];
    EXPECT_EQ(flash(content), kSuccess);
    const bool is_tamber = chip.family == "tamber";
    if (is_tamber) {
        let_other_set_run();
        const std::size_t boot = index_of(spec, kind.boot_code);
        EXPECT_EQ(flash(flipped((boot + 1) * sizeof(ILT_Region_t))), kSuccess) << "without boot code";
    }
    const auto place_of = [&](u8 region) {
        return (index_of(spec, region) + 1) * sizeof(ILT_Region_t) + offsetof(ILT_Region_t, offsetLo);
    };
    // The checks of both components let the other one pass.
    const std::size_t place = place_of(is_tamber ? u8{kRegionTamberMpiFirmware} : kind.boot_code);
    const std::size_t other = place_of(is_tamber ? kRegionXtbFirmware : kRegionNicBoot);
    base::store_bytes(content, place, base::Bytes(content).subspan(other, sizeof(u32)));
    let_other_set_run();
    EXPECT_EQ(flash(content), kMbiComponentWrong);
    EXPECT_TRUE(writes().empty());
}

TEST_P(Multiboot, AFailedWriteEndsTheUpdateWhichCanBeRepeated) {
    const std::vector<u8> content = build(spec);
    ASSERT_EQ(flash(content), kSuccess);
    const std::vector<Machine::Call> all = writes();
    const std::vector<u8> record = kind.is_online ? region(kRegionSecondaryImageStatus) : std::vector<u8>();
    std::map<std::string, u32> seen;
    for (std::size_t i = 0; !is_vpd(all.at(i)); ++i) {
        let_other_set_run();
        machine.fault(all[i].name, "", SDM_MAILBOX_FAILED, ++seen[all[i].name]);
        EXPECT_NE(flash(content), kSuccess) << all[i].item;
        EXPECT_EQ(writes().size(), i + 1) << all[i].item;
        if (!kind.is_online) continue;
        EXPECT_EQ(machine.calls("SDEndFlashUpdate").size(), 1u);
        EXPECT_TRUE(machine.calls("SDOnlineActivateFlashUpdate").empty());
        EXPECT_EQ(region(kRegionSecondaryImageStatus), record);
    }
    EXPECT_EQ(flash(content), kSuccess);
}

TEST_P(Multiboot, AFailedReadChangesNothingAndAFailedVpdIsNoFailure) {
    const std::vector<u8> content = build(spec);
    base::file::replace(file, content);
    UpdateOptions activated = options;
    activated.activate = true;  // so that nobody asks the flash how the host boots
    machine.fault("SDGetOptionRomEx", "", SDM_MAILBOX_FAILED);
    EXPECT_EQ(updateOptionROMSingleHBA(*adapter, file, activated).status,
              kind.is_online ? kOutOfMemory : kFlashRegionReadFailed);
    machine.fault("SDGetOptionRomLayout", "", SDM_MAILBOX_FAILED, 1, 2);
    EXPECT_EQ(updateOptionROMSingleHBA(*adapter, file, activated).status,
              chip.family == "tamber" ? kMbiLayoutInvalid : kFlashLayoutReadFailed);
    EXPECT_TRUE(writes().empty());

    ASSERT_EQ(flash(content), kSuccess);
    const auto before_vpd = std::ranges::count_if(writes(), [](const Machine::Call& call) {
        return call.name == "SDUpdateOptionRomEx2" && !is_vpd(call);
    });
    machine.fault("SDUpdateOptionRomEx2", "", SDM_MAILBOX_FAILED, static_cast<u32>(before_vpd + 1), 0);
    EXPECT_EQ(flash(content), kSuccess);
}

TEST_P(Multiboot, AVpdWhoseWritesAreCutIsPutBackOrAFailureOfThatUpdate) {
    const std::vector<u8> content = build(spec);
    ASSERT_EQ(flash(content), kSuccess);
    for (const Machine::Call& write : writes()) {
        if (!is_vpd(write)) continue;
        const u32 code = static_cast<u32>(std::stoul(write.item, nullptr, 16));
        const std::vector<u8> meant = region(code);
        cut_write(write.item, 40);
        EXPECT_EQ(flash(content), kSuccess);
        EXPECT_EQ(region(code), meant) << write.item;
        cut_write(write.item, 40, 2);
        EXPECT_EQ(flash(content), kSuccess);
        EXPECT_EQ(region(code), meant) << write.item;
        cut_write(write.item, 40, 5);
        EXPECT_EQ(flash(content), kVpdUpdateFailed) << write.item;
        EXPECT_EQ(flash(content), kSuccess) << write.item;
        put(code, meant);
    }
}

TEST_P(Multiboot, AVpdWhoseOnlyFaultIsItsSumIsRenewed) {
    const std::vector<u8> content = build(spec);
    ASSERT_EQ(flash(content), kSuccess);
    std::map<u32, std::vector<u8>> meant;
    for (const Machine::Call& write : writes()) {
        if (!is_vpd(write)) continue;
        const u32 code = static_cast<u32>(std::stoul(write.item, nullptr, 16));
        std::vector<u8> wrong = meant[code] = region(code);
        ++wrong.at(base::find_vpd_item(wrong, "RV").value().offset);
        put(code, wrong);
    }
    EXPECT_EQ(flash(content), kSuccess);
    for (const auto& [code, vpd] : meant) EXPECT_EQ(region(code), vpd) << code;
}

TEST_P(Multiboot, BiosSettingsAndSerialNumberStay) {
    std::vector<u8> code = region(kind.boot_code);
    const std::size_t setting = base::find(code, "MEKXP ").value() + 100;
    code[setting] ^= 0x5A;
    put(kind.boot_code, code);
    const u8 written = kind.is_online ? u8{kRegionSecondaryFcBoot} : kind.boot_code;
    const std::string item = base::format("0x%x", written);
    cut_write(item, 1000, 1, chip.family == "kallor" ? "SDUpdateOptionRomEx" : "SDUpdateOptionRomEx2");
    EXPECT_NE(flash(build(spec)), kSuccess);
    EXPECT_EQ(region(kind.boot_code), code);
    // The image set that does not run is no place for the boot code of the other.
    EXPECT_EQ(std::ranges::count(writes(), item, &Machine::Call::item), kind.is_online ? 1 : 2);

    ASSERT_EQ(flash(build(spec)), kSuccess);
    const std::vector<u8> fresh = region(written);
    EXPECT_EQ(fresh[base::find(fresh, "MEKXP ").value() + 100], code[setting]);
    for (const Machine::Call& write : writes()) EXPECT_NE(write.remark, "sum=bad") << write.item;
    std::string serial;
    retrieveSpecificVpdField(*adapter, "SN", serial);
    EXPECT_EQ(serial, chip.serial);

    MultibootVersions versions = {};
    EXPECT_EQ(GetFlashImageVersionPreUpdateInfo(*adapter, file, versions), 0)
        << "the adapter has the file's version";
}

TEST_F(Flashing, AFileForAnotherRevisionOfAChipMaySuitTheNextAdapter) {
    use("card11");
    const ImageSpec whole = multiboot_spec(chip);
    auto kind_of_failure = [&](const ImageSpec& spec) {
        EXPECT_EQ(flash(build(spec)), kFlashUpdateFailed);
        EXPECT_TRUE(writes().empty());
        return updateOptionROMSingleHBA(*adapter, file).kind;
    };
    ImageSpec other = whole, cut = whole;
    other.components.at(index_of(other, kRegionBootLoader)).chip_revision = kR7vB0;
    EXPECT_EQ(kind_of_failure(other), Outcome::kForOtherHardware);
    cut.components.erase(cut.components.begin() + static_cast<long>(index_of(cut, kRegionBootLoader)));
    EXPECT_EQ(kind_of_failure(cut), Outcome::kFailed);
}

TEST_F(Flashing, AnAdapterThatTheHostMayBootFromIsNotReset) {
    use("card11");
    const std::vector<u8> content = file_for(chip);
    auto is_reset = [&] {
        EXPECT_EQ(flash(content), kSuccess);
        return std::ranges::count(writes(), "0", &Machine::Call::option) > 0;
    };
    EXPECT_TRUE(is_reset());
    machine.fault("SDGetOptionRomEx", "", SDM_MAILBOX_FAILED);
    EXPECT_FALSE(is_reset()) << "the iSCSI boot settings cannot be read";
    std::vector<u8> settings = region(kRegionIscsiParameters);
    settings.at(945 + 1024) = 2;  // the second port's boot mode
    put(kRegionIscsiParameters, settings);
    EXPECT_FALSE(is_reset());
}

// A generation; negative for a record that is not active, 0 for one that is not valid.
ImageStatusHeader record(int state) {
    ImageStatusHeader header({});
    if (state) header.set(state > 0, static_cast<u16>(std::abs(state)));
    return header;
}

// One card after the other, each on a machine of its own.
struct Boards : Flashing {
    void use(std::string_view card, std::string_view guests_port) {
        release_device_model();
        machine.restart();
        base::file::replace(machine.directory + "/machine.txt", base::bytes_of(all_cards));
        if (!guests_port.empty()) machine.remove(guests_port);
        Flashing::use(card);
    }
    const std::string all_cards = *base::file::read_text(machine.directory + "/machine.txt");
};

TEST_F(Boards, AVpdThatWasErasedOrDamagedIsNoFailureButToldUnlessTheBoardHasNoUseForIt) {
    constexpr struct {
        const char *card, *guests_port;
        u32 region;
        bool is_needed;
    } kRows[] = {{"card8", "", kRegionVpd1, true},        {"card8", "", kRegionAdapterVpd, false},
                 {"card8", "fc12", kRegionVpd1, false},   {"card9", "", kRegionVpd3, true},
                 {"card9", "fc13", kRegionVpd0, false},   {"card10", "", kRegionVpd0, true},
                 {"card10", "", kRegionVpd1, false},      {"card11", "", kRegionAdapterVpd, true},
                 {"card12", "", kRegionAdapterVpd, true}, {"card12", "", kRegionVpd1, false}};
    for (const auto& row : kRows) {
        SCOPED_TRACE(testing::Message() << row.card << " " << row.guests_port << " " << row.region);
        use(row.card, row.guests_port);
        const std::vector<u8> whole = region(row.region), content = file_for(chip);
        put(row.region, std::vector<u8>(whole.size(), 0xFF));
        options.all_ports = true;
        command.bSilent = false;
        auto is_told = [&] {
            testing::internal::CaptureStdout();
            EXPECT_EQ(flash(content), kSuccess);
            return testing::internal::GetCapturedStdout().find("(Unable to update VPD version)") !=
                   std::string::npos;
        };
        EXPECT_EQ(is_told(), row.is_needed);
        if (row.is_needed) {
            std::vector<u8> cut = whole;
            cut.at(base::find(cut, "HBA").value_or(10)) = 'x';  // has the value of the end tag
            std::fill(cut.begin() + 100, cut.end(), 0xFF);
            put(row.region, cut);
            EXPECT_TRUE(is_told());
        }
        put(row.region, whole);
    }
}

TEST_F(Boards, TheOneChipOfFourPortsIsWrittenOnceWhereAllAdaptersAre) {
    installation.prefer("node.hba.secured.flash.enable", 1);
    for (const char* guests_port : {"", "fc13"})
        for (const bool from_menus : {true, false}) {
            SCOPED_TRACE(testing::Message() << guests_port << " " << from_menus);
            use("card9", guests_port);
            base::file::replace(file, file_for(chip));
            command.bMenu = from_menus;
            EXPECT_EQ(from_menus ? updateOptionROMAllHBAs(file)
                                 : DoFlashUpdateAllAdaptersFromFile(file, {.all_ports = true}),
                      kSuccess);
            EXPECT_EQ(machine.calls("SDStartFlashUpdate").size(), 1u);
        }
}

TEST_F(Boards, BootCodeGetsNoIdsOfADamagedNvram) {
    for (const char* card : {"card4", "card9", "card10"}) {
        SCOPED_TRACE(card);
        use(card, "");
        const std::vector<u8> content = file_for(chip);
        ASSERT_EQ(flash(content), kSuccess);
        const auto ids = [&] { return base::hex_pairs(base::Bytes(region(kRegionFcBoot)).first(256)); };
        const std::string meant = ids();
        NvramImage damaged = held_nvram(*adapter);
        damaged.set(NvramVariable::SubsystemVendor, KeshVendorId);
        damaged.set(NvramVariable::SubsystemDevice, 0x0FFF);
        ASSERT_EQ(SDUpdateNVRam(adapter->DeviceHandle, 0, 3, damaged.bytes().data(),
                                static_cast<u32>(damaged.bytes().size())),
                  SDM_OK);
        release_device_model();
        adapter = &port(0);
        ASSERT_FALSE(sound_nvram(*adapter));
        EXPECT_EQ(flash(content), kSuccess);
        EXPECT_EQ(ids(), meant);
    }
}

TEST_F(Flashing, BiosSettingsThatAWriteHasCutComeFromTheOtherImageSet) {
    use("card10");
    const std::vector<u8> content = file_for(chip);
    std::vector<u8> code = region(kRegionFcBoot);
    const std::size_t setting = base::find(code, "MEKXP ").value() + 100;
    code[setting] ^= 0x5A;
    for (const bool is_online : {false, true})
        for (const auto& [cut, other] :
             {std::pair{kRegionFcBoot, kRegionSecondaryFcBoot}, {kRegionSecondaryFcBoot, kRegionFcBoot}}) {
            SCOPED_TRACE(testing::Message() << is_online << " " << cut);
            installation.prefer("node.hba.secured.flash.enable", is_online);
            const bool second_runs = cut == kRegionFcBoot;
            put_records(second_runs ? -6 : 7, second_runs ? 7 : -6);
            put(cut, std::vector<u8>(code.size(), 0xFF));
            put(other, code);
            options.only_primary = !is_online;
            ASSERT_EQ(flash(content), kSuccess);
            const u32 written = is_online && !second_runs ? kRegionSecondaryFcBoot : kRegionFcBoot;
            const std::vector<u8> fresh = region(written);
            EXPECT_EQ(fresh[base::find(fresh, "MEKXP ").value() + 100], code[setting]);
        }
}

TEST_F(Flashing, BareFirmwareGoesToTheRunningSetOrNowhere) {
    use("card10");
    const std::vector<u8> firmware = file_for(chip, "fw");
    base::file::replace(file, firmware);
    // Activated, so that the status record is the first thing read.
    machine.fault("SDGetOptionRomEx", "", SDM_MAILBOX_FAILED);
    EXPECT_EQ(
        updateOptionROMSingleHBA(*adapter, file, {.region = kRegionFcFirmware, .activate = true}).status,
        kFlashRegionReadFailed);
    EXPECT_TRUE(writes().empty());
    EXPECT_EQ(flash({firmware.data(), 1500}, "fw6800"), kFirmwareFileRefused) << "cut";
    EXPECT_TRUE(writes().empty());
    EXPECT_EQ(flash(firmware, "fw6800"), kSuccess);
    EXPECT_EQ(writes().at(0).item, "0x1");

    const std::vector<u8> primary = region(kRegionPrimaryImageStatus);
    auto flash_with = [&](const ImageStatusHeader& record) {
        std::vector<u8> changed = primary;
        base::store_bytes(changed, 0, record.bytes());
        put(kRegionPrimaryImageStatus, changed);
        return flash(firmware, "fw6800");
    };
    EXPECT_EQ(flash_with(record(0)), kFlashRegionReadFailed) << "no valid record";
    EXPECT_TRUE(writes().empty());
    EXPECT_EQ(flash_with(record(-2)), kFlashRegionReadFailed) << "no active set";
    EXPECT_TRUE(writes().empty());
}

TEST_F(Flashing, TheFactoryHearsOfAnAdapterOfItsFamilyThatWasRefused) {
    installation.prefer("node.hba.utility.flash.enable", 0);
    use("card13");
    base::file::replace(file, file_for(chip));
    FactoryRequest request;
    request.file = file;
    request.family = kFactoryBreska;
    EXPECT_EQ(XMFGUpdateFlashFromFileToAllHBAs(request), kFlashUpdateFailed);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Flashing, ACutStatusRecordLeavesASetThatStarts) {
    use("card10");
    const std::vector<u8> content = file_for(chip);
    auto check_records = [&] {
        const StatusRecords records = {ImageStatusHeader(region(kRegionPrimaryImageStatus)),
                                       ImageStatusHeader(region(kRegionSecondaryImageStatus))};
        EXPECT_TRUE(records.primary.is_active() || records.secondary.is_active());
        EXPECT_NE(records.primary.generation(), records.secondary.generation());
        return records;
    };
    constexpr struct {
        bool only_primary;
        int primary, secondary;
    } kRows[] = {{false, -6, 7}, {false, 7, 8}, {false, 1, -0xFFFE}, {true, -6, 7}, {true, 0, 7}};
    for (const auto& row : kRows)
        for (const auto& [item, bytes] :
             {std::pair("0x95", 0), {"0x95", 4096}, {"0x96", 0}, {"0x96", 4096}}) {
            SCOPED_TRACE(testing::Message() << row.only_primary << " " << row.primary << " " << row.secondary
                                            << " " << item << " " << bytes);
            put_records(row.primary, row.secondary);
            installation.prefer("node.hba.secured.flash.enable", !row.only_primary);
            options.only_primary = row.only_primary;
            cut_write(item, bytes);
            EXPECT_EQ(flash(content), kMbiStatusWriteFailed);
            check_records();
            EXPECT_EQ(flash(content), kSuccess);
            const StatusRecords repeated = check_records();
            EXPECT_NE(repeated.primary.is_active(), repeated.secondary.is_active());
            EXPECT_TRUE(repeated.primary.is_active() || !row.only_primary);
        }
}

TEST_F(Flashing, NeitherPrimNorADamagedAnswerMakesTheSecuredUpdateWriteTheRunningSet) {
    installation.prefer("node.hba.secured.flash.enable", 1);
    use("card10");
    options.only_primary = true;
    machine.add("fault", "damaged",
                {{"call", "SDGetOptionRomEx"}, {"region", "0x95"}, {"short", "8"}, {"times", "1"}});
    ASSERT_EQ(flash(file_for(chip)), kSuccess);
    EXPECT_EQ(writes().at(0).item, "0x9f");
}

TEST_F(Flashing, OfTwoActiveSetsTheNewerOneIsSaidToRun) {
    use("card10");
    for (const auto& [primary, secondary, told] :
         {std::tuple(7, 8, "Secondary region is active (Generation number=8)"),
          {8, 7, "Primary region is active (Generation number=8)"},
          {7, 0, "Primary region is active (Generation number=7)"}}) {
        put_records(primary, secondary);
        command.bSilent = false;
        testing::internal::CaptureStdout();
        EXPECT_EQ(DisplayAdapterCurrentFlashStatusRegionInfo(*adapter), kSuccess);
        EXPECT_NE(testing::internal::GetCapturedStdout().find(told), std::string::npos) << told;
    }
    machine.add("fault", "unread",
                {{"call", "SDGetOptionRomEx"}, {"region", "0x96"}, {"times", "0"}, {"status", "0x2000006F"}});
    EXPECT_EQ(DisplayAdapterCurrentFlashStatusRegionInfo(*adapter), -1) << "the newer one is not known";
    EXPECT_FALSE(find_running_set(*adapter));
}

TEST_F(Flashing, AVpdWithoutChecksumGetsTheVersionToo) {
    use("card11");
    put(kRegionAdapterVpd, base::bytes_of(std::string_view("\x82\1\0A\x90\x09\0RM\6"
                                                           "010101"
                                                           "\x78",
                                                           18)));
    ASSERT_EQ(flash(file_for(chip)), kSuccess);
    EXPECT_TRUE(base::find(region(kRegionAdapterVpd), "050207"));
}

TEST_F(Flashing, TheCallsOfAnOnlineUpdateHaveTheirStatuses) {
    installation.prefer("node.hba.secured.flash.enable", 1);
    use("card10");
    const std::vector<u8> content = file_for(chip);
    constexpr struct {
        const char* call;
        u32 answer;
        int status;
        u32 nth = 1;
    } kRows[] = {{"SDGetFlashUpdateCapabilities", SDM_NOT_SUPPORTED, kFlashCapabilityFailed, 2},
                 {"SDStartFlashUpdate", SDM_FLASH_SESSION_BUSY, kFlashSessionBusy},
                 {"SDSendFlashUpdateFWAttributes", SDM_MAILBOX_FAILED, kMbiFcFirmwareFailed},
                 {"SDOnlineActivateFlashUpdate", SDM_BUSY, kSuccess},
                 {"SDOnlineActivateFlashUpdate", SDM_ACTIVATED_REBOOT, kActivatedRebootRequired},
                 {"SDOnlineActivateFlashUpdate", SDM_MAILBOX_FAILED, kActivationFailed},
                 {"SDEndFlashUpdate", SDM_MAILBOX_FAILED, kActivationFailed}};
    for (const auto& row : kRows) {
        machine.fault(row.call, "", row.answer, row.nth);
        EXPECT_EQ(flash(content), row.status) << row.call;
    }
}

TEST_F(Flashing, TheVpdCopiesOfAKallorAdapterMendEachOther) {
    use("card7");
    std::vector<u8> wrong_sum = region(kRegionVpd0);
    ++wrong_sum.at(base::find(wrong_sum, chip.serial).value());
    for (auto [lost, kept] : {std::pair{kRegionVpd0, kRegionVpd1}, {kRegionNicVpd1, kRegionNicVpd0}})
        for (const auto& left : {std::vector<u8>(1024, 0x11), std::vector<u8>(1024, 0xFF), wrong_sum}) {
            put(lost, left);
            ASSERT_EQ(flash(file_for(chip)), kSuccess);
            EXPECT_EQ(region(lost), region(kept));
            EXPECT_TRUE(base::find(region(lost), "050207"));
            EXPECT_TRUE(base::find(region(lost), chip.serial));

            put(lost, left);
            cut_write(base::format("0x%x", lost), 40, 2);
            ASSERT_EQ(flash(file_for(chip)), kSuccess);
            EXPECT_EQ(region(lost), region(kept)) << "after two cut writes";
        }
}

TEST_F(Flashing, AKallorAdapterOfOnePortHasNoSecondVpd) {
    machine.remove("fc10");
    use("card7");
    const std::vector<u8> blank(1024, 0xFF);
    put(kRegionVpd1, blank);
    EXPECT_EQ(flash(file_for(chip)), kSuccess);
    EXPECT_EQ(region(kRegionVpd1), blank);
}

TEST_F(Flashing, TheSignalThreadLetsTheAdapterBeFinished) {
    use("card13");
    const std::vector<u8> content = file_for(chip);
    auto interrupted = [&] {
        AtWork in_use;
        install_signal_handlers();
        std::thread([&] {
            while (writes().empty()) std::this_thread::yield();
            kill(getpid(), SIGINT);
        }).detach();
        flash(content);
        sleep(30);  // the signal ends the process long before
    };
    EXPECT_EXIT(interrupted(), testing::ExitedWithCode(255), "");
    ASSERT_EQ(writes().size(), 10u);
    EXPECT_TRUE(is_vpd(writes().back()));
}

TEST(ImageSets, TheSetThatIsWrittenBecomesTheNewestAndOnlyActiveOne) {
    constexpr struct {
        int primary, secondary;
        ImageSet written;
        u16 generation;
    } kRows[] = {{2, -1, kSecondarySet, 3},
                 {-2, 3, kPrimarySet, 4},
                 {5, 4, kSecondarySet, 6},
                 {4, 5, kPrimarySet, 6},
                 {7, 0, kSecondarySet, 8},
                 {0, 0, kPrimarySet, 1},
                 {0xFFFE, -9, kSecondarySet, 1},
                 {1, -0xFFFE, kSecondarySet, 2},
                 {-0xFFFE, 0xFFFD, kPrimarySet, 0xFFFE}};
    for (const auto& row : kRows) {
        SCOPED_TRACE(testing::Message() << row.primary << " " << row.secondary);
        StatusRecords records = {record(row.primary), record(row.secondary)};
        ASSERT_EQ(records.set_to_write(), row.written);
        records.activate(row.written);
        const bool is_primary = row.written == kPrimarySet;
        EXPECT_EQ(records.primary.is_active(), is_primary);
        EXPECT_EQ(records.secondary.is_active(), !is_primary);
        EXPECT_EQ((is_primary ? records.primary : records.secondary).generation(), row.generation);
        EXPECT_LT((is_primary ? records.secondary : records.primary).generation(), row.generation);
    }
}

TEST_F(Flashing, AFilesVersionIsReadAndHeldAgainstTheAdapters) {
    use("card11");
    MultibootVersions versions = {};
    ASSERT_EQ(GetExistingCNAFlashImageVersions(*adapter, versions), kSuccess);
    const struct {
        std::array<u8, 3> version;
        const char* text;
        int order;
    } rows[] = {{{0, 0, 1}, "00.00.01", -1}, {{100, 0, 0}, "100.00.00", 1}};
    support::ImageSpec spec = support::image_for(Family::R7V);
    spec.components.clear();
    std::string text;
    for (const auto& row : rows) {
        spec.version = row.version;
        base::file::replace(file, build(spec));
        EXPECT_EQ(RetrieveFirmwareMBImageVersionFromFile(file, text), kSuccess);
        EXPECT_EQ(text, row.text);
        EXPECT_EQ(GetFlashImageVersionPreUpdateInfo(*adapter, file, versions), 1);
        EXPECT_EQ(CompareCNAFlashImageVersion(versions), row.order) << row.text;
    }
    EXPECT_EQ(RetrieveFirmwareMBImageVersionFromFile("/missing", text), kFileOpenFailed);
    EXPECT_EQ(text, "");
}

}  // namespace
