// Shared by the files of the support upload.
#pragma once

#include <mox/support_upload.h>

namespace mox {

struct UploadReading {
    int32_t answer = 0;  // the result of getVQConfigBM
    uint32_t unread = 0; // the fields that could not be read; numbers are 0 then, and texts stay as they were
};

// Works like getVQConfigBM, but also tells which fields could not be read, so that callers do not write them back.
UploadReading readUploadSettings(VQConfig&, uint32_t fields = VQ_ALL_FIELDS);

// Raises the event for changed settings. The source is "user", "profile" or "default".
void raiseUploadEvent(const char* source, bool audited);

} // namespace mox
