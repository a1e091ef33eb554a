// Text from printf formats.
#pragma once

#include <cstdarg>
#include <cstdio>
#include <string>

namespace tarix {

inline std::string formatted(const char* format, va_list arguments)
{
    char text[1024];
    vsnprintf(text, sizeof text, format, arguments);
    return text;
}

} // namespace tarix
