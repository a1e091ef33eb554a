// Attaches devices and other switches to the ports of the presets.
#pragma once

#include <initializer_list>

#include "tarix/standin/fabric/fabric.h"

namespace tarix {

// Brings a port online, and sets its media, its address and the data of the other end.
PortRecord& bringOnline(int port, uint32_t kind, const Wwn& peerPort, const Wwn& peerNode);

// To be called after a change of its logical switch or its area: the port and its devices get other addresses.
void updateAddress(int port);

void attachDevice(int port);             // a host at an odd port, storage at an even one, with its adapter
void addNpivLogins(int port, int count); // logins for virtual machines of the host at the port
void attachRemoteDevice(int logicalSwitch, int domain, int port);
void registerHba(int logicalSwitch, const Device&);
RemoteSwitch& addNeighbour(int logicalSwitch, int domain);

// Links ports to a neighbouring switch. Several ports form a trunk.
void link(std::initializer_list<int> ports, int domain);

} // namespace tarix
