// The functions of the switch OS have fixed room for texts and numbers, so none may get a larger one.
#include <dlfcn.h>

#include "tarix/distribution.h"
#include "tarix/fclag.h"
#include "tarix/fcsp.h"
#include "tarix/flow_data.h"
#include "tarix/ip_address.h"
#include "tarix/lacp.h"
#include "tarix/ls_mgr.h"
#include "tarix/md_settings.h"
#include "tarix/security.h"
#include "tarix/ts.h"
#include "tarix/ucid.h"
#include "tarix/zoning.h"
#include "tests/objects.h"

namespace {

// The longest text or the largest number that each function has got.
std::map<std::string, size_t> largest;
std::mutex mutex;

void note(const char* function, size_t size)
{
    const std::lock_guard lock(mutex);
    auto& before = largest[function];
    before = std::max(before, size);
}
void note(const char* function, const char* text)
{
    note(function, text ? strlen(text) : 0);
}

} // namespace

// Takes the place of a function of the switch OS: notes what it gets, and passes it on.
#define WATCH(name, parameters, noted, ...)                                                                            \
    int name parameters                                                                                                \
    {                                                                                                                  \
        static const auto real = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name));                           \
        note(#name, noted);                                                                                            \
        return real(__VA_ARGS__);                                                                                      \
    }

WATCH(fddprocessdistdomains, (const char* names, DistRequest* out, uint8_t flags), names, names, out, flags)
WATCH(authReAuthenticate, (const char* ports, char* message, int mode), ports, ports, message, mode)
WATCH(tqGetFlowDef, (const char* name, FlowDefinition** out, int32_t* reference, FlowFeatureStates* states), name, name,
      out, reference, states)
WATCH(get_lag_key_from_name, (const char* name), name, name)
WATCH(get_lag_name_from_member_port, (const char* port, char* channel), port, port, channel)
WATCH(verify_fclag_exist, (const char* name, int* exists, int* other), name, name, exists, other)
WATCH(ip_pton, (uint8_t * address, const char* text), text, address, text)
WATCH(mox_is_lldp_profile_exists, (const char* name), name, name)
WATCH(fddSetFabwide, (const char* policy), policy, policy)
WATCH(fddConfigureDist, (const char* const* names, int count, int accept), names[0], names, count, accept)
WATCH(secAcctVFConvert, (const char* text, int mode), text, text, mode)
WATCH(secAcctGet, (const char* name, SecAcctRecord** out, int* count, int mode), name, name, out, count, mode)
WATCH(secAcctRuleCheck1, (int operation, int other, const SecAcctRecord* account, const char* caller),
      static_cast<size_t>(std::max(account->home, 0)), operation, other, account, caller)
WATCH(tsGetClockServerKeyIndex, (const char* server, int* index), server, server, index)
WATCH(validateProfileThreshold, (const char* name, uint32_t threshold), name, name, threshold)
WATCH(wwnscanf, (const char* text, uint8_t* wwn), text, text, wwn)
WATCH(groupCreate_restapi,
      (int32_t type, const char* name, const char* members, ZoneRestStatus* status, int32_t handle), members, type,
      name, members, status, handle)
WATCH(groupRemove_restapi,
      (int32_t type, const char* name, const char* members, ZoneRestStatus* status, int32_t handle), members, type,
      name, members, status, handle)
WATCH(znCreatePeerZnPropMbr,
      (int32_t isPlain, const char* principals, const char* others, char* out, ZoneRestStatus* status), principals,
      isPlain, principals, others, out, status)
WATCH(ls_mgr_fill_bit_map, (MOX_LsPortSet * set, int slot, int first, int last, int other, int isGe),
      static_cast<size_t>(std::max({slot, first, last})), set, slot, first, last, other, isGe)

namespace mox::test {
namespace {

// A request with a text of some length, or with a number, for a function that takes at most `most`.
struct Limit {
    const char* function;
    size_t most;
    std::function<std::string(size_t)> send;
    std::string refusal; // of a larger one
};

void expectLimits(const std::vector<Limit>& limits)
{
    for (const auto& [function, most, send, refusal] : limits) {
        SCOPED_TRACE(std::string(function) + ": " + refusal);
        largest.clear();
        send(most);
        const size_t passed = largest[function];
        EXPECT_GE(passed, most);
        EXPECT_EQ(send(most + 1), refusal);
        EXPECT_EQ(largest[function], passed);
    }
}

std::string filled(std::string value, size_t size)
{
    if (const size_t place = value.find('%'); place != value.npos)
        value.replace(place, 1, std::string(size, 'x'));
    if (const size_t place = value.find('#'); place != value.npos)
        value.replace(place, 1, std::to_string(size));
    return value;
}

class LongestTexts : public ObjectTest {
protected:
    using ObjectTest::ObjectTest;

    void SetUp() override { session.flags = MOX_SESSION_REST; }

    // In the values, "%" stands for a text of the given size, "#" for the number itself.
    auto sends(int32_t opcode, const char* name, const Values& values, uint32_t flags = MOX_SESSION_REST)
    {
        return [=, this](size_t size) {
            auto each = values;
            for (auto& [property, value] : each)
                value = filled(value, size);
            session.flags = flags;
            auto errors = run(opcode, name, each);
            session.flags = MOX_SESSION_REST;
            return errors;
        };
    }
};

class LongestTextsOfChassis : public LongestTexts {
protected:
    LongestTextsOfChassis() : LongestTexts(tarix::Preset::Chassis) {}
};

TEST_F(LongestTexts, ReachTheSwitchWhole)
{
    const auto distribute = [&](const Texts& names) {
        return call("Distribute", {{{"PolicyTypes", "type=scc"}, {"DestinationNames", entries("name", names)}}});
    };
    const auto sendFilters = [&](const Texts& domains) {
        return call("ChassisDistribute",
                    {{{"PolicyTypes", "type=ipfilter"}, {"DestinationDomains", entries("domain-id", domains)}}});
    };
    const auto authenticate = [&](size_t size) { // with the ports "1,1,..."
        Texts ports(size / 2, "0/1");
        ports.push_back(size % 2 ? "0/1" : "0/10");
        return call("AuthConfig",
                    {{{"Action", "authentication-init"}, {"AuthenticationInitSlotPorts", entries("port", ports)}}});
    };
    const auto nameIsText = [&](size_t size) { return distribute({filled("%", size)}); };
    const auto domainIsText = [&](size_t size) { return sendFilters({std::string(size - 1, '0') + '2'}); };
    constexpr char invalid[] = "Invalid input parameters";
    expectLimits({
        {"fddprocessdistdomains", 255, nameIsText, invalid},
        {"fddprocessdistdomains", 256, [&](size_t count) { return distribute(Texts(count, "2")); }, invalid},
        {"fddprocessdistdomains", 255, domainIsText, invalid},
        {"fddprocessdistdomains", 256, [&](size_t count) { return sendFilters(Texts(count, "2")); }, invalid},
        {"authReAuthenticate", 4095, authenticate, invalid},
        {"fddSetFabwide", 255,
         sends(MOX_OP_SET, "IPFilterConfig", {{"Action", "fddcfgfabwide"}, {"ActionParam", "fabwidepolicy=%"}}),
         "The fabric-wide policy is not valid"},
        {"fddConfigureDist", 32,
         sends(MOX_OP_SET, "IPFilterConfig",
               {{"Action", "fddcfglocal"}, {"ActionParam", "permission=accept"}, {"PolicyName", "%"}}),
         "fddConfigureDist failed"},
        {"secAcctGet", 63, sends(MOX_OP_GET, "sshutil_public_key", {{"userName", "%"}}),
         "Named account does not exist"},
        {"tsGetClockServerKeyIndex", 255, sends(MOX_OP_GET, "NtpClockServer", {{"Server", "%"}}),
         "NTP address maximum length exceeded"},
        {"validateProfileThreshold", 32, sends(MOX_OP_SET, "profile", {{"name", "%"}, {"threshold", "5"}}),
         "The flow profile does not exist"},
        {"wwnscanf", 255, sends(MOX_OP_GET, "AG", {{"NodeName", "%"}}), "NodeName: Invalid wwn value"},
    });
}

TEST_F(LongestTexts, AreThoseOfEachZoningMember)
{
    const Values alias{{"aliasName", "a"}, {"aliasMember", "alias-entry-name=%"}};
    const Values zone{{"zoneName", "z"}, {"zoneMember", "entry-name=%"}};
    const Values peers{{"zoneName", "p"}, {"zoneType", "1"}, {"zoneMember", "principal-entry-name=%|entry-name=b"}};
    const Values configuration{{"cfgName", "c"}, {"cfgMember", "zone-name=%"}};
    expectLimits({
        {"groupCreate_restapi", 33, sends(MOX_OP_CREATE, "alias", alias), "Invalid attribute in the alias object"},
        {"groupRemove_restapi", 33, sends(MOX_OP_DELETE, "alias", alias), "Invalid attribute in the alias object"},
        {"groupCreate_restapi", 65, sends(MOX_OP_CREATE, "zone", zone), "Invalid attribute in the zone object - z"},
        {"groupCreate_restapi", 65, sends(MOX_OP_SET, "cfg", configuration), "Invalid attribute in the cfg object"},
        {"znCreatePeerZnPropMbr", 65, sends(MOX_OP_CREATE, "zone", peers), "Invalid attribute in the zone object - p"},
    });
    EXPECT_EQ(remove("zone", {{"zoneName", "z"}, {"zoneMember", entries("entry-name", Texts(1000, "10:00"))}}),
              "z: There is no such object")
        << "the list as a whole has no limit";
}

TEST_F(LongestTextsOfChassis, ReachTheSwitchWhole)
{
    const Values route{{"SlotPort", "3/4"}, {"DP", "1"}, {"PrefixLength", "24"}};
    const Values plainRoute{{"SlotNumber", "3"}, {"GigEPortNumber", "4"}, {"DP", "1"}, {"IPAddress", "10.9.9.0"}};
    expectLimits({
        {"tqGetFlowDef", 20,
         [&](size_t size) {
             return follow("Trevane_Stats", {{"flowName", filled("%", size)}}, "Stats")[0]["error"];
         },
         "specified flow combination is not found"},
        {"tqGetFlowDef", 20, sends(MOX_OP_GET, "Trevane_Stats_Ios", {{"FlowId", "flowname=%"}}),
         "specified flow combination is not found"},
        {"get_lag_key_from_name", 31, sends(MOX_OP_GET, "LAG", {{"poname", "%"}}),
         filled("Error :Portchannel [%] does not exists", 32)},
        {"get_lag_name_from_member_port", 10,
         sends(MOX_OP_SET, "LAG", {{"LAGNAME", "lan-uplink"}, {"Members", "Link timeout=%,S"}}, 0),
         "Members:  invalid  request"},
        {"verify_fclag_exist", 31, sends(MOX_OP_GET, "FCLAG", {{"poname", "%"}}), "Entered FCLAG is not present"},
        {"ip_pton", 45, sends(MOX_OP_GET, "IPRoute", route + Values{{"IPAddress", "%"}}), "IP address is invalid"},
        {"ip_pton", 45, sends(MOX_OP_CREATE, "IPRoute", route + Values{{"IPAddress", "10.9.9.0"}, {"Gateway", "%"}}),
         "Invalid Gateway IP Address"},
        {"ip_pton", 45, sends(MOX_OP_GET, "IPRoute", plainRoute + Values{{"NetMask", "%"}}, 0), "Invalid network mask"},
        {"mox_is_lldp_profile_exists", 32, sends(MOX_OP_GET, "LLDPProfile", {{"ProfileName", "%"}}),
         filled("LLDP profile % doesn't exist", 33)},
        {"mox_is_lldp_profile_exists", 32,
         sends(MOX_OP_SET, "SwitchGigEPort", {{"SlotPort", "3/16"}, {"lldpProfile", "%"}}),
         "lldpProfile: Profile not found. Please create the profile first"},
        {"secAcctVFConvert", 63,
         [&](size_t size) {
             const auto fabric = std::string(size - 1, '0') + '1';
             return change("UserConfig", {{"Name", "user"}, {"VFRoleList", "role-id=user=" + fabric}});
         },
         "The fabric id is not valid"},
    });
}

TEST_F(LongestTextsOfChassis, AreNoLargerThanTheRecordsOfTheSwitch)
{
    const auto add = [&](const std::string& member) {
        session.flags = 0;
        const auto target = make("LogicalSwitch", {{"FabricID", "10"}});
        const auto port = make("LSMember", {{"type", "FCPort"}, {"member", "Slot/Port=" + member}});
        MOX_Instance* ports[] = {port.get(), nullptr};
        const MOX_ClassId members{-1, "Members", ""};
        MOX_CreateAssociatedInstances(&session, wwn, target.get(), &members, ports);
        session.flags = MOX_SESSION_REST;
        return errorsOf(*port);
    };
    const auto create = [&](const char* list, const char* member) {
        return sends(MOX_OP_CREATE, "LogicalSwitch", {{"FabricID", "7"}, {list, member}});
    };
    expectLimits({
        {"secAcctRuleCheck1", 255, sends(MOX_OP_SET, "UserConfig", {{"Name", "user"}, {"HomeAD", "#"}}),
         "The fabric id is not valid"},
        {"ls_mgr_fill_bit_map", 1799, create("PortMemberList", "port-member=3/#"), "Invalid port member list"},
        {"ls_mgr_fill_bit_map", 255, create("GePortMemberList", "port-member=#/1"), "Invalid GE port member list"},
        {"ls_mgr_fill_bit_map", 1799, [&](size_t port) { return add(filled("3/#", port)); },
         "member: Slot Port Incorrect Format"},
        {"ls_mgr_fill_bit_map", 255, [&](size_t slot) { return add(filled("#/1", slot)); },
         "member: Slot Port Incorrect Format"},
    });
    largest.clear();
    EXPECT_EQ(create("PortMemberList", "port-member=3/-#")(1), "Invalid port member list");
    EXPECT_FALSE(largest.contains("ls_mgr_fill_bit_map"));
}

} // namespace
} // namespace mox::test
