// The resources of the machine that the stand-in runs on.
#pragma once

namespace tarix {

int readResourceHealth(void** out, int kind); // answers hwMsGetHwHealthData for these resources

} // namespace tarix
