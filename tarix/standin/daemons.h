// The daemons of the switch OS, which answer messages within this process. Services of other processes are reached
// through their sockets.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>

#include "tarix/ipc.h"

namespace tarix {

// A static object of this type defines the answer of a service to one message. The handler runs with the model locked.
// If it returns nothing, the next one for that message is asked, and after the last one the sender's call fails.
// fail() with the name of the service makes the sender's call fail, too.
struct DaemonAnswer {
    using Handler = std::optional<std::string> (*)(const IpcRequest&);

    DaemonAnswer(const char* service, int32_t message, Handler);
};

// Reads and writes the big-endian words of a message. A word beyond its end reads as 0.
uint32_t wordOf(const std::string& data, size_t index);
std::string words(std::initializer_list<int32_t>);

bool isDaemon(const std::string& service);
std::optional<std::string> askDaemon(const std::string& service, const IpcRequest&);

} // namespace tarix
