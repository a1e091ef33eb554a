// Discarded frames as objects of Zorvant_FrameViewerSummary.
#pragma once

#include <mox/instance.h>

#include "tarix/frame_log.h"

namespace mox {

// Fills the object's properties from a record. If there is no such record, they stay as they are.
MOX_Result mox_GetFrameViewerSummary(MOX_Session*, MOX_Instance&, const Discards*, uint32_t index);

} // namespace mox
