// The configuration database of the current logical switch, and its commit.
#pragma once

#include <cstdint>
#include <string>

namespace mox {

int32_t configInteger(const char* key, int32_t otherwise = 0);
std::string configText(const char* key, const char* otherwise = "");

// The platform's status: negative or not 0 when the value was not taken.
int storeConfig(const char* key, int32_t value);
int storeConfig(const char* key, const std::string& text);

// Makes what was stored last and puts it into effect; false when the command failed.
[[nodiscard]] bool commitConfigAndApply();

} // namespace mox
