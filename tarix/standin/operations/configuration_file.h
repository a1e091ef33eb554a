// The configuration as a text: a header, then sections of settings.
//
//   [switch 128]
//   name:"core1
//   config.fabric.ops.BBCredit:16
//
// A value is a number, or a text after a quotation mark. "%XX" stands for a character that has a meaning in this
// format.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "tarix/standin/model.h"

namespace tarix {

constexpr char configurationHeader[] = "[Tarix configuration]\n";

using Settings = std::map<std::string, ConfigValue>;
using Sections = std::map<std::string, Settings>;

std::string textOf(const Sections&); // without the header
std::optional<Sections> parseConfiguration(const std::string& text, std::string& error);

// These read the settings of the model, and change them. A setting that is not named keeps its value, but keys of the
// configuration database and zones that are not named are removed.
Settings settingsOf(LogicalSwitch&);
void applySettings(const Settings&, LogicalSwitch&);
Settings zoningOf(LogicalSwitch&);
void applyZoning(const Settings&, LogicalSwitch&);
Settings portMapOf(LogicalSwitch&);
void applyPortMap(const Settings&, LogicalSwitch&);
Settings chassisSettings();
void applyChassisSettings(const Settings&);
Settings virtualFabrics();
void applyVirtualFabrics(const Settings&);

} // namespace tarix
