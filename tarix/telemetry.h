// Telemetry: what is collected, and where it is sent.
#pragma once

#include <cstdint>

extern "C" {

// Of the current logical switch. It has failed when either the result or the status is not 0; mapCliErrToStr
// has their texts.
[[nodiscard]] int collection_config_remove_all(int32_t* status);

[[nodiscard]] int telClearConfig(const char* setting, int size); // the size of the name with its NUL
void tel_err2str(int16_t code, char text[128]);

} // extern "C"
