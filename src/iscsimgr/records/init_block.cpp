/*
 * Translates the firmware's block of port settings to and from three API records. For the two
 * larger records a table pairs block offsets with members, and fields_to_record and
 * fields_to_block do the moving, leaving out the rows whose marks left_out_on names for the port.
 * The boot record is packed by hand, because its flags share one option word with other settings.
 * The writers change only part of a block, so the caller passes one that already holds the current
 * settings; each writer ends by stamping the signature. check_address may rewrite the record's
 * address, so it has to run before to_block for that to reach the block.
 */
#include "iscsimgr/records/init_block.h"

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/records/fields.h"

namespace iscsi {

namespace {
// Offsets into the block, shared by the tables and the functions below so that both mean the same
// bytes. The name starts at 256 and is 224 bytes wide, hence its last byte at 479.
constexpr u32 kIpOptions = 52, kIpAddress = 80, kIpState = 86, kIpMask = 96, kIpGateway = 112,
              kLastOfName = 479, kSignaturePlace = 512, kIpv6States = 546, kSignature = 0x11BEAD5A;

#define IFW(member) MEMBER(InitFwControlBlock, member)
// For members that are larger than what the block holds of them: an IscsiIpAddress also carries
// its type, and the name has a terminator. sizeof would move too many bytes there, so the row
// states 4, 16 or 224 itself.
#define IFW_AT(member, width) offsetof(InitFwControlBlock, member), width
constexpr Field kInitFwFields[] = {
    {0, IFW(ifwByte0)},
    {2, IFW(ifwWord2)},
    {4, IFW(settings.ddbWord2)},
    {6, IFW(ifwByte6)},
    {8, IFW(ifwWord8)},
    {10, IFW(ifwWord10)},
    {16, IFW(ifwWord16)},
    {48, IFW(settings.iscsiOptions)},
    {50, IFW(settings.v4Word10)},
    {52, IFW(settings.v4Word12)},
    {54, IFW(settings.ddbWord14)},
    {56, IFW(ifwByte56)},
    {57, IFW(ifwByte57)},
    {58, IFW(ifwByte58)},
    {60, IFW(settings.ddbWord44)},
    {62, IFW(settings.ddbWords22)},
    {72, IFW(settings.ipv4Port)},
    {74, IFW(settings.ddbWord42)},
    {kIpAddress, IFW_AT(ipAddress, 4), 0, Form::Address},
    {84, IFW(ifwWord84), 0, Form::Reversed},
    {kIpState, IFW(ifwByte86)},
    {kIpMask, IFW_AT(ipAddress96, 4), 0, Form::Address},
    {kIpGateway, IFW_AT(ipAddress112, 4), 0, Form::Address},
    {144, IFW(ifwText144)},
    {200, IFW(ifwByte200)},
    {201, IFW(ifwByte201)},
    {224, IFW_AT(ipAddress224, 4), kReadOnly, Form::Address},
    {256, IFW_AT(iscsiName, 224), 0, Form::Name},
    {516, IFW(settings.ipv6Port), kSecondPart},
    {518, IFW(settings.v6Word12), kSecondPart},
    {520, IFW(ifwWord520), kSecondPart},
    {522, IFW(settings.v6Word10), kSecondPart},
    {524, IFW(ifwByte524), kSecondPart},
    {525, IFW(ifwBytes525), kSecondPart},
    {528, IFW_AT(ipv6Address528, 16), kSecondPart, Form::Address},
    {544, IFW(ifwWord544), kSecondPart, Form::Reversed},
    {kIpv6States, IFW(ifwBytes546), kSecondPart},
    {550, IFW(ifwByte550)},  // the older models get it, too
    {551, IFW(ifwByte551), kSecondPart},
    {552, IFW(ifwBytes552), kSecondPart},
    {560, IFW_AT(ipv6Address560, 16), kSecondPart, Form::Address},
    {576, IFW_AT(ipv6Address576, 16), kSecondPart, Form::Address},
    {592, IFW(ifwDwords592), kSecondPart},
    {604, IFW(ifwByte604), kSecondPart},
    {605, IFW(ifwByte605), kSecondPart},
    {608, IFW_AT(ipv6Address608, 16), kSecondPart | kReadOnly, Form::Address},
    {624, IFW(ifwDword624), kSecondPart},
};

#define ACB(member) MEMBER(AddressControlBlock, member)
#define ACB_AT(member, width) offsetof(AddressControlBlock, member), width
// Shares its offsets with the table above but starts at 48, so the block's first 48 bytes are not
// shown in this record. The rows also differ in their marks: 550 belongs to the second part here,
// and the address state at 86 depends on the port's support for address blocks.
constexpr Field kAcbFields[] = {
    {48, ACB(acbWord48)},
    {50, ACB(acbWord50)},
    {52, ACB(acbWord52)},
    {54, ACB(acbWord54)},
    {56, ACB(acbByte56)},
    {57, ACB(acbByte57)},
    {60, ACB(acbWord60)},
    {62, ACB(acbWord62)},
    {68, ACB(acbWord68)},
    {72, ACB(acbWord72)},
    {74, ACB(acbWord74)},
    {kIpAddress, ACB_AT(ipAddress, 4), 0, Form::Address},
    {84, ACB(acbWord84), 0, Form::Reversed},
    {kIpState, ACB(acbByte86), kWithAddressBlock},
    {kIpMask, ACB_AT(ipAddress96, 4), 0, Form::Address},
    {kIpGateway, ACB_AT(ipAddress112, 4), 0, Form::Address},
    {144, ACB(acbText144)},
    {200, ACB(acbByte200)},
    {201, ACB(acbByte201)},
    {224, ACB_AT(ipAddress224, 4), kReadOnly, Form::Address},
    {256, ACB(iscsiName)},
    {516, ACB(acbWord516), kSecondPart},
    {518, ACB(acbWord518), kSecondPart},
    {520, ACB(acbWord520), kSecondPart},
    {522, ACB(acbWord522), kSecondPart},
    {524, ACB(acbByte524), kSecondPart},
    {525, ACB(acbBytes525), kSecondPart},
    {528, ACB_AT(ipv6Address528, 16), kSecondPart, Form::Address},
    {544, ACB(acbWord544), kSecondPart, Form::Reversed},
    {kIpv6States, ACB(acbBytes546), kSecondPart},
    {550, ACB(acbByte550), kSecondPart},
    {551, ACB(acbByte551), kSecondPart},
    {552, ACB(acbBytes552), kSecondPart},
    {560, ACB_AT(ipv6Address560, 16), kSecondPart, Form::Address},
    {576, ACB_AT(ipv6Address576, 16), kSecondPart, Form::Address},
    {592, ACB(acbDwords592), kSecondPart},
    {604, ACB(acbByte604), kSecondPart},
    {605, ACB(acbByte605), kSecondPart},
    {608, ACB_AT(ipv6Address608, 16), kSecondPart | kReadOnly, Form::Address},
    {624, ACB(acbDword624), kSecondPart},
};

// The boot code's two DHCP texts. The second length counts the byte that says whether the text is absent.
constexpr u32 kText1Length = 212, kText1 = 213, kText2Length = 244, kText2Absent = 245, kText2 = 246;
// The longest texts that fit before the next field: 213 + 11 = 224, where an address starts, and
// 246 + 10 = 256, where the iSCSI name starts.
constexpr u8 kLongestText1 = 11, kLongestText2 = 10;
// Three groups of bits in the word at kIpOptions. They do not overlap, so each can be cleared and
// set without touching the others.
constexpr u16 kText1Options = 0x0700, kOtherBootOptions = 0x00C0, kHasText2 = 0x0800;

// Gives the marks whose rows a conversion skips for this port. An unknown acbNotSupported counts
// as 0, so the address state is then converted. kWithAddressBlock has an effect only on
// kAcbFields, since the other table has no row with it.
u8 left_out_on(const Slot& port) {
    return (has_ipv6(port.hbaModel) ? 0 : kSecondPart) |
           (port.acbNotSupported.value_or(0) ? kWithAddressBlock : 0);
}

// Accepts a port with IPv6 switched on without looking at the IPv4 address, then any address with
// a byte other than zero. What is left is an empty address, which is an error without DHCP and
// leaves the record unchanged.
Status check_address(const Slot& port, IscsiIpAddress& ip, u16 tcp_options, u16 ipv6_options) {
    if (has_ipv6(port.hbaModel) && (ipv6_options & ISCSI_OPTION_IPV6)) return ISCSI_OK;
    const auto address = std::span(ip.address).first(ip.addressType ? 16 : 4);
    if (std::ranges::any_of(address, [](u8 byte) { return byte != 0; })) return ISCSI_OK;
    if (!(tcp_options & ISCSI_OPTION_DHCP)) return ISCSI_INVALID_INIT_DATA;
    std::ranges::fill(address, 0xFF);
    return ISCSI_OK;
}

// The option words stay the caller's: the driver fills in none, and zeros would switch DHCP off.
void cvutil_extToSdmDeviceConversion(const ExtDeviceRecord& device, IscsiDeviceSettings& settings) {
    settings.word0 = device.word0;
    settings.ddbWord2 = device.word2;
    settings.ddbByte6 = device.byte6;
    settings.ddbByte7 = device.byte7;
    settings.ddbWord14 = device.word14;
    copy_field(settings.ddbWords22, device.words16);
    settings.ipv4Port = device.word26;
    settings.ddbWord42 = device.word28;
    settings.ddbWord44 = device.word30;
    copy_field(settings.ddbText96, device.text32);
}

void trace_conversion(const Slot& port, bool to_api, const InitFwControlBlock& record) {
    TRACE(kDetails, "translatePassthruInitFW() toSDM=%d, Device=%d\n", to_api, port.device());
    // The precision ends the print after 224 bytes, the width of the name in the block, even if no
    // terminator comes earlier.
    TRACE(kDetails, "translatePassthruInitFW() iSCSI Name=%.224s\n", record.iscsiName);
    TRACE(kDetails, "Exit - translatePassthruInitFW()\n");
}
}  // namespace

// Looks at the signature's four bytes alone. Zeros or any other number there count as settings.
bool is_erased(const InitBlock& block) { return base::load_le32(block, kSignaturePlace) == 0xFFFFFFFF; }

void to_record(const Slot& port, const InitBlock& block, InitFwControlBlock& record) {
    fields_to_record(kInitFwFields, left_out_on(port), block, room_of(record));
    // No row of the table fills this member, so a value left over in the caller's record would
    // pass for one that was read.
    record.settings.ddbByte6 = 0;
    trace_conversion(port, true, record);
}

void to_block(const Slot& port, const InitFwControlBlock& record, InitBlock& block) {
    fields_to_block(kInitFwFields, left_out_on(port), base::bytes_of_record(record), block);
    // Ends the name inside the block. A name that fills all 224 bytes loses its last one, so 223
    // characters remain.
    block[kLastOfName] = 0;
    base::store_le32(block, kSignaturePlace, kSignature);
    trace_conversion(port, false, record);
}

void to_record(const Slot& port, const InitBlock& block, AddressControlBlock& record) {
    fields_to_record(kAcbFields, left_out_on(port), block, room_of(record));
}

// The block's bytes below 48 and those between the rows keep their values, so the block must be
// loaded before this call.
void to_block(const Slot& port, const AddressControlBlock& record, InitBlock& block) {
    fields_to_block(kAcbFields, left_out_on(port), base::bytes_of_record(record), block);
    base::store_le32(block, kSignaturePlace, kSignature);
}

void to_record(const InitBlock& block, BootcodeDhcpSettings& record) {
    const u16 options = base::load_le16(block, kIpOptions);
    // Cleared first, so that the early return below leaves an empty second text and not one from
    // an earlier call.
    record = {};
    record.dhcpFlags1 = options & kText1Options;
    record.dhcpFlags2 = options & kOtherBootOptions;
    // The stored length is cut before it steers the copy: a length byte of 0xFF gives 11
    // characters.
    record.dhcpText1Len = std::min(block[kText1Length], kLongestText1);
    std::copy_n(&block[kText1], record.dhcpText1Len, record.dhcpText1);
    // The test for zero has to come before the subtraction below, where 0 - 1 would wrap to 255
    // and be cut to 10, showing a text that is not there.
    if (!(options & kHasText2) || block[kText2Length] == 0) return;
    // The stored length includes the byte at kText2Absent, so 6 stands for a text of 5 characters.
    record.dhcpText2Len = std::min<u8>(block[kText2Length] - 1, kLongestText2);
    std::copy_n(&block[kText2], record.dhcpText2Len, record.dhcpText2);
}

void to_block(BootcodeDhcpSettings& record, InitBlock& block) {
    // The bits of the first text are dropped here and come back below only if there is a text, so
    // an empty one also takes its flags out of the block.
    u16 options = base::load_le16(block, kIpOptions) & ~kText1Options;
    block[kText1Length] = record.dhcpText1Len;
    // With a length of 0 nothing is copied, and this zero keeps the old text from showing.
    block[kText1] = 0;
    std::copy_n(record.dhcpText1, std::min(record.dhcpText1Len, kLongestText1), &block[kText1]);
    if (record.dhcpText1Len) options |= record.dhcpFlags1;

    // Cut in the record itself, so the caller sees the length that was really stored; this is why
    // the record is not const.
    record.dhcpText2Len = std::min(record.dhcpText2Len, kLongestText2);
    const bool has_text2 = record.dhcpText2Len != 0;
    options = has_text2 ? options | kHasText2 : options & ~kHasText2;
    // The reverse of the reading side: 5 characters are stored as length 6 with an absent byte of
    // 0, no text as length 0 with an absent byte of 1.
    block[kText2Length] = has_text2 ? record.dhcpText2Len + 1 : 0;
    block[kText2Absent] = !has_text2;
    std::copy_n(record.dhcpText2, record.dhcpText2Len, &block[kText2]);

    // The old boot bits are cleared before the record's are put in, so a flag that the record
    // lacks is switched off in the block.
    base::store_le16(block, kIpOptions, (options & ~kOtherBootOptions) | record.dhcpFlags2);
    base::store_le32(block, kSignaturePlace, kSignature);
}

u16 with_boot_options(u16 running_options, const InitBlock& stored) {
    // An erased block would read as all ones and switch on every boot option, so it counts as
    // zero.
    const u16 stored_options = is_erased(stored) ? 0 : base::load_le16(stored, kIpOptions);
    return (running_options & ~ISCSI_OPTIONS_BOOT_DHCP) | (stored_options & ISCSI_OPTIONS_BOOT_DHCP);
}

// Builds what the port should be running and compares it only where fresh differs from old. If a
// byte was 5 and should become 7, a running 7 passes and a running 5 fails; a byte equal in old
// and fresh is not compared, whatever the port runs with. Equal blocks give true at once.
bool has_taken(const InitBlock& running, const InitBlock& old, const InitBlock& fresh) {
    InitBlock expected = fresh;
    const auto leave_to_firmware = [&](u32 place, u32 size) {
        std::copy_n(&running[place], size, &expected[place]);
    };
    // Copying the running bytes into the expected ones makes them equal, which takes them out of
    // the comparison.
    leave_to_firmware(kIpState, 1);
    leave_to_firmware(kIpv6States, 4);
    if (base::load_le32(fresh, kIpAddress) == 0xFFFFFFFF)
        for (u32 place : {kIpAddress, kIpMask, kIpGateway}) leave_to_firmware(place, 4);
    for (std::size_t at = 0; at < fresh.size(); ++at)
        if (fresh[at] != old[at] && running[at] != expected[at]) return false;
    return true;
}

// v4Word10 and v6Word12 lie at 50 and 518 of the block, the same places as acbWord50 and
// acbWord518 below, so both records are judged by the same option words.
Status check_address(const Slot& port, InitFwControlBlock& record) {
    return check_address(port, record.ipAddress, record.settings.v4Word10, record.settings.v6Word12);
}
Status check_address(const Slot& port, AddressControlBlock& record) {
    return check_address(port, record.ipAddress, record.acbWord50, record.acbWord518);
}

void cvutil_InitFwExtToSdm(const ExtInitFwRecord& defaults, InitFwControlBlock& record) {
    record.ifwByte0 = defaults.version;
    record.ifwWord2 = defaults.word2;
    record.ifwWord10 = defaults.word4;
    // Cleared first, so that a short alias is not followed by the end of a longer, older one.
    std::ranges::fill(record.ifwText144, 0);
    base::store_text(room_of(record.ifwText144), 0, base::field_text(defaults.alias));
    base::set_field(record.iscsiName, base::field_text(defaults.name));
    cvutil_extToSdmDeviceConversion(defaults.device, record.settings);

    // The driver's addresses are matched by position alone, so the order of the list below has to
    // follow that of defaults.addresses.
    const DriverAddress* given = defaults.addresses;
    for (IscsiIpAddress* ip :
         {&record.ipAddress, &record.ipAddress96, &record.ipAddress112, &record.ipAddress76}) {
        ip->addressType = given->type;
        // A type other than 0 means 16 bytes. For 4 bytes the rest of the record's address keeps
        // what it held.
        std::copy_n(given->bytes, given->type ? 16 : 4, ip->address);
        ++given;
    }

    // The driver's record has no place for these.
    record.ifwWord8 = 1500;
    record.ifwByte6 = 8;
    record.ifwByte201 = 0;
    record.settings.ddbWord44 = 10;
}

}  // namespace iscsi
