// The port log of the current logical switch.
#pragma once

#include <cstdint>

extern "C" {

int portLogDisabled(void); // 0: it runs
int portLogEnable(void);
int portLogDisable(void);
int portLogSetDisable(int eventType, int disable);

constexpr char portLogDevice[] = "/dev/portlog";
constexpr unsigned long PORTLOG_GET_EVENT_STATUS = 0x20008614;
constexpr int portLogEventLimit = 57;

struct PortLogRequest {
    int32_t logicalSwitch;
    int32_t* disabled; // by event type; 0: it is logged
    int32_t size;      // bytes
};
// The ioctl of the open device: 0 ok.
int portLogControl(int device, unsigned long code, PortLogRequest*);

} // extern "C"
