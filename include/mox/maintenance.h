// Maintenance of the switch, for programs that need no request document for it.
#pragma once

#include <mox/request.h>

#pragma GCC visibility push(default)
extern "C" {

// Runs the method ConfigDownload. Always a success: the operation's objects and results say what came of it.
MOX_Result mox_ConfigDownloadOp(MOX_Session*, const uint8_t* targetWwn, MOX_Operation*);

// "1,3" sets the bits 1 and 3; a list that begins with "0" stands for a switch without slots, bit 0. Always 0.
int32_t mox_populate_slotbitmap(const char* slots, uint32_t* bitmap);

// The platform's check before a firmware download: 0, or its code with a message; -2 on an unknown platform.
int32_t mox_getSanityState(const char* host, const char* path, const char* user, const char* password, int32_t unused,
                           uint32_t slots, char message[1024]);

// For the daemon: a REST request has ended, and its method has not said how. Polls of a download go by files, which
// would still tell of the download before; from now on they give the reason. Other ids are left alone.
void mox_reportLostDownload(int32_t asyncId, const char* reason);

// Hands a question to the daemon as it is. 0 when there is a reply, else the code of the transport.
int32_t mox_getFdbData(int32_t unused, const char request[12], void* reply, int32_t replySize);

} // extern "C"
#pragma GCC visibility pop
