// Zorvant_Switch: data that its properties share while they are read or changed.
//
// The properties are grouped by theme. Each theme has a source file with a table of rules. The tables are declared
// here, and switch.cpp joins them.
#pragma once

#include "core/kit/as_read.h"
#include "core/kit/rule_table.h"
#include "platform/switch/interop_mode.h"
#include "providers/common/management_address_properties.h"
#include "providers/switch/application_binding.h"
#include "tarix/chassis.h"
#include "tarix/fup.h"

namespace mox {

constexpr int modelWithApplications = 55;

// Data of the Ethernet service about the switch.
struct EnodeInfo {
    std::string macAddress;
    uint32_t enodes = 0;
    uint32_t domain = 0;
};
struct LacpInfo {
    uint16_t priority = 0;
    std::string macAddress;
};

// Both functions refuse the request if the service fails.
EnodeInfo readEnodeInfo(const ObjectRequest&);              // empty without FCoE
std::optional<LacpInfo> readLacpInfo(const ObjectRequest&); // nothing without LACP

struct LsanTags {
    int32_t status = 0;
    std::optional<int32_t> count;
    std::optional<std::vector<MapEntry>> names;
};

// The routing policy and the load-sharing mode depend on each other, and are applied together.
struct RoutingRequest {
    std::optional<int32_t> policy;
    std::optional<int32_t> dlsMode;
    int32_t currentPolicy = 0; // set only if a policy is requested
    bool invalid = false;      // one of the two is invalid, so neither is applied
};

// The constructors of SwitchGet and SwitchSet read the data that several properties share, whichever properties the
// request names. Data that cannot be read stays empty, and is an error of the operation. For data of the Ethernet
// service, this error also ends the request.

class SwitchGet : public PropertyGet {
public:
    SwitchGet(MOX_Session*, MOX_Instance&);

    AddressTable addresses{};
    const int model = sysconModel();
    FupRecord firmware{}; // versions of the hosted applications; zeros on models without any
    EnodeInfo enodeInfo;
    std::optional<LacpInfo> lacpInfo;
    std::optional<LsanTags> lsanTags; // read by the first property that needs them
};

class SwitchSet : public PropertySet {
public:
    SwitchSet(MOX_Session*, MOX_Instance&);

    // The management addresses. They are written after the last property if they could be read and have changed.
    AddressTable addresses{};
    bool addressesRead;
    const AddressTable formerAddresses{addresses}; // as they were before the request
    bool addressesChanged = false;
    const char* ipfcFailure = nullptr; // error text for a failed write, set if an IPFC interface has changed

    bool isShownDisabled = false;     // whether the request has the switch as disabled, be it only as it was read
    std::optional<bool> lastEnabling; // whether the last order so far for its state was to enable it
    bool nameServersDone = false;     // whether domain name and DNS servers have been applied, both together

    // Changes that are applied after the last property.
    BindingRequest binding;
    std::optional<int32_t> interopMode;
    int32_t domainOffset = InteropMode().domainOffset;
    RoutingRequest routing;
    bool agModeChangeDone = false; // done or tried, since a request changes the mode only once
    struct Reboot {
        const MOX_PropertyDesc* cause;
        const char* reason;
    };
    std::optional<Reboot> reboot;
};

// Enables or disables the switch. A failure is an error of the property.
void enableSwitch(SwitchSet&, bool enabled);

// Whether the request wants the switch disabled: the last order decides. Without any, one that is shown as disabled, as
// it is, stays so.
bool wantsDisabled(const SwitchSet&);

// Returns the properties that show whether the switch is enabled, and those that would enable it with what decides
// about them. Also notes what they show.
std::pair<Setting, Setting> switchState(SwitchSet&);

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

// Runs before the first property of a Set. Fails the call if the request has two different Access Gateway modes.
void checkAccessGatewayMode(const MOX_Instance&);

// These run after the last property of a Set.
void applyInteropMode(SwitchSet&);
void applyRouting(SwitchSet&);
void rebootForAccessGatewayMode(SwitchSet&);

// Checks that the object names the current logical switch, as in every request. If not, the object gets an error.
bool mox_ValidateSwitchInstance(MOX_Session*, MOX_Instance&);

} // namespace mox
