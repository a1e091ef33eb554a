// Zorvant_Switch: what its properties share when they are read and changed.
//
// Each theme has a source file with a table of rules; the tables are declared here and gathered in
// switch.cpp.
#pragma once

#include "core/kit/provider.h"
#include "platform/switch/management_addresses.h"
#include "tarix/chassis.h"
#include "tarix/fup.h"

namespace mox {

// Both ask for what several properties share when they are made, before the first property and whichever
// properties the request names. What cannot be read is an error of the operation, and stays empty.

class SwitchGet : public PropertyGet {
public:
    SwitchGet(MOX_Session*, MOX_Instance&);

    AddressTable addresses{};
    const int model = sysconModel();
    FupRecord firmware{}; // of the whole switch; only on the model that has applications of its own
};

class SwitchSet : public PropertySet {
public:
    SwitchSet(MOX_Session*, MOX_Instance&);

    // Written after the last property, when they were read and have changed.
    AddressTable addresses{};
    bool addressesRead;
    bool addressesChanged = false;
    const char* ipfcFailure = nullptr; // when an IPFC interface has changed: how to say that the write failed
};

// False when they cannot be read; the operation then has an error with that text.
bool readAddresses(const ObjectRequest&, AddressTable&, const char* failure = "Could not get IP addresses\n");

using SwitchRule = PropertyRule<SwitchGet, SwitchSet>;
using SwitchRules = std::span<const SwitchRule>;

extern const SwitchRules switchIdentityRules;
extern const SwitchRules switchStateRules;
extern const SwitchRules switchNameServerRules;
extern const SwitchRules switchAddressRules;

// Whether the object names the current logical switch, as every request has to; else it says why not.
bool mox_ValidateSwitchInstance(MOX_Session*, MOX_Instance&);

} // namespace mox
