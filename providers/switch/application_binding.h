// The management application that the chassis is bound to, by the address of its host. The switch class
// and the class sn-chassis both show and change it.
#pragma once

#include "core/kit/provider.h"

namespace mox {

struct BindingRequest {
    std::optional<std::string> address; // empty: unbind
    bool force = false;                 // also when another application is bound
};

void getBoundApplication(PropertyGet&);

// A failure becomes an error of that property.
void applyBinding(const ObjectRequest&, const MOX_PropertyDesc&, const BindingRequest&);

} // namespace mox
