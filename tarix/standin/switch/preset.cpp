// The settings of a new switch, and the effects of changes to its state and its configuration.
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/events.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/switch/settings.h"

namespace tarix {
namespace {

constexpr std::pair<const char*, int32_t> factorySettings[] = {
    {"fabric.ops.R_A_TOV", 10000},      {"fabric.ops.E_D_TOV", 2000},
    {"fabric.ops.wan_tov", 0},          {"fabric.ops.max_hops", 7},
    {"fabric.ops.dataFieldSize", 2112}, {"fabric.ops.BBCredit", 16},
    {"switch.edgeHoldTime", 220},       {"switch.persistentDisable", 0},
    {"zoning.FabLockTimeout", 5},       {"lantrex.session.ttl", 7200},
    {"vyx.sddqChassisLimit", 10},       {"cfgload.secure", 0},
    {"sysrm.keepalive.period", 1},      {"mgmtport.config", 0},
    {"mgmtport.poll.interval", 60},
};

// Lists of log messages and their modules.
constexpr const char* emptyLists[] = {"raslog.msg.sev", "raslog.mod.filter", "raslog.msg.filter", "raslog.msg.enable",
                                      "syslog.int.msg.enable"};

// Keys that have the same value in all logical switches.
constexpr const char* chassisKeys[] = {
    "cfgload.firmware_sync",  "cfgload.secure",        "cfgload.cfgfile_suffix",  "lantrex.session.ttl",
    "vyx.csctlMode",          "vyx.sddqChassisLimit",  "vyx.vTapQosHiZnCompMode", "Custom.index",
    "sysrm.keepalive.period", "raslog.msg.sev",        "raslog.mod.filter",       "raslog.msg.filter",
    "raslog.msg.enable",      "syslog.int.msg.enable", "mgmtport.config",         "mgmtport.poll.interval",
};

void shareChassisKeys(const LogicalSwitch& from, LogicalSwitch& to)
{
    for (const char* key : chassisKeys)
        if (const auto found = from.committedConfig.find(key); found != from.committedConfig.end() && &from != &to)
            storeCommitted(to, key, found->second);
}

const PresetShare share(Stage::Settings, [](Preset) {
    for (auto& [number, one] : model().switches) {
        provideFactorySettings(one);
        one.part<SwitchSettings>().fabricName = "fabric" + std::to_string(one.fabricId);
    }
    storeCommitted(model().switches.at(0), "http.BoundApplication", std::string());
});

const Listener<SwitchCreated> furnish([](const SwitchCreated& created) {
    provideFactorySettings(created.logicalSwitch);
    if (const LogicalSwitch* first = findSwitch(0))
        shareChassisKeys(*first, created.logicalSwitch);
});

const Listener<ConfigurationCommitted> spread([](const ConfigurationCommitted& committed) {
    for (auto& [number, other] : model().switches)
        shareChassisKeys(committed.logicalSwitch, other);
});

// Part of a disabled logical switch. The state of its fabric, which it gets back when it is enabled.
struct LeftFabric {
    int fabricState = 5;
};

const Listener<SwitchStateChanged> follow([](const SwitchStateChanged& changed) {
    const LogicalSwitch& one = changed.logicalSwitch;
    SwitchRecord& record = model().records.switches[one.number];
    if (!one.enabled) {
        one.part<LeftFabric>().fabricState = std::exchange(record.fabricState, 0);
        return;
    }
    record.fabricState = one.part<LeftFabric>().fabricState;
    if (isGateway())
        return; // its devices have their addresses from the fabric's switches
    for (Device& device : one.part<Fabric>().devices)
        if (!device.remote)
            device.portId = record.domain << 16 | (device.portId & 0xffff);
});

const ClassRights chassisRights({"Zorvant_ConfigureConfig", "Zorvant_snchassis"}, Context::Chassis);
const ClassRights zoningRights({"Zorvant_ConfigureZone"}, Context::LogicalSwitch, {{"zoneadmin", Access::Modify}});

} // namespace

void provideFactorySettings(LogicalSwitch& owner)
{
    for (const auto& [key, value] : factorySettings)
        storeCommitted(owner, key, value);
    for (const char* key : emptyLists)
        storeCommitted(owner, key, std::string());
    storeCommitted(owner, "switch.xisluse", owner.usesBaseSwitch);
}

} // namespace tarix
