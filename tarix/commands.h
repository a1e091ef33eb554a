// The commands of the switch OS: scripts that write down how they were called.
#pragma once

namespace tarix {

void installCommands();

// From now on, commands in the present root folder are noticed.
void watchCommands();

// Puts the commands that have run since into the journal, and what they change into the model.
void noticeCommands();

} // namespace tarix
