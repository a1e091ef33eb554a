// Functions for programs that run on a switch as well as on the stand-in.
#pragma once

#include <string>
#include <string_view>

namespace tarix {

// Converts an absolute path of the switch to the path below the folder that MOX_ROOT names.
std::string path(std::string_view absolute);

// The presets of the stand-in, as "a|b|c".
std::string presetNames();

// Chooses a preset. Call it before any other function. False for an unknown preset.
bool choosePreset(std::string_view name);

} // namespace tarix
