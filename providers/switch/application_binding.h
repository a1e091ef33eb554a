// The management application that the chassis is bound to, named by the address of its host. Both Zorvant_Switch and
// Zorvant_snchassis show and change it.
#pragma once

#include "core/kit/provider.h"

namespace mox {

struct BindingRequest {
    std::optional<std::string> address; // empty to unbind
    bool force = false;                 // even if another application is bound
};

void getBoundApplication(PropertyGet&);

// Binds or unbinds the application. A failure is reported as an error of the property.
void applyBinding(const ObjectRequest&, const MOX_PropertyDesc&, const BindingRequest&);

} // namespace mox
