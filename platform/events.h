// Writes events to the switch's log, in the name of the request's sender.
#pragma once

#include <cstdint>
#include <cstring>
#include <type_traits>

#include "platform/result.h"
#include "tarix/ras.h"
#include "tarix/switch.h"

namespace mox {

// Opens the event and audit log of the current logical switch. Call this before this process writes to it.
inline void openEventLog()
{
    if (rasevt_init_check() == 0)
        bestEffort(rasevt_init("fcsw", getMySwitch(), "mox"));
}

// A message of the catalogue, with the place in the code that raises it.
struct LoggedEvent {
    enum Option : int { PLAIN = 0, AUDITED = 1, OF_APPLICATION = 4 };

    LoggedEvent(uint32_t message, Option option = PLAIN, const char* path = __builtin_FILE(),
                const char* function = __builtin_FUNCTION(), int line = __builtin_LINE())
        : message(message), option(option), file(strrchr(path, '/') ? strrchr(path, '/') + 1 : path),
          function(function), line(line)
    {
    }

    uint32_t message;
    Option option;
    const char* file;
    const char* function;
    int line;
};

// Raises an event. The arguments are those of the message, texts and numbers:
//     raiseEvent(nameChanged, name);
//     raiseEvent({activation, LoggedEvent::AUDITED});
template <typename... Arguments>
void raiseEvent(const LoggedEvent& event, Arguments... arguments)
{
    static_assert((std::is_scalar_v<Arguments> && ...), "texts go as C strings");
    openEventLog();
    const RasHandle handle = rasevt_gethndl_internal();
    rasevt_log2(event.file, event.function, event.line, "VYX", &handle, 0, event.option, event.message, arguments...);
}

} // namespace mox
