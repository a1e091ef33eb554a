// The management server of the fabric.
#pragma once

extern "C" {

int msGetPLStatus(void); // not 0: its platform service is on

} // extern "C"
