#pragma once

#include <cstdint>

namespace mox {

// The `unsupported` mark of a property whose value the document of a change does not give in the property's type. The
// class may ignore the property; if it asks for the value, the change is refused.
constexpr int32_t unreadableValue = -1;

} // namespace mox
