// Setting the counters of a port back to 0.
#pragma once

#include "tarix/records.h"

extern "C" {

[[nodiscard]] int portClrStatsAudit(int port, int isGePort); // also writes the audit log; 0, or a negative code
[[nodiscard]] int fport64ClearErrs(SwitchHandle, int port);  // the error counters of an FC port; -1 on failure

} // extern "C"
