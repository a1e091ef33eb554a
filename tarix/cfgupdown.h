// Which files a download of the configuration consists of.
#pragma once

#include <cstdint>

extern "C" {

struct P2aHost {
    enum Flag : int32_t { SEVERAL_FILES = 0x2 };

    uint8_t reserved0[768];
    int32_t protocol; // 1 FTP, 2 SCP, 0 SFTP
    int32_t flags;
    int32_t logicalSwitch;
    int32_t slot = -1; // all
    uint8_t reserved784[128];
    int32_t request = 2;
    uint8_t reserved916[260];
};

// The names of the files that a download consists of, separated by commas; a list has 2048 bytes.
// Mode 2 without virtual fabrics, 1 with a chassis role, else 0. Negative on failure.
[[nodiscard]] int p2a_files_send_receive(const P2aHost*, char* list, int request, int32_t* status, int mode, int flags);

} // extern "C"
