// Zorvant_AGNPort: which F-ports are mapped to an N-port.
#pragma once

#include "providers/ag_vf/gateway/gateway_service.h"

namespace mox {

constexpr char invalidFPortList[] = "Invalid Fport list";
constexpr char noPreferredFPorts[] = "could not get prefnport information";

// The port that the REST key names; else the request is refused.
int32_t nPortIn(const ObjectRequest&);

// These two refuse the request when the port is none, or when its record cannot be had.
void requireNPort(const ObjectRequest&, int32_t port);
Allocated<AgNPortInfo> nPortInfo(const ObjectRequest&, int32_t port, int32_t codeWithout = MOX_FAILED);

std::optional<AgPorts> preferredFPortsOf(int32_t nPort);

// The writers take the F-ports as text. They fail with -1 and a text of their own, or with a code of the service;
// the switch is then as it was.
enum class Mapping { Add, Replace };
MOX_Result addFPortsToMapping(int32_t nPort, std::string_view fPorts, Mapping);
MOX_Result delMappedFPorts(int32_t nPort, std::string_view fPorts);
MOX_Result addPreferredFPorts(const ObjectRequest&, int32_t nPort, std::string_view fPorts);
MOX_Result delPreferredFPorts(int32_t nPort, std::string_view fPorts);

// Whether the ports can be F-ports of that N-port.
MOX_Result checkFPorts(int32_t nPort, const AgPorts&);

bool checkForSameMapping(const AgPorts&, const AgPorts&);

} // namespace mox
