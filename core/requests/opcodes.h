// Tells reads from changes by their opcode.
#pragma once

#include <mox/class.h>

namespace mox {

constexpr bool isRead(int32_t opcode)
{
    return opcode == MOX_OP_GET || opcode == MOX_OP_GET_ASSOCIATED_INSTANCE ||
           (opcode >= MOX_OP_ENUMERATE_INSTANCES && opcode <= MOX_OP_ENUMERATE_SELECTED_INSTANCES);
}

} // namespace mox
