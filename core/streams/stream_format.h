// The texts of streamed responses.
#pragma once

#include <string>

#include "core/objects/instance.h"

namespace mox {

class StreamFormat {
public:
    virtual ~StreamFormat() = default;

    virtual std::string head(const MOX_Session&) const = 0;
    // Takes "not supported" marks of the row's properties away.
    virtual std::string row(const MOX_Session&, MOX_Instance&, bool isFirst) const = 0;
    virtual std::string tail(const MOX_Session&, const MOX_Instance*, bool isEmpty) const = 0;
};

// Plain sessions get plain XML, REST sessions XML or JSON leaves.
const StreamFormat& streamFormat(const MOX_Session&);

} // namespace mox
