// The switches as their management network shows them: the `switch` records. No password reaches the log.
#include <cstdlib>

#include "base/address.h"
#include "base/outside/cvsw.h"
#include "base/text.h"
#include "sim/machine/machine.h"

namespace {

struct Connection {
    std::string name;        // of the record
    u64 silent_answers = 0;  // that are still to come while the switch restarts
};

template <typename Action>
i32 on_switch(const char* call, void* handle, Action act) {
    sim::Session session;
    auto* connection = static_cast<Connection*>(handle);
    return static_cast<i32>(session.serve({call, connection->name}, [&]() -> u32 {
        sim::Record* record = session->description.find("switch", connection->name);
        if (!record) return CVSW_CONNECTION_LOST;
        if (connection->silent_answers > 0) {
            --connection->silent_answers;
            return CVSW_CONNECTION_LOST;
        }
        return static_cast<u32>(act(session, *record));
    }));
}

// The same for a call that changes the record when it succeeds.
template <typename Action>
i32 change(const char* call, void* handle, Action act) {
    return on_switch(call, handle, [&](sim::Session& session, sim::Record& record) {
        const CvswStatus status = act(session, record);
        if (status == CVSW_OK) session.changed();
        return status;
    });
}

// The words of a list as numbers, from the one at `first`; missing ones are 0.
void spread(const sim::Record& record, const char* key, std::size_t first,
            std::initializer_list<u32*> fields) {
    const std::vector<std::string> words = record.list(key);
    for (u32* field : fields) {
        *field = first < words.size() ? static_cast<u32>(std::strtoul(words[first].c_str(), nullptr, 0)) : 0;
        ++first;
    }
}

// Names and passwords may hold what a list or the description would take for its own.
std::string account_text(std::string_view name, std::string_view password) {
    std::string text;
    for (char c : std::string(name) + ":" + std::string(password))
        text += c == ',' || c == '%' || c == '#' || c <= ' ' ? base::format("%%%02X", static_cast<u8>(c))
                                                             : std::string(1, c);
    return text;
}

void set_accounts(sim::Record& record, const std::vector<std::string>& accounts) {
    std::string text;
    for (const std::string& account : accounts) text += (text.empty() ? "" : ",") + account;
    record.set("accounts", text);
}

CvswStatus restart(sim::Record& record, const char* key) {
    if (record.text(key) == "fail") return CVSW_FAILED;
    if (!record.text("pending").empty()) record.set("active", std::string(record.text("pending")));
    return CVSW_OK;
}

}  // namespace

i32 cvsw_IPConnect(const char* address, const char* user, const char* password, void** connection) {
    sim::Session session;
    const sim::Record* found = nullptr;
    for (const sim::Record* record : session->description.all("switch"))
        if (record->text("address") == address) found = record;
    const u32 status = session.serve({"cvsw_IPConnect", found ? found->name() : ""}, [&]() -> u32 {
        if (!base::IPv4addStrToUint(address)) return CVSW_ADDRESS_UNUSABLE;
        if (!found) return CVSW_NO_ANSWER;
        return found->lists("accounts", account_text(user, password)) ? CVSW_OK : CVSW_LOGIN_REJECTED;
    });
    if (status == CVSW_OK) *connection = new Connection{found ? found->name() : ""};
    return static_cast<i32>(status);
}

i32 cvsw_Disconnect(void* handle) {
    const std::unique_ptr<Connection> connection(static_cast<Connection*>(handle));
    return static_cast<i32>(sim::Session().serve({"cvsw_Disconnect", connection->name}, [] { return 0u; }));
}

i32 cvsw_swUserAddNew(void* connection, const CvswAccount* account) {
    return change("cvsw_swUserAddNew", connection, [&](sim::Session&, sim::Record& record) {
        const std::string name = base::field_text(account->name);
        std::vector<std::string> accounts = record.list("accounts");
        auto has_name = [&](const std::string& other) { return other.starts_with(account_text(name, "")); };
        if (name.empty() || std::ranges::any_of(accounts, has_name)) return CVSW_FAILED;
        accounts.push_back(account_text(name, base::field_text(account->password)));
        set_accounts(record, accounts);
        return CVSW_OK;
    });
}

i32 cvsw_swUserChangePW(void* connection, const char* name, const char* old_password,
                        const char* new_password) {
    return change("cvsw_swUserChangePW", connection, [&](sim::Session&, sim::Record& record) {
        std::vector<std::string> accounts = record.list("accounts");
        auto account = std::ranges::find(accounts, account_text(name, old_password));
        if (account == accounts.end()) return CVSW_LOGIN_REJECTED;
        *account = account_text(name, new_password);
        set_accounts(record, accounts);
        return CVSW_OK;
    });
}

i32 cvsw_swSwitchGetAttributes(void* connection, CvswAttributes* attributes) {
    return on_switch("cvsw_swSwitchGetAttributes", connection, [&](sim::Session&, const sim::Record& record) {
        CvswAttributes& a = *attributes = {};
        base::set_field(a.model, record.text("model"));
        base::set_field(a.active, record.text("active"));
        base::set_field(a.pending, record.text("pending"));
        base::set_field(a.mac, record.text("mac"));
        base::set_field(a.serial, record.text("serial"));
        record.named<base::Wwn>("wwn").store(a.wwn);
        spread(record, "numbers", 0,
               {&a.state, &a.domain, &a.principal, &a.image_code, &a.ports, &a.asics, &a.chassis, &a.blades,
                &a.status, &a.last_reset});
        a.first_port[0] = static_cast<u8>(a.domain);
        return CVSW_OK;
    });
}

i32 cvsw_swSwitchGetConfig(void* connection, u32, CvswConfig* config) {
    return on_switch("cvsw_swSwitchGetConfig", connection, [&](sim::Session&, const sim::Record& record) {
        CvswConfig& c = *config = {};
        base::set_field(c.symbolic_name, record.text("symbol"));
        u32 domain, priority;
        spread(record, "config", 0,
               {&domain, &priority, &c.domain_locked, &c.r_a_tov, &c.r_t_tov, &c.e_d_tov, &c.f_s_tov,
                &c.d_s_tov, &c.broadcast, &c.mfs, &c.fdmi});
        c.domain = static_cast<u8>(domain);
        c.priority = static_cast<u8>(priority);
        return CVSW_OK;
    });
}

// A new domain is in force at once, in the fabric's answers too.
i32 cvsw_swSwitchSetConfig(void* connection, const CvswConfig* config) {
    return change("cvsw_swSwitchSetConfig", connection, [&](sim::Session& session, sim::Record& record) {
        const CvswConfig& c = *config;
        record.set("symbol", base::field_text(c.symbolic_name));
        record.set("config", std::vector<u64>{c.domain, c.priority, c.domain_locked, c.r_a_tov, c.r_t_tov,
                                              c.e_d_tov, c.f_s_tov, c.d_s_tov, c.broadcast, c.mfs, c.fdmi});
        std::vector<u64> numbers = record.numbers("numbers");
        numbers.resize(std::max<std::size_t>(numbers.size(), 2));
        numbers[1] = c.domain;
        record.set("numbers", numbers);
        for (sim::Record* element : session->description.all("element"))
            if (element->text("wwn") == record.text("wwn")) element->set("domain", std::to_string(c.domain));
        return CVSW_OK;
    });
}

i32 cvsw_swNetworkGetSettings(void* connection, u32, u32, CvswNetwork* network) {
    return on_switch("cvsw_swNetworkGetSettings", connection, [&](sim::Session&, const sim::Record& record) {
        CvswNetwork& n = *network = {};
        std::vector<std::string> words = record.list("network");
        words.resize(3);
        base::set_field(n.address, record.text("address"));
        base::set_field(n.mask, words[1]);
        base::set_field(n.gateway, words[2]);
        spread(record, "network", 3, {&n.discovery, &n.arp_tov, &n.security});
        return CVSW_OK;
    });
}

i32 cvsw_fzsGetZoneMergeMode(void* connection, u32* mode) {
    return on_switch("cvsw_fzsGetZoneMergeMode", connection, [&](sim::Session&, const sim::Record& record) {
        *mode = static_cast<u32>(record.number("merge"));
        return CVSW_OK;
    });
}

i32 cvsw_swSwitchGetBeacon(void* connection, u32* state) {
    return on_switch("cvsw_swSwitchGetBeacon", connection, [&](sim::Session&, const sim::Record& record) {
        *state = record.lacks("beacon")          ? CVSW_BEACON_UNKNOWN
                 : record.text("beacon") == "on" ? CVSW_BEACON_ON
                                                 : CVSW_BEACON_OFF;
        return CVSW_OK;
    });
}

i32 cvsw_swSwitchSetBeacon(void* connection, u32 state) {
    return change("cvsw_swSwitchSetBeacon", connection, [&](sim::Session&, sim::Record& record) {
        if (record.lacks("beacon") || (state != CVSW_BEACON_ON && state != CVSW_BEACON_OFF))
            return CVSW_FAILED;
        record.set("beacon", state == CVSW_BEACON_ON ? "on" : "off");
        return CVSW_OK;
    });
}

// An image is known by its name, which is its version.
i32 cvsw_swFirmwareLoadImage(void* connection, u32, const char* image, u32) {
    return change("cvsw_swFirmwareLoadImage", connection, [&](sim::Session&, sim::Record& record) {
        if (!image || !*image) return CVSW_FAILED;
        record.set("pending", image);
        return CVSW_OK;
    });
}

i32 cvsw_swSwitchForceHotReset(void* connection) {
    return change("cvsw_swSwitchForceHotReset", connection, [&](sim::Session&, sim::Record& record) {
        const CvswStatus status = restart(record, "hotreset");
        if (status == CVSW_OK)
            static_cast<Connection*>(connection)->silent_answers = record.number("reset_polls");
        return status;
    });
}

i32 cvsw_swSwitchForcePostReset(void* connection) {
    return change("cvsw_swSwitchForcePostReset", connection,
                  [](sim::Session&, sim::Record& record) { return restart(record, "postreset"); });
}

i32 cvsw_rtGetLinkStateDB(void* connection, u32* count, CvswLink** links) {
    return on_switch("cvsw_rtGetLinkStateDB", connection, [&](sim::Session&, const sim::Record& record) {
        const std::vector<std::string> known = record.list("links");  // name:domain
        *count = static_cast<u32>(known.size());
        CvswLink* link = *links = static_cast<CvswLink*>(std::calloc(known.size() + 1, sizeof(CvswLink)));
        for (const std::string& text : known) {
            const std::size_t colon = text.rfind(':');
            base::parse_name<base::Wwn>(text.substr(0, colon)).value_or(base::Wwn()).store(link->wwn);
            link++->domain = static_cast<u8>(base::parse_number(text.substr(colon + 1)).value_or(0));
        }
        return CVSW_OK;
    });
}

void cvsw_libFreeMemory(void* block) { std::free(block); }
