#include "sim/machine/disk/scsi.h"

#include "base/text.h"

namespace sim {

namespace {
struct Command {
    Session& session;
    Record& target;
    Record* lun;  // null when the target has no such LUN
    base::Bytes command, data_out;
};

ScsiAnswer check(u8 key, u8 code, u8 qualifier) {
    ScsiAnswer answer;
    answer.status = ScsiStatus::CheckCondition;
    answer.sense[0] = 0x70;
    answer.sense[2] = key;
    answer.sense[7] = 10;
    answer.sense[12] = code;
    answer.sense[13] = qualifier;
    return answer;
}
const ScsiAnswer kNoSuchLun = check(5, 0x25, 0), kInvalidField = check(5, 0x24, 0),
                 kUnknownCommand = check(5, 0x20, 0);

// A LUN is of its target's kind unless it tells its own; 0x7F: nothing at this LUN.
u8 device_type(const Command& request) {
    if (!request.lun) return 0x7F;
    return static_cast<u8>(request.lun->has("type") ? request.lun->number("type")
                                                    : request.target.number("scsitype"));
}

// Texts of fixed width in INQUIRY data are filled up with blanks.
void store_padded(std::vector<u8>& data, std::size_t offset, std::size_t width, std::string_view text) {
    std::string padded(text.substr(0, width));
    padded.resize(width, ' ');
    base::store_text(data, offset, padded);
}

ScsiAnswer test_unit_ready(const Command& request) {
    if (!request.lun) return kNoSuchLun;
    std::vector<std::string> causes = request.lun->list("ready");
    if (causes.empty()) return {};
    auto sense = base::parse_pairs(causes[0], 3);
    if (!sense) give_up(request.lun->name() + ": ready lists sense triples such as 06-29-00");
    std::string rest;
    for (std::size_t i = 1; i < causes.size(); ++i) rest += (i > 1 ? "," : "") + causes[i];
    request.lun->set("ready", rest);
    request.session.changed();
    return check(static_cast<u8>((*sense)[0]), static_cast<u8>((*sense)[1]), static_cast<u8>((*sense)[2]));
}

// Pages of vital product data: the serial number (0x80) and the identification (0x83).
ScsiAnswer inquire_page(const Command& request, u8 page) {
    if (!request.lun) return kNoSuchLun;
    std::vector<u8> data = {device_type(request), page, 0, 0};
    if (page == 0x80) {
        std::string_view serial = request.lun->text("serial80");
        if (serial.empty()) serial = request.target.text("serial");
        data.insert(data.end(), serial.begin(), serial.end());
    } else if (page == 0x83) {
        std::string_view digits = request.lun->text("id83");
        auto id = base::parse_pairs(digits, digits.size() / 2);
        if (id && !id->empty()) {
            data.insert(data.end(),
                        {1, 3, 0, static_cast<u8>(id->size())});  // binary, name of the maker's registry
            data.insert(data.end(), id->begin(), id->end());
        }
    }
    if (data.size() == 4) return kInvalidField;
    data[3] = static_cast<u8>(data.size() - 4);
    return {.data = data};
}

ScsiAnswer inquire(const Command& request) {
    if (base::load_u8(request.command, 1) & 1)
        return inquire_page(request, base::load_u8(request.command, 2));
    std::vector<u8> data(36);
    // A silent target still tells who it is, but nothing to whoever asks for more.
    if (request.target.text("echo") == "silent" && base::load_u8(request.command, 4) > data.size())
        return {.status = ScsiStatus::NoAnswer};
    data[0] = device_type(request);
    data[2] = 5;
    data[3] = 2;
    data[4] = static_cast<u8>(data.size() - 5);
    store_padded(data, 8, 8, request.target.text("vendor"));
    store_padded(data, 16, 16, request.target.text("product"));
    store_padded(data, 32, 4, request.target.text("rev"));
    return {.data = data};
}

ScsiAnswer report_luns(const Command& request) {
    std::vector<u8> data(8);
    for (const Record* lun : request.session->luns_of(request.target.name()).all) {
        u64 number = lun->number("number");
        data.push_back(
            static_cast<u8>(number < 256 ? 0 : 0x40 | number >> 8));  // from 256 on flat addressing
        data.push_back(static_cast<u8>(number));
        data.resize(data.size() + 6);
    }
    base::store_be32(data, 0, static_cast<u32>(data.size() - 8));
    return {.data = data};
}

ScsiAnswer read_capacity(const Command& request, bool large) {
    if (!request.lun) return kNoSuchLun;
    u64 blocks = request.lun->number("blocks");
    if (blocks == 0) return kUnknownCommand;  // no disk
    u32 block_size = static_cast<u32>(request.lun->number("blocksize"));
    std::vector<u8> data(large ? 32 : 8);
    if (large) {
        base::store_be32(data, 0, static_cast<u32>((blocks - 1) >> 32));
        base::store_be32(data, 4, static_cast<u32>(blocks - 1));
        base::store_be32(data, 8, block_size);
    } else {
        base::store_be32(data, 0, static_cast<u32>(std::min<u64>(blocks - 1, 0xFFFFFFFF)));
        base::store_be32(data, 4, block_size);
    }
    return {.data = data};
}

constexpr u8 kBufferData = 2;  // the mode in which both buffer commands carry plain data

// The target's echo buffer, in the temper that its record gives it.
ScsiAnswer use_buffer(const Command& request, bool write) {
    std::string_view temper = request.target.text("echo");
    if (temper == "check") return kUnknownCommand;
    if (temper == "silent" || temper == "removed") return {.status = ScsiStatus::NoAnswer};
    if (base::load_u8(request.command, 1) != kBufferData) return kInvalidField;
    std::vector<u8>& buffer = request.session->echo_buffers[request.target.name()];
    if (write) {
        buffer.assign(request.data_out.begin(), request.data_out.end());
        return {};
    }
    std::vector<u8> data = buffer;
    if (temper == "corrupt" && !data.empty()) data[data.size() / 2] ^= 0x10;
    return {.data = data};
}

struct Row {
    u8 code, service;
    ScsiAnswer (*run)(const Command&);
};
constexpr u8 kAnyService = 0xFF;
constexpr Row kCommands[] = {
    {0x00, kAnyService, test_unit_ready},
    {0x12, kAnyService, inquire},
    {0x25, kAnyService, [](const Command& request) { return read_capacity(request, false); }},
    {0x3B, kAnyService, [](const Command& request) { return use_buffer(request, true); }},
    {0x3C, kAnyService, [](const Command& request) { return use_buffer(request, false); }},
    {0x9E, 0x10, [](const Command& request) { return read_capacity(request, true); }},
    {0xA0, kAnyService, report_luns},
};
}  // namespace

ScsiAnswer run_scsi(Session& session, Record& target, u16 lun, base::Bytes command, base::Bytes data_out) {
    Command request = {session, target, session->find_lun(target.name(), lun), command, data_out};
    for (const Row& row : kCommands)
        if (row.code == base::load_u8(command, 0) &&
            (row.service == kAnyService || row.service == base::load_u8(command, 1)))
            return row.run(request);
    return kUnknownCommand;
}

}  // namespace sim
