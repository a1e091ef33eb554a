// Addresses of the platform's daemons on this control processor.
#pragma once

#include <string_view>

#include "platform/result.h"
#include "tarix/ipc.h"

namespace mox {

constexpr char daemonService[] = "MOXDIPC"; // the library's own daemon, moxd

inline IpcAddress serviceAddress(std::string_view name)
{
    IpcAddress address{myNode(), 1024, {}};
    copyText(address.service, name);
    return address;
}

} // namespace mox
