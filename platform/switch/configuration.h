// The configuration database of the current logical switch, and its commit.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "tarix/config.h"

namespace mox {

int32_t configInteger(const char* key, int32_t otherwise = 0);
std::string configText(const char* key, const char* otherwise = "");

// Whether a read fails because the configuration, perhaps an old one, has no such key. For whoever refuses what cannot
// be read: configGet answers both alike.
bool lacksKey(const char* key, ConfigType type);

// Empty where the key lacks, and nothing where it cannot be read.
std::optional<std::string> storedText(const char* key);

// The platform's status: negative or not 0 when the value was not taken.
int storeConfig(const char* key, int32_t value);
int storeConfig(const char* key, const std::string& text);

// Makes what was stored last and puts it into effect; false when the command failed.
[[nodiscard]] bool commitConfigAndApply();

} // namespace mox
