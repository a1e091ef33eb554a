// The folder below which the files and commands of the switch lie.
#pragma once

#include <string>
#include <vector>

namespace tarix {

// Takes the folder of the parent process, or makes a new one that lasts as long as this process.
void adoptRoot();

// "NAME=value", for the commands of the switch.
std::vector<std::string> variablesOfCommands();

bool ownsRoot(); // false when the folder is the parent process's

// Empties this process's own folder and puts the commands of a new switch there.
void renewRoot();

} // namespace tarix
