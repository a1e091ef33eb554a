/*
 * Builds the address of the reply schema from the switch's IPv4 address and the configured HTTP
 * port, with "none" as host if the address lookup fails.
 */
#include "core/streams/schema_location.h"

#include "platform/result.h"
#include "platform/switch/configuration.h"
#include "platform/switch/management_addresses.h"

namespace mox {

std::string schemaLocation()
{
    constexpr size_t longest = 78;
    SwitchIpv4Settings settings;
    const bool isKnown = getSwitchIpAddress(settings) == 0;
    const int32_t port = configInteger("http.port", 80);
    return format("http://%s:%d/moxobject.xsd", isKnown ? settings.address.c_str() : "none", port).substr(0, longest);
}

} // namespace mox
