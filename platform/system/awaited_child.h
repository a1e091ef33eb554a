// A command that must not be cut short, and of which only the beginning is waited for.
#pragma once

#include "platform/system/child.h"

namespace mox {

enum class Awaited {
    NotStarted,
    Said,   // it may still be running
    Ended,  // without having said it
    Silent, // for the whole time limit; it runs on
};

// Starts a program and waits until its standard output holds the text. Nobody waits for its end.
Awaited startAndAwait(const std::vector<std::string>& arguments, std::string_view text, TimeLimit = {});

} // namespace mox
