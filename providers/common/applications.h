// The release of the switch OS, and the versions of the applications on a switch or blade.
#pragma once

#include "core/kit/provider.h"
#include "tarix/fup.h"

namespace mox {

// The release number, such as "9.2.0". It is empty when the platform's text has no number, and has no value when the
// text cannot be read.
std::optional<std::string> releaseNumber();

// Fills a list of texts with the names of the applications, or a list of entries with the primary and secondary version
// of each.
void mox_fillAppVersions(PropertyGet&, const FupRecord&);

} // namespace mox
