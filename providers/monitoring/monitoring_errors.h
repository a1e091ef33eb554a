// Error records with the codes and texts of the monitoring library, and checks of requests that end in one.
#pragma once

#include <initializer_list>

#include "core/kit/provider.h"
#include "tarix/md_codes.h"

namespace mox {

// An error record with a code of the monitoring library, and the library's text for it.
mox_obj_err_t monitoringError(int32_t code, int32_t severity = MOX_ERROR);
// Like monitoringError, but with the longer texts that the library has for some of its codes.
mox_obj_err_t wordyError(int32_t code, const void* context = nullptr, int32_t severity = MOX_ERROR);
// Like monitoringError, for the result of a Set: a code above MD_HIGHEST_ERROR makes it a warning.
mox_obj_err_t monitoringErrorOrWarning(int32_t code);
// An error record of the monitoring suite for a refusal by this library, with its own text.
mox_obj_err_t monitoringRefusal(std::string_view text, int32_t code = -1);

// Reports an error of the operation, unless it has one already: the client sees the first. An error replaces a warning.
void reportFirst(const ObjectRequest&, const mox_obj_err_t&);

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

} // namespace mox
