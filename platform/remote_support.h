// Settings of the remote-support service, which reports on the switch to its maker, and what other
// processes on the switch ask of the library's daemon and of telemetry streaming.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

struct MOX_SupportServer {
    int32_t port;
    char address[64];
    char model[64]; // of this switch, as the server knows it
    char serial[64];
};

// 0, or -1 when a value could not be stored; values before it are then stored but not committed.
int32_t setDeviceKey(const char* key);
int32_t setReportInterval(int32_t);
int32_t setscgconfig(const MOX_SupportServer*);
int32_t getReportInterval(void); // 15 when it was never set

// What a thread of the daemon is to be changed to; only the daemon and the sender know the inside.
struct MOX_ThreadRecord {
    uint8_t bytes[340];
};
static_assert(sizeof(MOX_ThreadRecord) == 340);

// Prints the daemon's answer. 0, -1 when the daemon says that it failed, or why it did not answer.
int32_t updateMoxThread(const MOX_ThreadRecord*);

int32_t sendKafkaHandler(void); // nothing needs to be done; 0

} // extern "C"
#pragma GCC visibility pop

namespace mox {

// MOX_ThreadRecord -> a text of at most 256 bytes, which says "fail" in any case when it did.
constexpr int32_t updateThreadMessage = 39;

} // namespace mox
