// Stores and commits settings in the configuration database of the current logical switch.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "tarix/config.h"

namespace mox {

int32_t configInteger(const char* key, int32_t otherwise = 0);
std::string configText(const char* key, const char* otherwise = "");

// Whether a key is missing, as it can be in an old configuration. configGet gives the same result for a missing key and
// a failed read, and only the latter is a reason to refuse a change.
bool lacksKey(const char* key, ConfigType type);

// Returns the stored number, `otherwise` when the key is missing, or nothing when it cannot be read.
std::optional<int32_t> storedInteger(const char* key, int32_t otherwise = 0);

// Returns the stored text, an empty text when the key is missing, or nothing when it cannot be read.
std::optional<std::string> storedText(const char* key);

// These return 0, or the platform's status if the value was not stored.
int storeConfig(const char* key, int32_t value);
int storeConfig(const char* key, const std::string& text);

// Commits the stored settings and puts them into effect. Returns false when the command has failed.
[[nodiscard]] bool commitConfigAndApply();

} // namespace mox
