#include "platform/result.h"

#include <cstdarg>
#include <cstdio>
#include <exception>
#include <new>

#include "platform/log.h"

namespace mox {

std::string format(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    va_list again;
    va_copy(again, arguments);
    const int length = vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    std::string text(length > 0 ? length : 0, '\0');
    vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    return text;
}

MOX_Result caughtFailure() noexcept
{
    try {
        throw;
    } catch (const Failure& failure) {
        return failure.result;
    } catch (const std::bad_alloc&) {
        return failure(MOX_NO_RESOURCES, "not enough system resources");
    } catch (const std::exception& error) {
        MOX_LOG(Important, "unexpected: %s", error.what());
        return failure(MOX_FAILED, "internal error");
    }
}

static void fillHalf(MOX_ErrorHalf& half, int32_t rc, std::string_view text, int32_t severity, int32_t area)
{
    half.rc = rc;
    copyText(half.desc, text);
    half.severity = severity;
    half.area = area;
}

mox_obj_err_t libraryError(int32_t rc, std::string_view text, int32_t severity, int32_t area)
{
    mox_obj_err_t error{};
    error.platform.index = error.library.index = -1;
    fillHalf(error.library, rc, text, severity, area);
    return error;
}

mox_obj_err_t platformError(int32_t rc, std::string_view text, int32_t severity, int32_t area)
{
    mox_obj_err_t error{};
    error.platform.index = error.library.index = -1;
    fillHalf(error.platform, rc, text, severity, area);
    return error;
}

std::string REST_errorTagFormat(std::string_view text, size_t size)
{
    std::string line;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        const auto part = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (part.empty())
            continue;
        if (!line.empty() && part[0] != ' ' && line.size() + 1 < size)
            line += ' ';
        if (line.size() + part.size() >= size) {
            MOX_LOG(Failure, "Buffer too small forholding error description (count=%zu, temp_buf_len=%zu)",
                    line.size() + part.size(), size);
            break;
        }
        line += part;
    }
    return line;
}

} // namespace mox
