// The Access Gateway of the gateway preset, and the gateways and logical ISLs of the other presets.
#include "tarix/lf.h"
#include "tarix/port.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/ag_vf/logical_links.h"
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/switch/settings.h"

namespace tarix {
namespace {

// Makes a port an N-port that is logged in at a port of another switch.
void attachNPort(int port, int domain, int portThere)
{
    const uint32_t other = neighbour + domain;
    PortRecord& record = bringOnline(port, PortRecord::F_PORT, portWwn(portThere, other), switchWwn(other));
    record.address = domain << 16 | portThere << 8;
    model().ports.at(port).neighbourPort = portWwn(portThere, other);
}

// Attaches a device to an F-port. Its address follows that of the N-port.
void attachBehindGateway(int fPort)
{
    attachDevice(fPort);
    Device& device = currentSwitch()->part<Fabric>().devices.back();
    const int alpa = fPort + 1;
    device.portId = model().records.ports[configuredNPort(fPort)].address | alpa;
    model().records.ports[fPort].address = device.portId;
    gateway().alpas[fPort][device.portWwn] = alpa;
}

// The N-ports are 16 to 21, of which the last two have no link. F-ports 0 to 7 have devices.
void equipGateway()
{
    for (int port = 16; port <= 21; port++)
        model().ports.at(port).configuration[0] |= PORT_G_LOCKED | PORT_E_DISABLED;
    attachNPort(16, 2, 4);
    attachNPort(17, 2, 5);
    attachNPort(18, 3, 4);
    attachNPort(19, 3, 5);

    AccessGateway& state = gateway();
    state.policies.insert(AG_ADS_POLICY);
    state.nPortMap = {{16, {0, 1}}, {17, {2, 3}}, {18, {4, 5}}, {19, {6}}, {20, {8, 9}}};
    state.staticNPort = {{7, 19}};
    state.preferredNPort = {{0, 17}};
    state.groups[0].fPorts = {0, 1, 2, 3, 8, 9};
    state.groups[1] = {.name = "backup", .modes = AG_LOAD_BALANCING, .nPorts = {18, 19}, .fPorts = {4, 5, 6, 7}};
    for (int port = 0; port < 8; port++)
        attachBehindGateway(port);

    const auto& devices = currentSwitch()->part<Fabric>().devices;
    state.allowed[1] = {AG_ALLOW_LISTED, {devices[1].portWwn}};
    AgWwnMapping& mapping = state.wwnMappings[devices[2].portWwn] = wwn_default_mapping;
    std::copy(devices[2].portWwn.begin(), devices[2].portWwn.end(), mapping.wwn);
    mapping.nPort = 17;
    mapping.failoverNPort = 16;
}

// Makes the device at a port a gateway, with another gateway behind it.
void addGateways(int port)
{
    const Wwn edge = switchWwn(neighbour + 0x81);
    findSwitch(0)->part<FabricGateways>().gateways = {
        {"gateway1", switchWwn(neighbour + 0x80), "http://192.0.2.80", "", {port}, false, {edge}},
        {"gateway2", edge, "192.0.2.81", "2001:db8::81", {}, true, {}},
    };
}

void addLogicalLinks()
{
    constexpr int peerDown = 3;
    findSwitch(1)->part<SwitchSettings>().logicalIsls = true;
    findSwitch(1)->part<LogicalLinks>().links = {
        {448, LFM_LINK_ONLINE, switchWwn(neighbour + 12), {64, 65}},
        {449, peerDown, switchWwn(neighbour + 13), {}},
    };
}

const PresetShare share(Stage::Links, [](Preset preset) {
    if (preset == Preset::Gateway)
        return equipGateway();
    addGateways(preset == Preset::Chassis ? 2 : 7);
    if (preset == Preset::Chassis)
        addLogicalLinks();
});

const ClassRights
    rights({"Zorvant_LogicalSwitch", "Zorvant_LSMember"}, Context::Chassis,
           {{"switchadmin", Access::Observe}, {"operator", Access::Observe}, {"basicswitchadmin", Access::Observe}});

} // namespace
} // namespace tarix
