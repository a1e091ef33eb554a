// The switch OS's own daemons, as far as they answer messages. Services of other processes are reached
// through their sockets.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>

#include "tarix/ipc.h"

namespace tarix {

// As a static object: the answer of a service to one message. It runs with the model guarded. Without a reply
// the next one for that message is asked, and after the last the sender's call fails, as after fail(service).
struct DaemonAnswer {
    using Handler = std::optional<std::string> (*)(const IpcRequest&);

    DaemonAnswer(const char* service, int32_t message, Handler);
};

// Big-endian words of a message; 0 beyond its end.
uint32_t wordOf(const std::string& data, size_t index);
std::string words(std::initializer_list<int32_t>);

bool isDaemon(const std::string& service);
std::optional<std::string> askDaemon(const std::string& service, const IpcRequest&);

} // namespace tarix
