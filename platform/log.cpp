#include "platform/log.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include <mox/operation.h>

#include "tarix/log.h"

int32_t debugUCLI = 0;

namespace mox {

void logLine(LogLevel lineLevel, const char* file, int line, const char* function, const char* format, ...)
{
    const int level = static_cast<int>(lineLevel);
    if (const int change = isDebugLevelChanged())
        processDebugLevelChange(change);
    if (!debugUCLI && mod_MOXLIB.level < level)
        return;

    char message[2048];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);

    if (debugUCLI) {
        printf("(%s) %s\n", function, message);
        return;
    }
    const char* slash = strrchr(file, '/');
    const char* name = slash ? slash + 1 : file;
    log_debug(name, line, level, "(%s)\n", function);
    log_debug(name, line, level, "%s\n", message);
}

} // namespace mox

int32_t moxDbgPrint(const char* name, int32_t number, const char* file, const char* line, const char* format, ...)
{
    if (!format)
        return 0;
    char message[1024];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    fprintf(stderr, "%s-%d: File %s, Line %s:\n%s\n", name, number, file, line, message);
    return 0;
}

void esm_trace(void)
{
}
