// The applications that the switch or a blade hosts, with their versions.
#pragma once

#include "core/kit/provider.h"
#include "tarix/fup.h"

namespace mox {

// A list of texts gets their names, a list of entries the primary and secondary version of each.
void mox_fillAppVersions(PropertyGet&, const FupRecord&);

} // namespace mox
