#include "flash/regions/switches/frame.h"

#include "base/soundness.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/console.h"
#include "core/runtime/writing.h"
#include "flash/regions/tables/builders.h"
#include "flash/regions/tables/layouts.h"
#include "port/regions/replace.h"
#include "report/xml.h"

namespace {

bool speaks_for_board(const SDMDevice& port) {
    return std::ranges::none_of(physical_ports_of(port),
                                [&](const SDMDevice* other) { return comes_before(*other, port); });
}

bool is_meant(const SDMDevice& port, Serves serves, bool allPorts) {
    return !isVirtualPortHBA(port) && serves(port) && (!allPorts || speaks_for_board(port));
}

}  // namespace

PortSelection::PortSelection(const SDMDevice& port, bool allPorts, Access access)
    : PortNumber(allPorts ? 0 : static_cast<u8>(GetPortIndex(&port))),
      AccessMode(access),
      SerialNumber(GetAdapterSerialNo(&port)),
      Model(model_text(port)) {
    for (int number = 1; number <= kMostPorts; ++number)
        IsElsewhere[number - 1] = !port_of_board(port, number);
}

int access_board_config(const SDMDevice& port, const PortSelection& request,
                        const std::function<int(base::MutableBytes)>& access) {
    const bool change = request.AccessMode == PortSelection::kWrite;
    // A port without a place would be left out.
    if (change && request.PortNumber == 0 &&
        !std::ranges::all_of(physical_ports_of(port), [](auto* one) { return has_place(*one); }))
        return kHbaNotSupported;
    std::vector<u8> image;
    if (auto obstacle = read_region(port, kRegionFcBoardConfig, 0, image)) return obstacle->status();
    if (change && !base::is_sound(kRegionFcBoardConfig, image)) return kBbcrSignatureInvalid;
    const std::vector<u8> before = image;
    if (int status = access(image); status || !change) return status;
    return static_cast<int>(write_flash_region(port, kRegionFcBoardConfig, before, image, true));
}

int access_by_template(const Board& board, const PortSelection& request, base::MutableBytes image,
                       const std::function<void(const Overlay&)>& access) {
    const SerdesForm& form = serdes_form(board.chip);
    const DataFile* file = form.layout ? FindFWAreaTemplateDir(board, form.layout) : nullptr;
    if (!file) return kTemplateFileMissing;
    const Overlay layout(*file, kFlashAreaDialect);
    const BoardConfigParts parts(form, layout);
    if (int status = layout.check([&](const TemplateLine& number) { return parts.examine(number); }))
        return status;
    if (!parts.has_signature()) return kFileSignatureInvalid;
    if (image.size() < std::max<u64>(layout.size(), form.end)) return kFlashRegionReadFailed;
    access(layout);
    return request.AccessMode == PortSelection::kWrite ? parts.store_sums(image) : kSuccess;
}

int change_switch(const SDMDevice& port, const std::function<int()>& change) {
    const WritingAdapter writing;
    const int status = change();
    if (status == kBbcrSignatureInvalid) dkmoPrint(damaged_region(port, kRegionFcBoardConfig).text);
    for (const SDMDevice* other : physical_ports_of(port))
        if (status == kHbaNotSupported && !has_place(*other)) dkmoPrint(unsupported_option(*other));
    dkmoPrint(status == kSuccess ? kRebootPlease : about(port, "Unable to update settings of HBA %d\n"));
    return status;
}

int display_all_adapters(Serves serves, bool allPorts, const ForPort& display) {
    const XmlDocument document;
    int status = kSuccess;
    for (const auto& port : GetMyDeviceList())
        if (is_meant(*port, serves, allPorts)) status = display(*port);
    return status;
}

int change_all_adapters(Serves serves, bool allPorts, const ForPort& change) {
    const Change change_meant = [&](const SDMDevice& port) {
        return is_meant(port, serves, allPorts) ? change(port) : passed_over();
    };
    return (allPorts ? change_all_flash : change_all_ports)(change_meant, print_unsupported).result();
}

void print_adapter_heading(const SDMDevice& port, const PortSelection& request, int number) {
    dkmoPrint(kShortRule);
    dkmoPrint(base::format("%s (SN %s): ", model_text(port).c_str(), request.SerialNumber.c_str()));
    dkmoPrint(kShortRule);
    dkmoPrint("=======");
    dkmoPrint(base::format("Port %d: ", number));
    dkmoPrint("=======");
}

void xml_selected_ports(const SDMDevice& port, const PortSelection& request, const char* element,
                        const std::function<void(int)>& values) {
    const XmlDocument document;
    const XmlPort adapter(&port);
    if (request.PortNumber > kMostPorts) return;
    const XmlElement page(element);
    for (const SDMDevice* shown : physical_ports_of(port)) {
        if (request.PortNumber != 0 && shown != &port) continue;
        const int number = GetPortIndex(shown);
        const XmlElement shown_port("Port");
        xml_line("<PortNumber>%d</PortNumber>", number);
        xml_line("<Model>%s</Model>", model_text(port).c_str());
        xml_line("<SerialNumber>%s</SerialNumber>", request.SerialNumber.c_str());
        if (is_port_number(number)) values(number);
    }
}
