// Maintenance of the switch, for programs that send no request documents.
#pragma once

#include <mox/request.h>

#pragma GCC visibility push(default)
extern "C" {

// Runs the method ConfigDownload. Always returns success. Errors stand in the objects and results of the operation.
MOX_Result mox_ConfigDownloadOp(MOX_Session*, const uint8_t* targetWwn, MOX_Operation*);

// Converts a list of slots to a bit mask: "1,3" sets bits 1 and 3. A list that begins with "0" means a switch without
// slots and sets bit 0 alone. Always returns 0.
int32_t mox_populate_slotbitmap(const char* slots, uint32_t* bitmap);

// Asks the switch OS whether a firmware download can begin. 0, an error code with its message, or -2 on an unknown
// platform.
int32_t mox_getSanityState(const char* host, const char* path, const char* user, const char* password, int32_t unused,
                           uint32_t slots, char message[1024]);

// For the daemon, when a download request ended before its method could record an outcome. The status of a download is
// read from files, which at that point still describe the download before. This writes the given reason there. Ids of
// other requests are ignored.
void mox_reportLostDownload(int32_t asyncId, const char* reason);

// Passes 12 bytes to the daemon and stores its reply. 0, or the error code of the transport.
int32_t mox_getFdbData(int32_t unused, const char request[12], void* reply, int32_t replySize);

} // extern "C"
#pragma GCC visibility pop
