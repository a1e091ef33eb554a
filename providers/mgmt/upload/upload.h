// What the files of the support upload share.
#pragma once

#include <cstring>
#include <string>

#include <mox/support_upload.h>

namespace mox {

struct UploadReading {
    int32_t answer = 0;  // as that of getVQConfigBM
    uint32_t unread = 0; // the fields that could not be read; numbers are 0 then, and texts stay as they were
};

// getVQConfigBM, for whoever writes something back.
UploadReading readUploadSettings(VQConfig&, uint32_t fields = VQ_ALL_FIELDS);

// Announces a change of the settings: by "user", "profile" or "default".
void raiseUploadEvent(const char* source, bool audited);

// A text field of a caller's record, which need not be terminated.
template <size_t width>
std::string fieldText(const char (&field)[width])
{
    return {field, strnlen(field, width - 1)};
}

} // namespace mox
