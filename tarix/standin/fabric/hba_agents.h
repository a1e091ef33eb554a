// The management agents of host bus adapters (HBAs), which answer requests for counters.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/big_endian.h"
#include "tarix/ct.h"

namespace tarix {

// Part of the model.
struct HbaAgents {
    // Returns the header and payload of the reply.
    std::function<std::optional<std::string>(const CtUnit& request)> answer;
};

// The port id to which a request goes.
inline uint32_t destinationOf(const CtUnit& request)
{
    return mox::RecordReader(request.frameHeader, request.frameHeaderLength).at(1).u24();
}

} // namespace tarix
