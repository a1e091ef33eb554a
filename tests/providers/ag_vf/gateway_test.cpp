#include <mox/classes/fabric.h>

#include "providers/ag_vf/ag_vf.h"
#include "tarix/config_transfer.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tests/providers/ag_vf/ag_vf_test.h"

namespace mox::test {
namespace {

const auto& nPortId = ZORVANT_AGNPORT_ID;
const auto& fPortId = ZORVANT_AGFPORT_ID;
const auto& groupId = ZORVANT_AGPORTGROUP_ID;
const auto& policyId = ZORVANT_AGPOLICY_ID;

constexpr char create[] = "CreateInstance";
constexpr char update[] = "SetInstance";
constexpr char erase[] = "DeleteInstance";
constexpr char device1[] = "10:00:02:0a:0b:01:00:01";
constexpr char device2[] = "10:00:02:0a:0b:01:00:02";

// Writes a list of ports as requests and replies have it.
auto listOf(const std::string& leaf, const std::string& entry)
{
    return [=](const std::string& ports) { return ",'" + leaf + "':{'" + entry + "':[" + ports + "]}"; };
}
const auto configured = listOf("configured-f-port-list", "f-port");
const auto statics = listOf("static-f-port-list", "f-port");
const auto preferred = listOf("preferred-f-ports", "preferred-f-port");
const auto nPorts = listOf("port-group-n-ports", "n-port");
const auto fPorts = listOf("port-group-f-ports", "f-port");

std::string nPort(int port)
{
    return format("'n-port':'0/%d'", port);
}

std::string group(int id)
{
    return format("'port-group-id':%d", id);
}

std::string modes(const std::string& entries)
{
    return ",'port-group-mode':{" + entries + '}';
}

std::string repeated(const std::string& port, size_t times)
{
    return joinList(Texts(times, port));
}

class GatewayTest : public AgVfTest {
protected:
    GatewayTest() : AgVfTest(tarix::Preset::Gateway) {}

    std::string shownNPort(int port) { return rest(nPortId, "GetInstance", nPort(port)); }
    std::string shownGroup(int id) { return rest(groupId, "GetInstance", group(id)); }
    InstancePtr fPort(int port) { return keyed(fPortId, ZORVANT_AGFPORT_FPORT_ID, port); }

    std::string apply(const InstancePtr& changed)
    {
        EXPECT_RESULT(MOX_SetInstance(&session, changed.get(), wwn), 0, "");
        return errorsOf(*changed);
    }
};

TEST_F(GatewayTest, HidesWhatOnlyAFabricSwitchHas)
{
    EXPECT_TRUE(inAccessGatewayMode());
    EXPECT_LACKS(rest(ZORVANT_CONFIGUREFABRIC_ID, "EnumerateInstances"), "principal-priority");
}

TEST_F(GatewayTest, ShowsNPorts)
{
    const auto online = shownNPort(17);
    for (const std::string& part :
         Texts{"'failover-enabled-v2':true", "'reliable-status-string':'reliable'", "'n-port-fcid':'0x020500'",
               "'attached-switch-f-port':'0/5'", configured("'0/2','0/3'"), preferred("'0/0'")})
        EXPECT_HOLDS(online, part);
    EXPECT_HOLDS(shownNPort(20), "'operational-status':'offline'");
    EXPECT_LACKS(shownNPort(20), "n-port-fcid");
    for (const int port : {3, 64, 272})
        EXPECT_HOLDS(shownNPort(port), "invalid port number.");
    tarix::gateway().policies = {AG_AUTO_POLICY};
    EXPECT_LACKS(shownNPort(17), "reliable-status");

    tarix::setSwitchEnabled(tarix::model().switches.at(0), false);
    EXPECT_EQ(factory_reset(RESET_CLEAR_ALL), RESET_NEEDS_REBOOT);
    EXPECT_HOLDS(rest(nPortId, "EnumerateInstances"), nPort(21));
}

TEST_F(GatewayTest, RemapsFPorts)
{
    change(nPortId, erase, nPort(16) + configured("'0/1'"));
    change(nPortId, create, nPort(17) + configured("'0/1'") + statics("'0/10'") + preferred("'0/8'"));
    EXPECT_HOLDS(shownNPort(17), configured("'0/1','0/2','0/3'") + statics("'0/10'") + preferred("'0/0','0/8'"));
    EXPECT_HOLDS(rest(ZORVANT_DEVICELIST_ID, "GetInstance", format("'wwn':'%s'", device1)),
                 "'f-port':'0/1','n-port':'0/17'");

    change(nPortId, update, nPort(17) + ",'failback-enabled':0" + statics("'0/11'") + preferred("'0/9'"));
    EXPECT_HOLDS(shownNPort(17), statics("'0/11'") + preferred("'0/9'"));
    EXPECT_HOLDS(shownNPort(17), "'failback-enabled-v2':false");

    change(nPortId, update, nPort(17) + configured("") + statics("") + preferred(""));
    EXPECT_LACKS(shownNPort(17), "':['0/");
    EXPECT_HOLDS(shownNPort(16), configured("'0/0'"));

    change(nPortId, erase, nPort(19));
    EXPECT_LACKS(shownNPort(19), "':['0/");
}

TEST_F(GatewayTest, RefusedChangesKeepTheOldMappings)
{
    expectRefusals(
        nPortId,
        {
            {update, nPort(3) + ",'failover-enabled':0", "Port is not an NPort"},
            {update, nPort(17) + ",'failover-enabled':1,'failover-enabled-v2':false", "conflicting the values  are"},
            {update, nPort(17) + ",'failover-enabled':2", "Invalid input(s)"},
            {update, "'n-port':'0/17/5','failover-enabled':0", "invalid port number."},
            {update, nPort(17) + configured("'0/0'"), "F_Port is mapped already"},
            {update, nPort(17) + configured("'0/16'"), "Cannot map NPorts to Nport"},
            {update, nPort(17) + configured("'0/266'"), "Invalid Fport list"},
            {update, nPort(17) + configured("'1/10'"), "Invalid slot/port value: 1/10"},
            {update, nPort(17) + configured(repeated("'0/10'", 86)), "Insufficient buffer for port string"},
            {update, nPort(17) + statics("'0/266'"), "Invalid slot/port value: 0/266"},
            {update, nPort(17) + statics("'0/4294967306'"), "Invalid slot/port value"},
            {update, nPort(17) + statics(repeated("'0/10'", 256)), "Insufficient buffer for port array"},
            {update, nPort(17) + preferred("'0/7'"), "Preferred N-port cannot be set to a statically mapped F-port"},
            {update, nPort(17) + preferred("'0/16'"), "Cannot map NPorts to Nport"},
            {update, nPort(17) + preferred("'0/4'"), "are in different port groups"},
            {create, nPort(17) + ",'failover-enabled-v2':true", "Invalid input for Failover-Enabled-v2"},
            {create, nPort(17) + configured("'0/2'"), "F-port is already mapped to an N-Port"},
            {create, nPort(19) + configured("'0/7'"), "F_Port is statically mapped"},
            {create, nPort(17) + configured("'0/10'") + statics("'0/10'"), "in Configured and Static Mappings"},
            {create, nPort(17) + preferred("'0/0'"), "Invalid Fport list"},
            {erase, nPort(17) + configured("'0/0'"), "F_Port is mapped to another N_Port"},
            {erase, nPort(21), "No F_Ports are mapped"},
            {erase, nPort(17), "Nothing was cleared"},
        });
    tarix::model().ports[17].trunkMaster = 16;
    expectRefusals(nPortId, {{update, nPort(17) + statics("'0/10'"), "to the N-Port which is trunked"}});

    const auto direct = keyed(nPortId, ZORVANT_AGNPORT_NPORTMAPNPORT_ID, "0/16");
    setMaps(property(&session, *direct, ZORVANT_AGNPORT_NPORTMAPMAPPEDFPORTS_ID), {{{"f-port", "0/1"}}});
    MOX_DeleteInstance(&session, direct.get(), wwn);
    EXPECT_EQ(errorsOf(*direct), "Invalid input(s)");
    const auto asText = keyed(nPortId, ZORVANT_AGNPORT_NPORTMAPNPORT_ID, "0/16");
    set(&session, *asText, ZORVANT_AGNPORT_MAPPEDFPORTS_ID, "1");
    MOX_DeleteInstance(&session, asText.get(), wwn);
    EXPECT_EQ(errorsOf(*asText), "Invalid input(s)");
    EXPECT_HOLDS(shownNPort(16), configured("'0/0','0/1'"));
}

TEST_F(GatewayTest, AFailingServiceChangesNothingAndIsReported)
{
    const struct {
        const char* failing;
        const MOX_ClassId& id;
        const char* opcode;
        std::string content;
    } changes[] = {
        {"aglib_setprefnport", nPortId, update, nPort(17) + preferred("'0/8'")},
        {"aglib_getprefnport", nPortId, update, nPort(17) + preferred("'0/8'")},
        {"aglib_delprefnport", nPortId, update, nPort(17) + preferred("'0/8'")},
        {"agd_get_staticfport_config", nPortId, update, nPort(17) + preferred("'0/8'")},
        {"agd_get_fport_info", nPortId, create, nPort(17) + configured("'0/8'")},
        {"agd_portcfgnporttopo", nPortId, create, nPort(17) + configured("'0/10'")},
        {"aglib_getprefnport", nPortId, erase, nPort(17)},
        {"agd_portcfgnportfailover", nPortId, update, nPort(17) + ",'failover-enabled':0"},
        {"agd_is_policyenabled", groupId, create, group(2) + nPorts("'0/20'")},
        {"aglib_pgrm", groupId, erase, group(1)},
        {"aglib_setpolicy", policyId, update, "'port-group-policy-enabled':0"},
        {"agd_is_policyenabled", policyId, update, "'port-group-policy-enabled':0,'auto-policy-enabled':0"},
    };
    for (const auto& [failing, id, opcode, content] : changes) {
        const auto before = rest(id, "EnumerateInstances");
        tarix::fail(failing, -77);
        EXPECT_HOLDS(rest(id, opcode, content), "error") << failing;
        EXPECT_EQ(rest(id, "EnumerateInstances"), before) << failing;
    }

    tarix::fail("aglib_setprefnport", 1); // only negative codes are failures
    change(nPortId, create, nPort(17) + preferred("'0/8'"));
    tarix::fail("agd_mapdel", -3); // only three codes are failures
    change(nPortId, erase, nPort(17) + configured("'0/2'"));

    const struct {
        const char* failing;
        const MOX_ClassId& id;
        std::string key, madeUp;
    } reads[] = {
        {"agd_get_nport_failover", nPortId, nPort(17), "'failover-enabled'"},
        {"agd_get_nport_failback", nPortId, nPort(17), "'failback-enabled'"},
        {"agd_get_unreliable", nPortId, nPort(17), "'reliable-status'"},
        {"aglib_getprefnport", nPortId, nPort(17), "'preferred-f-ports'"},
        {"agd_is_policyenabled", policyId, "", "'port-group-policy-enabled'"},
    };
    for (const auto& [failing, id, key, madeUp] : reads) {
        tarix::fail(failing, -77);
        const auto shown = rest(id, "GetInstance", key);
        EXPECT_HOLDS(shown, &id == &nPortId ? "'n-port-info'" : "error") << failing; // the other values stay
        EXPECT_LACKS(shown, madeUp) << failing;
    }
    tarix::fail("agd_is_nport", -77); // one failure costs one object of a list
    EXPECT_HOLDS(rest(nPortId, "EnumerateInstances"), nPort(16));
    tarix::fail("aglib_getpginfo", -77);
    EXPECT_HOLDS(rest(groupId, "EnumerateInstances"), group(1));
    for (const auto& [failing, id] :
         {std::pair{"agd_is_nport", &nPortId}, {"agd_is_policyenabled", &ZORVANT_AGNPORTSETTINGS_ID}}) {
        tarix::fail(failing, -77, 1000);
        EXPECT_HOLDS(rest(*id, "EnumerateInstances"), "error") << failing;
    }
}

TEST_F(GatewayTest, ServesTheFcPortAsAnNPort)
{
    const auto changed = keyed(nPortId, ZORVANT_AGNPORT_ISFAILOVERENABLED_ID, false);
    set(&session, *changed, ZORVANT_AGNPORT_ADDMAPPEDFPORTS_ID, "10,,11");
    set(&session, *changed, ZORVANT_AGNPORT_DELETEMAPPEDFPORTS_ID, "6-7");
    setIntegers(property(&session, *changed, ZORVANT_AGNPORT_ADDSTATICFPORTS_ID), {{268}});
    auto* given = changed.get();
    EXPECT_RESULT(mox_SetAGNPortObject(&session, &given, 19), 0, "");
    EXPECT_EQ(errorsOf(*changed),
              "DeleteMappedFPorts: Invalid Fport list; addstaticFports: Invalid slot/port value: 268");

    const auto filled = object(nPortId);
    MOX_AddAllProperties(&session, given = filled.get());
    EXPECT_RESULT(mox_GetAGNPortObject(&session, &given, 19), 0, "");
    const auto listed = all(nPortId); // shows older clients the same
    for (const auto* shown : {filled.get(), listed.get()[3]}) {
        EXPECT_EQ(findInteger(*shown, ZORVANT_AGNPORT_ISFAILOVERENABLED_ID), 0);
        EXPECT_EQ(findText(*shown, ZORVANT_AGNPORT_MAPPEDFPORTS_ID), "6,10,11");
        EXPECT_EQ(findText(*shown, ZORVANT_AGNPORT_CURRENTFPORTS_ID), "6,7");
        EXPECT_EQ(findText(*shown, ZORVANT_AGNPORT_PORTGROUPNAME_ID), "backup");
        EXPECT_EQ(find(*shown, ZORVANT_AGNPORT_STATICFPORTS_ID)->value.numbers.count, 1);
    }

    tarix::fail("fportGetCapBm", -1);
    EXPECT_RESULT(mox_SetAGNPortObject(&session, &given, 19), 0, "");
    EXPECT_EQ(errorsOf(*filled), "Failed to get NPort details");
    EXPECT_RESULT(mox_SetAGNPortObject(&session, &given, 3), 0, "");
    EXPECT_EQ(errorsOf(*filled), "Port is not an NPort");
}

TEST_F(GatewayTest, ShowsFPorts)
{
    const auto listed = all(fPortId);
    const MOX_Instance& seventh = *listed.get()[7];
    EXPECT_EQ(findInteger(seventh, ZORVANT_AGFPORT_FPORT_ID), 7);
    EXPECT_EQ(findInteger(seventh, ZORVANT_AGFPORT_STATICNPORT_ID), 19);
    EXPECT_EQ(findInteger(seventh, ZORVANT_AGFPORT_PORTGROUPID_ID), 1);
    EXPECT_EQ(findInteger(*listed.get()[10], ZORVANT_AGFPORT_MAPPEDNPORT_ID), 255);
    EXPECT_EQ(findInteger(*listed.get()[16], ZORVANT_AGFPORT_FPORT_ID), 22);

    MOX_InstanceList list = nullptr;
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &fPortId, wwn, &list, fPort(0).get()), 0, "");
    const Objects selected(list, freeList);
    EXPECT_EQ(findInteger(*list[5], ZORVANT_AGFPORT_FPORT_ID), 5);
    EXPECT_EQ(list[5]->properties.size(), 1u);

    EXPECT_HOLDS(rest(fPortId, "GetInstance", "'f-port':'0/4'"),
                 "'f-port-info':{'n-port':'0/18','login-exceeded':0,'login-exceeded-v2':false}");
    EXPECT_HOLDS(rest(fPortId, "GetInstance", "'f-port':'0/16'"), "Port is not an F-Port");
    EXPECT_HOLDS(rest(fPortId, "GetInstance", "'f-port':'0/5x'"), "Invalid port Number");
}

TEST_F(GatewayTest, ChangesAllowedDevicesButNeverByAMalformedWwn)
{
    const auto& allowed = ZORVANT_AGFPORT_ALLOWEDDEVICES_ID;
    const struct {
        const MOX_PropertyDesc& property;
        Texts given;
        const char* error;
        Texts afterwards;
    } steps[] = {
        {allowed, {device2, "10:00:02"}, "AllowedDevices: ADS set operation failed", {device1}},
        {allowed, {"allow-nobody"}, "AllowedDevices: ADS set operation failed", {device1}},
        {ZORVANT_AGFPORT_ADDALLOWEDDEVICES_ID, {"zz"}, "AddAllowedDevices: ADS add operation failed", {device1}},
        {ZORVANT_AGFPORT_ADDALLOWEDDEVICES_ID, {device2}, "", {device1, device2}},
        {ZORVANT_AGFPORT_DELETEALLOWEDDEVICES_ID, {device1}, "", {device2}},
        {allowed, {}, "", {device2}},
        {allowed, {"NO"}, "", {"No"}},
        {allowed, {"all"}, "", {"All"}},
        {allowed, {device1}, "", {device1}},
    };
    for (const auto& step : steps) {
        const auto changed = fPort(1);
        setTexts(property(&session, *changed, step.property), step.given);
        EXPECT_EQ(apply(changed), step.error);
        EXPECT_EQ(textsOf(*find(*read(fPort(1)), allowed)), step.afterwards);
    }

    const auto alpas = [&] { return listedTexts(*find(*read(fPort(1)), ZORVANT_AGFPORT_PAWWNMAP_ID)); };
    EXPECT_EQ(alpas(), (Texts{device1, "2"}));
    const auto clearing = fPort(1);
    set(&session, *clearing, ZORVANT_AGFPORT_PACLEARWWNMAP_ID, true);
    EXPECT_EQ(apply(clearing), "");
    EXPECT_EQ(alpas(), Texts());
}

TEST_F(GatewayTest, ChangesOnePolicyAtATime)
{
    const auto& settingsId = ZORVANT_AGNPORTSETTINGS_ID;
    change(settingsId, update, "'reliability-counter':100");
    EXPECT_HOLDS(rest(settingsId, "EnumerateInstances"), "'reliability-counter':100");
    expectRefusals(settingsId, {{update, "'reliability-counter':9", "must be 0(disable) or 10 to 100"},
                                {update, "'reliability-counter':101", "must be 0(disable) or 10 to 100"}});

    const std::string automatic = "'auto-policy-enabled':1";
    change(policyId, update, "'port-group-policy-enabled':1,'auto-policy-enabled':0");
    expectRefusals(policyId,
                   {
                       {update, "'port-group-policy-enabled':1,'port-group-policy-enabled-v2':false", "conflicting"},
                       {update, "'port-group-policy-enabled':1," + automatic, "Invalid policy Inputs"},
                       {update, "'port-group-policy-enabled':0,'auto-policy-enabled-v2':true", "Both Auto Policy"},
                       {update, automatic, "Static F-ports configured."},
                   });
    tarix::gateway().staticNPort.clear();
    expectRefusals(policyId, {{update, automatic, "the switch must be disabled"}});
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    expectRefusals(policyId, {{update, automatic, "conflicts with the existing policy"}});
    change(policyId, update, "'port-group-policy-enabled-v2':false");
    EXPECT_HOLDS(rest(groupId, "EnumerateInstances"), "Port Grouping policy Not Enabled");
    expectRefusals(policyId, {{update, automatic, "Static WWN mappings must be deleted"}});
    tarix::gateway().wwnMappings.clear();
    change(policyId, update, automatic);
    EXPECT_HOLDS(rest(policyId, "EnumerateInstances"), "'auto-policy-enabled-v2':true");
    expectRefusals(settingsId, {{update, "'reliability-counter':50", "when Auto policy is enabled"}});
}

TEST_F(GatewayTest, RegroupsPorts)
{
    change(groupId, create,
           group(2) + ",'port-group-name':'tape'" + nPorts("'0/20'") + modes("'load-balancing-mode-enabled-v2':true"));
    Texts many;
    for (int port = 22; port < 60; port++)
        many.push_back(format("'0/%d'", port));
    change(groupId, create, group(2) + nPorts("'0/21'") + fPorts(joinList(many)));
    EXPECT_HOLDS(shownGroup(2), "'tape'" + nPorts("'0/20','0/21'") + fPorts(joinList(many)));
    EXPECT_HOLDS(shownGroup(2), "'load-balancing-mode-enabled':1");
    EXPECT_HOLDS(shownGroup(0), nPorts("'0/16','0/17'"));

    change(groupId, update,
           group(2) + ",'port-group-name':'disk'" + fPorts("'0/8','0/9'") +
               modes("'load-balancing-mode-enabled':0,'multiple-fabric-name-monitoring-mode-enabled-v2':true"));
    change(groupId, erase, group(2) + nPorts("'0/21'") + fPorts("'0/9'"));
    EXPECT_HOLDS(shownGroup(2), "'disk'" + nPorts("'0/20'") + fPorts("'0/8'"));
    EXPECT_EQ(tarix::gateway().groups[2].modes, AG_FABRIC_NAME_MONITORING);

    change(groupId, update, group(2) + fPorts("")); // an empty text is not port 0
    EXPECT_TRUE(tarix::gateway().groups[2].fPorts.empty());
    change(groupId, erase, group(2));
    EXPECT_HOLDS(shownGroup(2), "Port group does not exist");

    change(groupId, update, group(0) + ",'port-group-name':'pg0'" + nPorts("'0/21','0/20','0/17','0/16'"));
    change(groupId, update, group(0) + modes("'multiple-fabric-name-monitoring-mode-enabled':1"));
    EXPECT_EQ(tarix::gateway().groups[0].modes, AG_FABRIC_NAME_MONITORING);
}

TEST_F(GatewayTest, RefusesBadGroups)
{
    const auto fresh = group(2) + nPorts("'0/20'");
    const auto oddName = ",'port-group-name':'-" + std::string(63, 'a') + '\'';
    expectRefusals(groupId,
                   {
                       {create, group(0) + nPorts("'0/20'"), "Not allowed for the default port group"},
                       {create, group(2), "A new port group needs N_Ports"},
                       {create, group(2) + nPorts(""), "Invalid port list"},
                       {create, group(2) + nPorts("'0/276'"), "Invalid port list"},
                       {create, group(2) + nPorts("'0/18'"), "N_Port belongs to a port group already"},
                       {create, fresh + fPorts("'0/10'"), "fports are not allowed when creating a new PG"},
                       {create, fresh + oddName, "Maximum length is 63 characters"},
                       {create, fresh + modes("'load-balancing-mode-enabled':2"), "Expected input  0 or 1 for Load"},
                       {create, fresh + modes("'load-balancing-mode-enabled':1,'load-balancing-mode-enabled-v2':false"),
                        "conflicting the values  are"},
                       {create, group(1), "Invalid input(s)"},
                       {create, group(1) + ",'port-group-name':'other'", "Port group exists and has a name"},
                       {create, group(1) + fPorts("'0/4'"), "Port[s] already mapped to a port group"},
                       {update, group(1) + oddName, "must be alphanumeric"},
                       {update, group(0) + ",'port-group-name':'pg0new'", "default port group cannot be changed"},
                       {update, group(1) + ",'port-group-name':'other'" + modes("'load-balancing-mode-enabled':2"),
                        "Expected input 0 or 1 for Load"},
                       {create, fresh + modes("'load-balancing-mode-enabled':'1'"), "unexpected mode"},
                       {update, group(1) + modes("'load-balancing-mode':0"), "Unexpected mode"},
                       {update, group(1) + modes("'load-balancing-mode-enabled':10"), "Expected input 0 or 1 for Load"},
                       {update, group(0) + modes("'load-balancing-mode-enabled':7"), "Expected input 0 or 1 for Load"},
                       {update, group(1) + nPorts("'0/274'"), "Invalid slot/port value: 0/274"},
                       {update, group(1) + nPorts("'0/3'"), "Port is not an N_Port"},
                       {update, group(1) + fPorts("'0/16'"), "Port is not an F_Port"},
                       {update, group(0) + ",'port-group-name':'other'", "of the default port group cannot be changed"},
                       {update, group(0) + modes("'load-balancing-mode-enabled':1"), "exclude each other"},
                       {erase, group(0) + nPorts("'0/16'"), "Cannot delete N_Port from default port group ID"},
                       {erase, group(1) + ",'port-group-name':'backup'", "Invalid input(s)"},
                       {erase, group(9), "Port group does not exist"},
                   });
}

TEST_F(GatewayTest, OlderClientsChangeEachPropertyOfAGroupByItself)
{
    const auto named = [&] { return keyed(groupId, ZORVANT_AGPORTGROUP_PORTGROUPID_ID, 5); };
    const auto createWith = [&](const char* fPorts) {
        auto made = named();
        set(&session, *made, ZORVANT_AGPORTGROUP_ADDNPORTMEMBERS_ID, "20");
        set(&session, *made, ZORVANT_AGPORTGROUP_ISLBENABLED_ID, true);
        set(&session, *made, ZORVANT_AGPORTGROUP_ADDFPORTMEMBERS_ID, fPorts);
        set(&session, *made, ZORVANT_AGPORTGROUP_FAILOVER_ID, false);
        MOX_CreateInstance(&session, wwn, made.get());
        return made;
    };
    EXPECT_EQ(errorsOf(*createWith("9")), "Invalid input (fports are not allowed when creating a new PG)");
    EXPECT_FALSE(tarix::gateway().groups.contains(5));
    const auto made = createWith("");
    EXPECT_EQ(findInteger(*read(named()), ZORVANT_AGPORTGROUP_FAILOVER_ID), 1); // only a Set uses the last one
    MOX_DeleteInstance(&session, made.get(), wwn);
    EXPECT_FALSE(tarix::gateway().groups.contains(5));
    MOX_CreateInstance(&session, wwn, made.get());
    EXPECT_EQ(errorsOf(*made), "");
    const auto standard = keyed(groupId, ZORVANT_AGPORTGROUP_PORTGROUPID_ID, 0);
    set(&session, *standard, ZORVANT_AGPORTGROUP_DELETENPORTMEMBERS_ID, ""); // as a Get shows it
    EXPECT_EQ(apply(standard), "");

    const auto changed = named();
    set(&session, *changed, ZORVANT_AGPORTGROUP_FAILBACK_ID, true);
    set(&session, *changed, ZORVANT_AGPORTGROUP_AUTOMAPBALANCENPORTS_ID, 2);
    set(&session, *changed, ZORVANT_AGPORTGROUP_AUTOMAPBALANCEFPORTS_ID, 1);
    set(&session, *changed, ZORVANT_AGPORTGROUP_ADDNPORTMEMBERS_ID, "21");
    set(&session, *changed, ZORVANT_AGPORTGROUP_FAILOVER_ID, false);
    set(&session, *changed, ZORVANT_AGPORTGROUP_ISMANUALBALANCEENABLED_ID, true);
    EXPECT_EQ(apply(changed), "Failback: Can't enable failback policy for pg 5 since LB mode is enabled.; "
                              "AutoMapBalanceNPorts: Invalid Input Value");

    const auto listing = named(); // only for REST clients
    setMaps(property(&session, *listing, ZORVANT_AGPORTGROUP_PORTGROUPNPORTS_ID), {{{"n-port", "0/21"}}});
    EXPECT_EQ(apply(listing), "");

    const auto shown = read(named());
    EXPECT_EQ(findText(*shown, ZORVANT_AGPORTGROUP_NPORTMEMBERS_ID), "20,21");
    EXPECT_EQ(findInteger(*shown, ZORVANT_AGPORTGROUP_FAILOVER_ID), 0);
    EXPECT_EQ(findInteger(*shown, ZORVANT_AGPORTGROUP_AUTOMAPBALANCEFPORTS_ID), 1);

    const auto erasing = [&](const MOX_PropertyDesc& list, const char* ports) {
        const auto removed = named();
        set(&session, *removed, list, ports);
        MOX_DeleteInstance(&session, removed.get(), wwn);
        return errorsOf(*removed);
    };
    for (const auto* list : {&ZORVANT_AGPORTGROUP_DELETENPORTMEMBERS_ID, &ZORVANT_AGPORTGROUP_NPORTMEMBERS_ID,
                             &ZORVANT_AGPORTGROUP_ADDNPORTMEMBERS_ID}) {
        for (const uint32_t flags : {uint32_t{MOX_SESSION_REST}, session.flags}) {
            session.flags = flags;
            for (const char* ports : {"21", "0/21", "20,21,64"})
                EXPECT_EQ(erasing(*list, ports), "Invalid input(s)") << ports;
        }
    }
    for (const char* port : {"21", "0/64"}) {
        setMaps(property(&session, *listing, ZORVANT_AGPORTGROUP_PORTGROUPNPORTS_ID),
                {{{"n-port", "0/20"}, {"n-port", "0/21"}, {"n-port", port}}});
        MOX_DeleteInstance(&session, listing.get(), wwn);
        EXPECT_TRUE(tarix::gateway().groups.contains(5)) << port;
    }

    for (int port = 100; port < 200; port++)
        tarix::gateway().groups[5].fPorts.insert(port);
    tarix::gateway().groups[5].fPorts.insert(9);
    EXPECT_TRUE(findText(*read(named()), ZORVANT_AGPORTGROUP_FPORTMEMBERS_ID)->ends_with(",161,162")); // not cut off
    EXPECT_EQ(erasing(ZORVANT_AGPORTGROUP_NPORTMEMBERS_ID, "20,21"), ""); // removes all of them
    EXPECT_FALSE(tarix::gateway().groups.contains(5));
}

TEST_F(GatewayTest, MapsDevicesByTheirWwn)
{
    const auto named = [&](const char* name) {
        return keyed(ZORVANT_AGWWNENTITY_ID, ZORVANT_AGWWNENTITY_WWN_ID, name);
    };
    const auto make = [&](int failoverPort) {
        const auto made = named(device1);
        set(&session, *made, ZORVANT_AGWWNENTITY_NPORT_ID, 17);
        set(&session, *made, ZORVANT_AGWWNENTITY_FAILOVERNPORT_ID, failoverPort);
        MOX_CreateInstance(&session, wwn, made.get());
        return errorsOf(*made);
    };
    EXPECT_EQ(errorsOf(*read(named("10:00:02:0a:0b:01:00:zz"))), "Failed to parse device wwn");
    EXPECT_EQ(apply(named(device1)), "object: Given Device WWN is not present in the list");
    EXPECT_EQ(make(17), "object: N_Port and failover N_Port are the same");
    EXPECT_EQ(make(16), "");
    EXPECT_EQ(findInteger(*all(ZORVANT_AGWWNENTITY_ID).get()[0], ZORVANT_AGWWNENTITY_CURRENTNPORT_ID), 17);

    const auto changed = named(device1);
    set(&session, *changed, ZORVANT_AGWWNENTITY_RULEENABLED_ID, false);
    EXPECT_EQ(apply(changed), "");
    const auto shown = read(named(device1));
    EXPECT_EQ(findInteger(*shown, ZORVANT_AGWWNENTITY_NPORT_ID), 17);
    EXPECT_EQ(findInteger(*shown, ZORVANT_AGWWNENTITY_CURRENTNPORT_ID), 16);

    for (const char* error : {"", "object: WWN has no mapping: Delete mapping list failed"}) {
        const auto removed = named(device1);
        MOX_DeleteInstance(&session, removed.get(), wwn);
        EXPECT_EQ(errorsOf(*removed), error);
    }
}

TEST_F(GatewayTest, ListsDevices)
{
    const auto& id = ZORVANT_DEVICELIST_ID;
    EXPECT_HOLDS(rest(id, "EnumerateInstances"),
                 "{'wwn':'10:00:02:0a:0b:01:00:05','fcid':'0x030406','f-port':'0/5','n-port':'0/18'}");
    EXPECT_HOLDS(rest(id, "GetInstance", "'wwn':'10:00:02:0a:0b:01:00:09'"), "Device not logged in the switch");

    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    MOX_InstanceList list = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &id, wwn, &list), MOX_OBJECT_NOT_FOUND,
                  "No devices logged in the switch");
}

} // namespace
} // namespace mox::test
