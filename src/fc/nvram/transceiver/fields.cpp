/*
 * Maps the bytes of a transceiver's image to what users read: one table of fields in the order of
 * output, and tables of meanings for the coded bytes. A field's type decides how its codes are
 * used: Code compares the whole byte with the rows and falls back on the last one, while Flags and
 * FlagList test the byte bit by bit. The listing walks the fields through all_fields(), and the
 * summary looks up single ones by offset through field_at(), so a changed row can alter both. The
 * tables are constant data and need no set-up.
 */
#include "fc/nvram/transceiver/fields.h"

namespace transceiver {
namespace {

// clang-format off
constexpr SFPCodeEntry IdentifierTbl[] = {
    {0x00, "Unknown or unspecified", "UnknownOrUnspecified"},
    {0x01, "GBIC", "GBIC"},
    {0x02, "Module/connector soldered to motherboard", "ModuleOrConnectorSolderedToMotherboard"},
    {0x03, "SFP", "SFP"},
    {kOther, "Reserved or Vendor specific", "ReservedOrVendorSpecific"},
};
// Rows are matched by equality, not by bits: 0x03 is MOD_DEF 3, not 1 and 2 together. A value
// above 0x07 finds no row and reads "Reserved".
constexpr SFPCodeEntry ExtIdentifierTbl[] = {
    {0x00, "GBIC definition is not specified", "GBIC_DefinitionIsNotSpecified"},
    {0x01, "GBIC is compliant with MOD_DEF 1", "GBIC_CompliantWith_MOD_DEF_1"},
    {0x02, "GBIC is compliant with MOD_DEF 2", "GBIC_CompliantWith_MOD_DEF_2"},
    {0x03, "GBIC is compliant with MOD_DEF 3", "GBIC_CompliantWith_MOD_DEF_3"},
    {0x04, "GBIC/SFP defined by serial ID only", "GBIC-SFP_DefinedBySerialIDOnly"},
    {0x05, "GBIC is compliant with MOD_DEF 5", "GBIC_CompliantWith_MOD_DEF_5"},
    {0x06, "GBIC is compliant with MOD_DEF 6", "GBIC_CompliantWith_MOD_DEF_6"},
    {0x07, "GBIC is compliant with MOD_DEF 7", "GBIC_CompliantWith_MOD_DEF_7"},
    {kOther, "Reserved", "Reserved"},
};
// The codes may have gaps, since the search does not use the value as an index. 0x0C to 0x1F lie
// between two rows and so take the text of the last one.
constexpr SFPCodeEntry ConnectorTbl[] = {
    {0x00, "Unknown or unspecified", "UnknownOrUnspecified"},
    {0x01, "SC", "SC"},
    {0x02, "Fibre Channel Style 1 copper connector", "FibreChannelStyle1CopperConnector"},
    {0x03, "Fibre Channel Style 2 copper connector", "FibreChannelStyle2CopperConnector"},
    {0x04, "BNC/TNC", "BNC-TNC"},
    {0x05, "Fibre Channel coaxial headers", "FibreChannelCoaxialHeaders"},
    {0x06, "FibreJack", "FibreJack"},
    {0x07, "LC", "LC"},
    {0x08, "MT-RJ", "MT-RJ"},
    {0x09, "MU", "MU"},
    {0x0A, "SG", "SG"},
    {0x0B, "Optical pigtail", "Optical_Pigtail"},
    {0x20, "HSSDC II", "HSSDC_II"},
    {0x21, "Copper Pigtail", "Copper_Pigtail"},
    {kOther, "Reserved or Vendor specific", "ReservedOrVendorSpecific"},
};
// The listing compares the whole byte, so 0x00 or a sum such as 0x30 takes the last row and shows
// an empty value. GetBitDataCodeTable() can also read such a table bit by bit, and there it has to
// pass over the last row.
constexpr SFPCodeEntry EthernetSpeedTbl[] = {
    {0x10, "10 Gbits/Sec", "Speed10GBitsPerSec"},
    {0x20, "10 Gbits/Sec", "Speed10GBitsPerSec"},
    {0x40, "10 GBytes/Sec", "Speed10GBitsPerSec"},
    {kOther, "", ""},
};
// In a table of codes the word is the content of an XML element, not its name, so it may begin
// with a digit, as "8B10B" does. Values from 0x06 on read "Reserved".
constexpr SFPCodeEntry EncodingTbl[] = {
    {0x00, "Unspecified", "Unspecified"},
    {0x01, "8B10B", "8B10B"},
    {0x02, "4B5B", "4B5B"},
    {0x03, "NRZ", "NRZ"},
    {0x04, "Manchester", "Manchester"},
    {0x05, "SONET Scrambled", "SONETScrambled"},
    {kOther, "Reserved", "Reserved"},
};
// 0x02 and 0x03 have rows of their own, which keeps them apart from the values from 0x04 on, which
// read "Not Defined".
constexpr SFPCodeEntry SFF8472Tble[] = {
    {0x00, "Digital diag not included or undefined", "DigitalDiagNotIncludedOrUndefined"},
    {0x01, "Includes functionality of Rev 9.3 SFF-8472", "IncludesFunctionalityOfRev_9.3_SFF-8472"},
    {0x02, "TBD", "TBD"},
    {0x03, "TBD", "TBD"},
    {kOther, "Not Defined", "NotDefined"},
};
// A table for Flags has no kOther row: flag_lines() does not pass over one, and -1 has every bit
// set, so it would show as set for any byte but zero. Bits without a row, here 0x01, 0x40 and
// 0x80, are not listed. A byte of 0x1A is 0x02 + 0x08 + 0x10 and gives 1, 0, 1, 1, 0 down the
// rows.
constexpr SFPCodeEntry OptionsTbl[] = {
    {0x02, "Signal Loss, as defined in SFP MSA", "SignalLossAsDefinedInSFPMSA"},
    {0x04, "Signal Loss, inverted from SFP MSA", "SignalLossInvertedFromSFPMSA"},
    {0x08, "TX_FAULT signal implemented", "TX_Fault_SignalImplemented"},
    {0x10, "TX_DISABLE implemented & disables serial o/p", "TX_DisableImplementedAndDisablesSerialOP"},
    {0x20, "RATE_SELECT implemented", "RATE_SelectImplemented"},
};
// Each row gives a line whether its bit is set or not. A byte of 0x68 is 0x08 + 0x20 + 0x40, so
// power measurement, internal calibration and digital monitoring show 0x1 and the other three 0x0.
constexpr SFPCodeEntry DiagMonitorTbl[] = {
    {0x04, "Address change required", "AddressChangeRequired"},
    {0x08, "Power Measurement", "PowerMeasurement"},
    {0x10, "Externally Calibrated", "ExternallyCalibrated"},
    {0x20, "Internally Calibrated", "InternallyCalibrated"},
    {0x40, "Digital diag monitoring", "DigitalDiagMonitoring"},
    {0x80, "Legacy diagnostic", "LegacyDiagnostic"},
};
// For Flags the word becomes the name of an XML element, so it must have no blank, slash or
// ampersand. The labels may have them, because they appear in text alone.
constexpr SFPCodeEntry EnhancedOptTbl[] = {
    {0x08, "Soft RATE_SELECT ctrl & monitoring", "SoftRateSelectCtrlAndMonitoring"},
    {0x10, "Soft RX_LOS monitoring", "SoftRXLOSMonitoring"},
    {0x20, "Soft TX_FAULT monitoring", "SoftTXFaultMonitoring"},
    {0x40, "Soft TX_DISABLE ctrl & monitoring", "SoftTXDisableCtrlAndMonitoring"},
    {0x80, "Alarm/warning flags", "Alarm-WarningFlags"},
};
// The number in the table's name is the byte's place in the second 256 bytes of the image: the
// field is at 366, and 366 - 256 = 110. Bit 0x20 has no row and is not shown.
constexpr SFPCodeEntry StatusCtrl110Tbl[] = {
    {0x01, "Data_Ready_Bar", "DataReadyBar"},
    {0x02, "LOS", "LOS"},
    {0x04, "TX Fault", "TXFault"},
    {0x08, "Soft RX Rate Select", "SoftRXRateSelect"},
    {0x10, "RX Rate Select State", "RXRateSelectState"},
    {0x40, "Soft TX Disable", "SoftTXDisable"},
    {0x80, "TX Disable State", "TXDisableState"},
};
// Used at 367, which is 256 + 111. Its field has neither label nor element, so these lines
// continue the status bits that began at 366.
constexpr SFPCodeEntry StatusCtrl111Tbl[] = {
    {0x01, "EWRAP Control Bit", "EWRAPControlBit"},
    {0x02, "EWRAP FORWARD Control Bit", "EWRAPFORWARDControlBit"},
    {0x04, "OWRAP Control Bit", "OWRAPControlBit"},
    {0x08, "OWRAP FORWARD Control Bit", "OWRAPFORWARDControlBit"},
};
// Used at 368. These are the alarm bits that the module itself sets; the status in the summary
// comes from level_of() instead and does not consult this table.
constexpr SFPCodeEntry StatusCtrl112Tbl[] = {
    {0x01, "TX Signal Power Low Alarm", "TXSignalPowerLowAlarm"},
    {0x02, "TX Signal Power High Alarm", "TXSignalPowerHighAlarm"},
    {0x04, "TX Bias Low Alarm", "TXBiasLowAlarm"},
    {0x08, "TX Bias High Alarm", "TXBiasHighAlarm"},
    {0x10, "Vcc Low Alarm", "VccLowAlarm"},
    {0x20, "Vcc High Alarm", "VccHighAlarm"},
    {0x40, "Temp Low Alarm", "TempLowAlarm"},
    {0x80, "Temp High Alarm", "TempHighAlarm"},
};
// Used at 369, where the alarms of 368 go on. Only the two highest bits have rows, so a byte of
// 0x3F shows both as 0x0.
constexpr SFPCodeEntry StatusCtrl113Tbl[] = {
    {0x40, "RX Signal Power Low Alarm", "RXSignalPowerLowAlarm"},
    {0x80, "RX Signal Power High Alarm", "RXSignalPowerHighAlarm"},
};
// Used at 372, with the same order of bits as the alarms at 368: 0x80 is the high temperature in
// both. The bytes at 370 and 371 between them have no field.
constexpr SFPCodeEntry StatusCtrl116Tbl[] = {
    {0x01, "TX Signal Power Low Warning", "TXSignalPowerLowWarning"},
    {0x02, "TX Signal Power High Warning", "TXSignalPowerHighWarning"},
    {0x04, "TX Bias Low Warning", "TXBiasLowWarning"},
    {0x08, "TX Bias High Warning", "TXBiasHighWarning"},
    {0x10, "Vcc Low Warning", "VccLowWarning"},
    {0x20, "Vcc High Warning", "VccHighWarning"},
    {0x40, "Temp Low Warning", "TempLowWarning"},
    {0x80, "Temp High Warning", "TempHighWarning"},
};
// Used at 373. The reserved bits have rows too, so the byte gives eight lines, and in XML six of
// the elements share one name. A reader of that XML has to tell them apart by position.
constexpr SFPCodeEntry StatusCtrl117Tbl[] = {
    {0x01, "Reserved Warning", "ReservedWarning"},
    {0x02, "Reserved Warning", "ReservedWarning"},
    {0x04, "Reserved Warning", "ReservedWarning"},
    {0x08, "Reserved Warning", "ReservedWarning"},
    {0x10, "Reserved Warning", "ReservedWarning"},
    {0x20, "Reserved Warning", "ReservedWarning"},
    {0x40, "RX Power Low Warning", "RXSignalPowerLowWarning"},
    {0x80, "RX Power High Warning", "RXSignalPowerHighWarning"},
};
// From here on the tables serve two readers. The listing joins the labels of all set bits, and
// fc_type() keeps the word of the highest one, which is why the rows must ascend. A byte of 0x42
// lists "Longwave Laser (LS) Short Distance (S) " but gives "S" in the summary. Like the tables
// for Flags, they must have no kOther row, because fc_type() does not pass over it.
constexpr SFPCodeEntry FCLinkLengthTbl[] = {
    {0x01, "Electrical-InterEnclosure (EL)", "EL"},
    {0x02, "Longwave Laser (LS)", "LS"},
    {0x10, "Long Distance (L)", "L"},
    {0x20, "Intermediate Distance (I)", "I"},
    {0x40, "Short Distance (S)", "S"},
    {0x80, "Very Long Distance (V)", "V"},
};
// The label of 0x01 is a blank, not null, so the listing adds blanks for that bit instead of
// passing over it. The field at 8 spans two bytes, but a FlagList tests the first one alone; the
// byte at 9 has its own field and table.
constexpr SFPCodeEntry FCTransTechTbl[] = {
    {0x01, " ", " "},
    {0x02, "Copper FC-BaseT (LR1/LR2/LR3)", "LR"},
    {0x04, "Copper Passive (IR1/IR2)", "IR"},
    {0x08, "Copper Active (SR1/SR2)", "SR"},
    {0x10, "Longwave Laser (LL)", "LL"},
    {0x20, "Shortwave Laser w/ OFC (SL)", "SL"},
    {0x40, "Shortwave Laser w/o OFC (SN)", "SN"},
    {0x80, "Electrical Intra-Enclosure (EL)", "EL"},
};
// The null label of 0x02 keeps that bit out of the listing, while fc_type() still takes its word,
// a blank. flag_lines() does not test for null, so this table must not be given to a field of type
// Flags.
constexpr SFPCodeEntry FCTransMediaTbl[] = {
    {0x01, "Single Mode (SM)", "SM"},
    {0x02, nullptr, " "},
    {0x04, "Multi-mode 50m (M5)", "M5"},
    {0x08, "Multi-mode 62.5m (M6)", "M6"},
    {0x10, "Video Coax (TV)", "TV"},
    {0x20, "Minimiature Coax (MI)", "MI"},
    {0x40, "Shielded Twisted Pair (TP)", "TP"},
    {0x80, "Twin Axial Pair (TW)", "TW"},
};
// The rows follow the bits, not the speeds: 0x08 stands for 3200 and comes before 400 at 0x10.
// Sorting them by speed would change which word fc_type() keeps. A byte of 0x15 lists 100, 200 and
// 400 MBytes/Sec, and the summary's type begins with "400".
constexpr SFPCodeEntry FCSpeedTbl[] = {
    {0x01, "100 MBytes/Sec", "100"},
    {0x04, "200 MBytes/Sec", "200"},
    {0x08, "3200 MBytes/Sec", "3200"},
    {0x10, "400 MBytes/Sec", "400"},
    {0x20, "1600 MBytes/Sec", "1600"},
    {0x40, "800 MBytes/Sec", "800"},
    {0x80, "1200 MBytes/Sec", "1200"},
};

using enum FieldType;
// Offsets run through one image: address A0 from 0, address A2 from 256, so the temperature at 352
// is byte 96 of A2. The order of the rows is the order of the output, and a heading lasts until
// the next. Labels of Flags bring their own colon; text_of() adds one to the other fields. An
// empty label and element make a row continue the one above, so such a row must stay directly
// below it. Bytes without a row, such as 13, 19 and 36, are not listed.
constexpr SFPFieldEntry FieldIndxTable[] = {
    {{  0,  0},  Heading,  "Optical Transceiver Digital Diagnostic Data:", "OpticalTransceiverDigitalDiagnosticData"},
    {{  0,  0},  Heading,  "\nAddress A0",                 "Address_A0"},
    {{  0,  1},  Code,     "Identifier",                   "Identifier", IdentifierTbl},
    {{  1,  1},  Code,     "Ext. Identifier",              "Ext.Identifier", ExtIdentifierTbl},
    {{  2,  1},  Code,     "Connector",                    "Connector", ConnectorTbl},
    {{  3,  1},  Code,     "Ethernet Speed",               "EthernetSpeed", EthernetSpeedTbl},
    {{  4,  3},  Bytes,    "Compliance",                   "Compliance"},
    {{  7,  1},  FlagList, "FC Link Length",               "FCLinkLength", FCLinkLengthTbl},
    {{  8,  2},  FlagList, "FC Transmitter Tech",          "FCTransmitterTech", FCTransTechTbl},
    {{  9,  1},  FlagList, "FC Transmission Media",        "FCTransmissionMedia", FCTransMediaTbl},
    {{ 10,  1},  FlagList, "FC Speed",                     "FCSpeed", FCSpeedTbl},
    {{ 11,  1},  Code,     "Encoding",                     "Encoding", EncodingTbl},
    {{ 12,  1},  Bytes,    "BR, Nominal",                  "BR-Nominal"},
    {{ 14,  1},  Bytes,    "Length (9um) - km",            "Length-9um-km"},
    {{ 15,  1},  Bytes,    "Length (9um)",                 "Length-9um"},
    {{ 16,  1},  Bytes,    "Length (50um)",                "Length-50um"},
    {{ 17,  1},  Bytes,    "Length (62.5um)",              "Length-62.5um"},
    {{ 18,  1},  Bytes,    "Length (Copper)",              "Length-Copper"},
    {{ 20, 16},  Text,     "Vendor name",                  "VendorName"},
    {{ 37,  3},  Bytes,    "Vendor OUI",                   "VendorOUI"},
    {{ 40, 16},  Text,     "Vendor PN",                    "VendorPN"},
    {{ 56,  4},  Text,     "Vendor Rev",                   "VendorRev"},
    {{ 60,  2},  Number,   "Wave Length",                  "WaveLength"},
    {{ 63,  1},  Bytes,    "CC_BASE",                      "CC_BASE"},
    {{ 65,  1},  Flags,    "Options:",                     "Options", OptionsTbl},
    {{ 66,  1},  Bytes,    "BR, max",                      "BR-Max"},
    {{ 67,  1},  Bytes,    "BR, min",                      "BR-Min"},
    {{ 68, 16},  Text,     "Vendor SN",                    "VendorSN"},
    {{ 84,  8},  Text,     "Date code",                    "DateCode"},
    {{ 92,  1},  Flags,    "Diag Monitoring Type:",        "DiagMonitoringType", DiagMonitorTbl},
    {{ 93,  1},  Flags,    "Enhanced Options:",            "EnhancedOptions", EnhancedOptTbl},
    {{ 94,  1},  Code,     "SFF-8472 Compliance",          "SFF-8472-Compliance", SFF8472Tble},
    {{ 95,  1},  Bytes,    "CC_EXT",                       "CC_EXT"},
    {{ 96, 32},  Bytes,    "Vendor Specific",              "VendorSpecific"},
    {{  0,  0},  Heading,  "\nAddress A2",                 "Address_A2"},
    {{256,  2},  Number,   "Temp High Alarm",              "TempHighAlarm"},
    {{258,  2},  Number,   "Temp Low Alarm",               "TempLowAlarm"},
    {{260,  2},  Number,   "Temp High Warning",            "TempHighWarning"},
    {{262,  2},  Number,   "Temp Low Warning",             "TempLowWarning"},
    {{264,  2},  Number,   "Voltage High Alarm",           "VoltageHighAlarm"},
    {{266,  2},  Number,   "Voltage Low Alarm",            "VoltageLowAlarm"},
    {{268,  2},  Number,   "Voltage High Warning",         "VoltageHighWarning"},
    {{270,  2},  Number,   "Voltage Low Warning",          "VoltageLowWarning"},
    {{272,  2},  Number,   "Bias High Alarm",              "BiasHighAlarm"},
    {{274,  2},  Number,   "Bias Low Alarm",               "BiasLowAlarm"},
    {{276,  2},  Number,   "Bias High Warning",            "BiasHighWarning"},
    {{278,  2},  Number,   "Bias Low Warning",             "BiasLowWarning"},
    {{280,  2},  Number,   "TX Signal Power High Alarm",   "TXSignalPowerHighAlarm"},
    {{282,  2},  Number,   "TX Signal Power Low Alarm",    "TXSignalPowerLowAlarm"},
    {{284,  2},  Number,   "TX Signal Power High Warning", "TXSignalPowerHighWarning"},
    {{286,  2},  Number,   "TX Signal Power Low Warning",  "TXSignalPowerLowWarning"},
    {{288,  2},  Number,   "RX Signal Power High Alarm",   "RXSignalPowerHighAlarm"},
    {{290,  2},  Number,   "RX Signal Power Low Alarm",    "RXSignalPowerLowAlarm"},
    {{292,  2},  Number,   "RX Signal Power High Warning", "RXSignalPowerHighWarning"},
    {{294,  2},  Number,   "RX Signal Power Low Warning",  "RXSignalPowerLowWarning"},
    {{312,  4},  Number,   "Rx_PWR(4)",                    "Rx_PWR-4"},
    {{316,  4},  Number,   "Rx_PWR(3)",                    "Rx_PWR-3"},
    {{320,  4},  Number,   "Rx_PWR(2)",                    "Rx_PWR-2"},
    {{324,  4},  Number,   "Rx_PWR(1)",                    "Rx_PWR-1"},
    {{328,  4},  Number,   "Rx_PWR(0)",                    "Rx_PWR-0"},
    {{332,  2},  Number,   "Tx_I(Slope)",                  "Tx_I_Slope"},
    {{334,  2},  Number,   "Tx_I(Offset)",                 "Tx_I_Offset"},
    {{336,  2},  Number,   "Tx_PWR(Slope)",                "Tx_PWR_Slope"},
    {{338,  2},  Number,   "Tx_PWR(Offset)",               "Tx_PWR_Offset"},
    {{340,  2},  Number,   "T(Slope)",                     "T_Slope"},
    {{342,  2},  Number,   "T(Offset)",                    "T_Offset"},
    {{344,  2},  Number,   "V(Slope)",                     "V_Slope"},
    {{346,  2},  Number,   "V(Offset)",                    "V_Offset"},
    {{351,  1},  Bytes,    "Checksum",                     "Checksum"},
    {{352,  1},  Bytes,    "Temperature MSB",              "Temperature_MSB"},
    {{353,  1},  Bytes,    "Temperature LSB",              "Temperature_LSB"},
    {{354,  1},  Bytes,    "Vcc MSB",                      "Vcc_MSB"},
    {{355,  1},  Bytes,    "Vcc LSB",                      "Vcc_LSB"},
    {{356,  1},  Bytes,    "TX Bias MSB",                  "TX_Bias_MSB"},
    {{357,  1},  Bytes,    "TX Bias LSB",                  "TX_Bias_LSB"},
    {{358,  1},  Bytes,    "TX Power MSB",                 "TX_Power_MSB"},
    {{359,  1},  Bytes,    "TX Power LSB",                 "TX_Power_LSB"},
    {{360,  1},  Bytes,    "RX Power MSB",                 "RX_Power_MSB"},
    {{361,  1},  Bytes,    "RX Power LSB",                 "RX_Power_LSB"},
    {{362,  1},  Bytes,    "Reserved MSB",                 "Reserved_MSB"},
    {{363,  1},  Bytes,    "Reserved LSB",                 "Reserved_LSB"},
    {{364,  1},  Bytes,    "Reserved MSB",                 "Reserved_MSB"},
    {{365,  1},  Bytes,    "Reserved LSB",                 "Reserved_LSB"},
    {{366,  1},  Flags,    "Status/Control Bits:",         "StatusControlBits", StatusCtrl110Tbl},
    {{367,  1},  Flags,    "",                             "", StatusCtrl111Tbl},
    {{368,  1},  Flags,    "",                             "", StatusCtrl112Tbl},
    {{369,  1},  Flags,    "",                             "", StatusCtrl113Tbl},
    {{372,  1},  Flags,    "",                             "", StatusCtrl116Tbl},
    {{373,  1},  Flags,    "",                             "", StatusCtrl117Tbl},
    {{376,  8},  Bytes,    "Vendor Specific",              "VendorSpecific"},
};
// clang-format on

}  // namespace

// The span refers to static data, so callers may keep it. It includes the headings, which have no
// bytes of their own.
std::span<const SFPFieldEntry> all_fields() { return FieldIndxTable; }

// Matches the start of a field alone: 4 finds "Compliance", but 5, which lies inside it, finds
// nothing, and then there is no row to refer to. Headings are passed over because they carry
// offset 0 and stand first; without that test, 0 would give the title instead of "Identifier".
// Whoever removes a row must check the offsets that the summary asks for.
const SFPFieldEntry& field_at(u16 offset) {
    return *std::ranges::find_if(FieldIndxTable, [&](const SFPFieldEntry& field) {
        return field.type != Heading && field.place.offset == offset;
    });
}

}  // namespace transceiver
