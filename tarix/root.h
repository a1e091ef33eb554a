// The folder below which the files and commands of the switch lie.
#pragma once

namespace tarix {

// Takes the folder of the parent process, or makes a new one that lasts as long as this process.
void adoptRoot();

// Empties this process's own folder and puts the files of a new switch there.
void renewRoot();

} // namespace tarix
