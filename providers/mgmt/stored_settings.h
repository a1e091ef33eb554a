// Reads and writes settings in the configuration, for exported functions that return a status.
#pragma once

#include <cstring>

#include "platform/allocated.h"
#include "platform/result.h"
#include "tarix/config.h"

namespace mox {

// A text from the configuration. The status is negative if it could not be read.
struct StoredText {
    explicit StoredText(const char* key)
    {
        ConfigString stored{};
        status = configGet(key, CONFIG_STRING, &stored);
        text.reset(status < 0 ? nullptr : stored.text);
    }

    const char* orEmpty() const { return text ? text.get() : ""; }

    int status;
    Allocated<char> text; // NULL if it could not be read or the key has no text
};

// Returns a negative status if the value was not stored.
inline int writeSetting(const char* key, ConfigType type, const void* value)
{
    const int status = configSet(key, type, value);
    return status > 1 ? -status : status;
}

inline int writeSetting(const char* key, int32_t value)
{
    return writeSetting(key, CONFIG_INT32, &value);
}

inline int writeSetting(const char* key, const char* text)
{
    const ConfigString stored{static_cast<int32_t>(strlen(text)), const_cast<char*>(text)};
    return writeSetting(key, CONFIG_STRING, &stored);
}

// Commits the settings. Returns the given status of the last write, or that of the commit if it fails.
inline int commitSettings(int written)
{
    const int status = configUpdate();
    return status < 0 ? status : written;
}

} // namespace mox
