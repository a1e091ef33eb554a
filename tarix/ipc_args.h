// Messages to services that take and give lists of arguments.
#pragma once

#include "tarix/ipc.h"

extern "C" {

struct VyxIpcArgs {
    int32_t count;
    struct {
        void* data;
        int32_t length;
    } items[4];
};

// 0 ok; the message comes from malloc.
[[nodiscard]] int vyxIpcArgsEncode(const VyxIpcArgs*, void** message, int32_t* length);

// As ipcSendRcv. The reply comes from malloc; free it after vyxIpcArgsDestroy.
[[nodiscard]] int vyxIpcSendRcv(const IpcAddress*, int32_t number, const void* message, int32_t length,
                                VyxIpcArgs** reply, const int32_t timeLimit[2]);

void vyxIpcArgsDestroy(VyxIpcArgs* reply); // frees what the arguments hold

} // extern "C"
