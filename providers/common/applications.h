// The release of the switch OS, and the applications that the switch or a blade hosts with their versions.
#pragma once

#include "core/kit/provider.h"
#include "tarix/fup.h"

namespace mox {

// "9.2.0"; empty when the platform's text has no number, none when it cannot be read.
std::optional<std::string> releaseNumber();

// A list of texts gets their names, a list of entries the primary and secondary version of each.
void mox_fillAppVersions(PropertyGet&, const FupRecord&);

} // namespace mox
