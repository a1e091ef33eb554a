// The debug log.
#pragma once

#include <cstdint>

extern "C" {

struct LogModule {
    const char* name;
    int32_t level; // messages up to it are logged
};
extern LogModule mod_MOXLIB;

// Not 0: a new level was requested. processDebugLevelChange applies it.
[[nodiscard]] int isDebugLevelChanged(void);
void processDebugLevelChange(int level);

void log_debug(const char* file, int line, int level, const char* format, ...) __attribute__((format(printf, 4, 5)));

} // extern "C"
