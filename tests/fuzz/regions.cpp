// Every builder of a flash area gets the same data file, for each chip.
#include "base/checksum.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "flash/regions/areas/builders.h"
#include "flash/regions/areas/iscsi.h"
#include "flash/regions/tables/builders.h"
#include "tests/fuzz/fuzz.h"
#include "tests/support/data_files.h"

namespace {

constexpr u32 kImageSize = 20480;

// They are made once, for that asks the machine.
struct Machines {
    std::vector<Board> boards;
    // Pointers to forms that are owned elsewhere and have to live as long as this object, while
    // the boards above are held by value.
    std::vector<const BoardConfigForm*> forms;

    // The model has to exist before devices are looked up in it. Each result is used without a
    // test, so these instances must be present in the machine.
    Machines() {
        command.bSilent = true;
        build_device_model();
        for (u32 instance : {9, 11, 13}) boards.emplace_back(*FindDeviceInDeviceListByDeviceNumber(instance));
        for (u32 instance : {18, 20})
            forms.push_back(&board_config_form(*FindDeviceInDeviceListByDeviceNumber(instance)));
    }
};

// One image passes through all builders, so each finds what the one before it left there. Only the
// three that sum the whole image start from zeros.
void build_tables(const Board& board, const DataFile& file) {
    std::vector<u8> image(kXtbImageSize);
    // Nothing is required of these four beyond staying within their memory, so their status is not
    // used.
    for (auto build : {updateOrvellSerdesTableBuffer, updateOrvellFCBoardCfgBuffer,
                       updateFlashLayoutTableBuffer, updateActiveCfgBuffer})
        build(board, file, image);
    // Each builder stands with the number of bytes its sum covers, which can be less than the
    // image.
    for (const auto& [build, summed] : {std::pair(&updateXTBBoardConfigBuffer, kXtbImageSize),
                                        std::pair(&updateFeatureCfgBuffer, kFeatureAreaSize)})
        if (build(board, file, image) == 0)
            require(base::sum32(base::Bytes(image).first(summed)) == 0, "an area gets its readers' sum");
    // These sum what the file describes; the rest is zeros here.
    for (auto build : {updateFlashJumpTableBuffer, updateUserInfoBuffer, updateUserInfoBufferForR7V}) {
        std::ranges::fill(image, 0);
        if (build(board, file, image) == 0)
            require(base::sum32(image) == 0, "an area gets the sum of its file");
    }
    // The two checks get the image as the builder left it, even when the builder refused the file.
    // The order of the three calls matters for that.
    for (u32 region : {kRegionPreloadTable, kRegionSerdesTable, kRegionFcBoardConfig}) {
        updateFwAreaBuffer(board, file, image, region);
        ValidateFirmwareDataFile(board, region, file, image);
        ValidateFwAreaBufferForSaveToFileOperation(board, file, image, region);
    }
}

void build_board_areas(const BoardConfigForm& form, const DataFile& file) {
    std::vector<u8> board(kImageSize);
    board[form.layout.mac_table + 16] = 1;  // a board without addresses has nothing to keep
    // Copied after the byte above is set, so that the image and the board start with the same
    // addresses. The comparison below relies on it.
    std::vector<u8> image = board;
    if (build_board_config(form, {}, file, image) == 0)
        require(base::sum32(base::Bytes(image).first(form.layout.size)) == 0 &&
                    form.layout.address(image, 2) == form.layout.address(board, 2),
                "a board configuration has its sum and the board's addresses");
    // The image still holds the board configuration, or what a refused build made of it, and is
    // not cleared in between.
    if (build_iscsi_defaults(form, board, file, image) == 0)
        require(base::sum32(base::Bytes(image).first(6176)) == 0, "the factory defaults sum to 0");
    // Cuts the image to 4096 bytes, so this builder works with less room than the two before it.
    // The sum covers the first 2048 of them.
    image.resize(4096);
    if (build_iscsi_parameters(form, board, file, image) == 0)
        require(base::sum16(base::Bytes(image).first(2048)) == 0, "the parameters sum to 0");
}

// A short file for a large area: its first lines, then a text of zeros.
std::string shortened(const std::string& text, u32 zeros, const std::string& end = "") {
    std::size_t length = 0;
    // Steps behind the next line end, ten times in all. The text needs at least ten lines: a
    // failed search gives npos, and npos + 1 is 0, which would begin again at the front.
    for (int line = 0; line < 10; ++line) length = text.find('\n', length) + 1;
    return text.substr(0, length) + "Rest [\"" + std::to_string(zeros) + "\"] = \"\"\n" + end;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    // Made on the first input and shared by all later ones, so the builders get it as const.
    static const Machines machines;
    // The input is the file's text, and its name stays empty.
    const DataFile file("", std::string(data, data + size));
    for (const Board& board : machines.boards) build_tables(board, file);
    for (const BoardConfigForm* form : machines.forms) build_board_areas(*form, file);
    return 0;
}

std::vector<std::vector<u8>> fuzz_seeds() {
    // A field of four bytes, which the sizes below count on.
    const std::string sum = "Checksum [0-FFFFFFFFh] = 0\n";
    // The last three texts are for build_board_areas, and their sizes match its sums. The
    // signature and 6172 bytes make the 6176 of the factory defaults, 20480 is kImageSize, and a
    // checksum with 2044 bytes makes the 2048 of the parameters. If a size changes there, it has
    // to change here.
    const std::string texts[] = {
        shortened(data_file(kRegionPreloadTable, "tamber", 0), 1000),
        shortened(data_file(kRegionSerdesTable, "kallor", 0x180), 600),
        shortened(data_file(kRegionPreloadJumpTable, "orvell", 0), 200),
        shortened(data_file(kRegionFeatureConfig, "orvell", 0), 216, sum),
        shortened(data_file(kRegionUserInfo, "orvell", 0), 100),
        shortened(data_file(kRegionLayoutTable, "orvell", 0), 1000),
        shortened(data_file(kRegionActivePartitions, "orvell", 0), 216, "Checksum [0-FFFFh] = 0\n"),
        shortened(data_file(kRegionXtbBoardConfig, "tamber", 0), 100),
        "Signature [0-FFFFFFFFh] = 5555AAAA\nRest [\"6172\"] = \"\"\n",
        "Rest [\"20480\"] = \"\"\n",
        sum + "Rest [\"2044\"] = \"\"\nSignature [0-FFFFFFFFh] = 53434656\n" + sum +
            "Rest [\"10232\"] = \"\"\n",
    };
    std::vector<std::vector<u8>> seeds;
    for (const std::string& text : texts) seeds.emplace_back(text.begin(), text.end());
    return seeds;
}
