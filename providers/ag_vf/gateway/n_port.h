// Zorvant_AGNPort: which F-ports are mapped to an N-port.
#pragma once

#include "providers/ag_vf/gateway/gateway_service.h"

namespace mox {

constexpr char invalidFPortList[] = "Invalid Fport list";
constexpr char noPreferredFPorts[] = "could not get prefnport information";

// The port that the REST key names. Refuses the request when there is none.
int32_t nPortIn(const ObjectRequest&);

// These refuse the request when the port is not an N-port, or when its record cannot be read. `codeWithout` is the
// code of the error for a missing record.
void requireNPort(const ObjectRequest&, int32_t port);
Allocated<AgNPortInfo> nPortInfo(const ObjectRequest&, int32_t port, int32_t codeWithout = MOX_FAILED);

inline AgPorts currentFPortsOf(const AgNPortInfo& info)
{
    return portsOf({info.currentFPortCount, info.currentFPorts});
}
inline AgPorts configuredFPortsOf(const AgNPortInfo& info)
{
    return portsOf({info.configuredFPortCount, info.configuredFPorts});
}
inline AgPorts staticFPortsOf(const AgNPortInfo& info)
{
    return portsOf({info.staticFPortCount, info.staticFPorts});
}
std::optional<AgPorts> preferredFPortsOf(int32_t nPort);

// These change the F-ports of an N-port, or leave all of them as they were. They fail with a code of the service, or
// with -1 and their own text.
enum class Mapping { Add, Replace };
MOX_Result addFPortsToMapping(int32_t nPort, std::string_view fPorts, Mapping);
MOX_Result delMappedFPorts(int32_t nPort, std::string_view fPorts);
MOX_Result addPreferredFPorts(const ObjectRequest&, int32_t nPort, std::string_view fPorts);
MOX_Result delPreferredFPorts(int32_t nPort, std::string_view fPorts);

// Fails unless all ports can be F-ports of the N-port.
MOX_Result checkFPorts(int32_t nPort, const AgPorts&);

bool checkForSameMapping(const AgPorts&, const AgPorts&);

} // namespace mox
