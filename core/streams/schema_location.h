// What XML replies, streamed or not, say about the switch that answers.
#pragma once

#include <string>

namespace mox {

// "http://10.0.0.1:80/moxobject.xsd"
std::string schemaLocation();

inline constexpr char schemaInstanceNamespace[] = "http://www.w3.org/2001/XMLSchema-instance";

} // namespace mox
