// What the login classes for clients without REST need of the server classes.
#pragma once

#include "core/kit/provider.h"
#include "tarix/login.h"

namespace mox {

// Sets the property to the number of servers, as a text.
void getServerCount(PropertyGet&, SecServerKind);

// Moves the servers that the property names, separated by ";", to the first places. A failure adds an error to the
// request, which goes on.
void changeOrder(const ObjectRequest&, const MOX_PropertyDesc& order, SecServerKind);

} // namespace mox
