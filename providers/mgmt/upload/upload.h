// What the files of the support upload share.
#pragma once

#include <cstring>
#include <string>

namespace mox {

// Announces a change of the settings: by "user", "profile" or "default".
void raiseUploadEvent(const char* source, bool audited);

// A text field of a caller's record, which need not be terminated.
template <size_t width>
std::string fieldText(const char (&field)[width])
{
    return {field, strnlen(field, width - 1)};
}

} // namespace mox
