// Builders for results and error records.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include <mox/result.h>

namespace mox {

// Copies as much of a text as fits, terminated; false when it was cut.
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

// Ends an operation with a result: for a failure of the call as a whole, thrown anywhere below a
// class's slot. Problems of one object or property are error records instead.
struct Failure {
    MOX_Result result;
};

// What the exception that is being handled comes to, in the words of a result. Only for catch clauses.
MOX_Result caughtFailure() noexcept;

// An exported function's body: what it throws becomes the function's result.
template <typename Body>
MOX_Result guarded(Body&& body) noexcept
{
    try {
        return body();
    } catch (...) {
        return caughtFailure();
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

// Takes the answer of a step that may fail without harm to what the caller does.
template <typename Answer>
constexpr void bestEffort(const Answer&)
{
}

// A printf-formatted text.
std::string format(const char* format, ...) __attribute__((format(printf, 1, 2)));

// An error found by this library.
mox_obj_err_t libraryError(int32_t rc, std::string_view text, int32_t severity = MOX_ERROR,
                           int32_t area = MOX_AREA_MOX);

// An error reported by a service of the switch OS.
mox_obj_err_t platformError(int32_t rc, std::string_view text, int32_t severity, int32_t area);

// The lines of a message as one line of at most size - 1 characters, for REST error texts. A line
// that does not fit ends it.
std::string REST_errorTagFormat(std::string_view text, size_t size);

inline bool holdsError(const mox_obj_err_t& error)
{
    return error.platform.rc != 0 || error.library.rc != 0;
}

// Whether something has failed: it is no warning or information.
inline bool isFailure(const mox_obj_err_t& error)
{
    return (error.platform.rc != 0 && error.platform.severity == MOX_ERROR) ||
           (error.library.rc != 0 && error.library.severity == MOX_ERROR);
}

} // namespace mox
