// The services of the standby control processor.
#pragma once

#include <string>

#include "tarix/isc.h"

namespace tarix {

// Registers the answer of a service; define it as a static object. The handler fills the reply and returns the status.
struct IscAnswer {
    using Handler = int (*)(const IscRequest&, std::string& reply);

    IscAnswer(int service, Handler);

    int service;
    Handler handler;
};

} // namespace tarix
