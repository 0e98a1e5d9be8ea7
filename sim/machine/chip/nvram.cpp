#include "sim/machine/chip/nvram.h"

#include "base/checksum.h"
#include "base/text.h"
#include "sim/machine/chip/chip.h"

namespace sim {
namespace {

struct Spot {
    u16 byte;
    u8 bit, bits;
};
struct Variable {
    u8 id, count;  // so many variables with ids in a row, a byte each
    const char* name;
    Spot large, small;  // in images of 512 and of 256 bytes
    u16 stock;
};

constexpr Variable kVariables[] = {
    {3, 1, "Enable hard loop ID", {8, 0, 1}, {8, 0, 1}, 0},
    {6, 1, "Enable 64 bit addressing", {8, 1, 1}, {40, 0, 1}, 0},
    {13, 1, "Descending loop ID search", {45, 2, 1}, {9, 2, 1}, 0},
    {17, 1, "Own node name", {10, 6, 1}, {10, 6, 1}, 1},
    {18, 1, "Valid", {8, 2, 1}, {40, 1, 1}, 1},
    {19, 1, "Frame size", {12, 0, 16}, {12, 0, 16}, 2048},
    {21, 1, "Execution throttle", {14, 0, 16}, {14, 0, 16}, 32},
    {22, 1, "Login retry count", {16, 0, 8}, {16, 0, 8}, 8},
    {24, 8, "Port name byte", {20, 0, 8}, {18, 0, 8}, 0},
    {32, 1, "Hard loop ID", {17, 0, 8}, {26, 0, 8}, 0},
    {35, 8, "Node name byte", {28, 0, 8}, {28, 0, 8}, 0},
    {43, 1, "Operation mode", {37, 0, 4}, {38, 0, 4}, 0},
    {44, 1, "Connection options", {36, 3, 3}, {37, 3, 3}, 2},
    {48, 1, "FC tape", {9, 0, 1}, {39, 4, 1}, 1},
    {49, 1, "FC confirm", {9, 1, 1}, {39, 5, 1}, 1},
    {53, 1, "Interrupt delay timer", {18, 0, 8}, {36, 0, 8}, 0},
    {56, 1, "Out of order frames", {9, 2, 1}, {41, 7, 1}, 0},
    {57, 1, "Data rate", {36, 0, 3}, {37, 0, 3}, 2},
    {58, 1, "Disable BIOS", {9, 5, 1}, {40, 2, 1}, 1},
    {59, 1, "Host setting A", {9, 4, 1}, {41, 0, 1}, 0},
    {63, 1, "Host setting B", {9, 3, 1}, {41, 1, 1}, 0},
    {60, 1, "Enable selectable boot", {256, 3, 1}, {40, 3, 1}, 0},
    {64, 1, "Extended logging", {8, 4, 1}, {40, 4, 1}, 0},
    {65, 1, "Fast posting", {8, 3, 1}, {40, 5, 1}, 0},
    {66, 1, "LIP reset", {8, 5, 1}, {40, 6, 1}, 0},
    {67, 1, "LIP full login", {8, 6, 1}, {40, 7, 1}, 1},
    {68, 1, "Target reset", {8, 7, 1}, {71, 0, 8}, 1},
    {72, 8, "Boot port name byte", {264, 0, 8}, {72, 0, 8}, 0},
    {80, 1, "Boot LUN", {272, 0, 16}, {80, 0, 16}, 0},
    {81, 1, "Loop reset delay", {19, 0, 8}, {27, 0, 8}, 5},
    {82, 1, "Port down retry count", {340, 0, 16}, {82, 0, 8}, 30},
    {83, 1, "LUNs per target", {336, 0, 16}, {84, 0, 16}, 128},
    {84, 8, "EFI boot port name byte", {312, 0, 8}, {88, 0, 8}, 0},
    {92, 1, "Selective login", {260, 0, 1}, {41, 2, 1}, 0},
    {93, 1, "Alternate boot device", {260, 1, 1}, {41, 3, 1}, 0},
    {94, 1, "Selectable boot order", {260, 2, 1}, {41, 4, 1}, 0},
    {95, 1, "Selective LUN", {260, 3, 1}, {41, 5, 1}, 0},
    {96, 1, "World login", {260, 4, 1}, {41, 6, 1}, 0},
    {97, 1, "Link down timeout", {342, 0, 16}, {111, 0, 8}, 30},
    {98, 8, "Alternate boot 1 port name byte", {276, 0, 8}, {112, 0, 8}, 0},
    {106, 1, "Alternate boot 1 LUN", {284, 0, 16}, {120, 0, 16}, 0},
    {107, 8, "Alternate boot 2 port name byte", {288, 0, 8}, {122, 0, 8}, 0},
    {115, 1, "Alternate boot 2 LUN", {296, 0, 16}, {130, 0, 16}, 0},
    {116, 8, "Alternate boot 3 port name byte", {300, 0, 8}, {132, 0, 8}, 0},
    {124, 1, "Alternate boot 3 LUN", {308, 0, 16}, {140, 0, 16}, 0},
    {125, 1, "Second subsystem vendor", {320, 0, 16}, {148, 0, 16}, 0},
    {126, 1, "Second subsystem device", {322, 0, 16}, {150, 0, 16}, 0},
    {127, 1, "subsystem vendor ID", {504, 0, 16}, {144, 0, 16}, 0},
    {128, 1, "subsystem device ID", {506, 0, 16}, {146, 0, 16}, 0},
    {130, 1, "Fabric assigned port name", {261, 0, 8}, {44, 0, 8}, 0},
    {131, 1, "Fabric assigned boot LUN", {262, 0, 8}, {45, 0, 8}, 0},
};

// Fields that have a place but no variable.
constexpr struct {
    const char* name;
    u32 size;
    Spot spot;
} kOtherFields[] = {
    {"ENode MAC address part 1", kLargeNvram, {64, 0, 16}},
    {"ENode MAC address part 2", kLargeNvram, {66, 0, 16}},
    {"ENode MAC address part 3", kLargeNvram, {68, 0, 16}},
    {"Primary FCF VLAN selection", kLargeNvram, {130, 0, 1}},
    {"Primary FCF VLAN", kLargeNvram, {134, 0, 16}},
    {"Alternate port name in use", kLargeNvram, {257, 5, 3}},
    {"Alternate names", kLargeNvram, {259, 0, 2}},
    {"Second MAC address part 1", kLargeNvram, {352, 0, 16}},
    {"Second MAC address part 2", kLargeNvram, {354, 0, 16}},
    {"Second MAC address part 3", kLargeNvram, {356, 0, 16}},
    {"Extended credits", kLargeNvram, {406, 0, 1}},
    // The loader puts a word of 32 bits where these two lie.
    {"Sum, first half", kLargeNvram, {508, 0, 16}},
    {"checksum", kLargeNvram, {510, 0, 16}},
    {"LED mode", kSmallNvram, {43, 5, 1}},
    {"50 ohm termination", kSmallNvram, {43, 6, 1}},
    {"checksum", kSmallNvram, {255, 0, 8}},
};

const Spot& spot_in(const Variable& variable, std::size_t size) {
    return size == kSmallNvram ? variable.small : variable.large;
}

std::optional<Spot> find_variable(std::size_t size, u32 id) {
    for (const Variable& variable : kVariables) {
        if (id < variable.id || id >= u32{variable.id} + variable.count) continue;
        Spot spot = spot_in(variable, size);
        spot.byte = static_cast<u16>(spot.byte + id - variable.id);
        return spot;
    }
    return std::nullopt;
}

}  // namespace

u32 variable(base::Bytes image, u32 id) {
    auto spot = find_variable(image.size(), id);
    return spot ? load_field(image, spot->byte, spot->bit, spot->bits) : 0;
}

void set_variable(base::MutableBytes image, u32 id, u32 value) {
    if (auto spot = find_variable(image.size(), id))
        store_field(image, spot->byte, spot->bit, spot->bits, value);
}

bool has_right_checksum(base::Bytes image) {
    return image.size() == kSmallNvram ? base::sum8(image) == 0 : base::sum32(image.first(kLargeNvram)) == 0;
}

void set_checksum(base::MutableBytes image) {
    if (image.size() == kSmallNvram) {
        image[255] = static_cast<u8>(-base::sum8(image.first(255)));
    } else {
        base::store_le32(image, 508, -base::sum32(image.first(508)));
    }
}

std::vector<u8> new_nvram(u32 size) {
    std::vector<u8> image(size);
    base::store_text(image, 0, "KXP ");
    for (const Variable& row : kVariables)
        if (row.stock) set_variable(image, row.id, row.stock);
    set_checksum(image);
    return image;
}

std::vector<Field> nvram_fields(u32 size) {
    std::vector<Field> fields = {{0, 0, 16, "Signature, first half"}, {2, 0, 16, "Signature, second half"}};
    for (const Variable& row : kVariables) {
        const Spot& spot = spot_in(row, size);
        for (u32 i = 0; i < row.count; ++i) {
            std::string name = row.count > 1 ? base::format("%s %u", row.name, i + 1) : row.name;
            // The last three bytes of a port name are the board's serial number.
            if (row.id == kPortNameVariable && i >= 5) name += ", serial number";
            fields.push_back({spot.byte + i, spot.bit, spot.bits, std::move(name)});
        }
    }
    for (const auto& other : kOtherFields)
        if (other.size == size)
            fields.push_back({other.spot.byte, other.spot.bit, other.spot.bits, other.name});
    return without_gaps(std::move(fields), size, 16);
}

}  // namespace sim
