#include "cna/tlvs.h"

#include "base/text.h"
#include "cna/nic_function.h"
#include "core/runtime/command.h"
#include "nicmgr/bridging.h"
#include "nicmgr/conversions.h"
#include "report/fields.h"

namespace {

bool is_used(const CNA_TLV_APPLICATION& application) { return application.AppProtocolID != 0; }

std::string algorithm_text(u8 algorithm) {
    constexpr const char* kNames[] = {"Strict", "Credit Based", "ETS"};
    return algorithm < std::size(kNames) ? kNames[algorithm] : std::to_string(algorithm);
}

// One column for each of the eight rows.
template <typename Rows, typename Cell>
void print_row(const char* label, const Rows& rows, Cell cell) {
    std::string cells;
    for (const auto& row : rows) cells += base::format("%-7s ", cell(row).c_str());
    print_field(label, std::string(base::trim_end(cells)));
}

void print_view(const char* name, const CNA_TLV_PARAMS& view) {
    dkmoPrint(std::string(name) + " TLVs");
    print_field("Valid", view.AreTLVsValid ? "Yes" : "No");
    if (!view.AreTLVsValid) return;
    using std::to_string;
    print_row("Priority", view.Priorities, [](auto& row) { return to_string(row.Priority); });
    print_row("  Priority Group", view.Priorities, [](auto& row) { return to_string(row.GroupID); });
    print_row("  Priority Flow Control", view.Priorities,
              [](auto& row) { return std::string(row.EnablePFC ? "On" : "Off"); });
    print_row("Priority Group", view.Groups, [](auto& row) { return to_string(row.GroupID); });
    print_row("  Bandwidth Percent", view.Groups, [](auto& row) { return to_string(row.Bandwidth); });
    print_row("  Selection Algorithm", view.Groups,
              [](auto& row) { return algorithm_text(row.SelectionAlg); });
    for (const CNA_TLV_APPLICATION& row : view.app)
        if (is_used(row))
            print_field("Application",
                        base::format("Protocol 0x%04X, Selector %d, Priority %d", row.AppProtocolID,
                                     row.SelectorField, row.UserPriority8021Q));
}

void xml_view(const char* name, const CNA_TLV_PARAMS& view) {
    const XmlElement element(base::format("<%s Valid=\"%s\">", name, view.AreTLVsValid ? "Yes" : "No"));
    if (view.AreTLVsValid) {
        for (const CNA_TLV_PRIORITY& row : view.Priorities)
            xml_line("<Priority Number=\"%d\" Group=\"%d\" FlowControl=\"%s\"/>", row.Priority, row.GroupID,
                     row.EnablePFC ? "On" : "Off");
        for (const CNA_TLV_PRIORITY_GROUP& row : view.Groups)
            xml_line("<PriorityGroup Number=\"%d\" BandwidthPercent=\"%d\" Algorithm=\"%s\"/>", row.GroupID,
                     row.Bandwidth, algorithm_text(row.SelectionAlg).c_str());
        for (const CNA_TLV_APPLICATION& row : view.app)
            if (is_used(row))
                xml_line("<Application Protocol=\"0x%04X\" Selector=\"%d\" Priority=\"%d\"/>",
                         row.AppProtocolID, row.SelectorField, row.UserPriority8021Q);
    }
}

void show_decoded(const CNA_DCBX_TLV& tlvs) {
    const auto show = command.xml() ? xml_view : print_view;
    show("Local", tlvs.Local);
    show("Operational", tlvs.Current);
    show("Remote", tlvs.Remote);
}

void show_raw(base::Bytes bytes) {
    constexpr std::size_t kInLine = 16;
    for (std::size_t at = 0; at < bytes.size(); at += kInLine) {
        const std::string pairs =
            base::hex_pairs(bytes.subspan(at, std::min(kInLine, bytes.size() - at)), " ");
        if (command.xml())
            xml_line("<Raw Offset=\"%04zX\">%s</Raw>", at, pairs.c_str());
        else
            dkmoPrint(base::format("%04zX: %s", at, pairs.c_str()));
    }
}

// The first answer tells how many bytes this chip has.
CNA_STATUS read_raw(CNA_HANDLE function, std::vector<u8>& bytes) {
    CNA_STATUS status = CNA_STATUS_BUFFER_TOO_SMALL;
    CNA_UINT32 size = 1;
    for (int attempt = 0; attempt < 2 && status == CNA_STATUS_BUFFER_TOO_SMALL; ++attempt) {
        bytes.resize(size);
        status = cnaGetRawDCBXTLVParams(function, bytes.data(), &size, nullptr);
    }
    return status;
}

int report_failure(const SDMDevice& port, TlvForm form, CNA_STATUS status) {
    std::string text = about(port, "Unable to retrieve DCBX TLVs of HBA instance %d - %s") +
                       base::format(" (%s)!", cnaGetStatusDescription(status));
    if (status == CNA_STATUS_NOT_SUPPORTED)
        text = about(port, form == TlvForm::Decoded && chip_of(port).converged.family == Family::R7V
                               ? "This HBA reports its DCBX TLVs in raw form only (Instance %d - %s)!"
                               : "This HBA does not report DCBX TLVs (Instance %d - %s)!");
    return report(static_cast<int>(status), text);
}

}  // namespace

int GetCnaDcbxParametersInfo(SDMDevice& port, TlvForm form, Frame frame) {
    if (auto obstacle = refuse_without_link(port)) return report(*obstacle);
    CNA_DCBX_TLV tlvs{};
    std::vector<u8> bytes;
    const CNA_STATUS status = with_nic_function(port, [&](CNA_HANDLE function) {
        return form == TlvForm::Raw ? read_raw(function, bytes) : cnaGetDCBXTLVParams(function, &tlvs);
    });
    if (status != CNA_STATUS_OK) return report_failure(port, form, status);

    const ConvergedPage page(port, frame);
    const XmlElement element("TLV");
    form == TlvForm::Raw ? show_raw(bytes) : show_decoded(tlvs);
    return kSuccess;
}
