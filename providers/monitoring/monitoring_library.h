// What the monitoring classes share in dealing with the monitoring library: its errors, records and texts.
#pragma once

#include <initializer_list>

#include "core/kit/provider.h"
#include "platform/allocated.h"
#include "tarix/md_codes.h"

namespace mox {

constexpr int32_t MOX_MONITORING_FAILED = 0xff1011; // the text is the library's

// ---- Errors

// One of the library's numbers with the library's text.
mox_obj_err_t monitoringError(int32_t code, int32_t severity = MOX_ERROR);
// The same for the answer to a Set: a warning above MD_HIGHEST_ERROR.
mox_obj_err_t monitoringErrorOrWarning(int32_t code);
// A text of our own in the library's name.
mox_obj_err_t monitoringRefusal(std::string_view text, int32_t code = -1);

// An error of the operation, unless it has failed already: the first failure is the one that the client sees.
void reportFirst(const ObjectRequest&, const mox_obj_err_t&);

// ---- Requests

constexpr char noInput[] = "Input NULL";

// The call fails when the request has any other property than those of these indexes.
void isItValidHttpRequest(const ObjectRequest&, std::initializer_list<int32_t> indexes);

// What does not fit into its field is refused with that number.
template <size_t size>
void putField(const ObjectRequest& request, char (&field)[size], std::string_view text, int32_t code = MD_TEXT_TOO_LONG)
{
    if (text.size() >= size)
        request.refuse(monitoringError(code));
    copyText(field, text);
}

// ---- Answers

// A value of another type than the class says, in place of whatever the property holds.
void valueRetyped(PropertyGet& get, mox_ptype type, const auto& value)
{
    clearValue(*get.property);
    get.valueAs(type, value);
}

// In the form of booleans that the session reads.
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

// Zeroed, and on the heap: some have megabytes. Empty without memory.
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

// Takes over a text from malloc.
inline std::optional<std::string> takeText(char* text)
{
    const Allocated<char> owner(text);
    return text ? std::optional<std::string>(text) : std::nullopt;
}

} // namespace mox
