// The port log of the current logical switch.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int portLogDisabled(void); // 0: it runs
[[nodiscard]] int portLogEnable(void);
[[nodiscard]] int portLogDisable(void);
[[nodiscard]] int portLogSetDisable(int eventType, int disable);

// The device answers this ioctl with what is logged.
constexpr char portLogDevice[] = "/dev/portlog";
constexpr unsigned long PORTLOG_GET_EVENT_STATUS = 0x20008614;
constexpr int portLogEventLimit = 57;
struct PortLogRequest {
    int32_t logicalSwitch;
    int32_t* disabled; // by event type; 0: it is logged
    int32_t size;      // bytes
};

} // extern "C"
