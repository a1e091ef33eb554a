// For tests and examples: chooses the preset, lets calls fail, and shows what has happened.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "tarix/setup.h"
#include "tarix/standin/model.h"

namespace tarix {

enum class Preset {
    FixedPort, // 64 ports, one logical switch
    Chassis,   // 12 slots, two control processors, virtual fabrics with a base switch
    Gateway,   // the fixed-port switch in Access Gateway mode
};

std::vector<Preset> allPresets();
const char* presetName(Preset);
std::optional<Preset> findPreset(std::string_view name);

// Starts again with a new switch, an empty journal, and only the new switch's files below the root folder.
void reset(Preset = Preset::FixedPort);

// Makes the next calls of a function do nothing and return the code, or NULL if the function returns a pointer.
void fail(const std::string& function, int code, int times = 1);

// Locks the model and the journal while other threads call the switch OS.
std::recursive_mutex& mutex();

enum class Event {
    Sent,      // "<service> <message>", or "ct <wwn> <opcode>"
    Run,       // a command with its arguments
    Committed, // "switch <number>"
    Raised,    // "<message> <text>"
    Logged,
};

// The events of one kind, in the order in which they happened.
std::vector<std::string> journal(Event);
void note(Event, std::string text);

// Installs a command of the switch OS, which appears in the journal and then runs the shell lines.
void installCommand(const std::string& path, const std::string& shellLines = "");

// Sets one of the event times that the switch services share: word 0 to 7 of a logical switch, or word 0 to 2 of the
// chassis (-1).
void setEventTime(int logicalSwitch, int word, uint32_t time);

} // namespace tarix
