#include "iscsimgr/network/isns_answer.h"

#include <bit>
#include <set>
#include <vector>

#include "iscsimgr/ground/record.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
enum Tag : u32 {
    kDelimiter = 0,
    kEntityProtocol = 2,
    kPortalAddress = 16,
    kPortalPort = 17,
    kName = 32,
    kNodeType = 33,
    kAlias = 34,
    kGroupAddress = 49,
    kGroupPort = 50,
    kGroupTag = 51,
    kDomain = 2065,
};

struct Attribute {
    u32 tag;
    base::Bytes value;

    // Servers send a length of 0 for what they know no value of, a portal group tag of "none" for one.
    bool has_value() const {
        const bool is_address = tag == kPortalAddress || tag == kGroupAddress;
        const bool is_text = tag == kName || tag == kAlias;
        return value.size() >= (is_address ? sizeof(IscsiIpAddress::address) : is_text ? 1 : sizeof(u32));
    }
    u32 number() const { return base::load_be32(value, 0); }
    std::string text() const { return base::text_at(value, 0, value.size()); }
};

// Takes the first one off `rest`. Nothing at the end, and from the first one that is cut.
std::optional<Attribute> NEXT_ATTR(base::Bytes& rest) {
    constexpr u32 kHead = 8;
    if (rest.size() < kHead) return std::nullopt;
    const auto value = base::part(rest, kHead, base::load_be32(rest, 4));
    if (!value) return std::nullopt;
    const Attribute attribute = {base::load_be32(rest, 0), *value};
    rest = rest.subspan(kHead + value->size());
    return attribute;
}

struct Target {
    std::optional<std::string> name;
    std::string alias;
    u32 domain = 0;
    u16 group_tag = 0;
    std::vector<IsnsPortal> portals;
    bool last_address_is_known = false;  // else the port behind it is of no portal in the list
};

IsnsPortal portal_at(base::Bytes value) {
    constexpr u8 kMappedIpv4[12] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF};
    const auto address = base::load_record<std::array<u8, 16>>(value);
    const bool ipv4 = std::ranges::equal(std::span(address).first(sizeof kMappedIpv4), kMappedIpv4);
    IsnsPortal portal{};
    std::copy(address.begin() + (ipv4 ? sizeof kMappedIpv4 : 0), address.end(), portal.ipAddress.address);
    portal.ipAddress.addressType = ipv4 ? ISCSI_IPV4 : ISCSI_IPV6;
    return portal;
}

// False when it shows that this is no target to be listed.
bool take(const Attribute& attribute, Target& target) {
    constexpr u32 kIscsi = 2, kTargetNode = 1;
    if (attribute.tag == kPortalAddress || attribute.tag == kGroupAddress)
        target.last_address_is_known = attribute.has_value();
    if (!attribute.has_value()) return true;
    switch (attribute.tag) {
        case kEntityProtocol:
            if (attribute.number() != kIscsi) TRACE(kErrors, "Entity does not support iSCSI protocol\n");
            break;
        case kPortalAddress:
        case kGroupAddress:
            target.portals.push_back(portal_at(attribute.value));
            break;
        case kPortalPort:
        case kGroupPort:
            if (target.last_address_is_known)
                target.portals.back().portNumber = static_cast<u16>(attribute.number());
            break;
        case kName:
            target.name = attribute.text();
            return target.name->size() <= sizeof(IsnsDiscoveredTarget::iscsiName);
        case kNodeType:
            if (attribute.number() != kTargetNode) TRACE(kErrors, "Node type is not Target\n");
            return attribute.number() == kTargetNode;
        case kAlias:
            if (attribute.text().size() <= sizeof(IsnsDiscoveredTarget::alias))
                target.alias = attribute.text();
            break;
        case kGroupTag:
            target.group_tag = static_cast<u16>(attribute.number());
            break;
        case kDomain:
            target.domain = attribute.number();
    }
    return true;
}

// Of equal portals the last one stays.
std::vector<IsnsPortal> distinct(const std::vector<IsnsPortal>& portals) {
    std::set<std::array<u8, sizeof(IsnsPortal)>> seen;
    std::vector<IsnsPortal> kept;
    for (auto portal = portals.rbegin(); portal != portals.rend(); ++portal)
        if (seen.insert(std::bit_cast<decltype(seen)::key_type>(*portal)).second) kept.push_back(*portal);
    std::ranges::reverse(kept);
    return kept;
}

IsnsDiscoveredTarget record_of(const Target& target, const IsnsPortal& portal) {
    constexpr u32 kTagIsKnown = 0x10000;
    IsnsDiscoveredTarget record{};
    record.portalCount = 1;
    record.portals[0] = portal;
    record.portals[0].portalGroupTag = target.group_tag | kTagIsKnown;
    record.ddId = target.domain;
    base::set_field(record.iscsiName, *target.name);
    base::set_field(record.alias, target.alias);
    return record;
}

// What follows the status and the message's key.
std::optional<base::Bytes> operating_attributes(base::Bytes pdu) {
    constexpr u32 kHeader = 12;
    constexpr u16 kQueryResponse = 0x8002;
    const auto payload = base::part(pdu, kHeader, base::load_be16(pdu, 4));
    if (!payload) {
        TRACE(kErrors, "cvutil_parseiSNSBuffer: invalid buffer size in pdu\n");
    } else if (const u16 function = base::load_be16(pdu, 2); function != kQueryResponse) {
        TRACE(kErrors, "Invalid Function ID %04x in iSNS response\n", function);
    } else if (const u32 error = base::load_be32(*payload, 0)) {
        TRACE(kErrors, "iSNS Query failed.  error_code %x.\n", error);
    } else {
        base::Bytes rest = payload->subspan(sizeof error);
        while (const auto attribute = NEXT_ATTR(rest))
            if (attribute->tag == kDelimiter) return rest;
    }
    return std::nullopt;
}
}  // namespace

Status cvutil_parseiSNSBuffer(base::Bytes pdu, std::span<IsnsDiscoveredTarget> records, u32& count) try {
    auto rest = operating_attributes(pdu);
    if (!rest) return ISCSI_MINUS_ONE;
    const Status room = count < records.size() ? ISCSI_OK : ISCSI_BUFFER_TOO_SMALL;
    if (room == ISCSI_OK) records[count] = {};

    Target target;
    while (const auto attribute = NEXT_ATTR(*rest))
        if (!take(*attribute, target)) return room;
    if (!target.name) return FAIL(room, kErrors, "cvutil_parseiSNSBuffer: no name of a target\n");

    for (const IsnsPortal& portal : distinct(target.portals)) {
        if (count < records.size()) records[count] = record_of(target, portal);
        ++count;
    }
    return count > records.size() ? ISCSI_BUFFER_TOO_SMALL : room;
} catch (const base::OutOfView&) {
    return ISCSI_MINUS_ONE;
}

}  // namespace iscsi
