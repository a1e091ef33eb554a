// The commands of the switch OS: scripts that write down how they were called.
#pragma once

#include <string>
#include <string_view>

namespace tarix {

// As a static object: what the command of that name, without its folder, does to the model. It gets the
// arguments joined by blanks, at the next call of the switch OS, however the script has ended.
struct CommandEffect {
    CommandEffect(const char* name, void (*apply)(const std::string& arguments));
};

// Those of the families, as far as they are missing or have been changed.
void installCommands();
bool isIntactCommand(std::string_view absolute);

// From now on, commands in the present root folder are noticed.
void watchCommands();

// Puts the commands that have run since into the journal, and what they change into the model.
void noticeCommands();

} // namespace tarix
