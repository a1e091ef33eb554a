// The Ethernet switch service.
#pragma once

extern "C" {

int vyxconfig_ethsw_supported(void); // above 0: supported

} // extern "C"
