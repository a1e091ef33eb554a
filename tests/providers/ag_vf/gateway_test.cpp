/*
 * Checks the classes through which a switch in Access Gateway mode is read and configured:
 * N-ports, F-ports, port groups, policies, WWN mappings and logged-in devices. The helpers at the
 * top build values that serve both as input and as expected output. Most tests send a change and
 * read the object back, or compare it with the state of the model. Requests go out as from a REST
 * client until a test sets the session flags to 0, which selects the older property names and
 * rules. Tables of refusals and injected failures check that a rejected request leaves the
 * configuration as it was.
 */
#include "providers/ag_vf/ag_vf.h"
#include "tarix/config_transfer.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tests/providers/ag_vf/ag_vf_test.h"

namespace mox::test {
namespace {

constexpr int32_t SET = MOX_OP_SET, CREATE = MOX_OP_CREATE, DELETE = MOX_OP_DELETE;
constexpr char device1[] = "10:00:02:0a:0b:01:00:01";
constexpr char device2[] = "10:00:02:0a:0b:01:00:02";

// Makes the value of a list of ports, to send and to expect.
auto listOf(const std::string& property, const std::string& id)
{
    // Captures copies, since the lambdas are kept as globals and references to the arguments would
    // dangle once listOf has returned.
    return [=](const Texts& ports) { return Value{property, entries(id, ports)}; };
}
const auto configured = listOf("NPortmapMappedFPorts", "f-port");
const auto statics = listOf("NPortmapStaticFPorts", "f-port");
const auto preferred = listOf("NPortmapPreferredFPorts", "preferred-f-port");
const auto nPorts = listOf("PortGroupNPorts", "n-port");
const auto fPorts = listOf("PortGroupFPorts", "f-port");

Value nPort(int port)
{
    // REST clients name ports as slot/port, and the slot is 0 here: 17 becomes 0/17.
    return {"NportmapNport", format("0/%d", port)};
}

Value group(int id)
{
    return {"PortGroupID", std::to_string(id)};
}

class GatewayTest : public AgVfTest {
protected:
    GatewayTest() : AgVfTest(tarix::Preset::Gateway) {}

    Object shownNPort(int port) { return read("AGNPort", {nPort(port)}); }
    Object shownGroup(int id) { return read("AGPortGroup", {group(id)}); }

    // The modes of a group are numbers or truth values, which only a document can tell apart.
    std::string changeModes(int id, const std::string& modes, const char* opcode = "SetInstance",
                            const std::string& more = "")
    {
        // The text in more is pasted right behind the id, so it has to begin with a comma when it
        // is not empty.
        return json("AGPortGroup", opcode,
                    format("'port-group-id':%d", id) + more + ",'port-group-mode':{" + modes + '}');
    }
};

TEST_F(GatewayTest, HidesWhatOnlyAFabricSwitchHas)
{
    EXPECT_TRUE(inAccessGatewayMode());
    // In gateway mode the fabric class answers with an empty list instead of an error.
    EXPECT_EQ(json("ConfigureFabric", "EnumerateInstances"), "{'Response':{'fabric':{}}}");
}

TEST_F(GatewayTest, AnNPortShowsItsStateAndItsFPorts)
{
    auto online = shownNPort(17);
    EXPECT_VALUES(online, {"NportmapFailoverv2", "1"}, {"NportmapIsreliablestring", "reliable"},
                  configured({"0/2", "0/3"}), preferred({"0/0"}));
    EXPECT_HOLDS(online["NportmapNportinfo"], "n-port-fcid=0x020500");
    EXPECT_HOLDS(online["NportmapNportinfo"], "attached-switch-f-port=0/5");
    // An offline N-port still reads successfully, but has no connection details to show.
    EXPECT_VALUES(shownNPort(20), {"NPortOperationalStatus", "offline"}, {"NportmapNportinfo", ""});
    // Port 3 is an F-port. 272 is 256 + 16, so a number cut to eight bits would wrongly name
    // N-port 16.
    for (const int port : {3, 64, 272})
        EXPECT_EQ(shownNPort(port)["error"], "object: invalid port number.");
    // Under the auto policy, a single port has no reliability of its own, and both forms of the
    // property show a dash.
    tarix::gateway().policies = {AG_AUTO_POLICY};
    EXPECT_VALUES(shownNPort(17), {"NportmapIsreliable", "-"}, {"NportmapIsreliablestring", "-"});

    // The reset is done on a disabled switch. The list of N-ports still ends with 0/21 afterwards.
    tarix::setSwitchEnabled(tarix::model().switches.at(0), false);
    EXPECT_EQ(factory_reset(RESET_CLEAR_ALL), RESET_NEEDS_REBOOT);
    EXPECT_VALUES(list("AGNPort").back(), nPort(21));
}

TEST_F(GatewayTest, SettingsAndMappingsOfAnNPortReadBack)
{
    // F-port 0/1 has to leave N-port 16 first, because a mapping to a second N-port is refused.
    EXPECT_EQ(remove("AGNPort", {nPort(16), configured({"0/1"})}), "");
    EXPECT_EQ(create("AGNPort", {nPort(17), configured({"0/1"}), statics({"0/10"}), preferred({"0/8"})}), "");
    // Create adds to what is there: 0/1 joins 0/2 and 0/3, and 0/8 joins the preferred 0/0.
    EXPECT_VALUES(shownNPort(17), configured({"0/1", "0/2", "0/3"}), statics({"0/10"}), preferred({"0/0", "0/8"}));
    // The device follows its F-port to the new N-port.
    EXPECT_VALUES(read("Devicelist", {{"Devicewwn", device1}}), {"Devicefport", "0/1"}, {"Devicenport", "0/17"});

    // Set replaces a list instead of adding to it: 0/11 takes the place of 0/10, and 0/9 that of
    // both preferred ports.
    EXPECT_EQ(change("AGNPort", {nPort(17), {"NportmapFailback", "0"}, statics({"0/11"}), preferred({"0/9"})}), "");
    EXPECT_VALUES(shownNPort(17), {"NportmapFailbackv2", "0"}, statics({"0/11"}), preferred({"0/9"}));

    // A list with one empty entry clears the mappings of this N-port. Those of N-port 16 must not
    // be touched.
    EXPECT_EQ(change("AGNPort", {nPort(17), configured({""}), statics({""}), preferred({""})}), "");
    EXPECT_VALUES(shownNPort(17), configured({}), statics({}), preferred({}));
    EXPECT_VALUES(shownNPort(16), configured({"0/0"}));

    // Without any lists, Delete clears every kind of mapping of the N-port.
    EXPECT_EQ(remove("AGNPort", {nPort(19)}), "");
    EXPECT_VALUES(shownNPort(19), configured({}), statics({}), preferred({}));
}

TEST_F(GatewayTest, RefusedChangesKeepTheOldMappings)
{
    // A change that is valid by itself, so the rows using it are refused because of their port.
    const Value failover{"NportmapFailover", "0"};
    // 0/266 is 256 + 10 and 0/4294967306 is 2^32 + 10. Cut to 8 or 32 bits, both would name the
    // free port 10, so they have to be refused before any narrowing. The long lists repeat a
    // single valid port, which leaves their length as the reason for the refusal.
    EXPECT_REFUSALS(
        change, "AGNPort", {{nPort(3), failover}, "Port is not an NPort"},
        {{nPort(17), {"NportmapFailover", "1"}, {"NportmapFailoverv2", "0"}},
         "0xff1002 conflicting the values  are passed in input for Failover-Enabled and Failover-Enabled-v2"},
        {{nPort(17), {"NportmapFailover", "2"}}, "Invalid input(s)"},
        {{{"NportmapNport", "0/17/5"}, failover}, "object: invalid port number."},
        {{nPort(17), configured({"0/0"})}, "NPortmapMappedFPorts: F_Port is mapped already"},
        {{nPort(17), configured({"0/16"})}, "NPortmapMappedFPorts: Cannot map NPorts to Nport"},
        {{nPort(17), configured({"0/266"})}, "NPortmapMappedFPorts: Invalid Fport list"},
        {{nPort(17), configured({"1/10"})}, "0xff1002 Invalid slot/port value: 1/10; Invalid slot/port value: 1/10"},
        {{nPort(17), configured(Texts(86, "0/10"))},
         "0xff100c Insufficient buffer for port string; Insufficient buffer for port string"},
        {{nPort(17), statics({"0/266"})}, "Invalid slot/port value: 0/266"},
        {{nPort(17), statics({"0/4294967306"})}, "Invalid slot/port value: 0/4294967306"},
        {{nPort(17), statics(Texts(256, "0/10"))}, "Insufficient buffer for port array"},
        {{nPort(17), preferred({"0/7"})}, "object: Preferred N-port cannot be set to a statically mapped F-port"},
        {{nPort(17), preferred({"0/16"})}, "NPortmapPreferredFPorts: Cannot map NPorts to Nport"},
        {{nPort(17), preferred({"0/4"})},
         "NPortmapPreferredFPorts: Primary and preferred N_Port are in different port groups"});
    // Create has stricter rules than Set: F-ports that are mapped already are refused even if they
    // are mapped to this very N-port, and failover cannot be given.
    EXPECT_REFUSALS(create, "AGNPort",
                    {{nPort(17), {"NportmapFailoverv2", "1"}}, "Invalid input for Failover-Enabled-v2"},
                    {{nPort(17), configured({"0/2"})}, "object: F-port is already mapped to an N-Port"},
                    {{nPort(19), configured({"0/7"})}, "object: F_Port is statically mapped to the N_Port"},
                    {{nPort(17), configured({"0/10"}), statics({"0/10"})},
                     "object: Invalid input : Same F-Port present in Configured and Static Mappings"},
                    {{nPort(17), preferred({"0/0"})}, "object: Invalid Fport list"});
    // N-port 17 has both mapped and preferred F-ports. A Delete of the whole port then clears
    // neither, while N-port 19 could be cleared in the test above.
    EXPECT_REFUSALS(remove, "AGNPort",
                    {{nPort(17), configured({"0/0"})}, "NPortmapMappedFPorts: F_Port is mapped to another N_Port"},
                    {{nPort(21)}, "No F_Ports are mapped to the N_Port"},
                    {{nPort(17)}, "Nothing was cleared, since the N-port has preferred F-ports"});
    // With 16 as its trunk master, N-port 17 is a trunk member and takes no static mappings,
    // though 0/10 is otherwise free.
    tarix::model().ports[17].trunkMaster = 16;
    EXPECT_REFUSALS(change, "AGNPort",
                    {{nPort(17), statics({"0/10"})},
                     "NPortmapStaticFPorts: F-Port cannot be statically mapped to the N-Port which is trunked"});

    // The same Delete succeeds for a REST client. With no flags set it is refused under the new
    // and the older property name alike, and the mappings read at the end are still complete.
    session.flags = 0;
    for (const Value& fPort : {configured({"0/1"}), {"MappedFPorts", "1"}})
        EXPECT_EQ(remove("AGNPort", {nPort(16), fPort}), "Invalid input(s)");
    session.flags = restClient;
    EXPECT_VALUES(shownNPort(16), configured({"0/0", "0/1"}));
}

TEST_F(GatewayTest, AFailingServiceChangesNothingAndIsReported)
{
    // Each row names the service call that fails, the request that reaches it and the exact error
    // text. Several texts speak of unmapped F-ports although the cause is the injected code.
    const struct {
        const char* failing;
        const char* name;
        int32_t opcode;
        Values values;
        const char* errors;
    } changes[] = {
        {"aglib_setprefnport",
         "AGNPort",
         SET,
         {nPort(17), preferred({"0/8"})},
         "NPortmapPreferredFPorts: No F_Ports are mapped to the N_Port"},
        {"aglib_getprefnport",
         "AGNPort",
         SET,
         {nPort(17), preferred({"0/8"})},
         "object: Unable to update the preferred N_Port for F_Port[s]"},
        {"aglib_delprefnport",
         "AGNPort",
         SET,
         {nPort(17), preferred({"0/8"})},
         "object: Unable to update the preferred N_Port for F_Port[s]"},
        {"agd_get_staticfport_config",
         "AGNPort",
         SET,
         {nPort(17), preferred({"0/8"})},
         "object: No F_Ports are mapped to the N_Port"},
        {"agd_get_fport_info",
         "AGNPort",
         CREATE,
         {nPort(17), configured({"0/8"})},
         "object: One or more F-Ports are already configured to N_Port"},
        {"agd_portcfgnporttopo",
         "AGNPort",
         CREATE,
         {nPort(17), configured({"0/10"})},
         "object: One or more F-Ports are already configured to N_Port"},
        {"aglib_getprefnport", "AGNPort", DELETE, {nPort(17)}, "object: could not get prefnport information"},
        {"agd_portcfgnportfailover",
         "AGNPort",
         SET,
         {nPort(17), {"NportmapFailover", "0"}},
         "NportmapFailover: No F_Ports are mapped to the N_Port"},
        {"agd_is_policyenabled",
         "AGPortGroup",
         CREATE,
         {group(2), nPorts({"0/20"})},
         "No F_Ports are mapped to the N_Port"},
        {"aglib_pgrm", "AGPortGroup", DELETE, {group(1)}, "PortGroupID: No F_Ports are mapped to the N_Port"},
        {"aglib_setpolicy",
         "AGPolicy",
         SET,
         {{"PortGroupPolicy", "0"}},
         "0x90000 Failed to set policy; Failed to set policy"},
        {"agd_is_policyenabled",
         "AGPolicy",
         SET,
         {{"PortGroupPolicy", "0"}, {"AutoPolicy", "0"}},
         "Unexpected error while updating policy"},
    };
    for (const auto& [failing, name, opcode, values, errors] : changes) {
        // The list is read before the failure is set, so that the failure is used up by the
        // request and not by this read. The second list then shows whether a half-done change was
        // left behind.
        const auto before = list(name);
        tarix::fail(failing, -77);
        EXPECT_EQ(run(opcode, name, values), errors) << failing;
        EXPECT_EQ(list(name), before) << failing;
    }

    // The injected 1 comes back from the service like an ordinary answer, and the request
    // succeeds.
    tarix::fail("aglib_setprefnport", 1); // only negative codes are failures
    EXPECT_EQ(create("AGNPort", {nPort(17), preferred({"0/8"})}), "");
    tarix::fail("agd_mapdel", -3); // only three codes are failures
    EXPECT_EQ(remove("AGNPort", {nPort(17), configured({"0/2"})}), "");

    // A property that cannot be read is left out, while the rest of the N-port, such as its
    // connection details, is still shown.
    for (const auto& [failing, unread] : {std::pair{"agd_get_nport_failover", "NportmapFailover"},
                                          {"agd_get_nport_failback", "NportmapFailback"},
                                          {"agd_get_unreliable", "NportmapIsreliable"},
                                          {"aglib_getprefnport", "NPortmapPreferredFPorts"}}) {
        tarix::fail(failing, -77);
        const auto shown = shownNPort(17);
        EXPECT_TRUE(shown.contains("NportmapNportinfo") && !shown.contains(unread)) << failing;
    }
    tarix::fail("agd_is_policyenabled", -77);
    const auto policy = json("AGPolicy", "GetInstance");
    EXPECT_HOLDS(policy, "error");
    EXPECT_LACKS(policy, "'port-group-policy-enabled'");

    tarix::fail("agd_is_nport", -77); // one failure costs one object of a list
    EXPECT_VALUES(list("AGNPort").at(0), nPort(16));
    // The failure hits the first group read, which is group 0, so the list begins with group 1.
    tarix::fail("aglib_getpginfo", -77);
    EXPECT_VALUES(list("AGPortGroup").at(0), group(1));
    for (const auto& [failing, name] :
         {std::pair{"agd_is_nport", "AGNPort"}, {"agd_is_policyenabled", "AGNPortSettings"}}) {
        // The third argument repeats the failure 1000 times, enough for every port. With nothing
        // left to show, the list holds an object with the error.
        tarix::fail(failing, -77, 1000);
        EXPECT_TRUE(list(name).at(0).contains("error")) << failing;
    }
}

TEST_F(GatewayTest, ServesTheFcPortAsAnNPort)
{
    session.flags = 0;
    // The properties are handled one by one. The empty entry in 10,,11 is skipped, a range such as
    // 6-7 is not understood, and 268 is 256 + 12 and must not be taken for port 12.
    const auto changed = make("AGNPort", {{"IsFailOverEnabled", "0"},
                                          {"AddMappedFPorts", "10,,11"},
                                          {"DeleteMappedFPorts", "6-7"},
                                          {"addstaticFports", "268"}});
    auto* given = changed.get();
    // The call itself reports success; refused properties carry their errors in the object. The
    // valid ones take effect all the same, as the Get below shows.
    EXPECT_RESULT(mox_SetAGNPortObject(&session, &given, 19), 0, "");
    EXPECT_EQ(errorsOf(*changed),
              "DeleteMappedFPorts: Invalid Fport list; addstaticFports: Invalid slot/port value: 268");

    const auto filled = make("AGNPort");
    // The assignment inside the call also points given at the new object, which the calls below
    // pass on by address.
    MOX_AddAllProperties(&session, given = filled.get());
    EXPECT_RESULT(mox_GetAGNPortObject(&session, &given, 19), 0, "");
    // N-ports start at 16, so index 3 of the list is port 19. Mapped ports are the configured
    // ones, while the current ones include the static F-port 7.
    for (const auto& port : {shown(*filled), list("AGNPort").at(3)}) // older clients see the same
        EXPECT_VALUES(port, {"IsFailOverEnabled", "0"}, {"MappedFPorts", "6,10,11"}, {"CurrentFPorts", "6,7"},
                      {"PortGroupName", "backup"}, {"staticFports", "7"});

    // Here too the failure is found only in the object, not in the result of the call.
    tarix::fail("fportGetCapBm", -1);
    EXPECT_RESULT(mox_SetAGNPortObject(&session, &given, 19), 0, "");
    EXPECT_EQ(errorsOf(*filled), "Failed to get NPort details");
    EXPECT_RESULT(mox_SetAGNPortObject(&session, &given, 3), 0, "");
    EXPECT_EQ(errorsOf(*filled), "Port is not an NPort");
}

TEST_F(GatewayTest, AnFPortShowsItsNPorts)
{
    EXPECT_VALUES(read("AGFPort", {{"FportFPort", "0/4"}}),
                  {"FportInfo", "n-port=0/18|login-exceeded=0|login-exceeded-v2=0"});
    // 0/16 is a real port but an N-port. In 0/5x the trailing letter spoils the number, which must
    // not be read as 5.
    EXPECT_EQ(read("AGFPort", {{"FportFPort", "0/16"}})["error"], "object: Port is not an F-Port");
    EXPECT_EQ(read("AGFPort", {{"FportFPort", "0/5x"}})["error"], "object: Invalid port Number");

    session.flags = 0;
    const auto listed = list("AGFPort");
    EXPECT_VALUES(listed.at(7), {"Fport", "7"}, {"staticNport", "19"}, {"PortGroupID", "1"});
    // 255 stands for no mapping: F-port 10 belongs to no N-port.
    EXPECT_VALUES(listed.at(10), {"MappedNPort", "255"});
    // The list leaves out the six N-ports 16 to 21, so index 16 is port 22.
    EXPECT_VALUES(listed.at(16), {"Fport", "22"});

    // The object selects which properties are returned, not which ports: its value 0 does not
    // filter, and the sixth entry is port 5 with nothing but its number.
    const auto named = make("AGFPort", {{"Fport", "0"}});
    MOX_InstanceList found = nullptr;
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &named->classId, wwn, &found, named.get()), 0, "");
    EXPECT_EQ(shown(owned(found)).at(5), (Object{{"Fport", "5"}}));
}

TEST_F(GatewayTest, ChangesAllowedDevicesButNeverByAMalformedWwn)
{
    session.flags = 0;
    const std::string both = std::string(device1) + '|' + device2;
    // The steps run in this order on the same port, and each starts from what the one before left.
    // One malformed WWN spoils a whole list, even next to a valid one. An empty list changes
    // nothing, so closing or opening the port takes the words no and all, in any case.
    const struct {
        Value change;
        std::string error;
        std::string afterwards;
    } steps[] = {
        {{"AllowedDevices", std::string(device2) + "|10:00:02"}, "AllowedDevices: ADS set operation failed", device1},
        {{"AllowedDevices", "allow-nobody"}, "AllowedDevices: ADS set operation failed", device1},
        {{"AddAllowedDevices", "zz"}, "AddAllowedDevices: ADS add operation failed", device1},
        {{"AddAllowedDevices", device2}, "", both},
        {{"DeleteAllowedDevices", device1}, "", device2},
        {{"AllowedDevices", ""}, "", device2},
        {{"AllowedDevices", "NO"}, "", "No"},
        {{"AllowedDevices", "all"}, "", "All"},
        {{"AllowedDevices", device1}, "", device1},
    };
    const Value port{"Fport", "1"};
    for (const auto& [edited, error, afterwards] : steps) {
        EXPECT_EQ(change("AGFPort", {port, edited}), error);
        // Naming the property with an empty value asks for it in the answer.
        EXPECT_VALUES(read("AGFPort", {port, {"AllowedDevices", ""}}), {"AllowedDevices", afterwards});
    }

    // Reads the port anew at each call, so the same expression gives the mapping before and after
    // it is cleared.
    const auto alpas = [&] { return read("AGFPort", {port, {"PAWWNMap", ""}})["PAWWNMap"]; };
    EXPECT_EQ(alpas(), format("MapId=%s|Value=2", device1));
    EXPECT_EQ(change("AGFPort", {port, {"PAClearWWNMap", "1"}}), "");
    EXPECT_EQ(alpas(), "");
}

TEST_F(GatewayTest, ChangesOnePolicyAtATime)
{
    EXPECT_EQ(change("AGNPortSettings", {{"ReliabilityCounter", "100"}}), "");
    EXPECT_EQ(columns(list("AGNPortSettings"), "ReliabilityCounter"), Texts{"100"});
    // 9 and 101 are the nearest values outside the allowed range of 10 to 100.
    EXPECT_REFUSALS(
        change, "AGNPortSettings",
        {{{"ReliabilityCounter", "9"}}, "Incorrect n-port reliability counter: must be 0(disable) or 10 to 100"},
        {{{"ReliabilityCounter", "101"}}, "Incorrect n-port reliability counter: must be 0(disable) or 10 to 100"});

    const Value automatic{"AutoPolicy", "1"}, grouped{"PortGroupPolicy", "1"};
    // A positive injected code acts as the answer of the service, not as a failure. Both 1 and 2
    // let the port group policy be set again.
    for (const int enabled : {1, 2}) {
        tarix::fail("agd_is_policyenabled", enabled);
        EXPECT_EQ(change("AGPolicy", {grouped, {"AutoPolicy", "0"}}), "") << enabled;
    }
    // The two policies exclude each other, and a request may not change both at once. Turning on
    // auto also meets several obstacles, which the steps below remove one at a time to reveal the
    // next: static F-ports, an enabled switch, the port group policy and WWN mappings.
    EXPECT_REFUSALS(change, "AGPolicy",
                    {{grouped, {"PortGroupPolicyv2", "0"}},
                     "0xff1002 conflicting the values  are passed in input for Port-Group-Policy-Enabled and "
                     "Port-Group-Policy-Enabled-v2"},
                    {{grouped, automatic}, "Invalid policy Inputs"},
                    {{{"PortGroupPolicy", "0"}, {"AutoPolicyv2", "1"}},
                     "Both Auto Policy and Port Group Policy can't be update in single operation"},
                    {{automatic}, "Static F-ports configured. Auto policy enable failed."});
    tarix::gateway().staticNPort.clear();
    EXPECT_REFUSALS(change, "AGPolicy",
                    {{automatic},
                     "0x90000 Before setting the Auto policy,the switch must be disabled; Before setting the Auto "
                     "policy,the switch must be disabled"});
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    EXPECT_REFUSALS(change, "AGPolicy",
                    {{automatic},
                     "0x90000 Attempted policy config conflicts with the existing policy; Attempted policy config "
                     "conflicts with the existing policy"});
    EXPECT_EQ(change("AGPolicy", {{"PortGroupPolicyv2", "0"}}), "");
    // Without its policy the port groups cannot be listed, and the only entry is the error.
    EXPECT_EQ(columns(list("AGPortGroup"), ""), Texts{"0xff1002 Port Grouping policy Not Enabled"});
    EXPECT_REFUSALS(change, "AGPolicy",
                    {{automatic},
                     "0x90000 Static WWN mappings must be deleted before enabling auto policy; Static WWN mappings "
                     "must be deleted before enabling auto policy"});
    tarix::gateway().wwnMappings.clear();
    EXPECT_EQ(change("AGPolicy", {automatic}), "");
    EXPECT_EQ(columns(list("AGPolicy"), "AutoPolicyv2"), Texts{"1"});
    // Under the auto policy the counter is locked, and the model still holds the 100 set at the
    // start.
    EXPECT_EQ(change("AGNPortSettings", {{"ReliabilityCounter", "50"}}),
              "Cannot set n-port reliability counter when Auto policy is enabled");
    EXPECT_EQ(tarix::gateway().reliabilityCounter, 100);
}

TEST_F(GatewayTest, APortGroupTakesAndReleasesPorts)
{
    EXPECT_HOLDS(changeModes(2, "'load-balancing-mode-enabled-v2':true", "CreateInstance",
                             ",'port-group-name':'tape','port-group-n-ports':{'n-port':['0/20']}"),
                 "'port-group-mode'");
    // F-ports 0/22 to 0/59 make 38 entries, a long list that has to read back completely.
    Texts many;
    for (int port = 22; port < 60; port++)
        many.push_back(format("0/%d", port));
    // Create on a group that exists adds to it: 0/21 joins 0/20, and the name and mode given
    // before stay.
    EXPECT_EQ(create("AGPortGroup", {group(2), nPorts({"0/21"}), fPorts(many)}), "");
    EXPECT_VALUES(shownGroup(2), {"PortGroupName", "tape"}, nPorts({"0/20", "0/21"}), fPorts(many));
    EXPECT_HOLDS(shownGroup(2)["PortGroupMode"], "load-balancing-mode-enabled=1");
    // N-ports that join another group leave the default group, which keeps 0/16 and 0/17.
    EXPECT_VALUES(shownGroup(0), nPorts({"0/16", "0/17"}));

    // One Set turns one mode off and the other on, which is allowed although both cannot be on
    // together. Its list of F-ports replaces the 38 from before.
    EXPECT_HOLDS(changeModes(2,
                             "'load-balancing-mode-enabled':0,'multiple-fabric-name-monitoring-mode-enabled-v2':true",
                             "SetInstance", ",'port-group-name':'disk','port-group-f-ports':{'f-port':['0/8','0/9']}"),
                 "'port-group-mode'");
    // Delete with lists removes only the listed members and keeps the group.
    EXPECT_EQ(remove("AGPortGroup", {group(2), nPorts({"0/21"}), fPorts({"0/9"})}), "");
    EXPECT_VALUES(shownGroup(2), {"PortGroupName", "disk"}, nPorts({"0/20"}), fPorts({"0/8"}));
    // Equality, not a test of one bit: load balancing has to be gone.
    EXPECT_EQ(tarix::gateway().groups[2].modes, AG_FABRIC_NAME_MONITORING);

    EXPECT_EQ(change("AGPortGroup", {group(2), fPorts({""})}), ""); // an empty text is not port 0
    EXPECT_TRUE(tarix::gateway().groups[2].fPorts.empty());
    EXPECT_EQ(remove("AGPortGroup", {group(2), nPorts({""}), fPorts({""})}), ""); // keeps the group and its members
    EXPECT_VALUES(shownGroup(2), nPorts({"0/20"}));
    EXPECT_EQ(remove("AGPortGroup", {group(2)}), "");
    EXPECT_EQ(shownGroup(2)["error"], "PortGroupID: Port group does not exist");

    // Repeating the name and the N-ports of the default group is no change, whatever the order,
    // and is therefore accepted. It also shows that 0/20 and 0/21 came back when group 2 was
    // deleted.
    EXPECT_EQ(change("AGPortGroup", {group(0), {"PortGroupName", "pg0"}, nPorts({"0/21", "0/20", "0/17", "0/16"})}),
              "");
    EXPECT_HOLDS(changeModes(0, "'multiple-fabric-name-monitoring-mode-enabled':1"), "'port-group-mode'");
    EXPECT_EQ(tarix::gateway().groups[0].modes, AG_FABRIC_NAME_MONITORING);
}

TEST_F(GatewayTest, RefusesBadGroups)
{
    // N-port 0/20 is free to join a new group, so the rows with fresh fail for their other values.
    const Value fresh = nPorts({"0/20"}), other{"PortGroupName", "other"};
    // 64 characters with a leading dash break two rules at once. Create complains about the
    // length, Set about the characters.
    const Value oddName{"PortGroupName", '-' + std::string(63, 'a')};
    // 0/276 is 256 + 20 and must not pass for the free N-port 20. Group 1 exists with a name, so
    // Create can neither be repeated on it nor rename it.
    EXPECT_REFUSALS(
        create, "AGPortGroup", {{group(0), fresh}, "Not allowed for the default port group"},
        {{group(2)}, "A new port group needs N_Ports"}, {{group(2), nPorts({""})}, "Invalid port list"},
        {{group(2), nPorts({"0/276"})}, "PortGroupNPorts: Invalid port list"},
        {{group(2), nPorts({"0/18"})}, "PortGroupNPorts: N_Port belongs to a port group already"},
        {{group(2), fresh, fPorts({"0/10"})}, "Invalid input (fports are not allowed when creating a new PG)"},
        {{group(2), fresh, oddName}, "Invalid port-group name. Maximum length is 63 characters"},
        {{group(1)}, "Invalid input(s)"}, {{group(1), other}, "Port group exists and has a name"},
        {{group(1), fPorts({"0/4"})}, "PortGroupFPorts: Port[s] already mapped to a port group"});
    // 0/274 is 256 + 18, and 18 is an N-port of group 1 itself, so cutting the number would hide
    // the mistake.
    EXPECT_REFUSALS(change, "AGPortGroup", {{group(1), oddName}, "Invalid port-group name, must be alphanumeric"},
                    {{group(0), {"PortGroupName", "pg0new"}},
                     "PortGroupID: Name and N_Ports of the default port group cannot be changed"},
                    {{group(1), nPorts({"0/274"})}, "Invalid slot/port value: 0/274"},
                    {{group(1), nPorts({"0/3"})}, "PortGroupNPorts: Port is not an N_Port"},
                    {{group(1), fPorts({"0/16"})}, "PortGroupFPorts: Port is not an F_Port"},
                    {{group(0), other}, "PortGroupID: Name and N_Ports of the default port group cannot be changed"});
    EXPECT_REFUSALS(remove, "AGPortGroup",
                    {{group(0), nPorts({"0/16"})}, "PortGroupNPorts: Cannot delete N_Port from default port group ID"},
                    {{group(1), {"PortGroupName", "backup"}}, "Invalid input(s)"},
                    {{group(9)}, "PortGroupID: Port group does not exist"});
}

TEST_F(GatewayTest, RefusesBadModesOfGroups)
{
    const char *const create = "CreateInstance", *const update = "SetInstance";
    // Supplies the N-port that a new group needs, so only the modes are left to be refused.
    const char* const fresh = ",'port-group-n-ports':{'n-port':['0/20']}";
    const char* const renamed = ",'port-group-name':'other'";
    // The errors are fragments to be found in the answer. Create and Set word the same mistake
    // differently: the text for Create has two blanks after input.
    const struct {
        const char* opcode;
        int group;
        const char* more;
        const char* modes;
        const char* error;
    } cases[] = {
        {create, 2, fresh, "'load-balancing-mode-enabled':2", "Expected input  0 or 1 for Load"},
        {create, 2, fresh, "'load-balancing-mode-enabled':1,'load-balancing-mode-enabled-v2':false",
         "conflicting the values  are"},
        {create, 2, fresh, "'load-balancing-mode-enabled':'1'", "unexpected mode"},
        {update, 1, renamed, "'load-balancing-mode-enabled':2", "Expected input 0 or 1 for Load"},
        {update, 1, "", "'load-balancing-mode':0", "Unexpected mode"},
        {update, 1, "", "'load-balancing-mode-enabled':10", "Expected input 0 or 1 for Load"},
        {update, 0, "", "'load-balancing-mode-enabled':7", "Expected input 0 or 1 for Load"},
        {update, 0, "", "'load-balancing-mode-enabled':1", "exclude each other"},
    };
    // Taken once, since no case may change anything. A refused mode must also stop the new name
    // sent with it, and must not leave a half-made group 2.
    const auto before = list("AGPortGroup");
    for (const auto& [opcode, id, more, modes, error] : cases) {
        EXPECT_HOLDS(changeModes(id, modes, opcode, more), error);
        EXPECT_EQ(list("AGPortGroup"), before) << modes;
    }
}

TEST_F(GatewayTest, OlderClientsChangeEachPropertyOfAGroupByItself)
{
    session.flags = 0;
    const char* const name = "AGPortGroup";
    // Only the list of F-ports varies. A port in it refuses the whole request before a group is
    // made, while an empty list counts as none.
    const auto createWith = [&](const char* fPorts) {
        return create(name, {group(5),
                             {"AddNPortMembers", "20"},
                             {"IsLBEnabled", "1"},
                             {"AddFPortMembers", fPorts},
                             {"Failover", "0"}});
    };
    EXPECT_EQ(createWith("9"), "Invalid input (fports are not allowed when creating a new PG)");
    EXPECT_FALSE(tarix::gateway().groups.contains(5));
    EXPECT_EQ(createWith(""), "");
    // Takes the object of the last request out of the fixture, because later requests would
    // replace it. It is used below to delete the group and to create it again.
    const auto made = std::move(last);
    EXPECT_VALUES(shownGroup(5), {"Failover", "1"}); // only a Set uses the last one
    EXPECT_EQ(change(name, {group(5), {"AddNPortMembers", "21"}}), "");
    // Called directly to send the complete object from the Create, with all its properties, rather
    // than just the id.
    MOX_DeleteInstance(&session, made.get(), wwn);
    EXPECT_FALSE(tarix::gateway().groups.contains(5));
    MOX_CreateInstance(&session, wwn, made.get());
    EXPECT_EQ(errorsOf(*made), "");
    EXPECT_EQ(change(name, {group(0), {"DeleteNPortMembers", ""}}), ""); // as a Get shows it

    // Failback is refused because load balancing is on, and 2 is not a valid switch value. The
    // other properties are still applied, as the read below shows: N-port 21 has joined and
    // failover is off.
    EXPECT_EQ(change(name, {group(5),
                            {"Failback", "1"},
                            {"AutoMapBalanceNPorts", "2"},
                            {"AutoMapBalanceFPorts", "1"},
                            {"AddNPortMembers", "21"},
                            {"Failover", "0"},
                            {"ISManualbalanceEnabled", "1"}}),
              "Failback: Can't enable failback policy for pg 5 since LB mode is enabled.; "
              "AutoMapBalanceNPorts: Invalid Input Value");
    EXPECT_EQ(change(name, {group(5), nPorts({"0/21"})}), ""); // only for REST clients
    EXPECT_VALUES(shownGroup(5), {"NPortMembers", "20,21"}, {"Failover", "0"}, {"AutoMapBalanceFPorts", "1"});

    // Deleting single members through the older names is refused for both kinds of client, as is a
    // list that names a port too many.
    for (const char* list : {"DeleteNPortMembers", "NPortMembers"})
        for (const uint32_t flags : {restClient, 0u}) {
            session.flags = flags;
            for (const char* ports : {"21", "0/21", "20,21,64"})
                EXPECT_EQ(remove(name, {group(5), {list, ports}}), "Invalid input(s)") << ports;
        }
    // One bad entry, a port without a slot or one out of range, refuses the whole Delete, although
    // the two entries before it name all the members.
    for (const char* port : {"21", "0/64"}) {
        EXPECT_EQ(remove(name, {group(5), nPorts({"0/20", "0/21", port})}), "Invalid input(s)") << port;
        EXPECT_TRUE(tarix::gateway().groups.contains(5)) << port;
    }

    // These 101 ports are more than the text shows. Port 9 takes 1 character and each port from
    // 100 to 162 takes 4 with its comma, so 1 + 63 * 4 = 253 characters end on a whole number.
    for (int port = 100; port < 200; port++)
        tarix::gateway().groups[5].fPorts.insert(port);
    tarix::gateway().groups[5].fPorts.insert(9);
    EXPECT_TRUE(shownGroup(5)["FPortMembers"].ends_with(",161,162"));   // not cut off
    EXPECT_EQ(remove(name, {group(5), {"NPortMembers", "20,21"}}), ""); // removes all of them
    EXPECT_FALSE(tarix::gateway().groups.contains(5));
}

TEST_F(GatewayTest, MapsDevicesByTheirWwn)
{
    session.flags = 0;
    const char* const name = "AGWWNEntity";
    const Value device{"WWN", device1};
    EXPECT_EQ(read(name, {{"WWN", "10:00:02:0a:0b:01:00:zz"}})["error"], "Failed to parse device wwn");
    // A Set needs an existing mapping; only Create adds one.
    EXPECT_EQ(change(name, {device, {"RuleEnabled", "0"}}), "object: Given Device WWN is not present in the list");
    EXPECT_EQ(create(name, {device, {"NPort", "17"}, {"FailoverNPort", "17"}}),
              "object: N_Port and failover N_Port are the same");
    EXPECT_EQ(create(name, {device, {"NPort", "17"}, {"FailoverNPort", "16"}}), "");
    EXPECT_VALUES(list(name).at(0), {"CurrentNPort", "17"});

    // With its rule off, the mapping keeps N-port 17, but the device goes back to 16, the N-port
    // to which its F-port 0/1 is mapped.
    EXPECT_EQ(change(name, {device, {"RuleEnabled", "0"}}), "");
    EXPECT_VALUES(read(name, {device}), {"NPort", "17"}, {"CurrentNPort", "16"});

    EXPECT_EQ(remove(name, {device}), "");
    // The second Delete finds no mapping and has to say so instead of succeeding quietly.
    EXPECT_EQ(remove(name, {device}), "object: WWN has no mapping: Delete mapping list failed");
}

TEST_F(GatewayTest, ListsOnlyDevicesThatAreLoggedIn)
{
    EXPECT_HOLDS(json("Devicelist", "EnumerateInstances"),
                 "{'wwn':'10:00:02:0a:0b:01:00:05','fcid':'0x030406','f-port':'0/5','n-port':'0/18'}");
    // The WWN is well formed, so the error is about the missing login and not about the format.
    EXPECT_EQ(read("Devicelist", {{"Devicewwn", "10:00:02:0a:0b:01:00:09"}})["error"],
              "object: Device not logged in the switch");

    // Disabling the switch logs all devices out. An older client then gets a failing result, not
    // an empty list.
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    session.flags = 0;
    MOX_InstanceList found = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &make("Devicelist")->classId, wwn, &found), MOX_OBJECT_NOT_FOUND,
                  "No devices logged in the switch");
}

} // namespace
} // namespace mox::test
