// Debug output: to the platform's logger, or to standard output while debugUCLI is set.
#pragma once

namespace mox {

// Levels go from 1 (always of interest) to 6 (trace lines). Most failures use 3.
void logLine(int level, const char* file, int line, const char* function, const char* format, ...)
    __attribute__((format(printf, 5, 6)));

} // namespace mox

#define MOX_LOG(level, ...) mox::logLine(level, __FILE__, __LINE__, __func__, __VA_ARGS__)
