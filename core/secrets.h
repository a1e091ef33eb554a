// Passwords and other secrets among the properties.
#pragma once

#include <mox/property.h>

namespace mox {

// Texts that clients send and nobody is shown again: their names end in "password" or "secret".
bool isSecret(const MOX_PropertyDesc&);

} // namespace mox
