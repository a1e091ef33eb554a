// What a program may ask of the system that it runs on, be that a switch or the stand-in.
#pragma once

#include <string>
#include <string_view>

namespace tarix {

// Where an absolute path of the switch lies: below the folder named by MOX_ROOT.
std::string path(std::string_view absolute);

// The kinds of switch that the process can be, as "a|b|c".
std::string presetNames();

// Makes the process a switch of that kind, before anything else is called. False: there is no such kind.
bool choosePreset(std::string_view name);

} // namespace tarix
