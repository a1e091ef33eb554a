// The commands of the switch OS are scripts, which log how they were called.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace tarix {

// A static object of this type defines what a command does to the model. The name is without the folder. `apply` runs
// at the next call of the switch OS, even if the script has failed, and gets the arguments joined by blanks.
struct CommandEffect {
    CommandEffect(const char* name, void (*apply)(const std::string& arguments));
};

// A static object of this type names the arguments of a command that are passwords or keys. The log of commands, the
// journal and the command's effect get "***" in their place, also when another command gets this one as arguments.
// "-p" stands for the word after that option, "--key=" for the rest of a word that begins so, "3" for the third word,
// ",,," for what follows the third comma of a word.
struct SecretArguments {
    SecretArguments(const char* name, std::initializer_list<const char*> arguments);
};

// Installs the families' commands that are missing or have been changed.
void installCommands();
bool isIntactCommand(std::string_view absolute);

// Begins a new log of the commands that this process starts, and watches it.
void watchCommands();

// Adds the commands that have run since the last call to the journal, and applies their effects to the model.
void noticeCommands();

} // namespace tarix
