// The names of the operations in documents.
#pragma once

#include <iterator>
#include <string_view>

#include <mox/class.h>

namespace mox {

// Indexed by opcode. Requests may ask for all but the last.
inline constexpr std::string_view opcodeNames[] = {
    "GetInstance",
    "SetInstance",
    "CreateInstance",
    "DeleteInstance",
    "EnumerateInstances",
    "EnumerateInstanceKeys",
    "EnumerateAssociatedInstances",
    "EnumerateAssociatedInstanceKeys",
    "EnumerateSelectedInstances",
    "CreateAssociatedInstances",
    "DeleteAssociatedInstances",
    "RenameInstance",
    "MultiCode",
    "Extrinsic",
    "SetAssociatedInstance",
    "GetAssociatedInstance",
    "PutInstance",
};
static_assert(std::size(opcodeNames) == MOX_OP_PUT + 1);

// Returns an empty text for an unknown opcode.
constexpr std::string_view mox_EncodeOpCode(int32_t opcode)
{
    return opcode >= 0 && opcode <= MOX_OP_PUT ? opcodeNames[opcode] : std::string_view();
}

} // namespace mox
