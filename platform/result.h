// Makes results and error records.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include <mox/result.h>

#include "platform/plain_locale.h"

namespace mox {

// Copies as much of a text as fits, with a final NUL. Returns false when the text was cut.
inline bool copyText(char* out, size_t size, std::string_view text)
{
    const size_t length = std::min(text.size(), size - 1);
    if (length)
        memcpy(out, text.data(), length);
    out[length] = '\0';
    return length == text.size();
}

template <size_t size>
bool copyText(char (&out)[size], std::string_view text)
{
    return copyText(out, size, text);
}

inline MOX_Result success()
{
    return {};
}

inline MOX_Result failure(int32_t code, std::string_view text = {}, int32_t subcode = 0)
{
    MOX_Result result{code, subcode, {}};
    copyText(result.text, text);
    return result;
}

inline bool failed(const MOX_Result& result)
{
    return result.code != MOX_SUCCESS;
}

// Thrown to end an operation with a result, when the call as a whole has failed. What is wrong with one object or
// property becomes an error record instead.
struct Failure {
    MOX_Result result;
};

// Turns the exception that is being handled into a result. Call this only in a catch clause.
MOX_Result caughtFailure() noexcept;

// Runs the body of an exported function. What it throws becomes the function's result.
template <typename Body>
MOX_Result guarded(Body&& body) noexcept
{
    const PlainLocale locale;
    try {
        return body();
    } catch (...) {
        return caughtFailure();
    }
}

// Likewise for a function that does not return a MOX_Result. If the body throws, the function returns the given value.
template <typename Result, typename Body>
Result guardedWith(Result otherwise, Body&& body) noexcept
{
    const PlainLocale locale;
    try {
        return body();
    } catch (...) {
        return otherwise;
    }
}

[[noreturn]] inline void fail(int32_t code, std::string_view text = {}, int32_t subcode = 0)
{
    throw Failure{failure(code, text, subcode)};
}

inline void check(const MOX_Result& result)
{
    if (failed(result))
        throw Failure{result};
}

// Ignores the result of a step that may fail without harm.
template <typename Answer>
constexpr void bestEffort(const Answer&)
{
}

// Returns a text in printf format.
std::string format(const char* format, ...) __attribute__((format(printf, 1, 2)));

// An error found by this library.
mox_obj_err_t libraryError(int32_t rc, std::string_view text, int32_t severity = MOX_ERROR,
                           int32_t area = MOX_AREA_MOX);

// An error reported by a service of the switch OS.
mox_obj_err_t platformError(int32_t rc, std::string_view text, int32_t severity, int32_t area);

// Joins the lines of a message into one line of at most size - 1 characters, for REST error texts. Lines are dropped
// from the first that does not fit.
std::string REST_errorTagFormat(std::string_view text, size_t size);

inline bool holdsError(const mox_obj_err_t& error)
{
    return error.platform.rc != 0 || error.library.rc != 0;
}

// Whether the record holds a failure and not only a warning or information.
inline bool isFailure(const mox_obj_err_t& error)
{
    return (error.platform.rc != 0 && error.platform.severity == MOX_ERROR) ||
           (error.library.rc != 0 && error.library.severity == MOX_ERROR);
}

} // namespace mox
