// For tests and examples: which switch this is, which calls fail, and what has happened.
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

// A new switch with an empty journal, and only its own files below the root folder.
void reset(Preset = Preset::FixedPort);

// The next calls of a function return the code, NULL where they return a pointer, and do nothing.
void fail(const std::string& function, int code, int times = 1);

// Guards the model and the journal while threads call the switch OS.
std::recursive_mutex& mutex();

enum class Event {
    Sent,      // "<service> <message>", or "ct <wwn> <opcode>"
    Run,       // a command with its arguments
    Committed, // "switch <number>"
    Raised,    // "<message> <text>"
    Logged,
};

// In the order in which they happened.
std::vector<std::string> journal(Event);
void note(Event, std::string text);

// A command of the switch OS: the journal shows it, then the shell lines run.
void installCommand(const std::string& path, const std::string& shellLines = "");

// Event times as the switch services share them: word 0 to 7 of a logical switch, or word 0 to 2 of
// the chassis (-1).
void setEventTime(int logicalSwitch, int word, uint32_t time);

} // namespace tarix
