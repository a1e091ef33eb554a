// Debug output: to the platform's logger, or to standard output while debugUCLI is set.
#pragma once

namespace mox {

// A line is written when the logger's level is at least that of the line.
enum class LogLevel {
    Important = 1, // always of interest
    Notice = 2,
    Failure = 3,
    Info = 4,
    Debug = 5,
    Trace = 6, // functions entered and left, and their steps
};

void logLine(LogLevel level, const char* file, int line, const char* function, const char* format, ...)
    __attribute__((format(printf, 5, 6)));

} // namespace mox

// MOX_LOG(Failure, "Port %d cannot be read", port); the line begins with the function, and ends by itself.
#define MOX_LOG(level, ...) mox::logLine(mox::LogLevel::level, __FILE__, __LINE__, __func__, __VA_ARGS__)
