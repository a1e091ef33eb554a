// What the configuration classes of the older model need of their servers.
#pragma once

#include "core/kit/provider.h"
#include "tarix/login.h"

namespace mox {

// The number of servers, as a text.
void getServerCount(PropertyGet&, SecServerKind);

// Moves the servers that the property names, with ";" between them, to the first places. Failures are errors of
// the request, which goes on.
void changeOrder(const ObjectRequest&, const MOX_PropertyDesc& order, SecServerKind);

} // namespace mox
