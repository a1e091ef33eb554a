// The classes of the library itself, without those of plug-in modules. Programs know the table as "classes".
#pragma once

#include <span>

#include <mox/class.h>

namespace mox {

extern const std::span<const MOX_ClassEntry> ownClasses;

} // namespace mox
