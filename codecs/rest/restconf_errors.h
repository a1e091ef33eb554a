// RESTCONF error documents. They answer a REST request when one of its objects has failed.
#pragma once

#include "codecs/reply.h"
#include "codecs/rest/markup.h"

namespace mox {

// Writes one item for each error record of the objects, warnings included.
void MOX_EncodeRestErrorObjects(Markup&, std::span<const Answer>);

} // namespace mox
