// What the presets plug into the ports.
#pragma once

#include <initializer_list>

#include "tarix/standin/fabric/fabric.h"

namespace tarix {

// Brings a port up: its media, its address, and what the other end says of itself.
PortRecord& bringOnline(int port, uint32_t kind, const Wwn& peerPort, const Wwn& peerNode);

void attachDevice(int port);             // a host at odd ports, storage at even ones; with its adapter
void addNpivLogins(int port, int count); // virtual machines of the host there
void attachRemoteDevice(int logicalSwitch, int domain, int port);
void registerHba(int logicalSwitch, const Device&);
RemoteSwitch& addNeighbour(int logicalSwitch, int domain);

// Links to a neighbour: a trunk when there are several ports.
void link(std::initializer_list<int> ports, int domain);

} // namespace tarix
