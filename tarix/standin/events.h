// Events for changes that have consequences in other families. A family may announce types of its own.
#pragma once

#include "tarix/standin/model.h"
#include "tarix/standin/registry.h"

namespace tarix {

struct SwitchCreated {
    LogicalSwitch& logicalSwitch; // has its number and fabric id, and no ports yet
};

struct SwitchDeleted {
    LogicalSwitch& logicalSwitch; // is removed after the listeners have run
};

struct SwitchStateChanged {
    LogicalSwitch& logicalSwitch; // has been enabled or disabled
};

struct ConfigurationCommitted {
    LogicalSwitch& logicalSwitch;
};

struct PortMoved {
    int port;
    bool gePort;
    int from; // logical switches; -1: the port is new
    int to;
};

// A static object of this type calls `react` at each such change, also while a preset is built.
template <class Change>
struct Listener {
    explicit Listener(void (*react)(const Change&)) { registered<void (*)(const Change&)>().push_back(react); }
};

template <class Change>
void announce(const Change& change)
{
    for (const auto react : registered<void (*)(const Change&)>())
        react(change);
}

} // namespace tarix
