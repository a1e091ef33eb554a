// RESTCONF error documents: they answer a REST request of which an object failed.
#pragma once

#include "codecs/reply.h"
#include "codecs/rest/markup.h"

namespace mox {

// An item for every error record of the objects, warnings among them.
void MOX_EncodeRestErrorObjects(Markup&, std::span<const Answer>);

} // namespace mox
