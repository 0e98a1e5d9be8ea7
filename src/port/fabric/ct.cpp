#include "port/fabric/ct.h"

#include "core/runtime/log.h"
#include "hbacli/fabric.h"

u32 gHbaApiVersion = 2;

namespace ct {

namespace {
Exchange not_sent(const Request& request) { return {.answer = {std::vector<u8>(request.answer_size)}}; }
}  // namespace

Request::Request(Service service, u16 command, std::size_t size, std::size_t answer_bytes)
    : bytes(size), answer_size(answer_bytes) {
    constexpr u8 kRevision = 1;
    base::store_u8(bytes, 0, kRevision);
    base::store_u8(bytes, 4, service.type);
    base::store_u8(bytes, 5, service.subtype);
    base::store_be16(bytes, 8, command);
    base::store_be16(bytes, 10, static_cast<u16>((answer_size - kPayload) / 4));
}

std::vector<base::Bytes> Answer::entries(std::size_t count_at, std::size_t entry_size) const {
    std::vector<base::Bytes> found;
    for (u64 i = 0, count = base::load_be32(bytes, count_at); i < count; ++i) {
        auto entry = base::part(bytes, count_at + 4 + i * entry_size, entry_size);
        if (!entry) break;
        found.push_back(*entry);
    }
    return found;
}

Exchange carry(u32 handle, const HBA_PORTATTRIBUTES& port, Request request) {
    Exchange exchange = not_sent(request);
    u32 length = static_cast<u32>(request.answer_size);
    exchange.status =
        HBA_SendCTPassThruV2(handle, port.PortWWN, request.bytes.data(),
                             static_cast<u32>(request.bytes.size()), exchange.answer.bytes.data(), &length);
    return exchange;
}

Exchange carry(u32 handle, Request request) {
    Exchange exchange = not_sent(request);
    if (gHbaApiVersion == 2) {
        HBA_PORTATTRIBUTES port{};
        exchange.status = HBA_GetAdapterPortAttributes(handle, 0, &port);
        exchange.port_known = exchange.status == HBA_STATUS_OK;
        if (exchange.port_known) return carry(handle, port, std::move(request));
    } else if (gHbaApiVersion == 1) {
        exchange.status =
            HBA_SendCTPassThru(handle, request.bytes.data(), static_cast<u32>(request.bytes.size()),
                               exchange.answer.bytes.data(), static_cast<u32>(request.answer_size));
    } else {
        exchange.status = HBA_STATUS_ERROR;
    }
    return exchange;
}

std::optional<Answer> accepted(Exchange exchange, const LogWords& words) {
    if (exchange.status != HBA_STATUS_OK) {
        const char* who = !exchange.port_known && words.port_unknown ? words.port_unknown : words.operation;
        CoreLogMessage(kDebug, "%s - Status Error %x%s", who, exchange.status, words.line_end);
        return std::nullopt;
    }
    if (exchange.answer.accepted()) return std::move(exchange.answer);
    CoreLogMessage(kDebug, "%s Command Response 0x%x - Reason Code %x%s", words.operation,
                   exchange.answer.code(), exchange.answer.reason(), words.line_end);
    return std::nullopt;
}

}  // namespace ct

void PrintBuffer(base::Bytes buffer) {
    if (g_bOperateInQuietMode) return;
    CoreLogMessage(kDebug, " Buffer Size %zu 0x%zx", buffer.size(), buffer.size());
    for (std::size_t at = 0; at < buffer.size(); at += 8) {
        std::string line =
            base::hex_pairs(buffer.subspan(at, std::min<std::size_t>(8, buffer.size() - at)), " ");
        constexpr std::size_t kMiddle = 11;  // behind the fourth pair
        if (line.size() > kMiddle) line[kMiddle] = '\t';
        CoreLogMessage(kDebug, "\n\t%s", line.c_str());
    }
}
