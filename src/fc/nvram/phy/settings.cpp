#include "fc/nvram/phy/settings.h"

#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "fc/nvram/told.h"
#include "port/info/port_text.h"
#include "port/nvram/image.h"
#include "port/regions/access.h"
#include "report/fields.h"

namespace {

constexpr u64 kSettingsByte = 8;

constexpr char kFirstModule[] = "Corvane or Tarvo IO Module", kSecondModule[] = "Melvane IO Module";
constexpr char kInvalidStatus[] = "Invalid status";
constexpr char kInvalidConfiguration[] =
    "Invalid configuration. Please run the appropriate EDC update package!";

enum Setting { kNeither, kFirst, kSecond, kBoth };
Setting configured(const EDCSettings& settings) {
    return Setting(settings.FlashEDC1 | settings.FlashEDC2 << 1);
}
Setting running(const EDCSettings& settings) {
    return Setting(settings.RunningEDC1 | settings.RunningEDC2 << 1);
}

const char* running_text(const EDCSettings& settings) {
    constexpr const char* kTexts[] = {kInvalidStatus, kFirstModule, kSecondModule, kInvalidStatus};
    return kTexts[running(settings)];
}

// The boot code clears what it has carried out; the text then shows what runs.
const char* configured_text(const EDCSettings& settings) {
    constexpr const char* kTexts[] = {kInvalidStatus, kFirstModule, kSecondModule,
                                      "Invalid instruction for boot code"};
    constexpr const char* kAsRunning[] = {"Unknown", kFirstModule, "Melvane IO Module.", "Unknown"};
    return configured(settings) == kNeither && !command.xml() ? kAsRunning[running(settings)]
                                                              : kTexts[configured(settings)];
}

struct Summary {
    int status;
    std::string text;
};

Summary summary_of(const EDCSettings& settings) {
    const bool pending = configured(settings) != kNeither;
    if (running(settings) == kNeither && pending)
        return {kEdcRebootRequired,
                "Configured EDC setting doesn't match the Running EDC setting. A reboot may be needed!"};
    if (running(settings) == kNeither)
        return {kEdcStateUndefined, "Undefined state. Please run the appropriate EDC update package!"};
    if (pending) return {kEdcStateUndefined, kInvalidConfiguration};
    if (running(settings) == kBoth) return {kEdcStateInvalid, kInvalidStatus};
    return {kSuccess, running(settings) == kFirst ? "Corvane or Tarvo IO Module is running."
                                                  : "Melvane IO Module is running."};
}

void XML_DisplayEDCSettings(const EDCSettings& settings, const Summary& summary) {
    for (auto [element, text] :
         {std::pair{"Configured", configured_text(settings)}, {"Running", running_text(settings)}}) {
        const XmlElement around(element);
        xml_line("<EDCSetting>%s</EDCSetting>", text);
    }
    if (running(settings) != kNeither) xml_line("<StatusSummary>OK</StatusSummary>");
    xml_line("<StatusSummary>%s</StatusSummary>", summary.text.c_str());
}

void print_settings(SDMDevice& port, const EDCSettings& settings, const Summary& summary) {
    constexpr char kDashes[] = "----------------------------";
    PrintHBAHeader(port);
    for (const char* line :
         {"Configured EDC Setting:", kDashes, configured_text(settings), kDashes,
          "Running EDC Setting:", kDashes, running_text(settings), kDashes, "Status Summary:", kDashes})
        dkmoPrint(line);
    dkmoPrint(summary.text);
}

int show(SDMDevice& port, bool in_element) {
    EDCSettings settings{};
    if (int status = GetAdapterEDCSettings(port, settings))
        return report(status,
                      status == kEdcSignatureMissing
                          ? "Unable to find valid signature. Please run the appropriate EDC update package!"
                          : kInvalidConfiguration);
    Summary summary = summary_of(settings);
    if (!command.xml()) {
        print_settings(port, settings, summary);
        return summary.status;
    }
    if (summary.text.ends_with('!')) summary.text.pop_back();  // XML has always been calmer
    std::optional<XmlPort> element;
    if (in_element) element.emplace(&port);
    XML_DisplayEDCSettings(settings, summary);
    return report(summary.status, summary.text);
}

}  // namespace

int GetAdapterEDCSettings(const SDMDevice& port, EDCSettings& settings) {
    if (isVirtualPortHBA(port)) return kVportUnsupported;
    std::vector<u8> region;
    if (int status = GetOptionROMRegionData(port, region, kRegionGlobalNvram)) return status;
    if (!isValidGlobalNVRAMSignature(region) || region.size() <= kSettingsByte) return kEdcSignatureMissing;
    const u8 bits = region[kSettingsByte];
    settings = {(bits & 0x01) != 0, (bits & 0x02) != 0, (bits & 0x10) != 0, (bits & 0x20) != 0};
    return kSuccess;
}

int DisplayAdapterEDCSettings(SDMDevice& port) {
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    if (!isVitesseEDCUpdateSupported(port))
        return report(kHbaNotSupported, about(port, "Unsupported adapter (Instance %d - %s)!"));
    const XmlDocument document;
    return show(port, true);
}

int DisplayAllAdapterEDCSettings() {
    const XmlDocument document;
    Tally tally;
    int counted = 0;
    for (const auto& port : GetMyDeviceList()) {
        if (isVirtualPortHBA(*port) || isFCOeHBA(*port)) continue;
        ++counted;
        if (isVitesseEDCUpdateSupported(*port)) tally.add(show(*port, false));
    }
    if (tally.has_failed() || counted == 0)
        return report(kEdcQueryIncomplete,
                      base::format("Unable to query all adapters (%d of %d)", tally.done, counted));
    return tally.done > 0 ? kSuccess : kHbaNotFound;
}
