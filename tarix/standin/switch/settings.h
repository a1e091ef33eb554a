// The state of a logical switch that is not in its configuration keys.
#pragma once

#include <map>
#include <set>
#include <string>

#include "tarix/routing.h"
#include "tarix/standin/model.h"

namespace tarix {

// Part of a logical switch, as are Routing and PortLog.
struct SwitchSettings {
    std::string banner;
    std::string fabricName;
    std::string portNameFormat = "S.T.I.A";
    bool persistentPids = false;
    bool highIntegrity = false;
    bool logicalIsls = false;
    int fcoePorts = 0;
    int lirrPort = -1;
    std::set<int> frontDomains; // domains that stand for FC routers in the fabric
};

struct Routing {
    std::set<int> supportedPolicies{APT_PORT_BASED, APT_DEVICE_BASED, APT_EXCHANGE_BASED};
    int policy = APT_EXCHANGE_BASED;
    bool dls = true;
    bool lossless = false;
    bool twoHop = false;
    bool inOrder = false;
    std::map<int, int> delays; // by domain
};

struct PortLog {
    bool running = true;
    std::set<int> disabledEvents;
};

// Part of the model.
struct ChassisSettings {
    std::string messageOfTheDay;
    bool certificateInstalled = true;
    bool fipsMode = false;
};

// Sets the configuration keys of a new logical switch.
void provideFactorySettings(LogicalSwitch&);

// Stores a configuration key without waiting for a commit, as some services do.
inline void storeCommitted(LogicalSwitch& owner, const std::string& key, const ConfigValue& value)
{
    owner.config[key] = owner.committedConfig[key] = value;
}

// Returns the logical switch that a service works on. This is the default switch if the named one does not exist.
inline LogicalSwitch& servedSwitch(LogicalSwitch* named = currentSwitch())
{
    return named ? *named : model().switches.at(0);
}

} // namespace tarix
