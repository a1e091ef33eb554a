// Zorvant_Switch: what its properties share when they are read and changed.
//
// Each theme has a source file with a table of rules; the tables are declared here and gathered in
// switch.cpp.
#pragma once

#include "core/kit/rule_table.h"
#include "platform/switch/interop_mode.h"
#include "platform/switch/management_addresses.h"
#include "providers/switch/application_binding.h"
#include "tarix/chassis.h"
#include "tarix/fup.h"

namespace mox {

constexpr int modelWithApplications = 55;
constexpr int32_t featureNotActive = 0xff1009;

// What the Ethernet service says of the switch.
struct EnodeInfo {
    std::string macAddress;
    uint32_t enodes = 0;
    uint32_t domain = 0;
};
struct LacpInfo {
    uint16_t priority = 0;
    std::string macAddress;
};

// A failure refuses the request.
EnodeInfo readEnodeInfo(const ObjectRequest&);              // empty without FCoE
std::optional<LacpInfo> readLacpInfo(const ObjectRequest&); // none without LACP

struct LsanTags {
    int32_t status = 0;
    std::optional<int32_t> count;
    std::optional<std::vector<MapEntry>> names;
};

// The routing policy and the load-sharing mode depend on each other, and are applied together.
struct RoutingRequest {
    std::optional<int32_t> policy;
    std::optional<int32_t> dlsMode;
    int32_t currentPolicy = 0; // known when a policy is requested
    bool invalid = false;      // one of the two: neither is applied
};

// Both ask for what several properties share when they are made, before the first property and whichever
// properties the request names. What cannot be read is an error of the operation, and stays empty.

class SwitchGet : public PropertyGet {
public:
    SwitchGet(MOX_Session*, MOX_Instance&);

    AddressTable addresses{};
    const int model = sysconModel();
    FupRecord firmware{}; // of the whole switch; only on the model that has applications of its own
    EnodeInfo enodeInfo;
    std::optional<LacpInfo> lacpInfo;
    std::optional<LsanTags> lsanTags; // read by the first property that needs them
};

class SwitchSet : public PropertySet {
public:
    SwitchSet(MOX_Session*, MOX_Instance&);

    // Written after the last property, when they were read and have changed.
    AddressTable addresses{};
    bool addressesRead;
    bool addressesChanged = false;
    const char* ipfcFailure = nullptr; // when an IPFC interface has changed: how to say that the write failed

    std::optional<bool> enabledState; // the last that a property has asked for
    bool nameServersDone = false;     // both of their properties, with the first of them

    // What takes effect after the last property.
    BindingRequest binding;
    std::optional<int32_t> interopMode;
    int32_t domainOffset = InteropMode().domainOffset;
    RoutingRequest routing;
    bool agModeChangeDone = false; // or tried: at most once a request
    struct Reboot {
        const MOX_PropertyDesc* cause;
        const char* reason;
    };
    std::optional<Reboot> reboot;
};

// Enables or disables the switch; a failure is an error of the property.
void enableSwitch(SwitchSet&, bool enabled);

// False when they cannot be read; the operation then has an error with that text.
bool readAddresses(const ObjectRequest&, AddressTable&, const char* failure = "Could not get IP addresses\n");

using SwitchRule = PropertyRule<SwitchGet, SwitchSet>;
using SwitchRules = std::span<const SwitchRule>;

extern const SwitchRules switchIdentityRules;
extern const SwitchRules switchStateRules;
extern const SwitchRules switchNameServerRules;
extern const SwitchRules switchAddressRules;
extern const SwitchRules switchGatewayRules;
extern const SwitchRules switchTimeRules;
extern const SwitchRules switchServerRules;
extern const SwitchRules switchFabricParameterRules;
extern const SwitchRules switchAccessGatewayRules;
extern const SwitchRules switchLogicalRules;
extern const SwitchRules switchServiceRules;
extern const SwitchRules switchCapabilityRules;
extern const SwitchRules switchRoutingRules;
extern const SwitchRules switchModeRules;
extern const SwitchRules switchEthernetRules;

// Before the first property of a Set: a request whose two Access Gateway modes disagree fails.
void checkAccessGatewayMode(const MOX_Instance&);

// After its last one.
void applyInteropMode(SwitchSet&);
void applyRouting(SwitchSet&);
void rebootForAccessGatewayMode(SwitchSet&);

// Whether the object names the current logical switch, as every request has to; else it says why not.
bool mox_ValidateSwitchInstance(MOX_Session*, MOX_Instance&);

} // namespace mox
