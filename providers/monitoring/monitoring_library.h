// Errors, records and texts of the monitoring library, for all monitoring classes.
#pragma once

#include <initializer_list>

#include "core/kit/provider.h"
#include "platform/allocated.h"
#include "tarix/md_codes.h"

namespace mox {

constexpr int32_t MOX_MONITORING_FAILED = 0xff1011; // its text comes from the monitoring library

// ---- Errors

// An error record with a code of the monitoring library, and the library's text for it.
mox_obj_err_t monitoringError(int32_t code, int32_t severity = MOX_ERROR);
// Like monitoringError, for the result of a Set: a code above MD_HIGHEST_ERROR makes it a warning.
mox_obj_err_t monitoringErrorOrWarning(int32_t code);
// An error record for the same area of errors, with a text of our own.
mox_obj_err_t monitoringRefusal(std::string_view text, int32_t code = -1);

// Reports an error of the operation, unless it has one already: the client sees the first. An error replaces a warning.
void reportFirst(const ObjectRequest&, const mox_obj_err_t&);

// ---- Requests

constexpr char noInput[] = "Input NULL";

// Fails the call if the request has a property whose index is not in the list.
void isItValidHttpRequest(const ObjectRequest&, std::initializer_list<int32_t> indexes);

// Copies a text into a field of a record. A text that does not fit is refused with the library's code.
template <size_t size>
void putField(const ObjectRequest& request, char (&field)[size], std::string_view text, int32_t code = MD_TEXT_TOO_LONG)
{
    if (text.size() >= size)
        request.refuse(monitoringError(code));
    copyText(field, text);
}

// ---- Answers

// Replaces the property's value by one of another type than its class declares.
void valueRetyped(PropertyGet& get, mox_ptype type, const auto& value)
{
    clearValue(*get.property);
    get.valueAs(type, value);
}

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

// ---- Records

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
