// The folder below which the files and commands of the switch lie.
#pragma once

namespace tarix {

// Takes the folder of the parent process, or makes a new one that lasts as long as this process.
void adoptRoot();

bool ownsRoot(); // false when the folder is the parent process's

// Empties this process's own folder and puts the commands of a new switch there.
void renewRoot();

} // namespace tarix
