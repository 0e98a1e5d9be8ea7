#include "cna/summary.h"

#include "cna/bridging.h"
#include "cna/general_info.h"
#include "cna/mpi_table.h"
#include "cna/tlvs.h"
#include "core/runtime/command.h"
#include "report/fields.h"

namespace {

void print_mpi_version(const SDMDevice& port) {
    const XmlElement element("MPI");
    if (GetMpiCfgVersionFromAdapter(port) == kSuccess) {
        const MpiCfgVersion::Numbers& version = GetMpiCfgVersion()->adapter;
        if (command.xml())
            xml_line("\t\t<MPIConfigTable Version=\"v%d.%d\" />", version[0], version[1]);
        else
            print_field("MPI Config TableVersion", base::format("v%02d.%02d", version[0], version[1]));
    }
    FreeMpiCfgVersion();
}

}  // namespace

void print_converged_section(SDMDevice& port) {
    const XmlElement element("CNAInfo");
    DisplayCNAGeneralInfo(port, Frame::Section);
    if (kMpiTableLoad.serves(port)) print_mpi_version(port);
    DisplayNicMpiParameters(port, Frame::Section);
    GetCnaDcbxParametersInfo(port, TlvForm::Decoded, Frame::Section);
}
