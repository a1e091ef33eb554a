// How streamed responses are written.
#pragma once

#include <string>

#include "core/objects/instance.h"

namespace mox {

class StreamFormat {
public:
    virtual std::string head(const MOX_Session&) const = 0;
    // Also clears the "not supported" marks of the row's properties.
    virtual std::string row(const MOX_Session&, MOX_Instance&, bool isFirst) const = 0;
    virtual std::string tail(const MOX_Session&, const MOX_Instance*, bool isEmpty) const = 0;

protected:
    ~StreamFormat() = default; // not virtual, so that the static formats stay usable until the process has ended
};

// Plain XML for plain sessions, and XML or JSON leaves for REST sessions.
const StreamFormat& streamFormat(const MOX_Session&);

} // namespace mox
