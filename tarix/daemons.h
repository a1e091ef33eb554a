// The switch OS's own daemons, as far as they answer messages: each service has one handler that works
// on the model. Services of other processes are reached through their sockets.
#pragma once

#include <string>

#include "tarix/ipc.h"

namespace tarix {

// NULL when no daemon of the stand-in has that service name.
const IpcService::Handler* findDaemon(const std::string& service);

} // namespace tarix
