// Zorvant_Switch: what its properties share when they are read and changed.
//
// Each theme has a source file with a table of rules; the tables are declared here and gathered in
// switch.cpp.
#pragma once

#include "core/kit/provider.h"
#include "platform/switch/management_addresses.h"

namespace mox {

class SwitchGet : public PropertyGet {
public:
    using PropertyGet::PropertyGet;

    // Empty when they cannot be read; the object then says so.
    const AddressTable& addresses();

private:
    std::optional<AddressTable> table;
};

class SwitchSet : public PropertySet {
public:
    using PropertySet::PropertySet;

    // For changes, which are written after the last property. NULL when they cannot be read; the object
    // then says so.
    AddressTable* addresses();

    bool addressesChanged = false;

private:
    std::optional<AddressTable> table;
};

using SwitchRule = PropertyRule<SwitchGet, SwitchSet>;
using SwitchRules = std::span<const SwitchRule>;

extern const SwitchRules switchIdentityRules;
extern const SwitchRules switchStateRules;
extern const SwitchRules switchNameServerRules;
extern const SwitchRules switchAddressRules;

// Whether the object names the current logical switch, as every request has to; else it says why not.
bool mox_ValidateSwitchInstance(MOX_Session*, MOX_Instance&);

} // namespace mox
