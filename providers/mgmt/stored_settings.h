// For the exported readers and writers of settings, which answer with a status.
#pragma once

#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/allocated.h"
#include "tarix/config.h"

namespace mox {

// The body of an exported function whose result is no MOX_Result.
template <typename Result, typename Body>
Result orOnFailure(Result otherwise, Body&& body) noexcept
{
    try {
        return body();
    } catch (...) {
        return otherwise;
    }
}

// A text of the configuration with the status of its reading, which is negative on failure.
struct StoredText {
    explicit StoredText(const char* key)
    {
        ConfigString stored{};
        status = configGet(key, CONFIG_STRING, &stored);
        text.reset(status < 0 ? nullptr : stored.text);
    }

    const char* orEmpty() const { return text ? text.get() : ""; }

    int status;
    Allocated<char> text; // NULL also when the key holds none
};

// Negative when the value was not taken.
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

// The status of the last write, unless the commit fails.
inline int commitSettings(int written)
{
    const int status = configUpdate();
    return status < 0 ? status : written;
}

} // namespace mox
