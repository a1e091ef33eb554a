// Functions that remove the telemetry configuration.
#pragma once

#include <cstdint>

extern "C" {

// Removes all collections of the current logical switch. It has failed when the result or the status is not 0.
// mapCliErrToStr explains both.
[[nodiscard]] int collection_config_remove_all(int32_t* status);

[[nodiscard]] int telClearConfig(const char* setting, int size); // the size of the name with its NUL
void tel_err2str(int16_t code, char text[128]);

} // extern "C"
