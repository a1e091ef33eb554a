// Text from printf formats, and of WWNs.
#pragma once

#include <cstdarg>
#include <cstdio>
#include <string>

#include "tarix/switch.h"

namespace tarix {

inline std::string formatted(const char* format, va_list arguments)
{
    char text[1024];
    vsnprintf(text, sizeof text, format, arguments);
    return text;
}

inline std::string wwnText(const uint8_t wwn[8])
{
    char text[24];
    wwnfmt_r(wwn, text, sizeof text);
    return text;
}

} // namespace tarix
