// Teams and VLAN lists. On this host the library manages neither: a request is checked, and nothing changes.
#include "nicmgr/teams.h"

#include "nicmgr/api/port_call.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
constexpr u32 kMostVlansOfTeam = 1, kMostVlansOfPort = 8, kHighestVlanId = 4095;

CNA_STATUS answer(bool arguments_given, CNA_STATUS status) {
    return refuse(arguments_given ? status : CNA_STATUS_BAD_PARAMETER);
}

bool is_team_mode(u32 mode) {
    return mode == CNA_TEAM_ACTIVE_BACKUP || mode == CNA_TEAM_DYNAMIC_802_3 ||
           mode == CNA_TEAM_STATIC_802_3 || mode == CNA_TEAM_LOAD_BALANCE;
}

CNA_STATUS check_vlans(std::span<const CNA_VLAN_SETTINGS> vlans, u32& at) {
    u32 untagged = 0;
    for (at = 0; at < vlans.size(); ++at) {
        const u16 id = vlans[at].VLAN_ID;
        const bool tagged = vlans[at].Tagged == 1;
        if (tagged ? id < 1 || id > kHighestVlanId : id != 0) {
            LOG_ERROR(tagged ? "cnaSetVLANIDList: VLAN_ID [%u] must be in range 1..4095"
                             : "cnaSetVLANIDList: Untagged VLAN_ID [%u] must be in range 0..0",
                      id);
            return CNA_STATUS_OUT_OF_RANGE;
        }
        if (tagged && std::ranges::count(vlans.first(at), id, &CNA_VLAN_SETTINGS::VLAN_ID)) {
            LOG_ERROR("cnaSetVLANIDList: Duplicate VLAN_ID's found");
            return CNA_STATUS_CONFLICT;
        }
        untagged += !tagged;
    }
    at = 0;
    if (untagged > 1) LOG_ERROR("cnaSetVLANIDList: Only 0 or 1 untagged vlan's allowed");
    return untagged > 1 ? CNA_STATUS_CONFLICT : CNA_STATUS_OK;
}

CNA_STATUS vlans_of(const char* name, std::span<const CNA_INTERFACE_ATTR> interfaces) {
    for (const CNA_INTERFACE_ATTR& interface : interfaces) {
        if (base::field_text(interface.Name) != name) continue;
        if (interface.IsCorvane) return CNA_STATUS_NOT_SUPPORTED;
        LOG_DEBUG("cnaGetVLANIDList: cannot get VLANIDList for non-Corvane interface %s", name);
        return CNA_STATUS_WRONG_INTERFACE;
    }
    if (interfaces.empty()) return CNA_STATUS_BAD_PARAMETER;
    LOG_ERROR("cnaGetVLANIDList: cnaGetInterface(%s) failed with error %u", name, CNA_STATUS_NOT_FOUND);
    return CNA_STATUS_NOT_FOUND;
}
}  // namespace

CNA_STATUS cnaGetTeamCapabilities(CNA_HANDLE handle, CNA_TEAM_CAPABILITIES* capabilities) {
    if (!gDemoEnabled) return answer(capabilities, CNA_STATUS_NOT_SUPPORTED);
    return on_port(__func__, handle, kParseOnly, capabilities, [](Port& port) {
        Place place;
        const CNA_STATUS status = demoGetPortIndex(port, place);
        return status ? status : CNA_STATUS_NOT_SUPPORTED;
    });
}

CNA_STATUS cnaGetTeamProperties(const char* name, CNA_TEAM_PROPERTIES* properties) {
    return when_loaded(name && cleared(properties), [&] {
        CNA_INTERFACE_ATTR interface;
        if (CNA_STATUS status = cnaGetInterface(name, &interface)) {
            LOG_INFO("cnaGetTeamProperties: Team interface not found: %s", name);
            return status;
        }
        if (interface.IsTeam) return CNA_STATUS_NOT_SUPPORTED;
        LOG_DEBUG("cnaGetTeamProperties: %s is not a team", name);
        return CNA_STATUS_WRONG_PORT_TYPE;
    });
}

CNA_STATUS cnaCreateTeam(CNA_TEAM_CFG* config, char* ifName, CNA_UINT32 ifNameSize) {
    return when_loaded(config && ifName, [&] {
        if (ifNameSize < sizeof CNA_INTERFACE_ATTR::Name) {
            LOG_INFO("IfNameSize too small");
            return CNA_STATUS_OUT_OF_RANGE;
        }
        hand_out_text("", ifName, ifNameSize);
        return CNA_STATUS_NOT_SUPPORTED;
    });
}

CNA_STATUS cnaGetTeamConfig(const char* name, CNA_TEAM_CFG* config) {
    return answer(name && cleared(config), CNA_STATUS_NOT_SUPPORTED);
}
CNA_STATUS cnaDeleteTeam(const char* name) { return answer(name, CNA_STATUS_NOT_SUPPORTED); }
CNA_STATUS cnaSetTeamConfig(const char* name, CNA_TEAM_CFG* config) {
    return answer(name && config, CNA_STATUS_OK);
}
CNA_STATUS cnaAddTeamMember(const char* name, const char* member) {
    return answer(name && member, CNA_STATUS_OK);
}
CNA_STATUS cnaRemoveTeamMember(const char* name, const char* member) {
    return answer(name && member, CNA_STATUS_OK);
}

CNA_STATUS cnaChangeTeamConfigMode(CNA_TEAM_CFG* config, CNA_UINT32 newMode) {
    if (!config) return CNA_STATUS_BAD_PARAMETER;
    if (!is_team_mode(newMode) || !is_team_mode(config->Mode)) return CNA_STATUS_OUT_OF_RANGE;
    return newMode == config->Mode ? CNA_STATUS_OK : CNA_STATUS_NOT_SUPPORTED;
}

CNA_STATUS cnaGetDefaultTeamConfig(CNA_UINT32 mode, CNA_TEAM_CFG* config) {
    if (!config) return CNA_STATUS_BAD_PARAMETER;
    return is_team_mode(mode) ? CNA_STATUS_NOT_SUPPORTED : CNA_STATUS_OUT_OF_RANGE;
}

CNA_STATUS cnaGetTeamingSettings(CNA_TEAMING_SETTINGS* settings) {
    return cleared(settings) ? CNA_STATUS_NOT_SUPPORTED : CNA_STATUS_BAD_PARAMETER;
}
CNA_STATUS cnaSetTeamingSettings(CNA_TEAMING_SETTINGS) { return CNA_STATUS_NOT_SUPPORTED; }

CNA_STATUS cnaGetVLANIDList(const char* ifName, CNA_VLAN_SETTINGS** settings, CNA_UINT32* count) {
    return when_loaded(ifName && cleared(settings) && cleared(count),
                       [&] { return vlans_of(ifName, *known_interfaces(true)); });
}

CNA_STATUS cnaGetVLANIDListExistingIFs(const char* ifName, CNA_VLAN_SETTINGS** settings, CNA_UINT32* count,
                                       CNA_INTERFACE_ATTR* interfaces, CNA_UINT32 interfaceCount) {
    return when_loaded(ifName && cleared(settings) && cleared(count) && interfaces, [&] {
        return vlans_of(ifName, {interfaces, interfaceCount});
    });
}

CNA_STATUS cnaSetVLANIDList(const char* ifName, CNA_VLAN_SETTINGS* settings, CNA_UINT32 count,
                            CNA_UINT32* errorIndex) {
    return when_loaded(ifName && settings && cleared(errorIndex), [&] {
        CNA_INTERFACE_ATTR interface;
        if (CNA_STATUS status = cnaGetInterfaceV2(ifName, &interface, true)) {
            LOG_ERROR("cnaSetVLANIDList: %s call to cnaGetInterface() failed with error %u", ifName, status);
            return status;
        }
        if (interface.IsVLAN || !interface.IsCorvane) {
            LOG_INFO(
                "cnaSetVLANIDList: %s %s", ifName,
                interface.IsVLAN ? "cannot configure a vlan for a vlan" : "interface must be a Corvane port");
            return CNA_STATUS_WRONG_INTERFACE;
        }
        if (const u32 most = interface.IsTeam ? kMostVlansOfTeam : kMostVlansOfPort; count > most) {
            LOG_ERROR("cnaSetVLANIDList: Only %d vlans may be applied to a %s", most,
                      interface.IsTeam ? "team" : "adapter");
            *errorIndex = 1;
            return CNA_STATUS_OUT_OF_RANGE;
        }
        const CNA_STATUS status = check_vlans({settings, count}, *errorIndex);
        return status ? status : CNA_STATUS_NOT_SUPPORTED;
    });
}
