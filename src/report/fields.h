// Reports as tables. A struct holds the values of a report, collected once; a table for each form tells which
// of them it shows, in which order and under which names. A value that is absent leaves its line out.
//
//     struct Link { Value state, speed; };
//     constexpr Field<Link> kText[] = {{"Link", &Link::state}, {"Data Rate", &Link::speed}};
//     constexpr Field<Link> kXml[] = {{"Speed", &Link::speed}, {"Status", &Link::state}};
#pragma once
#include <optional>
#include <string>

#include "base/text.h"
#include "core/runtime/console.h"
#include "report/xml.h"

using Value = std::optional<std::string>;

template <typename Report>
struct Field {
    const char* name;
    Value Report::*value;
};

// The line between the ports of a page, and above and below others.
constexpr char kRule[] = "--------------------------------------------------------------------------------";

// "Data Rate                      : 8 Gbps"
inline void print_field(const char* name, const std::string& value) {
    dkmoPrint(base::format("%-31s: %s", name, value.c_str()).substr(0, 255));
}

template <typename Report, std::size_t N>
void print_fields(const Field<Report> (&fields)[N], const Report& report) {
    for (const Field<Report>& field : fields)
        if (const Value& value = report.*field.value) print_field(field.name, *value);
}

// The attributes of an element that was opened, a line each. `close` ends the last one, and the element.
template <typename Report, std::size_t N>
void xml_fields(const Field<Report> (&fields)[N], const Report& report, const char* close = " />",
                const char* indent = "\t\t") {
    const Field<Report>* last = nullptr;
    for (const Field<Report>& field : fields)
        if (report.*field.value) last = &field;
    for (const Field<Report>& field : fields) {
        const Value& value = report.*field.value;
        if (!value) continue;
        std::string line = indent + std::string(field.name) + "=\"%s\"" + (&field == last ? close : "");
        xml_line(line.c_str(), value->c_str());
    }
}
