// The commands of the switch OS: scripts that write down how they were called.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace tarix {

// As a static object: what the command of that name, without its folder, does to the model. It gets the
// arguments joined by blanks, at the next call of the switch OS, however the script has ended.
struct CommandEffect {
    CommandEffect(const char* name, void (*apply)(const std::string& arguments));
};

// As a static object: the arguments of the command of that name that are passwords or keys. The log of commands, the
// journal and the command's effect get "***" in their place, also where another command is told to run this one.
// "-p" stands for the word after that option, "--key=" for the rest of a word that begins so, "3" for the third word,
// ",,," for what follows the third comma of a word.
struct SecretArguments {
    SecretArguments(const char* name, std::initializer_list<const char*> arguments);
};

// Those of the families, as far as they are missing or have been changed.
void installCommands();
bool isIntactCommand(std::string_view absolute);

// From now on, commands in the present root folder are noticed.
void watchCommands();

// Puts the commands that have run since into the journal, and what they change into the model.
void noticeCommands();

} // namespace tarix
