// What a logical switch remembers beside its configuration keys.
#pragma once

#include <map>
#include <set>
#include <string>

#include "tarix/routing.h"
#include "tarix/standin/model.h"

namespace tarix {

// Part of a logical switch, as the next two.
struct SwitchSettings {
    std::string banner;
    std::string fabricName;
    std::string portNameFormat = "S.T.I.A";
    bool persistentPids = false;
    bool suspended = false;
    bool highIntegrity = false;
    bool logicalIsls = false;
    int fcoePorts = 0;
    int lirrPort = -1;
    std::set<int> frontDomains; // of FC routers in its fabric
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

// The keys of the configuration database that a new logical switch has.
void provideFactorySettings(LogicalSwitch&);

// The logical switch that a service works on: the default switch when the one that is named does not exist.
inline LogicalSwitch& servedSwitch(LogicalSwitch* named = currentSwitch())
{
    return named ? *named : model().switches.at(0);
}

} // namespace tarix
