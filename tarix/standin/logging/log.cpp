#include "tarix/log.h"

#include <cstdarg>

#include "tarix/standin/call.h"
#include "tarix/standin/text.h"

using namespace tarix;

LogModule mod_MOXLIB = {"MOXLIB", 3};

int isDebugLevelChanged()
{
    return model().requestedDebugLevel;
}

void processDebugLevelChange(int level)
{
    mod_MOXLIB.level = level;
    model().requestedDebugLevel = 0;
}

void log_debug(const char* file, int line, int, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    note(Event::Logged, std::string(file) + ':' + std::to_string(line) + ": " + formatted(format, arguments));
    va_end(arguments);
}
