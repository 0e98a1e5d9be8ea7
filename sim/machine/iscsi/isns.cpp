/*
 * Plays both the port's iSNS client and the server that it asks. The server's knowledge is the
 * list of "itarget" records, and it answers only while the port has a link and its configuration
 * names the server that the record describes. The configuration is kept as "isns", but whether it
 * is on is read from the port's record, so the setter writes both. Targets are told in two ways:
 * as blocks of ready records from a given start, or as raw response PDUs, one for each read, with
 * the position kept as "isns-taken".
 */
#include "sim/machine/iscsi/isns.h"

#include "base/text.h"

namespace sim::iscsi {

namespace {
constexpr u32 kDomain = 7;

bool is_on(const Port& port) { return port.record.text("isns") == "on"; }

u16 server_port(const Port& port) {
    const std::string_view server = port.record.text("isns_server");
    return static_cast<u16>(base::parse_number(server.substr(server.rfind(':') + 1)).value_or(0));
}

// A configuration that was sent may name another server than the record does. Then there is no
// answer, and callers see an empty list, not an error.
std::vector<Record*> known_targets(Port& port) {
    const IsnsServerRecord asked = isns_server(port);
    const bool answers = port.has_link() && asked.port == server_port(port) &&
                         same_address(asked.address, address_in(port.record.text("isns_server")));
    return answers ? port.session->description.all("itarget") : std::vector<Record*>();
}

// A Device Attribute Query Response of RFC 4171.
class Response {
  public:
    // Appends tag, length and value, each number in big-endian order. The value is padded to a
    // multiple of four and the length includes the padding: 5 bytes give a length of 8 and take 16
    // in all. The padding is zero because resize fills the new bytes with zeros.
    void add(u32 tag, base::Bytes value) {
        const std::size_t at = pdu_.size(), length = (value.size() + 3) / 4 * 4;
        pdu_.resize(at + 8 + length);
        base::store_be32(pdu_, at, tag);
        base::store_be32(pdu_, at + 4, static_cast<u32>(length));
        base::store_bytes(pdu_, at + 8, value);
    }
    void add_number(u32 tag, u64 number) {
        // The swap turns a little-endian number into the big-endian one of the PDU; anything above
        // 32 bits is dropped.
        add(tag, base::bytes_of_record(__builtin_bswap32(static_cast<u32>(number))));
    }
    void add_text(u32 tag, std::string_view text) {  // an empty one has no value at all
        // The closing zero counts as value: "disk" has 5 bytes and is padded to 8. The temporary
        // string lives until add has copied it.
        add(tag, text.empty() ? base::Bytes() : base::bytes_of(std::string(text) + '\0'));
    }
    void add_address(u32 tag, const DriverAddress& address) {
        u8 mapped[16] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF};
        std::copy_n(address.bytes, 4, mapped + 12);
        add(tag, base::Bytes(address.type ? address.bytes : mapped));
    }
    void add_bytes(base::Bytes bytes) { pdu_.insert(pdu_.end(), bytes.begin(), bytes.end()); }
    // To be called last, since the length it writes covers what was added before. The 12 header
    // bytes don't count, so the initial 16 bytes alone would give 4. The result is a view into
    // this object and ends with it.
    base::Bytes finished() {
        base::store_be16(pdu_, 4, static_cast<u16>(pdu_.size() - 12));
        return pdu_;
    }

  private:
    std::vector<u8> pdu_ = {0, 1, 0x80, 0x02, 0, 0, 0x4C, 0, 0, 1, 0, 0, 0, 0, 0, 0};
};

Response response_about(const Port& port, const Record& target) {
    constexpr u8 kHalfAnAttribute[] = {0, 0, 0, 34, 0, 0, 0, 32, 'a', 'l', 'i', 'a'}, kPadding[6] = {};
    const std::string_view oddity = target.text("isns");
    const bool unset = oddity == "unset";
    Response response;
    response.add_text(32, target.text("name"));  // the key
    // An attribute with neither tag nor value parts the key from the attributes that follow.
    response.add(0, {});
    response.add_number(2, 2);  // protocol: iSCSI
    response.add_text(32, oddity == "nameless" ? "" : target.text("name"));
    response.add_number(33, 1);  // a target
    response.add_text(34, unset ? "" : target.name());
    for (const Record* portal : portals_of(port, target)) {
        // Gives the address under tags 16 and 49, and the port under 17 and 50.
        for (u32 tag : {16, 49}) {  // as a portal, and as a member of its group
            response.add_address(tag, address_in(portal->text("address")));
            response.add_number(tag + 1, portal->number("port"));
        }
        // The tag is still present, but with a length of zero.
        if (unset)
            response.add(51, {});
        else
            response.add_number(51, portal->number("tag"));
    }
    response.add_number(2065, kDomain);
    // Comes after the last attribute and without add, so the PDU's length counts these bytes
    // although no attribute of that length is complete.
    if (oddity == "cut") response.add_bytes(kHalfAnAttribute);
    if (oddity == "padded") response.add_bytes(kPadding);
    return response;
}

DriverIsnsTarget driver_record(const Port& port, const Record& target) {
    DriverIsnsTarget record{};
    for (const Record* portal : portals_of(port, target))
        if (record.portal_count < std::size(record.portals))
            record.portals[record.portal_count++] = {address_in(portal->text("address")),
                                                     static_cast<u16>(portal->number("port")), 0};
    record.domain = kDomain;
    base::set_field(record.name, target.text("name"));
    base::set_field(record.alias, target.name());
    return record;
}
}  // namespace

IsnsServerRecord isns_server(Port& port) {
    IsnsServerRecord record{};
    // What was set goes before the record. The record's server is used only until then, and only
    // while iSNS is on.
    if (const auto kept = port.load("isns")) {
        record = base::load_record<IsnsServerRecord>(*kept);
    } else if (is_on(port)) {
        record.address = address_in(port.record.text("isns_server"));
        record.port = server_port(port);
    }
    // Set from the record in both cases, so a kept configuration can't disagree with it.
    record.options[0] = is_on(port);
    return record;
}

u32 set_isns_server(Port& port, Exchange& exchange) {
    const auto sent = base::load_record<IsnsServerRecord>(exchange.in);
    // Starts from the present configuration, so the bytes that the session doesn't let through
    // keep their values.
    IsnsServerRecord record = isns_server(port);
    std::memcpy(&record, &sent, port.session.let_through(sizeof record));
    port.record.set("isns", record.options[0] ? "on" : "off");
    port.session.changed();
    port.keep("isns", base::bytes_of_record(record));
    return EXT_STATUS_OK;
}

u32 tell_isns_targets(Port& port, Exchange& exchange) {
    if (!is_on(port)) return EXT_STATUS_ISNS_DISABLED;
    const std::vector<Record*> targets = known_targets(port);
    DriverIsnsBlock block{};
    block.start = base::load_le32(exchange.in, 0);
    // With 3 targets and a start of 2 the block holds one record. A start at or past the end gives
    // a block with a count of 0, which is still a success.
    for (u32 i = block.start; i < targets.size() && block.count < std::size(block.targets); ++i)
        block.targets[block.count++] = driver_record(port, *targets[i]);
    return exchange.give_record(block);
}

u32 tell_isns_answer(Port& port, Exchange& exchange) {
    if (!is_on(port)) return EXT_STATUS_ISNS_DISABLED;
    const std::vector<Record*> targets = known_targets(port);
    // Before the first read nothing is kept, and four zero bytes stand for target 0.
    const u32 taken = base::load_le32(port.load("isns-taken").value_or(std::vector<u8>(4)), 0);
    DriverIsnsAnswer answer{};
    answer.filled = taken < targets.size();
    if (answer.filled) base::store_bytes(answer.pdu, 0, response_about(port, *targets[taken]).finished());
    // With two targets the reads give the first, the second, then an empty answer that sets the
    // count back to 0.
    port.keep("isns-taken", base::bytes_of_record(answer.filled ? taken + 1 : 0u));
    return exchange.give_record(answer);
}

}  // namespace sim::iscsi
