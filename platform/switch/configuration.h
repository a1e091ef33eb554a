// Stores and commits settings in the configuration database of the current logical switch.
#pragma once

#include <cstdint>
#include <string>

namespace mox {

int32_t configInteger(const char* key, int32_t otherwise = 0);
std::string configText(const char* key, const char* otherwise = "");

// These return the platform's status: anything but 0 means that the value was not stored.
int storeConfig(const char* key, int32_t value);
int storeConfig(const char* key, const std::string& text);

// Commits the stored settings and puts them into effect. Returns false when the command has failed.
[[nodiscard]] bool commitConfigAndApply();

} // namespace mox
