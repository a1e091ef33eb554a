// The folder below which the files and commands of the switch lie.
#pragma once

namespace tarix {

// Takes the folder of the parent process, or makes a new one that lasts as long as this process.
void adoptRoot();

bool ownsRoot(); // not when it is the parent's

// Empties this process's own folder and puts the commands of a new switch there.
void renewRoot();

} // namespace tarix
