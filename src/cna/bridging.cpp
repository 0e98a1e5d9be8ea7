#include "cna/bridging.h"

#include <bit>

#include "base/dcbx.h"
#include "base/mpi_config.h"
#include "base/soundness.h"
#include "cna/mpi_table.h"
#include "core/runtime/command.h"
#include "core/runtime/writing.h"
#include "report/fields.h"

namespace {

namespace dcbx = base::dcbx;
namespace mpi = base::mpi;

// --- Reading ---

struct Bridging {
    u32 enabled, storage_class, pause_type, strict_priority, san_percent, san_to_lan, lan_to_san, willing;
    std::array<u32, 8> group_percent = {};
    u32 iscsi_class = 0;
};

Bridging from_mpi_table(base::MutableBytes table, u32 port) {
    const base::Bytes config = *mpi::kPortConfig.in(table, port);
    return {.enabled = mpi::DCBXEnable.get(config),
            .storage_class = mpi::fcoe_class(config),
            .pause_type = mpi::PauseConfiguration.get(config),
            .strict_priority = mpi::FCoEStrictPriMode.get(config),
            .san_percent = mpi::FCoEPctLinkBW.get(config),
            .san_to_lan = mpi::NicBandwidthRefresh.get(config),
            .lan_to_san = mpi::FCoEBandwidthRefresh.get(config),
            .willing = dcbx::cee::willing.get(*mpi::kDcbxConfig.in(table, port))};
}

Bridging from_dcbx_region(base::Bytes region, Family family) {
    const dcbx::Settings stored = dcbx::read(region, family);
    const u8 iscsi_classes = dcbx::cee::iSCSIEnablePri.get(region.subspan(dcbx::cee::kInRegion));
    return {.enabled = stored.enabled,
            .storage_class = family == Family::R7V ? dcbx::kSanPriorityClass : stored.storage_class,
            .pause_type = stored.pause_type,
            .strict_priority = stored.strict_priority,
            .san_percent = stored.san_percent,
            .san_to_lan = stored.san_to_lan,
            .lan_to_san = stored.lan_to_san,
            .willing = stored.willing,
            .group_percent = stored.group_percent,
            .iscsi_class = iscsi_classes ? static_cast<u32>(std::countr_zero(iscsi_classes)) : 0};
}

Obstacle read_bridging(const SDMDevice& port, Family family, Bridging& settings) {
    const bool in_table = family == Family::Kallor;
    const u32 index = port_on_board(port);
    std::vector<u8> image;
    if (auto obstacle = in_table
                            ? read_mpi_table(port, image)
                            : read_region(port, dcbx::region_of(family, index), dcbx::kRegionSize, image))
        return obstacle;
    settings = in_table ? from_mpi_table(image, index) : from_dcbx_region(image, family);
    return {};
}

// --- Showing ---

struct Line {
    std::string label, attribute, value;
};

std::string on_or_off(u32 value) { return value ? "Enabled" : "Disabled"; }

std::string pause_text(u32 type) {
    constexpr const char* kTypes[] = {"Disabled", "Standard", "Per Priority Pause"};
    return type < std::size(kTypes) ? kTypes[type] : std::to_string(type);
}

std::vector<Line> exchange_lines(const Bridging& settings, const ChipConverged& chip) {
    std::vector<Line> lines = {{"DCBX Enable", "DCBXEnable", on_or_off(settings.enabled)},
                               {"Willing", "Willing", on_or_off(settings.willing)},
                               {"Port Pause Type", "PortPauseType", pause_text(settings.pause_type)}};
    if (chip.has_iscsi_class) {
        lines.push_back({"FCoE Priority CoS", "FCoEPriorityCoS", std::to_string(settings.storage_class)});
        lines.push_back({"iSCSI Priority CoS", "iSCSIPriorityCoS", std::to_string(settings.iscsi_class)});
    } else {
        lines.push_back({"SAN Priority CoS", "SANPriorityCoS", std::to_string(settings.storage_class)});
    }
    return lines;
}

std::vector<Line> sharing_lines(const Bridging& settings, const ChipConverged& chip) {
    std::vector<Line> lines = {
        {"Priority Tx Mode", "PriorityTxMode", settings.strict_priority ? "Strict" : "Bandwidth"}};
    for (std::size_t group = 0; chip.shows_groups && group < settings.group_percent.size(); ++group)
        lines.push_back({base::format("Priority Group %zu Percent", group),
                         base::format("PriorityGroup%zu", group),
                         std::to_string(settings.group_percent[group])});
    if (!chip.shows_groups)
        lines.push_back(
            {"SAN Bandwidth Percent", "SANBandwidthPercent", std::to_string(settings.san_percent)});
    lines.push_back({"SAN Unused Bw To LAN", "SANUnusedBwToLAN", on_or_off(settings.san_to_lan)});
    lines.push_back({"LAN Unused Bw To SAN", "LANUnusedBwToSAN", on_or_off(settings.lan_to_san)});
    return lines;
}

void XML_EmitNicMpiParams(const char* element, const std::vector<Line>& lines) {
    const XmlElement around(element);
    xml_line("<Parameters ");
    for (const Line& line : lines)
        xml_line(&line == &lines.back() ? "%s=\"%s\"/>" : "%s=\"%s\"", line.attribute.c_str(),
                 line.value.c_str());
}

void show(const char* name, const std::vector<Line>& lines) {
    if (command.xml()) return XML_EmitNicMpiParams(name, lines);
    dkmoPrint(std::string(name) + " Parameters");
    for (const Line& line : lines) print_field(line.label.c_str(), line.value);
}

// --- Changing ---

enum Row { kPort, kEnable, kSanClass, kStrictClass, kPause, kStrict, kPercent, kSanToLan, kLanToSan };

constexpr Parameter User_MpiParam_Entry[] = {
    {"PortAccessNo", "PN", 0, 1, "Port Selection must be 0 or 1!"},
    {"DCBXEnable", "DE", 0, 1, "DCBX Enable value must be 0-1!"},
    {"SANPriorityCoS", "SC", 0, 7, "FCoE COS value must be 0-7!"},
    {"FCPriorityCoS", "FC", 0, 7, "FC Priority CoS value must be 0-7!"},
    {"PortPauseType", "PT", 0, 2,
     "Pause Type value must be 0 (Disable Pause), 1 (Standard Pause) or 2 (Per Priority Pause)!"},
    {"PriorityTxtMode", "PM", 0, 1, "Priority Txt Mode value must be 0-1!"},
    {"SANBandwidthPerc", "SP", 0, 100, "SAN Bandwidth Percentage value must be 0-100!"},
    {"SANUnusedBwToLAN", "SU", 0, 1, "SAN Unused Bw To LAN value must be 0 or 1!"},
    {"LANUnusedBwToSAN", "LU", 0, 1, "LAN Unused Bw To SAN value must be 0-1!"},
};

// A side whose bandwidth is refreshed gets what the other leaves unused.
constexpr std::pair<Row, base::BitField> kPlaces[] = {
    {kEnable, mpi::DCBXEnable},
    {kStrictClass, mpi::FCoEStrictPriCos},
    {kPause, mpi::PauseConfiguration},
    {kStrict, mpi::FCoEStrictPriMode},
    {kPercent, mpi::FCoEPctLinkBW},
    {kSanToLan, mpi::NicBandwidthRefresh},
    {kLanToSan, mpi::FCoEBandwidthRefresh},
};

void UpdateUserDataCenterBridgingParams(base::MutableBytes config, const UserParameters& given) {
    for (const auto& [row, place] : kPlaces)
        if (given[row]) place.set(config, *given[row]);
    if (given[kSanClass]) mpi::set_fcoe_class(config, *given[kSanClass]);
}

Told change_bridging(const SDMDevice& port, const UserParameters& given) {
    if (auto obstacle = refuse_without_link(port)) return *obstacle;
    if (auto obstacle = refuse_port(kMpiTableLoad, port)) return *obstacle;
    RegionImage table;
    if (auto obstacle = read_mpi_table(port, table.old)) return *obstacle;
    if (!base::is_sound(kRegionMpiConfig, table.old)) return damaged_mpi_table(port);

    table.fresh = table.old;
    const u32 index = given[kPort].value_or(port_on_board(port));
    UpdateUserDataCenterBridgingParams(*mpi::kPortConfig.in(table.fresh, index), given);
    if (table.fresh == table.old) return {kSuccess, "No configuration change!"};
    if (!mpi::updateMPICheckSums(table.fresh)) return damaged_mpi_table(port);
    return write_region(kMpiTableLoad, port, table);
}

}  // namespace

int DisplayNicMpiParameters(SDMDevice& port, Frame frame) {
    if (auto obstacle = refuse_without_link(port)) return report(*obstacle);
    const ChipConverged& chip = chip_of(port).converged;
    Bridging settings{};
    if (auto obstacle = read_bridging(port, chip.family, settings)) return report(*obstacle);
    const ConvergedPage page(port, frame);
    show("DCBX", exchange_lines(settings, chip));
    show("ETS", sharing_lines(settings, chip));
    return kSuccess;
}

std::span<const Parameter> mpi_parameters() { return User_MpiParam_Entry; }

int SetCNADataCenterBridgingParameters(const SDMDevice& port, const UserParameters& given) {
    const WritingAdapter writing;  // both ports share the table
    return report(change_bridging(port, given));
}
