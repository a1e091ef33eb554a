// A change made in one place shows everywhere.
#include "platform/big_endian.h"
#include "tarix/ag.h"
#include "tarix/ag_mode.h"
#include "tarix/blades.h"
#include "tarix/config.h"
#include "tarix/ficu_cup.h"
#include "tarix/isw.h"
#include "tarix/isw_config.h"
#include "tarix/ls_mgr.h"
#include "tarix/port_config.h"
#include "tarix/port_features.h"
#include "tarix/port_state.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/control.h"
#include "tarix/standin/fabric/fabric.h"

namespace tarix {
namespace {

TEST(Backbone, IsTheFabricOfTheBaseSwitch)
{
    reset(Preset::Chassis);
    const auto backbone = [] {
        uint16_t fabricId = 0;
        isw_get_fabric_tag(&fabricId);
        return fabricId;
    };
    EXPECT_EQ(backbone(), 40);
    MOX_LsStatus status{};
    for (const int one : {1, 3})
        setSwitchEnabled(*findSwitch(one), false);
    EXPECT_EQ(ls_mgr_new_base_switch(1, &status), 0);
    EXPECT_EQ(backbone(), 10);
}

TEST(Backbone, ARouteNeedsItsExPort)
{
    reset(Preset::Chassis);
    const auto fabrics = [] {
        IswList<IswRoute>* routes = nullptr;
        isw_get_routes(&routes);
        std::vector<int> listed;
        for (const auto& route : *routes) {
            listed.push_back(route.edgeFabricId);
            EXPECT_EQ(route.routerAddress, model().records.ports[route.port].address);
        }
        free(routes);
        return listed;
    };
    LogicalSwitch& base = *findSwitch(3);
    setSwitchEnabled(base, false);
    base.config["fabric.domain"] = 50;
    setSwitchEnabled(base, true);
    EXPECT_EQ(fabrics(), (std::vector{50, 60}));
    portDisableAudit(68);
    EXPECT_EQ(fabrics(), std::vector{60});
    portEnableAudit(68);
    EXPECT_EQ(fabrics(), (std::vector{50, 60}));
    iswPortCfgDefault(72);
    EXPECT_EQ(fabrics(), std::vector{50});
    MOX_LsStatus status{};
    EXPECT_EQ(ls_mgr_restore_to_default(3, &status, 0, 0), 0);
    EXPECT_EQ(fabrics(), std::vector<int>());
}

TEST(Backbone, ItsRouterIsTurnedOffOnceTheExPortsAreDisabled)
{
    reset(Preset::Chassis);
    for (const int exPort : {68, 72}) {
        EXPECT_EQ(isw_set_fcr_state(ISW_DISABLED), ISW_BUSY);
        portDisableAudit(exPort);
    }
    EXPECT_EQ(isw_set_fcr_state(ISW_DISABLED), 0);
}

TEST(Gateway, ItsAddressesAreThoseOfTheSwitchesAtItsNPorts)
{
    reset();
    const auto addresses = [] {
        std::vector<uint32_t> all;
        for (const int port : {2, 7, 20})
            all.push_back(model().records.ports[port].address);
        for (const Device& device : currentFabric().devices)
            all.push_back(device.portId);
        return all;
    };
    const auto before = addresses();
    agd_mode_set(1);
    AgNPortInfo* info = agd_get_nport_info(20);
    EXPECT_STREQ(info->attachedSwitchName, "edge3");
    EXPECT_EQ(info->address, 0x031400);
    free(info);
    const Device* device = findDevice(model().records.ports[2].address); // behind the same N-port
    ASSERT_TRUE(device);
    EXPECT_EQ(device->port, 2);
    EXPECT_EQ(device->portId >> 8, 0x0314u);
    agd_mode_set(0);
    EXPECT_EQ(addresses(), before);
}

TEST(Gateway, ADeletedPortGroupReturnsItsPorts)
{
    for (const bool deletesAll : {false, true}) {
        reset(Preset::Gateway);
        if (deletesAll) {
            for (const int enable : {0, 1})
                EXPECT_EQ(aglib_setpolicy(AG_PORT_GROUP_POLICY, enable), 0);
        } else {
            EXPECT_EQ(aglib_pgrm(1), 0);
        }
        AgPortGroup* group = nullptr;
        aglib_getpginfo(0, &group);
        EXPECT_EQ(group->nPorts.count, 6);
        EXPECT_EQ(group->fPorts.count, 10);
        free(group);
    }
}

TEST(Gateway, ADeviceWithARuleUsesTheNPortsThatAreOnline)
{
    reset(Preset::Gateway);
    const Device& device = currentFabric().devices[2];
    gateway().wwnMappings.at(device.portWwn).failoverNPort = 19;
    for (const int nPort : {17, 19, 16}) { // the last one is that of its F-port
        EXPECT_EQ(aglib_getdevicenport(device.portWwn.data()), nPort);
        portDisableAudit(nPort);
    }
}

TEST(Blades, TheirPortsSwapSettingsAndAddresses)
{
    reset(Preset::Chassis);
    PortConfigText text{};
    EXPECT_EQ(portCfgSpeedAudit(0, 7, 0, &text), 0);
    portDisableAudit(1);
    int messages = 0;
    EXPECT_EQ(fswitchPerformBladeSwap({}, 1, 2, &messages), 0);
    EXPECT_EQ(model().ports.at(0).name, "slot2 port0");
    EXPECT_EQ(model().ports.at(0).speed, 32);
    EXPECT_EQ(model().ports.at(48).speed, 16);
    EXPECT_TRUE(fportDisabled({}, 49));
    EXPECT_FALSE(fportDisabled({}, 1));
    EXPECT_EQ(model().records.ports[0].address, 0x013000);
    EXPECT_EQ(findDevice(0x013000)->port, 0);
}

TEST(PortSettings, AreNotChangedByWhatTheyAreAlready)
{
    reset();
    for (int i = 0; i < 2; i++)
        EXPECT_EQ(portCfgQosPortAudit(3, RATE_LIMIT_ON, 4), 0);
    portCfgSetEport(3, 1, 0);
    const auto before = model().ports.at(3).configuration;
    EXPECT_EQ(agd_portcfgnport(3, 0), AG_UNCHANGED);
    EXPECT_EQ(model().ports.at(3).configuration, before);
}

TEST(Mainframe, DoesNotCutTheNamesThatItSendsBack)
{
    reset(Preset::Chassis);
    setMySwitch(2);
    const std::string name = "payroll printer on the second floor";
    model().ports.at(48).name = name;
    FicuConfiguration sent{};
    name.copy(sent.ports[48].name, sizeof sent.ports[48].name);
    EXPECT_EQ(ficu_active_config_update(&sent, nullptr), 0);
    EXPECT_EQ(model().ports.at(48).name, name);
    strcpy(sent.ports[48].name, "payroll");
    EXPECT_EQ(ficu_active_config_update(&sent, nullptr), 0);
    EXPECT_EQ(model().ports.at(48).name, "payroll");
    setMySwitch(0);
}

TEST(Adapters, RegisterTheirPresentAddressAndSpeed)
{
    reset();
    const auto registered = [](uint16_t wanted) {
        for (const auto& [type, value] : registeredAttributes(currentFabric().devices[0]))
            if (type == wanted)
                return mox::RecordReader(value).u32();
        return 0u;
    };
    enum : uint16_t { speed = 3, portId = 0x103 };
    const int32_t domain = 9;
    configSetMyDomain(domain);
    for (const bool enabled : {false, true})
        setSwitchEnabled(*currentSwitch(), enabled);
    PortConfigText text{};
    portCfgSpeedAudit(0, 7, 0, &text);
    EXPECT_EQ(registered(portId), 0x090000u);
    EXPECT_EQ(registered(speed), 0x20u);
}

} // namespace
} // namespace tarix
