// Values of monitoring objects, and the large records and texts of the monitoring library that they come from.
#pragma once

#include <cstdlib>
#include <new>
#include <optional>
#include <string>

#include "core/kit/provider.h"
#include "platform/allocated.h"

namespace mox {

// Sets a boolean, in the type that the session expects: REST sessions have one of their own.
inline void valueAsBoolean(PropertyGet& get, bool value)
{
    get.valueAs(get.isRest() ? mox_ptype_boolean_v2 : mox_ptype_boolean, value);
}

template <typename Get>
void leaveOut(Get& get)
{
    get.unsupported();
}

// Allocates a zeroed record on the heap, since some have megabytes. The result is empty if memory is short.
template <typename Record>
Allocated<Record> tryRecord()
{
    return Allocated<Record>(static_cast<Record*>(calloc(1, sizeof(Record))));
}

template <typename Record>
Allocated<Record> newRecord()
{
    auto record = tryRecord<Record>();
    if (!record)
        throw std::bad_alloc();
    return record;
}

// Copies a text that the library has allocated, and frees it. Returns nothing for NULL.
inline std::optional<std::string> takeText(char* text)
{
    const Allocated<char> owner(text);
    return text ? std::optional<std::string>(text) : std::nullopt;
}

} // namespace mox
