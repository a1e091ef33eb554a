// Setting the counters of a port back to 0.
#pragma once

extern "C" {

int portClrStatsAudit(int port, int isGePort); // also writes the audit log; 0, or a negative code

} // extern "C"
