// For a command that must not be cut short, when only its beginning matters to the caller.
#pragma once

#include "platform/system/child.h"

namespace mox {

enum class Awaited {
    NotStarted,
    Said,   // the text has come; the program may still be running
    Ended,  // the program has ended without the text
    Silent, // the text has not come within the time limit; the program runs on
};

// Starts a program and waits until its standard output holds the text. The program's end is not awaited.
Awaited startAndAwait(const std::vector<std::string>& arguments, std::string_view text, TimeLimit = {});

} // namespace mox
